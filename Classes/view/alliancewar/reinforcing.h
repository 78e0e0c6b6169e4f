#pragma once

class PopupBaseView;

// Tells how much room an ally's city has, and leads to the march's set-up. Null: all marches are out, and a window says so.
PopupBaseView* openReinforceTip(int tile);
