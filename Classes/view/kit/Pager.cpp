#include "Pager.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/Touchable.h"
#include "Ext/GUI/touchTests.h"
#include "engine/scene/actions.h"
#include "engine/scene/clip.h"
#include "engine/ui/control_button.h"

static ControlButton* buttonUnder(Node* node, Touch* touch) {
    if (!node || !node->isVisible()) return nullptr;
    if (auto* button = dynamic_cast<ControlButton*>(node)) return isTouchInside(button, touch) ? button : nullptr;
    for (Node* child : node->getChildren())
        if (ControlButton* button = buttonUnder(child, touch)) return button;
    return nullptr;
}

// It lies in front of the pages and hears what they hear. A button under the finger stays pressed until the finger swipes: then it is
// let go, or lifting the finger would buy.
class Pager::Finger : public Touchable<Node> {
public:
    explicit Finger(Pager& pager) : m_pager(pager) { setTouchEnabled(true); }

    bool onTouchBegan(Touch* touch, Event*) override {
        if (m_pager.m_ids.size() < 2 || !isNodeVisible(this) || !isTouchInside(&m_pager, touch)) return false;
        m_pressed = buttonUnder(m_pager.currentPage(), touch);
        m_pager.setTurning(true);
        return true;
    }
    void onTouchMoved(Touch* touch, Event* event) override {
        constexpr float kButtonSlack = 20;
        if (m_pressed && std::abs(way(touch)) <= kButtonSlack) return;
        if (m_pressed) m_pressed->onTouchCancelled(touch, event);
        m_pressed = nullptr;
        if (std::abs(way(touch)) <= m_pager.m_options.deadZone) return;
        m_pager.m_band->stopAllActions();
        m_pager.m_band->setPositionX(-m_pager.m_place * m_pager.m_options.size.width + way(touch));
        for (auto& [place, page] : m_pager.m_pages) page->setVisible(true);
    }
    void onTouchEnded(Touch* touch, Event* event) override {
        onTouchMoved(touch, event);
        const int step = std::abs(way(touch)) <= m_pager.m_options.swipe ? 0 : way(touch) < 0 ? 1 : -1;
        m_pager.turnTo(m_pager.m_place + step, 0.15f);
    }
    void onTouchCancelled(Touch*, Event*) override { m_pager.turnTo(m_pager.m_place, 0.15f); }

private:
    static float way(Touch* touch) { return touch->getLocation().x - touch->getStartLocation().x; }
    Pager& m_pager;
    CCSafeObject<ControlButton> m_pressed;
};

bool Pager::init(Options options) {
    m_options = std::move(options);
    setContentSize(m_options.size);
    Node* window = ClipNode::create(m_options.size);
    addChild(window);
    window->addChild(m_band = Node::create());
    addChild(m_dots = Node::create());
    m_dots->setName("m_pageNode");
    m_dots->setPosition(m_options.size.width / 2, m_options.dotsY);
    addChild(autoreleased(new Finger(*this)));
    return true;
}

void Pager::show(const std::vector<std::string>& ids, const std::string& firstId) {
    const int before = m_ids.empty() ? 0 : realPage(m_place), last = std::max(0, int(ids.size()) - 1);
    const auto first = std::ranges::find(ids, firstId.empty() ? current() : firstId);
    m_place = first == ids.end() ? std::min(before, last) : int(first - ids.begin());
    const bool isOther = std::exchange(m_ids, ids) != ids;
    m_pages.clear();
    m_band->removeAllChildren();
    m_band->stopAllActions();
    m_band->setPositionX(-m_place * m_options.size.width);
    arrange();
    for (auto& [place, page] : m_pages) page->setVisible(place == m_place);
    if (isOther) setTurning(true);
}

void Pager::setTurning(bool turns) {
    m_turning.stop();
    if (turns && m_options.turnsAfter > 0 && m_ids.size() > 1) m_turning.every(m_options.turnsAfter, [this] { turnTo(m_place + 1, 0.5f); });
}

void Pager::turnTo(int place, float seconds) {
    const int from = std::exchange(m_place, place);
    arrange();
    for (auto& [each, page] : m_pages)
        if (each == from || each == m_place) page->setVisible(true);
    auto* rest = CallAction::create([this] {
        for (auto& [each, page] : m_pages) page->setVisible(each == m_place);
    });
    m_band->stopAllActions();
    m_band->runAction(Sequence::create(MoveTo::create(seconds, {-m_place * m_options.size.width, 0}), rest));
}

void Pager::arrange() {
    const std::vector<std::string> ids = m_ids;
    const int count = int(m_ids.size()), reach = count > 1;
    std::erase_if(m_pages,
                  [&](auto& entry) { return std::abs(entry.first - m_place) > reach && (entry.second->removeFromParent(), true); });
    for (int place = m_place - reach; count > 0 && place <= m_place + reach; ++place) {
        if (m_pages.contains(place)) continue;
        Node* page = m_pages[place] = Node::create();
        page->setPositionX(place * m_options.size.width);
        page->setVisible(false);
        m_band->addChild(page);
        Node* content = m_options.makePage(ids[realPage(place)]);
        if (m_ids != ids) return;  // a script that draws its page may tell of other offers: those are arranged by now
        if (content) page->addChild(content);
    }
    m_dots->removeAllChildren();
    for (int i = 0; i < count && count > 1; ++i) {
        Sprite* dot = CCLoadSprite::createSprite(i == realPage(m_place) ? "icon_page_select.png" : "icon_page_bg.png");
        dot->setScale(m_options.dotStep / 40);
        dot->setPositionX((i - (count - 1) / 2.f) * m_options.dotStep);
        m_dots->addChild(dot);
    }
    if (m_options.shown) m_options.shown(current());
}
