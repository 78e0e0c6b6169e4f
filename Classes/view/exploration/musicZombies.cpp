// The two small zombies of the HUD who dance to a radio. One counts down to the next supplies, the other leads to the city's defence.
#include "Ext/GUI/CCVQTouchNode.h"
#include "Ext/GUI/levels.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "controller/dailyrewards/PortActController.h"
#include "exploration.h"
#include "records/dailyrewards/notices.h"
#include "scene/battle/ScriptedBattles.h"
#include "scene/cropscene/CityGuide.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/dailyrewards/dailyrewards.h"
#include "view/hud/hudKit.h"
#include "view/kit/kit.h"
#include "view/stages/defence.h"

namespace {

class MusicZombie : public CCVQTouchNode, public LayoutView {
public:
    using CCVQTouchNode::init;
    bool init(const char* layout) {
        setTouchClick(true);
        setTouchEnabled(true);
        return load(layout, {common(32)});
    }
    bool onTouchBegan(Touch* touch, Event*) override {
        const UIComponent* hud = UIComponent::getInstance();
        return !hud::isWindowOpen() && !(hud && hud->getSanBuQuShowed()) && CCCommonUtils::isTotalVisible(this) &&
               hud::sceneId() != kWorldScene && isTouchInside(m_icon, touch);
    }
    void onTouchEnded(Touch* touch, Event*) override {
        if (isTouchInside(m_icon, touch)) onClickNode();
    }

protected:
    virtual void onClickNode() = 0;
    CCSafeObject<Node> m_icon;
};

class QJMusicZombieIcon : public MusicZombie {
public:
    static QJMusicZombieIcon* create() { return make<QJMusicZombieIcon>("QJMusicZombieIcon"); }
    void onEnter() override {
        MusicZombie::onEnter();
        m_observers.on(notice::cargoTimeChanged, [this] { restart(); });
        m_battleTick.every(0.1f, [] { playCargoBattleOn(); });
        restart();
    }

private:
    BIND_ALL(m_icon, m_effectNode, m_timeSprite, m_timeLabel);
    static int secondsLeft() { return std::max(0, portActs().cargoRewardTime - int(data().getTimeStamp())); }

    void restart() {
        m_left = -1;
        m_timeSprite->setVisible(true);
        m_effectNode->setVisible(false);
        play("unloop");
        m_tick.every(1, [this] { count(); });
        count();
    }
    void count() {
        const int left = secondsLeft();
        if (left == 0 && m_left == 0) {
            m_effectNode->setVisible(true);
            m_timeSprite->setVisible(false);
            play("loop");
            return m_tick.stop();
        }
        m_timeLabel->setString(written::countdown(m_left = left));
    }

    // A window stops the battle around the supplies' crate. With this icon there it goes on.
    static void playCargoBattleOn() {
        DozizedoScene* city = DozizedoScene::shown();
        if (!city || !hud::isWindowOpen() || !city->part<CityGuide>().isInCargoBattle) return;
        for (Node* battle : city->part<CityGuide>().getBattleLayer()->getChildren())
            if (auto* cargo = dynamic_cast<BattleCargoSceneNew*>(battle)) return cargo->onEnterFrame();
    }

    void onClickNode() override {
        const Dictionary* rule = CCCommonUtils::getDictionaryData("new_player_guide_settings", "music_zombie_base_level", 6);
        if (secondsLeft() > 0 || (DozizedoScene::shown() && hud::mainLevel() > rule->getInt("k1", 6))) openSupplies();
    }

    CCSafeObject<Node> m_effectNode, m_timeSprite;
    CCSafeObject<CCLabelVQ> m_timeLabel;
    int m_left = -1;
    Observers m_observers{this};
    Timer m_tick{this}, m_battleTick{this};
};

class QJMusicZombieIcon2 : public MusicZombie {
public:
    static QJMusicZombieIcon2* create() { return make<QJMusicZombieIcon2>(); }
    using MusicZombie::init;
    bool init() override {
        if (!MusicZombie::init("QJMusicZombieIcon2")) return false;
        m_title->setString(lang("191007"));
        play("loop");
        return true;
    }

private:
    BIND_ALL(m_icon, m_title);
    void onClickNode() override {
        goToDefence();
        tellGuide("UI_musicZombie");
    }
    CCSafeObject<CCLabelVQ> m_title;
};
}

Node* makeMusicZombie() { return QJMusicZombieIcon2::create(); }

bool showMusicZombie() {
    constexpr const char* kName = "musicZombie";
    Node* level = levelNode(kHudLevel);
    if (!level || !DozizedoScene::shown()) return false;
    if (Node* shown = level->getChildByName(kName)) shown->removeFromParent();
    Node* icon = QJMusicZombieIcon::create();
    icon->setName(kName);
    icon->setPosition(window().width - 78, window().height * 0.45f);
    level->addChild(icon);
    return true;
}
