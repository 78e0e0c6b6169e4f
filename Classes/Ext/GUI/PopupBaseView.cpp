#include "PopupBaseView.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/DebugHelper.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "PopupViewController.h"
#include "engine/scene/actions.h"
#include "engine/scene/director.h"
#include "engine/scene/render_texture.h"
#include "touchTests.h"
#include "uiHooks.h"
#include <cxxabi.h>

static std::string className(const Ref* object) {
    std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(typeid(*object).name(), nullptr, nullptr, nullptr), std::free);
    return name ? name.get() : "";
}

PopupBaseView::PopupBaseView() = default;

PopupBaseView::~PopupBaseView() {
    if (!getName().empty() && !uiHooks().isQuitting()) printDebugBaseViewKeyInfo(getName(), false);
    if (!uiHooks().isQuitting()) postNotification(notice::windowGone, CCSafeObject<Integer>::adopt(new Integer(m_viewID)));
}

bool PopupBaseView::init() {
    if (getName().empty()) setName(className(this));
    printDebugBaseViewKeyInfo(getName(), true);
    m_modelLayer = CCModelLayerColor::create();
    m_modelLayer->setColor({0, 0, 0});
    m_modelLayer->setOpacity(uint8_t(m_modelOpacity));
    addChild(m_modelLayer, -1);
    return true;
}

bool PopupBaseView::prepare() {
    CCLoadSprite::setLoadResourceNode(this);
    return m_modelLayer || PopupBaseView::init();
}

void PopupBaseView::onEnter() {
    CCAniNode::onEnter();
    // Not while the stack is still bringing it back.
    if (isOutlived()) Scheduler::getInstance().schedule(this, "outlived", [this](float) { closeSelf(); }, 0, 0, 0);
    else onShown();
}

void PopupBaseView::onExit() {
    if (m_isDetectMailFromAndroid) {
        postNotification(notice::windowClosed);
        postNotification(notice::viewChanged);
        m_isDetectMailFromAndroid = false;
    }
    CCAniNode::onExit();
}

// --- coming and going

void PopupBaseView::addToLayer(int x, int y) {
    m_closing = false;
    const bool hasHud = uiHooks().headNode();
    if (m_inFlag && !hasHud && !findByName("m_backBtn")) addTitleBar();
    if (m_useAnimation) {
        if (x == -1 && y == -1) {
            x = int(window().width / 2);
            y = int(window().height / 2);
        }
        m_openX = x;
        m_openY = y;
        m_aniComplete = false;
        Vec2 target = Vec2(window()) / 2;
        if (getAnchorPoint().x < 0.1f) target = {0, getAnchorPoint().y > 0.9f ? window().height : 0};
        else if (m_modelLayer) m_modelLayer->setOpacity(0);
        setScale(0.001f);
        setPosition(x, y);
        runAction(Sequence::create(EaseIn::create(Spawn::create(ScaleTo::create(0.15f, 1), MoveTo::create(0.15f, target))),
                                   CallAction::create([this] {
                                       if (m_modelLayer) m_modelLayer->setOpacity(uint8_t(m_modelOpacity));
                                       m_aniComplete = true;
                                   })));
    } else if (m_openAnimation) {
        Vec2 place = getPosition();
        setPositionX(place.x + getContentSize().width);
        runAction(EaseSineOut::create(MoveTo::create(0.3f, place)));
    }
}

void PopupBaseView::removeFromLayer(bool keep, bool systemMail) {
    m_closing = true;
    auto leave = CallAction::create([this] { onRemoveAnimationPlayBack(true); });
    if ((m_useAnimation || systemMail) && m_modelLayer) m_modelLayer->setOpacity(0);
    if (m_useAnimation) {
        auto shrink = Spawn::create(ScaleTo::create(0.15f, 0.01f), MoveTo::create(0.15f, Vec2(m_openX, m_openY)));
        runAction(Sequence::create(EaseOut::create(shrink), leave));
    } else if (systemMail) {
        runAction(Sequence::create(DelayTime::create(0.05f), leave));
    } else {
        onRemoveAnimationPlayBack(keep);
    }
}

