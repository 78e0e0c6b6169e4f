#include "offerParts.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/SmallWidgets.h"
#include "controller/payment/PayController.h"
#include "engine/base/convert.h"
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
            const auto what = splitText(parts[0], ":");  // a type and a thing's id
            const int id = toInt(what.back()), count = toInt(parts[1]);
            rewards.push_back(list == &equipment ? Reward{Reward::kEquip, id, count}
                              : what.size() == 2 ? Reward{toInt(what[0]), id, count}
                              : id < kFirstItem  ? Reward{id, 0, count}
                                                 : Reward::item(id, count));
        }
    }
    return rewards;
}

std::vector<PackLine> packLinesOf(const GoldExchangeItem& package) {
    std::vector<PackLine> lines;
    for (const Reward& reward : packageRewards(package.item, package.equipment))
        lines.push_back({reward.type == Reward::kEquip ? PackLine::kEquipment : PackLine::kItem, reward});
    const std::string heroes = package.source ? package.source->getString("random_hero") : "";
    for (const std::string& entry : CCCommonUtils::splitString(package.random_show + "|" + replaceAll(heroes, ";", ","), "|")) {
        const auto parts = splitText(entry, ",");
        const std::string id(parts[0]), portrait = CCCommonUtils::getPropById(id, "pic");
        if (parts.size() < 2 || toInt(id) <= 0) continue;
        const std::string name = CCCommonUtils::getNameById(id);
        lines.push_back({PackLine::kChance,
                         Reward::item(toInt(id)),
                         parts[1].empty() ? name : lang("100949", std::string(parts[1]) + "%", name),
                         portrait.empty() ? "" : portrait + ".png"});
    }
    for (const std::string& entry : CCCommonUtils::splitString(package.giftData, "|")) {
        auto parts = splitText(entry, ";");  // picture, name, description, count, colour
        parts.resize(5);
        lines.push_back({PackLine::kGift,
                         Reward::item(0, toInt(parts[3])),
                         lang("88160032", lang(parts[1])),
                         std::string(parts[0]) + ".png",
                         toInt(parts[4])});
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
    m_numLabel->setString(written::times(line.reward.count));
}

// --- selling

std::string priceOf(const GoldExchangeItem& package) {
    return package.isEarned() ? lang("offer_free") : PayController::getDollarText(package.dollar, package.product_id);
}
std::string oldPriceOf(const GoldExchangeItem& package) { return PayController::getDollarText(package.oldPrice, ""); }
std::string descriptionOf(const GoldExchangeItem& package) {
    return package.description.empty() ? "" : scriptServices::getLang(package.description, false);
}

// It looks with each frame, so that nobody pays for an amount that he no longer gets.
void followGold(Node* place, const GoldExchangeItem& package, std::function<void(const GoldExchangeItem&)> show) {
    place->schedule(
        [=, id = package.id, gold = package.gold()](float) mutable {
            const GoldExchangeItem* now = storeState().find(id);
            if (!now || now->gold() == gold) return;
            gold = now->gold();
            show(*now);
        },
        "gold");
    show(package);
}
void showGold(Label* label, const GoldExchangeItem& package, std::function<std::string(int)> text) {
    followGold(label, package, [=](const GoldExchangeItem& now) { label->setString(text(now.gold())); });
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
    if (package()) label->setString(written::countdown(package()->secondsLeft(period)));
    m_ticks.every(1, [=, this] {
        if (!package() || package()->hasEnded()) return closeAllWindows();
        label->setString(written::countdown(package()->secondsLeft(period)));
    });
}

bool OfferNode::buy(const char* source, std::function<void()> success) {
    return payments().callPayment(storeState().onSale(m_packageId), source, std::move(success));
}
