#pragma once
// A part of the HUD: its own members, binding table and observers. UIComponent is made of them, and answers for all.
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/GUI/OnScreen.h"
#include "engine/ui/control_button.h"

class UIComponent;

class HudPart {
public:
    explicit HudPart(UIComponent& hud);

protected:
    virtual ~HudPart() = default;  // calls through pointers to members look for a table of virtual functions

    UIComponent& m_hud;
    Node* const m_node;  // the same, for members that are made before its class is known
    Observers m_observers{m_node};
};