void PopupBaseView::onRemoveAnimationPlayBack(bool) { leave(true); }
void PopupBaseView::ForceClear(bool deferRelease) { leave(deferRelease); }

void PopupBaseView::leave(bool deferRelease) {
    m_closing = true;
    if (deferRelease && !uiHooks().isQuitting()) {
        retain();
        // Lives to the end of the frame: its own button or reply may have closed it.
        autorelease();
    }
    removeModelLayer();
    if (getParent()) removeFromParentAndCleanup(true);
    else cleanup();  // it waited on the stack, with its timers
}

void PopupBaseView::setReturnPlayAnim() {
    Vec2 place = getPosition();
    setPositionX(place.x - 100);
    runAction(Sequence::create(EaseSineOut::create(MoveTo::create(0.2f, place)), CallAction::create([this] { setPositionX(0); })));
}

// What the HUD would show above a panel.
void PopupBaseView::addTitleBar() {
    auto* bar = CCLoadSprite::createScale9Sprite("window_title.png");
    bar->setPreferredSize({window().width + 8, 82});
    bar->setPosition(window().width / 2, window().height - 37);
    addChild(bar, 99);
    m_title = CCLabelVQ::create(m_hudRecord.title, 30);
    m_title->setName("m_popupTitleName");
    m_title->setPosition(bar->getPosition());
    addChild(m_title, 100);
    addBackButton();
}

void PopupBaseView::addBackButton() {
    auto* back = ControlButton::create(CCLoadSprite::createScale9Sprite("btn_back.png"));
    back->setName("m_backBtn");
    back->setPreferredSize({65, 66});
    back->setPosition(41, window().height - 35);  // where the HUD has its own
    back->addHandler(ControlEvent::touchUpInside, live([this](Ref*, ControlEvent) { BackBtnClick(); }));
    addChild(back, 100);
}

void PopupBaseView::BackBtnClick() {
    // A window that leaves in a way of its own does so for the phone's key and for this button alike.
    if (!onBackKey()) popups().goBackPopupView();
}

void PopupBaseView::closeSelf() {
    m_closing = true;
    if (auto cancel = std::exchange(m_cancelPending, nullptr)) cancel();
    if (m_openAnimation && !popups().isAnimating() && popups().getCurrentPopupView() == this) popups().goBackPopupView();  // as it came
    else popups().removePopupView(this, true, false);
}

// --- the dark layer

void PopupBaseView::setModelLayerTouchCallback(std::function<void(Touch*)> function) {
    if (m_modelLayer) m_modelLayer->setTouchFunction(std::move(function));
}
void PopupBaseView::setModelLayerDisplay(bool visible) {
    if (m_modelLayer) m_modelLayer->setVisible(visible);
}
void PopupBaseView::setModelLayerOpacity(int opacity) {
    m_modelOpacity = opacity;
    if (m_modelLayer) m_modelLayer->setOpacity(uint8_t(opacity));
}
void PopupBaseView::setModelLayerColor(Color3B color) {
    if (m_modelLayer) m_modelLayer->setColor(color);
}
void PopupBaseView::setModelLayerTouchPriority(int priority) {
    if (m_modelLayer) m_modelLayer->setTouchPriority(priority);
}
void PopupBaseView::setModelLayerPosition(Vec2 point) {
    if (m_modelLayer) m_modelLayer->setPosition(point);
}
void PopupBaseView::setModelLayerContentSize(Size size) {
    if (m_modelLayer) m_modelLayer->setContentSize(size);
}
void PopupBaseView::coverWindow() { setModelLayerContentSize(window()); }
void PopupBaseView::removeModelLayer() {
    if (m_modelLayer) m_modelLayer->removeFromParent();
    m_modelLayer = nullptr;
}

void PopupBaseView::closeOutside(Node* node, float slop) {
    m_plate = node;
    setModelLayerTouchCallback([this, slop](Touch* touch) {
        CCSafeObject<Node> frame = plate();
        if (frame && !m_closing && touch->isTap(slop) && !isTouchInside(frame, touch)) closeSelf();
    });
}

// --- the common top bar

