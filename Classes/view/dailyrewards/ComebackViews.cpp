// Rewards for those who come back: what was put aside for them, and the welcome draw.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/utils/written.h"
#include "commands/Request.h"
#include "controller/events/GCMRewardController.h"
#include "controller/lord/GeneralManager.h"
#include "dailyrewards.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "view/kit/kit.h"

namespace {

std::string written(const std::string& text) { return hasText(text) ? lang(text) : text; }

class GCMRewardView : public PopupBaseView {
public:
    static GCMRewardView* create() { return make<GCMRewardView>(); }
    bool init() override { return !rewards().empty() && load("GCMRewardView", {itemIcons()}); }
    void onShown() override { updateInfo(m_index); }
    void onNewLogin() override { updateInfo(m_index); }

private:
    BIND_ALL(m_rewardBtn, m_leftBtn, m_rightBtn, m_rewardTitle, m_rewardContent, m_rewardNode, onCloseClick, onRewardClick, onLeftBtnClick,
             onRightBtnClick);
    static const std::vector<GCMRewardInfo>& rewards() { return gcmRewards().waiting; }
    void updateInfo(int index) {
        if (rewards().empty()) return closeSelf();
        m_index = std::clamp(index, 0, int(rewards().size()) - 1);
        m_leftBtn->setVisible(m_index > 0);
        m_rightBtn->setVisible(m_index + 1 < int(rewards().size()));
        const GCMRewardInfo& reward = rewards()[m_index];
        m_rewardTitle->setString(written(reward.title));
        m_rewardContent->setString(written(reward.contents));
        RewardGrid::in(m_rewardNode, reward.reward, {.size = 96, .gap = 24, .centred = true, .item = {.named = true}});
    }
    void onCloseClick() { closeSelf(); }
    void onLeftBtnClick() { updateInfo(m_index - 1); }
    void onRightBtnClick() { updateInfo(m_index + 1); }
    void onRewardClick() {
        GCMRewardController::getInstance()
            ->sendReward(rewards()[m_index].actId)
            ->busy(m_rewardBtn)
            ->then(this,
                   [this] {
                       updateInfo(m_index);
                       popups().waitForPause();  // whoever taps on hasn't read the next one
                   })
            ->sendAndRelease();
    }

    CCSafeObject<ControlButton> m_rewardBtn, m_leftBtn, m_rightBtn;
    CCSafeObject<CCLabelVQ> m_rewardTitle, m_rewardContent;
    CCSafeObject<Node> m_rewardNode;
    int m_index = 0;
};

// --- the welcome draw

constexpr int kReels = 4, kSymbols = 5;
constexpr float kSymbolHeight = 188;
constexpr struct {
    const char *picture, *name;  // the picture has the symbol's number
    int firstPicture;
    float height;  // 0: as it is
} reelLooks[kReels] = {{"login_reward_gold_{}.png", "102351", 1, 108},
                       {"login_reward_silver_{}.png", "107512", 1, 108},
                       {"login_reward_card_{}.png", "102353", 1, 108},
                       {"loginReward_multiple_{}.png", "welcome_draw_times", 1, 0}};

class LotteryItem : public Node {
public:
    static LotteryItem* create(int reel, int symbol) { return createNode<LotteryItem>(reel, symbol); }
    using Node::init;
    bool init(int reel, int symbol) {
        const auto& look = reelLooks[reel];
        const auto add = [this](const std::string& frame, Vec2 place) {
            Sprite* part = CCLoadSprite::createSprite(frame);
            part->setPosition(place);
            addChild(part);
            return part;
        };
        add("loginReward_bg_item.png", {75, kSymbolHeight / 2});
        add(fmt::format("loginReward_color_{}.png", symbol), {75, 110});
        Sprite* picture = add(fmt::format(fmt::runtime(look.picture), symbol + look.firstPicture), {75, 110});
        if (look.height > 0) CCCommonUtils::setSpriteMaxSize(picture, look.height, true);
        m_name = lang(look.name);
        m_label = addText(this, "m_label", {75, 25}, {.font = 20, .color = palette::amber, .anchor = 0.5f, .max = 140});
        return true;
    }
    void setAmount(int amount) { m_label->setString(written::joined(written::count(amount), m_name)); }

private:
    std::string m_name;
    CCSafeObject<CCLabelVQ> m_label;
};

// Speeds up, goes round at least twelve symbols, slows down and stops on the one that was drawn.
struct Reel {
    CCSafeObject<LotteryItem> symbols[kSymbols];
    float delay = 0, position = 4 * kSymbolHeight, speed = 0, stop = 0;
    bool isTurning = false;

