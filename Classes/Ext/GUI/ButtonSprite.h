/*
 * Turns touches on a sprite into calls of handlers its owner assigns, for as long as it is in a
 * scene and for touches that touchBegan accepts.
 */
#pragma once
// A picture that acts on touches by callbacks.
#include "Touchable.h"
#include "engine/scene/sprite.h"
#include "touchTests.h"

class ButtonSprite : public Touchable<Sprite> {
public:
    static ButtonSprite* create() { return createNode<ButtonSprite>(); }
    using Handler = std::function<void(ButtonSprite*, Touch*, Event*)>;
    std::function<bool(ButtonSprite*, Touch*, Event*)> touchBegan;  // without it, touches pass
    Handler touchMoved, touchEnded, touchCancelled;                 // a cancelled touch ends, unless it has a handler of its own

    bool onTouchBegan(Touch* touch, Event* event) override {
        // The handler's own answer comes last, so it is asked only about touches inside the
        // picture.
        return touchBegan && isTouchInside(this, touch) && touchBegan(this, touch, event);
    }
    void onTouchMoved(Touch* touch, Event* event) override { call(touchMoved, touch, event); }
    void onTouchEnded(Touch* touch, Event* event) override { call(touchEnded, touch, event); }
    void onTouchCancelled(Touch* touch, Event* event) override { call(touchCancelled ? touchCancelled : touchEnded, touch, event); }
    void onEnter() override {
        Touchable::onEnter();
        setTouchEnabled(true);
    }
    void onExit() override {
        setTouchEnabled(false);
        Touchable::onExit();
    }

private:
    // The handler comes as a copy, so it survives if the callback assigns another to the button.
    void call(Handler handler, Touch* touch, Event* event) {
        if (handler) handler(this, touch, event);
    }
};
