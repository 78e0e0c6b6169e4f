#include "offerParts.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/SmallWidgets.h"
#include "Ext/GUI/touchTests.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/scene/clip.h"
#include "records/core/EffectState.h"
#include "records/data.h"
#include "view/lua/services.h"

// --- contents

Rewards packageRewards(const std::string& items, const std::string& equipment) {
    constexpr int kFirstItem = 10;
    Rewards rewards;
    for (const std::string* list : {&items, &equipment}) {
        const auto entries = splitText(*list, "|");
        for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
            const auto parts = splitText(*entry, ";");
            if (parts.size() != 2) continue;
            const int id = toInt(parts[0]), count = toInt(parts[1]);
            rewards.push_back(list == &equipment ? Reward{Reward::kEquip, id, count}
                              : id < kFirstItem  ? Reward{id, 0, count}
                                                 : Reward::item(id, count));
        }
    }
    return rewards;
}

std::vector<PackLine> packLinesOf(const GoldExchangeItem& package) {
    std::vector<PackLine> lines;
    for (const Reward& reward : packageRewards(package.item, package.equipment)) lines.push_back({reward});
    for (const std::string& entry : CCCommonUtils::splitString(package.random_show, "|")) {
        const auto parts = splitText(entry, ",");
        const std::string id(parts[0]), portrait = CCCommonUtils::getPropById(id, "pic");
        if (parts.size() < 2 || toInt(id) <= 0) continue;
        const std::string name = CCCommonUtils::getNameById(id);
        lines.push_back({Reward::item(toInt(id)), parts[1].empty() ? name : lang("100949", std::string(parts[1]) + "%", name),
                         portrait.empty() ? "" : portrait + ".png"});
    }
    for (const std::string& entry : CCCommonUtils::splitString(package.giftData, "|")) {
        auto parts = splitText(entry, ";");  // picture, name, description, count, colour
        parts.resize(5);
        lines.push_back(
            {Reward::item(0, toInt(parts[3])), lang("88160032", lang(parts[1])), std::string(parts[0]) + ".png", toInt(parts[4])});
    }
    return lines;
}

void GoldExchangeMoreListCell::setData(const PackLine& line) {
    m_iconNode->removeAllChildren();
    if (line.picture.empty()) ItemCell::in(m_iconNode, line.reward, 60, {.counted = false});
    else {
        Node* inner = Node::create();
        icon(m_iconNode, CCCommonUtils::getToolBgByColor(line.quality), 60);
        m_iconNode->addChild(inner);
        icon(inner, line.picture, 48);
    }
    m_nameLabel->setString(line.name.empty() ? rewardName(line.reward) : line.name);
    m_numLabel->setString("x" + CC_CMDITOA(line.reward.count));
}

// --- selling

std::string priceOf(const GoldExchangeItem& package) { return PayController::getDollarText(package.dollar, package.product_id); }
std::string oldPriceOf(const GoldExchangeItem& package) { return PayController::getDollarText(package.oldPrice, ""); }
std::string descriptionOf(const GoldExchangeItem& package) {
    return package.description.empty() ? "" : scriptServices::getLang(package.description, false);
}

int goldFactor() {
    constexpr int kDoubleGold = 503219, kGoldFactor = 243;
    const EffectState& states = effectState();
    if (!states.statusEffectMap.contains(kGoldFactor) || !states.stateEndTimeMap.contains(kDoubleGold)) return 1;
    for (const stateEffect& effect : states.statusEffectMap.at(kGoldFactor))
        if (effect.stateId == kDoubleGold && states.stateEndTimeMap.at(kDoubleGold) > data().getWorldTime())
            return std::max(1, effect.effVal / 100);
    return 1;
}

bool sellsOffers() { return !data().isMol() && !data().isCafebazaar() && !data().isMycard(); }

void addButtonLight(Node* button) {
    if (!button->getParent()) return;
    Node* light = ButtonLightEffect::create(button->getContentSize(), {255, 255, 255}, true, 2);
    light->setPosition(button->getPosition());
    button->getParent()->addChild(light);
}

std::vector<std::string> offersWhere(const std::function<bool(const GoldExchangeItem&)>& test) {
    std::vector<std::string> ids;
    for (auto& [id, package] : storeState().goldExchangeMap)
        if (package->type != "5" && !package->bought && package->end > data().getWorldTime() && test(*package)) ids.push_back(id);
    std::ranges::stable_sort(ids, std::greater(), [](const std::string& id) {
        return std::pair(storeState().find(id)->popup, storeState().find(id)->condition_popup);
    });
    return ids;
}

