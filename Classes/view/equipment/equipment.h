#pragma once
// The windows of the Armory and the wardrobe, as other features open them.
#include <string>

class Node;
class PopupBaseView;

// --- forging
void openForgeOf(int armory);  // by that building's buttons
void openMaterialsOf(int armory);
void openWorkshopOf(int armory);
PopupBaseView* openEquipmentSets(int armory, bool suits = true);  // or the places of the plain pieces
PopupBaseView* openLastForge();                                   // whose windows were opened last; null: none's
PopupBaseView* openEquipmentList(int position);                   // plain kinds: 1 weapon, 2 helmet, 3 armour, 4 boots, 5 accessory
bool isEquipmentListOpen();                                       // on top: then a finished piece is collected by itself
PopupBaseView* openSuitEquipmentList(const std::string& suitId);
PopupBaseView* openForge(int itemId);
PopupBaseView* openSuitDescription(int suitId);
PopupBaseView* openNewPiece(const std::string& uuid);
void flyNewPiece(const std::string& uuid);  // it rises over the windows, and its own opens

// --- wearing
PopupBaseView* openWardrobe(int position);  // 1 to 7; below 0: all pieces
PopupBaseView* openWarehouse(bool fromHud, bool materials = false);
PopupBaseView* openPiece(const std::string& uuid);
PopupBaseView* openScrapping(const std::string& uuid);
// All that the lord wears, side by side; a tap changes it. `isAway`: whom the window shows isn't here, so nothing can change.
void showOutfit(Node* row, bool isAway = false);

// What the tutorial points to: the first set, with "set", else a piece that can be made; and the button that makes it.
Node* equipmentListGuideNode(PopupBaseView* window, const std::string& name);
Node* forgeGuideNode(PopupBaseView* window, bool lit);

// --- materials
PopupBaseView* openMaterialMaking(bool speedUp = false);
PopupBaseView* openMerging(int type, int itemId);  // 7: materials, 9: gems

// What supplies a thing that is short. Of an item: bundles of it (or one at its price); of materials or gems, chests: all of them
// without an id.
enum class Supply { materials = 19, gems = 20, item = 21, heroCard = 22, heroItem = 314 };
PopupBaseView* openSupply(Supply kind, int itemId = 0, const std::string& heroId = "");
