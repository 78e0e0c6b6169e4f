#pragma once
// The hero's entrance into the first battle. It tells its end; who added it removes it.
#include "Ext/GUI/LayoutView.h"

class GuideKaAppearView : public Node, public LayoutView {
public:
    static GuideKaAppearView* create() { return make<GuideKaAppearView>(); }
    bool init() override;
};
