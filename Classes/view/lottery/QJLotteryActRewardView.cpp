// The range: nine targets, a shot at each for diamonds, and a row of what they gave. Multipliers count for the next real prize.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "controller/lottery/QJLotteryController.h"
#include "engine/scene/actions.h"
#include "lottery.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "view/kit/GainAnimations.h"
#include "view/kit/kit.h"
#include "view/store/store.h"
#include "view/tutorial/tutorial.h"

constexpr const char* kRangeGuide = "qj.lottery.act.Reward.view.flag";

class QJLotteryActRewardView : public PopupBaseView {
public:
    static QJLotteryActRewardView* create() { return make<QJLotteryActRewardView>(); }
    bool init() override {
        constexpr Sheets range{[](int, Node* node) { CCLoadSprite::autoDoResourceByPath("Lottery/Lottery.plist", node); }};
        if (!load("QJLotteryActRewardView", {itemIcons(), range})) return false;
        showBoard();
        m_observers.on(notice::resourcesChanged, [this] { showDiamonds(); });
        m_observers.on(notice::gainLanded, [this] { land(); });
        TapArea::over(m_addShoot, [] { getDiamonds(); });
        m_explains = luckyDraw().isGuide(kRangeGuide);  // the first shot ends that
        if (m_explains && m_targets[0]) {
            fireBorder(m_targets[0]);
            setGuideStep("9990030");
        }
        return true;
    }
    void onShown() override {
        setTitleName(lang("170089"));
        showDiamonds();
    }
    // An answer may have been lost: of a shot, of a new board, or of the end.
    void onNewLogin() override {
        if (luckyDraw().board.empty()) return toBoard();
        land();
        const bool isAskedToEnd = m_finishNotEnd->isVisible() && !luckyDraw().shots.empty();
        showBoard();
        if (isAskedToEnd) showSummary();
    }

    // With shots on it the board waits; without any, or when it is used up, the way leads back to it.
    bool onBackKey() override {
        if (luckyDraw().shots.empty()) {
            toBoard();
            return true;
        }
        if (isOver()) {
            endBoard();
            return true;
        }
        return false;
    }

private:
    BIND_ALL(m_contentNode, m_stripNode, m_rewardNode, m_dropNode, m_addShoot, m_cosNum, m_totalNum, m_endTrainBtn, m_finishNotEnd,
             m_notEnd_title_text, m_notEndShootList, m_cheersLabel, m_goOnBtn, m_notEndBtn, onViewRewards, onEndTrainBtnClick,
             onNotEndBtnClick, onGoOnClick);
    static bool isOver() { return luckyDraw().shots.size() >= kDrawPrizes; }

    void showDiamonds() {
        m_cosNum->setString(isOver() ? "-" : written::count(luckyDraw().getLotteryCost2()));
        m_totalNum->setString(written::count(data().resourceInfo.diamond));
        const auto& shots = luckyDraw().shots;
        // Multipliers alone would be lost.
        m_stripNode->setVisible(!shots.empty());
        m_endTrainBtn->setEnabled(shots.empty() ||
                                  !std::ranges::all_of(shots, [](const DrawShot& shot) { return shot.prize.multiplier() > 0; }));
    }

    void showBoard() {
        m_contentNode->removeAllChildren();
        m_rewardNode->removeAllChildren();
        m_targets = {};
        for (const DrawTarget& target : luckyDraw().targets()) addTarget(target);
        for (size_t i = 0; i < luckyDraw().shots.size(); ++i) fillSlot(i);
        m_finishNotEnd->setVisible(false);
        showDiamonds();
        if (isOver()) showSummary();
    }
    void addTarget(const DrawTarget& target) {
        if (std::ranges::count(luckyDraw().shots, target.position, &DrawShot::position)) return;
        Node* holder = Node::create();
        holder->setName("target " + std::to_string(target.position));
        holder->setPosition(Vec2(m_contentNode->getContentSize()) / 2 + target.place);
        holder->setScale(target.scale);
        Sprite* mount = CCLoadSprite::createSprite(target.hangs ? "shooting_ding.png" : "shooting_tui.png");
        mount->setPosition(0, -100);
        holder->addChild(mount);
        Sprite* disc = CCLoadSprite::createSprite("shooting01.png");
        holder->addChild(disc);
        TapArea::over(holder, {{-80, -80}, {160, 160}}, [this, position = target.position] { onTouchClick(position); });
        m_contentNode->addChild(holder);
        m_targets[target.position] = holder;
    }

    // --- a shot

    void onTouchClick(int position) {
        if (luckyDraw().isBusy() || !m_targets[position] || m_finishNotEnd->isVisible()) return;
        land();  // what still flies
        const int price = luckyDraw().getLotteryCost2();
        if (data().resourceInfo.diamond < price) askDiamonds("170101", lang("170102"), getDiamonds);
        else if (price == 0) fire(position);
        else askDiamonds("170193", written::count(price), live([this, position] { fire(position); }));
    }
    static void askDiamonds(const char* question, const std::string& button, std::function<void()> yes) {
        auto* answer = CallFunc::create(std::move(yes));
        YesNoDialog::open({.text = lang(question), .price = button, .priceIcon = "item870.png", .yes = answer});
    }
    void fire(int position) {
        CommandBase* request = luckyDraw().shoot(position);
        if (!request) return;
        request->busy(m_targets[position])->then(this, [this] { hit(); })->sendAndRelease();
    }

