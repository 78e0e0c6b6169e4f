#pragma once
// The commander's windows, as other features open them. Every head leads to openProfile(uid).
#include "engine/base/geometry.h"
#include <functional>
#include <string>

class Dictionary;
class GeneralInfo;
class Node;
class PlayerInfo;
class PopupBaseView;

// --- profiles
PopupBaseView* openProfile();                             // the player's own
void openProfile(const std::string& uid);                 // of anybody: his record is fetched first
std::function<void()> profileOf(const std::string& uid);  // for a head: `.tapped = profileOf(lord.uid)`; nobody has none
PopupBaseView* openRoleInfo(PlayerInfo* player);          // with what the caller knows already
void openVirtualProfile(const std::string& uid);
void openBigHead(const std::string& uid, const std::string& picture, int pictureVersion);

// Mail, profile, block, and for an alliance's officer: expel. `referenceName`: the name that a mail knows him by.
struct PlayerMenu {
    std::string uid, name;
    bool mail = true;
    std::string referenceName = {};
    int allianceRank = 0;  // of a member who may be expelled
};
void openPlayerMenu(const PlayerMenu& menu);

// --- trees
PopupBaseView* openSkillTree(const std::string& abilityId = "50000", const std::string& focusSkill = "");  // the lord's own
PopupBaseView* openSkillTree(GeneralInfo* general, const std::string& abilityId);                          // of a report: only to look at
PopupBaseView* openHeroTree(const std::string& heroId, const std::string& abilityId = "50000");            // saved through "user.hero"
PopupBaseView* openTowerTalents(const std::string& focusSkill = "");
bool canLearnTowerTalent();
PopupBaseView* openTalents();
Node* talentGuideNode(PopupBaseView* window, const std::string& name);  // "slot" of a tree, "study" of a skill; null: not there

// --- others
bool isLordAway();                        // captured, or worse
int homeStateOf(const PlayerInfo& lord);  // a guest's is where he comes from
PopupBaseView* openPortraits();
std::string portraitFigure(const std::string& pic);  // the large picture of a lord's portrait; "" for a photo of his own
PopupBaseView* makeLevelUpView();                    // null while one waits or is shown, and when nothing is to be claimed
