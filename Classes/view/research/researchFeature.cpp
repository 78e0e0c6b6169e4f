// How research plugs in: its pushes, its section of the init reply, and its windows.
#include "ScienceListViewEx.h"
#include "SciencePopupView.h"
#include "ScienceView.h"
#include "controller/Features.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/research/ScienceField.h"
#include "research.h"

// A field without sciences is passed over, so an unfitting id changes no power and opens no
// window. The new maxPower is stored before the notice goes out, so whoever reads the player's
// record on hearing it finds the new number.
static void onFieldComplete(Dictionary* params) {
    const ScienceField field(params->getInt("id"));
    if (!field.hasSciences()) return;
    player().maxPower = field.number("maxPower");
    postNotification(notice::powerGained);
    openDialog(makeScienceMaxView(field.id()));
}

constexpr PushRow researchPushes[] = {
    {"push.MadScientist.buff", [](Dictionary* params) { sciences().updateCrazyScientistData(params, true); }},
    {"push.science.group.max", onFieldComplete},
};

constexpr InitRow researchInit[] = {{37, "", [](Ref*, Dictionary* init) { sciences().initScience(*init); }}};
constexpr LogoutRow researchLogout[] = {{50, ScienceController::purgeData}};

static int sampleInstitute() { return ScienceController::instituteId(); }
// The science is a template argument, which leaves a function without parameters, as the rows
// below need. The institute is looked up when the window is made, not when the table is.
template <int science> static PopupBaseView* sampleSciencePopup() { return asDialog(SciencePopupView::create(science, sampleInstitute())); }

// The popup rows below lean on these numbers: 700100 is the science whose research is requested,
// and serves as the running one; 700200 gets 10, the highest here, and serves as the complete one;
// 710900 is not named at all, and serves as the locked one. Change the two together.
constexpr const char* kResearchSample =
    "server science 700100 9; server science 700200 10; server science 700300 2; server science 710100 4; "
    R"(server as me science.research {"itemId": "700100"}; login)";
constexpr WindowRow researchWindows[] = {
    {"ScienceInfoDetail", [] { return asDialog(makeScienceInfoDetail(700300)); }, kResearchSample},
    {"ScienceListView", [] { return asPanel(makeScienceListView(sampleInstitute())); }, kResearchSample},
    {"ScienceListViewEx", [] { return asPanel(ScienceListViewEx::create(sampleInstitute())); }, kResearchSample},
    {"ScienceMaxView", [] { return asDialog(makeScienceMaxView(249903)); }, kResearchSample},
    {"SciencePopupView", sampleSciencePopup<710100>, kResearchSample},
    {"SciencePopupView.complete", sampleSciencePopup<700200>, kResearchSample},
    {"SciencePopupView.locked", sampleSciencePopup<710900>, kResearchSample},
    {"SciencePopupView.running", sampleSciencePopup<700100>, kResearchSample},
    {"ScienceUnLockGuide", [] { return openScienceGuide("700100;710200;720100"); }, kResearchSample},
    {"ScienceUnLockLimit", [] { return asDialog(makeScienceUnLockLimit(249911, nullptr)); }, kResearchSample},
    {"ScienceView",
     [] { return asPanel(ScienceView::create(sampleInstitute(), 249901, ScienceView::kAtTop, -1, -1, true)); },
     kResearchSample},
};

// The tables are constants of this file and outlive the call.
void registerResearch() {
    features::add(researchPushes);
    features::add(researchInit);
    features::add(researchLogout);
    features::add(researchWindows);
}