    void start(int symbol, float after) {
        delay = after;
        speed = 0;
        position = std::fmod(position, kSymbols * kSymbolHeight);
        stop = float(symbol + 3 * kSymbols) * kSymbolHeight;
        isTurning = true;
    }
    void turn(float seconds) {
        constexpr float kGain = 564, kFast = 564, kSlow = 188, kBraking = (kFast * kFast - kSlow * kSlow) / 2 / kGain + kSlow;
        const float waited = std::min(delay, seconds);
        delay -= waited;
        seconds -= waited;
        if (!isTurning || seconds <= 0) return;
        const float aim = position < stop - kBraking ? kFast : kSlow;
        speed = speed < aim ? std::min(aim, speed + kGain * seconds) : std::max(aim, speed - kGain * seconds);
        position += speed * seconds;
        if (position >= stop) {
            position = stop;
            isTurning = false;
        }
    }
    void place(float x) const {
        for (int i = 0; i < kSymbols; ++i) {
            const float turn = kSymbols * kSymbolHeight;
            float y = std::fmod(float(i) * kSymbolHeight - std::fmod(position, turn) + turn, turn);
            if (y > turn - kSymbolHeight) y -= turn;
            symbols[i]->setPosition(x, y);
            symbols[i]->setVisible(y > -kSymbolHeight && y < kSymbolHeight * 2);
        }
    }
};

class LoginRewardView : public PopupBaseView {
public:
    static LoginRewardView* create() { return make<LoginRewardView>(); }
    bool init() override {
        if (!load("LoginRewardView", {common(12)})) return false;
        for (int reel = 0; reel < kReels; ++reel)
            for (int symbol = 0; symbol < kSymbols; ++symbol)
                m_nodeLotteryCell->addChild(m_reels[reel].symbols[symbol] = LotteryItem::create(reel, symbol));
        placeReels();
        closeOutside(m_nodeLotteryView);
        closeWithout([this] { return m_isDrawn || data().loginAwardAvailable; });
        CCCommonUtils::setButtonTitle(m_btnLottery, lang("login_draw_start"));
        return true;
    }

protected:
    // The server has paid before the reels stop, whatever becomes of the window. Its answer may even be lost.
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        postNotification(notice::resourcesChanged);
    }

private:
    BIND_ALL(m_nodeLotteryView, m_nodeLotteryCell, m_btnLottery, keypressedBtnLottery);
    void placeReels() {
        const float step = m_nodeLotteryCell->getContentSize().width / kReels;
        for (int reel = 0; reel < kReels; ++reel) m_reels[reel].place(step * (reel + 0.5f) - 75);
    }
    void keypressedBtnLottery() {
        if (m_isDrawn) return closeSelf();
        if (!data().loginAwardAvailable) return toast("login_draw_over");
        CommandBase* request = Request::make("loginAward.receive");
        request->onReply([](const Dictionary& reply) {
            data().loginAwardAvailable = false;
            for (auto [reel, total] : {std::pair("1", &player().gold), {"2", &data().resourceInfo.silver}})
                if (const Dictionary* won = reply.getDictionary(reel); won && won->has("total")) *total = won->getInt("total");
            if (const Dictionary* third = reply.getDictionary("3"))
                eachDictionary(third->getArray("gens"), [](const Dictionary& general) { generals().addGeneral(general); });
        });
        request->withHint()->busy(m_btnLottery)->then(this, [this](const Dictionary& reply) { spin(reply); })->sendAndRelease();
    }
    void spin(const Dictionary& reply) {
        m_isDrawn = true;
        for (int reel = 0; reel < kReels; ++reel) {
            const Dictionary* drawn = reply.getDictionary(std::to_string(reel + 1));
            if (!drawn) continue;
            if (const Array* amounts = drawn->getArray("values"))
                for (int symbol = 0; symbol < std::min(kSymbols, int(amounts->count())); ++symbol)
                    m_reels[reel].symbols[symbol]->setAmount(amounts->getInt(symbol));
            m_reels[reel].start(std::clamp(drawn->getInt("type") - 1, 0, kSymbols - 1), float(reel) * 0.15f);
        }
        m_btnLottery->setEnabled(false);
        scheduleUpdate();
    }
    void update(float seconds) override {
        for (Reel& reel : m_reels) reel.turn(seconds);
        placeReels();
        if (std::ranges::any_of(m_reels, &Reel::isTurning)) return;
        unscheduleUpdate();
        CCCommonUtils::setButtonTitle(m_btnLottery, lang("101274"));
        m_btnLottery->setEnabled(true);
    }

    CCSafeObject<Node> m_nodeLotteryView, m_nodeLotteryCell;
    CCSafeObject<ControlButton> m_btnLottery;
    Reel m_reels[kReels];
    bool m_isDrawn = false;
};
}

PopupBaseView* makePushRewards() { return GCMRewardView::create(); }
PopupBaseView* makeWelcomeDraw() { return LoginRewardView::create(); }
PopupBaseView* openPushRewards() { return asDialog(GCMRewardView::create()); }
PopupBaseView* openWelcomeDraw() { return asDialog(LoginRewardView::create()); }
bool isWelcomeDrawOpen() {
    const auto* draw = dynamic_cast<LoginRewardView*>(popups().getCurrentPopupView());
    return draw && !draw->isClosingNow();
}
