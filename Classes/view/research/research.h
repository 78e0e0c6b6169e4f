#pragma once
// The ways into research. What is researched is a science, as requests, scripts and classes call it; a field is a tree of them. The
// tutorial finds the windows' own classes in ScienceListViewEx.h, ScienceView.h and SciencePopupView.h.
#include <string>

class PopupBaseView;

void openResearch(int instituteId);  // the page of fields
void goToScience(int scienceId);     // in the open tree, or in its own: the hand points, and its popup opens
void openSciencePopup(int scienceId, int instituteId);
PopupBaseView* openScienceGuide(const std::string& scienceIds);  // "700100;700200": what must be researched first
