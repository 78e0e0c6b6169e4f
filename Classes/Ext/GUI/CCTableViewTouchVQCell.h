#pragma once
// The base of rows that react to touches themselves, beside the list's own tap.
#include "Touchable.h"
#include "engine/scene/clip.h"
#include "engine/ui/table_view.h"

class CCTableViewTouchVQCell : public Touchable<TableViewCell> {
protected:
    // The part of a row that has scrolled out of its list hears no finger.
    bool onEventTouchBegan(Touch* touch, Event* event) override {
        return !isClippedAway(this, touch->getLocation()) && onTouchBegan(touch, event);
    }
};

// --- for features to come; nobody uses these yet
// For windows that list rows and don't care for their taps.
class DefaultTableViewDelegate : public TableViewDelegate {};
