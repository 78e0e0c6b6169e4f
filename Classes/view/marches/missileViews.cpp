// The silo's window, and the choice of a missile for a strike.
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/marches/QJMissileController.h"
#include "controller/queue/QueueController.h"
#include "marches.h"
#include "records/core/EffectState.h"
#include "records/core/effectIds.h"
#include "records/marches/notices.h"
#include "records/queue/QueueInfo.h"
#include "records/queue/notices.h"
#include "scene/world/mapKit.h"
#include "view/hud/UIComponent.h"
#include "view/world/world.h"

namespace {
using Silo = QJMissileController;

int missileNumber(const std::string& id, const char* key) { return toInt(Silo::getProp(id, key)); }

Rewards priceOfMissile(const std::string& id) {
    Rewards price;
    for (auto [type, key] : {std::pair{Reward::kWood, "wood"}, {Reward::kFood, "food"}, {Reward::kIron, "iron"}, {Reward::kStone, "stone"}})
        if (const int amount = missileNumber(id, key)) price.push_back({type, 0, amount});
    std::ranges::copy(itemRewardsOf(Silo::getProp(id, "item")), std::back_inserter(price));
    return price;
}

bool isAtHand(const Reward& part) {
    return part.isThing() ? tools().isItemEnough(part.id, int(part.count))
                          : CCCommonUtils::isEnoughResourceByType(part.type, int(part.count));
}

struct MissileOffer {
    std::string id, button, note;
    bool isEnabled;
    Rewards price;
    std::function<void(Node* button)> act;
};

class QJMissileCell : public LayoutCell<QJMissileCell> {
public:
    static constexpr Size kPriced{616, 226}, kHeld{616, 132};
    void setCellSize(Size size) { load(size == kPriced ? "QJMissileCell" : "QJMissileAimCell"); }
    void setData(const MissileOffer& offer) {
        m_act = offer.act;
        icon(m_picNode, Silo::getProp(offer.id, "icon") + ".png", 96);
        m_nameLabel->setString(Silo::getName(offer.id));
        m_countLabel->setString(lang("missile_held", Silo::getNum(offer.id)));
        m_descLabel->setString(lang(Silo::getProp(offer.id, "description")));
        if (getContentSize() == kHeld) centreBlock({m_nameLabel, m_descLabel});
        m_noteLabel->setString(offer.note);
        CCCommonUtils::setButtonTitle(m_actBtn, lang(offer.button));
        m_actBtn->setEnabled(offer.isEnabled);
        m_priceNode->removeAllChildren();
        for (float x = 36; const Reward& part : offer.price) {
            placeOn(m_priceNode, ItemCell::create(part, 72, {.gray = !isAtHand(part)}), {x, 0});
            x += 78;
        }
    }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_countLabel, m_descLabel, m_noteLabel, m_priceNode, m_actBtn, onActClick);
    void onActClick() {
        // The row may be filled anew meanwhile.
        const auto act = m_act;
        act(m_actBtn);
    }
    CCSafeObject<Node> m_picNode, m_priceNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_countLabel, m_descLabel, m_noteLabel;
    CCSafeObject<ControlButton> m_actBtn;
    std::function<void(Node*)> m_act;
};

class MissileChoice : public PopupBaseView {
public:
    using PopupBaseView::init;
    bool init(Size row) {
        if (!load("QJMissileListLayer", {itemIcons()})) return false;
        m_list.make(m_listNode, row);
        m_observers.on({notice::missileChanged, notice::queueRemoved}, [this] { onShown(); });
        return true;
    }

protected:
    void show(const char* title, const std::function<MissileOffer(const std::string& id)>& offerOf) {
        setTitleName(lang(title));
        std::vector<MissileOffer> offers;
        std::ranges::transform(Silo::kinds(), std::back_inserter(offers), offerOf);
        m_list.show(offers);
    }
    CCSafeObject<CCLabelVQ> m_stateLabel;

private:
    BIND_ALL(m_listNode, m_stateLabel);
    CCSafeObject<Node> m_listNode;
    ListOf<QJMissileCell> m_list;
    Observers m_observers{this};
};

