#pragma once
// The heroes' windows, as other features open them. Each answers its window; null: there is nothing to show.
#include "engine/base/values.h"
#include <string>

class PopupBaseView;

PopupBaseView* openHeroList();

enum class HeroTab { property, level, advance, evolution };
PopupBaseView* openHero(const std::string& heroId, HeroTab tab = HeroTab::level);  // one of the player's own
Node* heroGuideNode(PopupBaseView* window, const std::string& name);               // what the tutorial points to in that one, or null
PopupBaseView* openHeroStory(const std::string& heroId);
PopupBaseView* openNewHeroCard(const std::string& heroId);
PopupBaseView* openHeroUpgrade(const std::string& heroId, bool promoted);  // what he has gained

PopupBaseView* openStationed(int buildingId);
PopupBaseView* openUseSkill();

enum class Sources { stars, list, store };  // what the window offers
PopupBaseView* openItemSources(int itemId, int needed, Sources sources = Sources::list);
PopupBaseView* openSourcesOf(const std::string& heroId);  // of what recruits him
PopupBaseView* openCards(const std::string& heroId);      // those that are sold; else where to get them