bool isAdvertised(const GoldExchangeItem& package) { return package.type == "3" && package.popup_image != "close" && !package.is_show; }

void OfferNode::onExit() {
    data().supportViewOpened = false;
    Node::onExit();
}

void OfferNode::startCountdown(Label* label, int period) {
    if (package()) label->setString(CC_SECTOA(package()->secondsLeft(period)));
    m_ticks.every(1, [=, this] {
        if (!package()) return;
        label->setString(CC_SECTOA(package()->secondsLeft(period)));
        if (package()->hasEnded()) PopupViewController::getInstance()->removeAllPopupView();
    });
}

bool OfferNode::buy(const char* source, std::function<void()> success) {
    return PayController::getInstance()->callPayment(storeState().onSale(m_packageId), source, std::move(success));
}

// --- the pager

static bool isOnButton(Node* node, Touch* touch) {
    if (!node || !node->isVisible()) return false;
    if (dynamic_cast<ControlButton*>(node)) return isTouchInside(node, touch);
    return std::ranges::any_of(node->getChildren(), [touch](Node* child) { return isOnButton(child, touch); });
}

// It lies in front of the pages and hears what they hear. A finger on a button is the button's alone: the page would move with it, and
// lifting it would buy.
class OfferPager::Finger : public Touchable<Node> {
public:
    explicit Finger(OfferPager& pager) : m_pager(pager) { setTouchEnabled(true); }

    bool onTouchBegan(Touch* touch, Event*) override {
        if (m_pager.m_ids.size() < 2 || !isNodeVisible(this) || !isTouchInside(&m_pager, touch) || isOnButton(m_pager.currentPage(), touch))
            return false;
        m_pager.setTurning(true);
        return true;
    }
    void onTouchMoved(Touch* touch, Event*) override {
        if (std::abs(way(touch)) <= m_pager.m_options.deadZone) return;
        m_pager.m_band->stopAllActions();
        m_pager.m_band->setPositionX(-m_pager.m_place * m_pager.m_options.size.width + way(touch));
        for (auto& [place, page] : m_pager.m_pages) page->setVisible(true);
    }
    void onTouchEnded(Touch* touch, Event*) override {
        const int step = std::abs(way(touch)) <= m_pager.m_options.swipe ? 0 : way(touch) < 0 ? 1 : -1;
        m_pager.turnTo(m_pager.m_place + step, 0.15f);
    }
    void onTouchCancelled(Touch*, Event*) override { m_pager.turnTo(m_pager.m_place, 0.15f); }

private:
    static float way(Touch* touch) { return touch->getLocation().x - touch->getStartLocation().x; }
    OfferPager& m_pager;
};

bool OfferPager::init(Options options) {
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

void OfferPager::show(const std::vector<std::string>& ids, const std::string& firstId) {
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

void OfferPager::setTurning(bool turns) {
    m_turning.stop();
    if (turns && m_options.turnsAfter > 0 && m_ids.size() > 1) m_turning.every(m_options.turnsAfter, [this] { turnTo(m_place + 1, 0.5f); });
}

void OfferPager::turnTo(int place, float seconds) {
    const int from = std::exchange(m_place, place);
    arrange();
    for (auto& [each, page] : m_pages)
        if (each == from || each == place) page->setVisible(true);
    auto* rest = CallAction::create([this] {
        for (auto& [each, page] : m_pages) page->setVisible(each == m_place);
    });
    m_band->stopAllActions();
    m_band->runAction(Sequence::create(MoveTo::create(seconds, {-place * m_options.size.width, 0}), rest));
}

void OfferPager::arrange() {
    const int count = int(m_ids.size()), reach = count > 1;
    std::erase_if(m_pages,
                  [&](auto& entry) { return std::abs(entry.first - m_place) > reach && (entry.second->removeFromParent(), true); });
    for (int place = m_place - reach; count > 0 && place <= m_place + reach; ++place) {
        if (m_pages.contains(place)) continue;
        Node* page = m_pages[place] = Node::create();
        page->setPositionX(place * m_options.size.width);
        page->setVisible(false);
        m_band->addChild(page);
        if (Node* content = m_options.makePage(m_ids[realPage(place)])) page->addChild(content);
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