class QJMissileListLayer : public MissileChoice {
public:
    static QJMissileListLayer* create() { return make<QJMissileListLayer>(QJMissileCell::kPriced); }
    void onShown() override {
        const QueueInfo* job = Silo::working();
        const std::string made = job ? std::to_string(QueueController::getItemId(job->key)) : "";
        const std::string stock = lang("missile_stock", Silo::getTotalVolume(), Silo::siloLevel());
        const bool isReady = job && job->isCollectable(job->getTime());
        m_left.stop();
        m_stateLabel->setString(stock);
        if (job && !isReady)
            m_left.start(
                [=, this](int seconds) {
                    m_stateLabel->setString(stock + "    " + lang("missile_making", Silo::getName(made), written::countdown(seconds)));
                },
                job->finishTime,
                [this] { onShown(); });
        show("109500", [&](const std::string& id) -> MissileOffer {
            if (id == made && isReady) return {id, "missile_collect", "", true, {}, [qid = job->qid](Node*) { Silo::collectMissile(qid); }};
            const bool isOpen = Silo::siloLevel() >= missileNumber(id, "lv");
            return {id,
                    "missile_make",
                    isOpen ? written::countdown(missileNumber(id, "time")) : lang("missile_needs_silo", missileNumber(id, "lv")),
                    isOpen && !job,
                    priceOfMissile(id),
                    [id](Node* button) { produce(id, button); }};
        });
    }

private:
    static void produce(const std::string& id, Node* button) {
        const Rewards price = priceOfMissile(id);
        if (const auto lacking = std::ranges::find_if_not(price, isAtHand); lacking != price.end())
            return toast("missile_lacks", rewardName(*lacking));
        Silo::makeMissile(id)->busy(button);
    }
    Countdown m_left{this};
};

class QJMissileAttackLayer : public MissileChoice {
public:
    static QJMissileAttackLayer* create(int index, int serverId) {
        QJMissileAttackLayer* view = make<QJMissileAttackLayer>(QJMissileCell::kHeld);
        if (view) {
            view->m_index = index;
            view->m_serverId = serverId;
        }
        return view;
    }
    void onShown() override {
        const worldGrid::Tile target = worldGrid::tileOf(m_index);
        m_stateLabel->setString(lang("108563") + "  " + lang("108763", m_serverId, target.x, target.y));
        show("missile_strike", [this](const std::string& id) -> MissileOffer {
            if (Silo::getNum(id) > 0)
                return {id, "missile_launch", "", true, {}, [this, id](Node*) {
                            world().onMissileAttack(m_index, std::string(id), m_serverId);
                        }};
            return {id, "missile_to_silo", "", true, {}, [](Node*) { UIComponent::getInstance()->goTofudao(); }};
        });
    }

private:
    int m_index = 0, m_serverId = 0;
};
}

PopupBaseView* openMissileList() { return asPanel(QJMissileListLayer::create()); }
PopupBaseView* openMissileAttack(int index, int serverId) { return asPanel(QJMissileAttackLayer::create(index, serverId)); }

std::string whyNoMissile(int level, bool hasAirDefence) {
    const int opensAt = buildings().getFuDaoOpenLv();
    if (level <= Silo::getattackLv()) return lang("109510", Silo::getattackLv());
    if (hasAirDefence) return lang("109511");
    if (buildings().getMainCityLv() < opensAt) return lang("102118", opensAt);
    return Silo::siloLevel() > 0 ? "" : lang("missile_needs_silo", 1);
}

void aimMissileAt(int index, int serverId) {
    // It ends both the own defence and the own shield.
    const auto aim = [=] { askPastOwnShield([=] { openMissileAttack(index, serverId); }); };
    if (effectState().isRunning(stateIds::kAirDefence)) confirm(lang("109551"), aim);
    else aim();
}
