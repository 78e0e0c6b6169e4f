#pragma once
// The heroes' windows, as other features open them. Each answers its window; null: there is nothing to show.
#include "engine/base/values.h"
#include <string>

class CommandBase;
class PopupBaseView;

PopupBaseView* openHeroList();
std::string heroToPromote();  // the first in its upper rows who can be; "": nobody

enum class HeroTab { property, level, advance, evolution };
PopupBaseView* openHero(const std::string& heroId, HeroTab tab = HeroTab::level);  // one of the player's own

// A window of this folder with things that the tutorial points to. Null: there is none such.
//     a hero: the tabs "levelup", "upgrade" and "evolve", "upgradeClick"; the list: a hero's id; a post: any name
struct GuidedHeroWindow {
    virtual Node* getGuideNode(const std::string& name) = 0;

protected:
    ~GuidedHeroWindow() = default;
};
Node* heroGuideNode(PopupBaseView* window, const std::string& name);

PopupBaseView* openHeroStory(const std::string& heroId);
PopupBaseView* openNewHeroCard(const std::string& heroId);
PopupBaseView* openHeroUpgrade(const std::string& heroId, bool promoted);  // what he has gained

PopupBaseView* openStationed(int buildingId);
PopupBaseView* openUseSkill();
bool isSkillReady(const std::string& skill);              // learned, and not cooling down
CommandBase* lordSkillRequest(const std::string& skill);  // to be sent; tells its success

enum class Sources { stars, list, store };  // what the window offers
PopupBaseView* openItemSources(int itemId, int needed, Sources sources = Sources::list);
PopupBaseView* openSourcesOf(const std::string& heroId);  // of what recruits him
PopupBaseView* openCards(const std::string& heroId);      // those that are sold and recruit him; else what does
