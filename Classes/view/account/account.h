#pragma once
// The account's windows, as other features open them.

class PopupBaseView;

PopupBaseView* openRenaming();  // of the player; it takes an item, or gold for one
