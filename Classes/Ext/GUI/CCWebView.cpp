#include "CCWebView.h"
#include "Ext/javaMethods.h"
#include "engine/scene/director.h"

CCWebView* CCWebView::create(const Vec2& position, const Size& size, Node* parent) {
    if (!parent) return nullptr;
    auto* view = autoreleased(new CCWebView);
    view->setPosition(position);
    view->setContentSize(size);
    parent->addChild(view);
    const Vec2 corner = Director::getInstance()->toDevice(view->convertToWorldSpace({0, size.height}));
    const Size pixels = size * Director::getInstance()->getScale();
    JavaBridge::getInstance().run(java::activity::displayWebView, int(corner.x), int(corner.y), int(pixels.width), int(pixels.height));
    return view;
}

CCWebView::~CCWebView() { JavaBridge::getInstance().run(java::activity::removeWebView); }

void CCWebView::loadUrl(const std::string& address) { JavaBridge::getInstance().run(java::activity::updateURL, address); }
