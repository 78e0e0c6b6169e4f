#pragma once
#include "Ext/GUI/PopupBaseView.h"

// `closeSelf` does it now.
inline void closePanel(PopupBaseView* panel) { panel->closeSelf(); }
