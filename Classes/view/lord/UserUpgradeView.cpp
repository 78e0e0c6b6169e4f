// A new level: what it brings, to be claimed by a tap. Of several levels each has its window, one after the other.
#include "Ext/GUI/ParticleController.h"
#include "Ext/LocalController.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/written.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/platform/SoundController.h"
#include "controller/social/FBUtilies.h"
#include "controller/social/sharing.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "lord.h"
#include "records/data.h"
#include "records/lord/levelRecords.h"
#include "records/social/notices.h"
#include "view/kit/kit.h"

static class UserUpgradeView* s_levelUp = nullptr;  // shown, or waiting for that

class UserUpgradeView : public PopupBaseView {
public:
    static UserUpgradeView* create() { return make<UserUpgradeView>(); }
    bool init() override {
        if (!load("UserUpgradeView", {common(15), dozizedo(28)})) return false;
        m_observers.on(notice::networkPostSent, [this] { m_afterShare.once(0.12f, [this] { collect(); }); });
        setModelLayerTouchCallback([this](Touch*) { collect(); });
        s_levelUp = this;
        return true;
    }
    ~UserUpgradeView() override {
        if (s_levelUp == this) s_levelUp = nullptr;
    }
    bool goesFirst() const override { return true; }

    void onShown() override {
        m_level = std::max(1, data().levelUpReward) + 1;
        const Dictionary &now = recordOf(m_level), &before = recordOf(m_level - 1);
        m_lvLabel->setString(std::to_string(m_level) + (m_level >= data().playerMaxK1 && data().playerMaxK1 > 0 ? lang("102183") : ""));
        m_powNumLabel->setString("+" + written::count(now.getInt("power") - before.getInt("power")));
        m_skillNumLabel->setString("+" + std::to_string(now.getInt("endowment") - before.getInt("endowment")));
        Rewards rewards;
        const std::string items = before.getString("level_item"), counts = before.getString("level_num");
        const auto ids = splitText(items, "|"), numbers = splitText(counts, "|");
        for (size_t i = 0; i < std::min(ids.size(), numbers.size()); ++i) rewards.push_back(Reward::item(toInt(ids[i]), toInt(numbers[i])));
        m_grid = RewardGrid::in(m_rewardlist, rewards, {.size = 96, .gap = 18, .centred = true});
        const Dictionary* share = sharing::record("level_up");
        m_likeNode->setVisible(share && share->getInt("ON") == 1 && player().level > 3);
        celebrate();
    }
    void onNewLogin() override {}
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override { collect(); }
    bool onBackKey() override {
        collect();
        return true;
    }

private:
    BIND_ALL(m_lvLabel, m_powNumLabel, m_skillNumLabel, m_rewardlist, m_LvAnimNode, m_hatAnimNode, m_aniNode, m_likeNode, m_fbShareBtn,
             onShareBtnClick);

    static const Dictionary& recordOf(int level) { return *LocalController::shared()->getObjectByKey(levelRecordId(level)); }

    void celebrate() {
        for (Node* label : {static_cast<Node*>(m_powNumLabel), static_cast<Node*>(m_skillNumLabel)})
            label->runAction(Sequence::create(
                ScaleTo::create(0.125f, 1.3f), ScaleTo::create(0.125f, 0.9f), ScaleTo::create(0.125f, 1.1f), ScaleTo::create(0.25f, 1)));
        m_sparks.once(0.15f, [this] {
            ParticleController::burst(m_LvAnimNode, "Capacity_", 3);
            ParticleController::burst(m_hatAnimNode, "LevelUp_", 9);
            sounds().playEffects("ui_levelup");
            for (int i = 0; i < 5; ++i) {
                const Size size = getContentSize();
                const Vec2 spot(float(data().getRand(40, int(size.width) - 40)),
                                float(data().getRand(int(size.height / 2), int(size.height) - 60)));
                runAction(callAfter(0.2f * float(i), [this, spot] { ParticleController::burst(this, "Fireworks_", 5, spot, 1000); }));
            }
        });
    }

    void collect() {
        if (std::exchange(m_isClaimed, true)) return;
        sounds().playEffects("ui_collect");
        m_grid->fly();
        if (player().level >= m_level) (new UserLevelRewardCommand(m_level))->sendAndRelease();
        closeSelf();
    }

    void onShareBtnClick() {
        const Dictionary* share = sharing::record("level_up");
        if (!share) return;
        m_fbShareBtn->setEnabled(false);
        m_busy.show(m_fbShareBtn);
        constexpr float kNoAnswer = 15;
        m_afterShare.once(kNoAnswer, [this] { collect(); });
        const auto text = [&](const char* key, const char* usual) { return share->getString(key, usual); };
        FBUtilies::fbPublishFeedDialog(lang(text("name", "105000")),
                                       lang(text("caption", "107088")),
                                       lang(text("linkDescription", "107087"), player().level),
                                       sharing::pageOf(*share),
                                       sharing::pictureOf(*share),
                                       1,
                                       share->getString("ref"));
        FBUtilies::appEventShareLog(
            std::to_string(player().serverId), player().level, buildings().getMainCityLv(), text("linkDescription", "107087"));
        FBUtilies::appEventLevelUp(player().level);
    }

    CCSafeObject<CCLabelVQ> m_lvLabel, m_powNumLabel, m_skillNumLabel;
    CCSafeObject<Node> m_rewardlist, m_LvAnimNode, m_hatAnimNode, m_aniNode, m_likeNode;
    CCSafeObject<ControlButton> m_fbShareBtn;
    CCSafeObject<RewardGrid> m_grid;
    int m_level = 2;
    bool m_isClaimed = false;
    Busy m_busy;
    Timer m_afterShare{this}, m_sparks{this};
    Observers m_observers{this};
};

PopupBaseView* makeLevelUpView() {
    const bool isDue = data().levelUpReward != -1 && data().levelUpReward < player().level;
    const bool waits = s_levelUp && !s_levelUp->isClosingNow();
    return waits || !isDue ? nullptr : UserUpgradeView::create();
}
