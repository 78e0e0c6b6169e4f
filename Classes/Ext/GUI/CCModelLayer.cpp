/*
 * Takes a touch while the layer is visible, and if it is restrained, only inside its rectangle;
 * touches are switched on once the base is ready.
 */
#include "CCModelLayer.h"
#include "touchTests.h"

template <class Base> bool ModalLayer<Base>::onTouchBegan(Touch* touch, Event*) {
    return isNodeVisible(this) && (!m_restraintTouchInside || isTouchInside(this, touch));
}
// The template's body is in this file, so each base in use needs its line here to link.
template class ModalLayer<Layer>;
template class ModalLayer<LayerColor>;

bool CCModelLayer::init() {
    if (!Layer::init()) return false;
    stopTouches();
    return true;
}

bool CCModelLayerColor::init() {
    if (!LayerColor::init(Color4B(0, 0, 0, 0))) return false;
    stopTouches();
    return true;
}

void CCModelLayerColor::onTouchEnded(Touch* touch, Event*) {
    // A copy: it may close the popup.
    if (auto function = m_touchFunction) function(touch);
}
