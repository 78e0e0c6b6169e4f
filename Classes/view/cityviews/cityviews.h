#pragma once
// City looks, the overview, the wishing well, and what a new level of the headquarters brings.
class Node;
class PopupBaseView;

Node* makeOverview();  // the panel at the HUD's left edge
bool isOverviewOpen();
bool closeOverview();  // false: it isn't open

PopupBaseView* openSkins();  // null outside the main city
PopupBaseView* openSkinList();
PopupBaseView* openWishingWell();
PopupBaseView* openLevelNews(int mainLevel);  // null: the level brings nothing that is new

// That window opens by itself, once a level, when the city is on screen and no other window is open. Behind it waits what the game asks
// at a new level.
void levelReached(int mainLevel);
void tellLevelNews();
