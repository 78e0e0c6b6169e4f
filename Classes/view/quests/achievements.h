#pragma once
// Achievements and medals, as other features open them.
class PlayerInfo;
class PopupBaseView;

PopupBaseView* openAchievements();                  // at the first that can be claimed
PopupBaseView* openStatistics(PlayerInfo* player);  // his battles; of the player himself also where his power comes from
PopupBaseView* openMedals();                        // the player chooses the one that he wears
PopupBaseView* openMedalWall();                     // of the lord whose profile was last read: `AchievementController::getOtherMedalInfo`