void PopupBaseView::bindCommon(const Layout& layout) {
    using W = PopupBaseView;
    static constexpr Binding<W> table[] = {
        SAME_NAMES(W, m_commonTopTitleLable, m_commonTopHelpBtn, m_commonTopCloseBtn),
        {"onClickCommonTopHelpBtn", &W::onCommonTopHelpBtn},
        {"onClickCommonTopCloseBtn", &W::onCommonTopCloseBtn},
    };
    if (layout.isSingle() || layout.find("m_commonTopTitleLable")) layout.bind(*this, table);
}

bool PopupBaseView::onAssignCCBMemberVariable(Ref* target, Ref* owner, const char* name, Node* node) {
    Layout layout = Layout::ofMember(name, node);
    if (target == owner) bindCommon(layout);
    return layout.served();
}

ControlHandler PopupBaseView::onResolveCCBCCControlSelector(Ref* target, Ref* owner, const char* name) {
    Layout layout = Layout::ofHandler(name);
    if (target == owner) bindCommon(layout);
    return layout.asked();
}

void PopupBaseView::setCommonToTitelText(const std::string& text) {
    if (m_commonTopTitleLable) m_commonTopTitleLable->setString(text);
}
void PopupBaseView::setCommonToHelpBtn(bool visible) {
    if (m_commonTopHelpBtn) m_commonTopHelpBtn->setVisible(visible);
}
void PopupBaseView::setCommonToReturnBtn(bool visible) {
    if (m_commonTopCloseBtn) m_commonTopCloseBtn->setVisible(visible);
}

// --- looks

float PopupBaseView::getExtendHeight() { return window().height - 852; }
float PopupBaseView::getBGHeight() { return window().height - 78; }
void PopupBaseView::changeBGHeight(Node* node) { node->setContentSize({node->getContentSize().width, getBGHeight()}); }
void PopupBaseView::changeBGMaxHeight(Node* node) { node->setContentSize({node->getContentSize().width, window().height}); }
void PopupBaseView::showBars() { popups().showBars(); }
void PopupBaseView::setTitleName(const std::string& title) {
    m_hudRecord.title = title;
    if (m_title) m_title->setString(title);
    showBars();
}
void PopupBaseView::showTopBar() {
    m_hudRecord.topBar = true;
    showBars();
}
void PopupBaseView::hideTopBar() {
    m_hudRecord.topBar = false;
    showBars();
}

// --- the spotlight

bool ArcPopupBaseView::init(int spotType, float spotScale) {
    if (!PopupBaseView::init()) return false;
    showArcModel(spotType, spotScale);
    return true;
}

void ArcPopupBaseView::showArcModel(int spotType, float spotScale) {
    setModelLayerOpacity(0);
    Size size = window();
    if (hasBackButton()) {
        // When the HUD shows its own too, one lies on the other.
        hudRecord().backY = -35;
        addBackButton();
    }
    auto* cover = RenderTexture::create(int(size.width), int(size.height));
    cover->setPosition(Vec2(size) / 2);
    Vec2 spot = spotType == 1 || spotType == 3 ? Vec2(0.31f, 0.63f)
                : spotType == 5                ? Vec2(0.5f, 0.6f)
                : spotType == 2                ? Vec2(0.5f, 0.5f)
                                               : Vec2(0.31f, 0.55f);
    cover->clear(0, 0, 0, 1);
    // The picture is a plain disc: a few of them, each smaller and cutting deeper, give the spot its soft edge.
    constexpr int kRings = 16;
    for (int ring = kRings; ring > 0; --ring) {
        Sprite* circle = CCLoadSprite::createSprite("Circle_1.png");
        circle->setBlendFunc(kBlendCut);
        circle->setPosition(size.width * spot.x, size.height * spot.y);
        circle->setScale(size.height / 200 * spotScale * (0.34f + 0.2f * ring / kRings));
        circle->setOpacity(uint8_t(255 / ring));
        cover->draw(circle);
    }
    addChild(cover);
    cover->setName("spotlight");
    setContentSize(size);
    if (spotType == 3) {
        cover->getSprite()->setOpacity(230);
    } else {
        cover->getSprite()->setOpacity(0);
        cover->getSprite()->runAction(FadeTo::create(0.25f, darkness()));
    }
}
