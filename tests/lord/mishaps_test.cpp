// Levels and skills of the lord, with each request refused and lost.
#include "tests/mishaps.h"
#include "tests/test.h"

constexpr const char* kSkills =
    "tap m_playerBG; until GeneralsPopupViewNew 2; wait .5; tap door 192077; until SkillTreeView 2; wait .5; tap "
    "m_tab1; wait .3; tap skill 610001; until SkillStudyView 1; wait .3";

TEST_CASE("levels and skills outlive a refusal and a lost answer") {
    const MishapStory stories[] = {
        {{}, "server exp 70; until UserUpgradeView 2; wait .5", "tap 320,600; wait 3"},
        {{.level = 12},
         kSkills,
         "tap m_updateBtn; wait 1; key back; wait .5; tap m_skillResetBtn; until YesNoDialog 1; wait .3; tap m_btnOk; wait 2"},
    };
    replayWithMishaps(stories);
}
