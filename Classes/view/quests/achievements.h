#pragma once
// Achievements and medals, as other features open them.
class Array;
class PlayerInfo;
class PopupBaseView;

PopupBaseView* openAchievements();                  // at the first that can be claimed
PopupBaseView* openStatistics(PlayerInfo* player);  // his battles; of the player himself also where his power comes from
PopupBaseView* openMedals();                        // the player chooses the one that he wears
PopupBaseView* openMedalWall(const Array* medals);  // another lord's, as his profile has them
