#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char heroesChanged[] = "HERO_INFO_UPDATE";   // a record or several
constexpr char heroTips[] = "hero_add_node_tip";       // what can be done for them may have changed
constexpr char heroShown[] = "changeHeroInPopUpView";  // a window turned to another hero, whose id it carries
constexpr char heroGained[] = "get_new_hero";
constexpr char heroToAnnounce[] = "hero.announce";  // with his id
constexpr char heroPromoted[] = "hero.promoted";    // likewise
constexpr char buildingHeroChanged[] = "change_hero";
constexpr char hallPictureOld[] = "RELOADHEROICON";  // the hero hall shows another one
constexpr char openHeroAdvance[] = "enterHeroAdvanceView";
constexpr char heroSkillsRefused[] = "fail_skill_save_for_multihero";  // String: ability|changed|before
}