    void hit() {
        if (luckyDraw().shots.empty()) return;
        const DrawShot& shot = luckyDraw().shots.back();
        m_landing = int(luckyDraw().shots.size()) - 1;
        showDiamonds();
        const CCSafeObject<Node> target = std::exchange(m_targets[shot.position], nullptr);  // nobody shoots at it again
        if (!target) return land();
        fireBorder(target, false);
        for (const char* sparks : {"bachang_2", "bachang_3", "bachang_4"}) target->addChild(ParticleController::createParticle(sparks));
        target->runAction(Sequence::create(DelayTime::create(0.4f),
                                           ScaleTo::create(0.15f, target->getScaleX(), 0),
                                           CallAction::create([this, target = target.get()] { showPrize(target); })));
    }

    void showPrize(Node* target) {
        const Vec2 from = target->getPosition();
        target->removeFromParent();
        if (size_t(m_landing) >= luckyDraw().shots.size()) return;
        const DrawShot& shot = luckyDraw().shots[m_landing];
        const int factor = factorOf(luckyDraw().shots, m_landing);
        if (factor > 1) {
            constexpr long long kMostPieces = 10;
            m_dropNode->removeAllChildren();
            m_dropNode->addChild(DropSacrificeAnim::create(shot.prize.id,
                                                           int(std::min(shot.prize.count * factor, kMostPieces)),
                                                           m_rewardNode->convertToWorldSpace(slotPlace(m_landing))));
            ParticleController::burst(m_dropNode, "BCbeishujiangli_", 6);
            return;
        }
        Node* flying = makeDrawPrize(shot.prize, 90);
        flying->setName("flying prize");
        flying->setPosition(from);
        flying->setScale(0.1f);
        m_contentNode->addChild(flying);
        const Vec2 end = m_contentNode->convertToNodeSpace(m_rewardNode->convertToWorldSpace(slotPlace(m_landing)));
        flying->runAction(Sequence::create(ScaleTo::create(0.2f, 1),
                                           DelayTime::create(0.2f),
                                           MoveTo::create(0.4f, end),
                                           ScaleTo::create(0.1f, 0.6f),
                                           CallAction::create([this] { land(); })));
    }

    // Puts the last prize into its place, wherever it is on its way.
    void land() {
        if (m_landing < 0) return;
        const int shot = std::exchange(m_landing, -1);
        if (Node* flying = m_contentNode->getChildByName("flying prize")) flying->removeFromParent();
        m_dropNode->removeAllChildren();
        fillSlot(shot);
        if (std::exchange(m_explains, false)) setGuideStep("9990040");
        luckyDraw().endGuide(kRangeGuide);
        if (isOver()) showSummary();
    }

    Vec2 slotPlace(int shot) const {
        const Size room = m_rewardNode->getContentSize();
        return {room.width / kDrawPrizes * (float(shot) + 0.5f), room.height / 2};
    }
    void fillSlot(size_t shot) {
        if (shot >= luckyDraw().shots.size()) return;  // a new login may know of fewer
        Node* prize = makeDrawPrize(luckyDraw().shots[shot].prize, 62, factorOf(luckyDraw().shots, shot));
        prize->setName("won " + std::to_string(shot));
        prize->setPosition(slotPlace(int(shot)));
        m_rewardNode->addChild(prize);
    }

    // --- the end

    void showSummary() {
        Rewards won;
        const auto& shots = luckyDraw().shots;
        for (size_t i = 0; i < shots.size(); ++i)
            if (!shots[i].prize.multiplier()) won.push_back(shots[i].prize.reward(factorOf(shots, i)));
        const GridLook look{.size = 96, .gap = 40, .centred = true, .item = {.named = true}};
        const float width = m_notEndShootList->getContentSize().width;
        resizeOnPlate(m_notEndShootList->getParent(), m_notEndShootList, RewardGrid::heightOf(won.size(), width, look));
        RewardGrid::in(m_notEndShootList, won, look);
        m_notEnd_title_text->setString(lang(isOver() ? "170113" : "170103"));
        m_cheersLabel->setString(lang(isOver() ? "170115" : "170156"));
        m_goOnBtn->setVisible(!isOver());
        if (isOver()) m_notEndBtn->setPositionX(m_notEndBtn->getParent()->getContentSize().width / 2);
        m_finishNotEnd->setVisible(true);
    }
    void onEndTrainBtnClick() {
        land();
        if (luckyDraw().shots.empty()) return toBoard();
        showSummary();
    }
    void onNotEndBtnClick() { endBoard(); }
    void onGoOnClick() { m_finishNotEnd->setVisible(false); }
    void endBoard() {
        if (CommandBase* request = luckyDraw().endBoard()) request->then(this, [this] { toBoard(); })->sendAndRelease();
    }
    void toBoard() {
        luckyDraw().endGuide(kRangeGuide);
        closeSelf();
        openDrawBoard();
    }
    void onViewRewards() { openDrawPrizes(); }

    static void getDiamonds() {
        constexpr int kLeastGold = 10;
        if (player().gold < kLeastGold) return void(YesNoDialog::gotoPayTips());
        Dictionary* params = Dictionary::create();
        params->set("cost", luckyDraw().getLotteryCost2());
        openUseTool("qj.lottery.buy", params);
    }

    std::array<CCSafeObject<Node>, kDrawPrizes> m_targets;
    int m_landing = -1;  // the shot whose prize is on its way
    bool m_explains = false;
    CCSafeObject<Node> m_contentNode, m_stripNode, m_rewardNode, m_dropNode, m_addShoot, m_finishNotEnd, m_notEndShootList;
    CCSafeObject<CCLabelVQ> m_cosNum, m_totalNum, m_notEnd_title_text, m_cheersLabel;
    CCSafeObject<ControlButton> m_endTrainBtn, m_goOnBtn, m_notEndBtn;
    Observers m_observers{this};
};

PopupBaseView* openDrawRange() { return luckyDraw().board.empty() ? openDrawBoard() : asPanel(QJLotteryActRewardView::create()); }
