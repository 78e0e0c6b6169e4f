#pragma once
// Clouds that close over the map of the last line, or a battle on it, and open again when what lies below has changed.
#include "Ext/GUI/CCVQTouchNode.h"

class TDLoadingScene : public CCAniNode {
public:
    // `change` runs when nothing can be seen, `end` when the clouds have gone. Neither does when the parent goes first.
    static void cover(Node* parent, std::function<void()> change, std::function<void()> end = [] {});

    bool onTouchBegan(Touch*, Event*) override { return true; }

private:
    void play(const char* timeline, std::function<void()> then);
};
