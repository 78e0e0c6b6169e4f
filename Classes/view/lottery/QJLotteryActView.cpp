// The lucky draw's board: nine prizes, a new board for gold, and the way to the range. Also a board to look at and to share.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/dailyReset.h"
#include "Ext/utils/written.h"
#include "commands/chat/ChatCommands.h"
#include "controller/core/GameController.h"
#include "controller/lottery/QJLotteryController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "lottery.h"
#include "records/chat/chatPosts.h"
#include "records/data.h"
#include "records/lottery/notices.h"
#include "view/kit/kit.h"
#include "view/tutorial/tutorial.h"

constexpr const char *kBoardGuide = "qj.lottery.actview.flag", *kAskedUntil = "LOTTERYACT_REFRESH_TIP";

Node* makeDrawPrize(const DrawPrize& prize, float size, int factor) {
    if (!prize.multiplier()) return ItemCell::create(prize.reward(factor), size);
    constexpr int kRed = 5;
    Node* cell = Node::create();
    cell->addChild(
        CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(CCCommonUtils::getToolBgByColor(kRed), true), int(size), true));
    auto* label = CCLabelVQBMFont::create(written::times(prize.multiplier()), "pve_fnt_boss.fnt");
    label->setAnchorPoint(kAnchorMiddle);
    label->setScale(std::min(1.f, size * 0.8f / label->getContentSize().width));
    cell->addChild(label);
    TapArea::over(cell, {Vec2(size, size) / -2, {size, size}}, [cell, size, id = prize.id] {
        showTipAt(cell, size, std::to_string(id), lang("170116"), lang("170105"));
    });
    return cell;
}

class QJLotteryActCell : public Node, public LayoutView {
public:
    static QJLotteryActCell* create(const DrawCell& prize, bool turnsOver) { return make<QJLotteryActCell>(prize, turnsOver); }
    using Node::init;
    bool init(const DrawCell& prize, bool turnsOver) {
        if (!load("QJLotteryActCell")) return false;
        const DrawPrize shown{prize.id, prize.count};
        putInMiddle(m_iconNode, makeDrawPrize(shown, 96), "prize");
        m_daojuName->setString(prize.isWon ? lang("170094") : shown.multiplier() ? lang("170116") : rewardName(shown.reward()));
        m_layerColor->setVisible(prize.isWon);
        m_stepNode->setVisible(prize.shot > 0);
        m_stepLabel->setString(lang("170160", prize.shot));
        m_ani->setVisible(turnsOver);
        if (turnsOver) m_ani->runAction(Sequence::create(DelayTime::create(0.35f), ScaleTo::create(0.35f, 0, 1), Hide::create()));
        return true;
    }

private:
    BIND_ALL(m_iconNode, m_daojuName, m_layerColor, m_stepNode, m_stepLabel, m_ani);
    CCSafeObject<Node> m_iconNode, m_layerColor, m_stepNode, m_ani;
    CCSafeObject<CCLabelVQ> m_daojuName, m_stepLabel;
};

void showDrawCells(Node* list, const std::vector<DrawCell>& cells, bool turnsOver) {
    list->removeAllChildren();
    const Size room = list->getContentSize();
    for (size_t i = 0; i < cells.size(); ++i) {
        Node* cell = QJLotteryActCell::create(cells[i], turnsOver);
        cell->setName("prize " + std::to_string(i));
        cell->setPosition(float(i % 3) * room.width / 3, room.height - float(i / 3 + 1) * room.height / 3);
        list->addChild(cell);
    }
}

static std::vector<DrawCell> ownCells() {
    std::vector<DrawCell> cells;
    const std::vector<int> orders = luckyDraw().wonBy();
    for (const DrawTarget& target : luckyDraw().targets()) {
        const DrawPrize& prize = luckyDraw().board[target.position];
        cells.push_back({prize.id, prize.count, orders[target.position] > 0});
    }
    return cells;
}

// --- the board

class QJLotteryActView : public PopupBaseView {
public:
    static QJLotteryActView* create() { return make<QJLotteryActView>(); }
    bool init() override {
        if (!load("QJLotteryActView", {itemIcons()})) return false;
        m_observers.on(notice::lotteryChanged, [this] {
            refresh(true);
            popups().waitForPause();  // the next one costs more
        });
        return true;
    }
    void onShown() override {
        setTitleName(lang("170089"));
        const bool isFirst = luckyDraw().isGuide(kBoardGuide);
        refresh(isFirst);
        if (isFirst) startGuide();
    }

private:
    BIND_ALL(m_listNode, m_desLabel, m_infoTTF, m_refreshTime, m_refreshBtn, m_breakBtn, onRefreshBtnClick, onBreakBtnClick);

    void refresh(bool turnsOver) {
        const std::vector<DrawCell> cells = ownCells();
        showDrawCells(m_listNode, cells, turnsOver);
        m_desLabel->setString(lang(cells.empty() ? "170112" : "170090"));
        m_breakBtn->setEnabled(!cells.empty());
        showPrice();
    }
    void showPrice() {
        const int price = luckyDraw().getLotteryCost1();
        m_infoTTF->setString(price > 0 ? written::count(price) : lang("170110"));
        m_refreshTime->setString("");
        m_free.stop();
        if (price > 0)
            m_free.start([this](int left) { m_refreshTime->setString(lang("170097", written::countdown(left))); },
                         data().changeTime(nextDailyReset()),
                         [this] { showPrice(); });
    }

    void onRefreshBtnClick() {
        const int price = luckyDraw().getLotteryCost1();
        if (player().gold < price) return void(YesNoDialog::gotoPayTips());
        const std::string today = CC_ITOA(nextDailyReset());
        if (price < 1 || settings().getStringForKey(kAskedUntil) == today) return draw();
        askGold("170111", price, [this, today] {
            settings().setStringForKey(kAskedUntil, today);
            settings().flush();
            draw();
        });
    }
    void draw() {
        if (CommandBase* request = luckyDraw().startLottery()) request->sendAndRelease();
    }
    void onBreakBtnClick() {
        closeSelf();
        openDrawRange();
    }

    void startGuide() {
        luckyDraw().endGuide(kBoardGuide);
        m_light.once(1, [this] {
            fireBorder(m_breakBtn);
            setGuideStep("9990010");
        });
    }

    CCSafeObject<Node> m_listNode;
    CCSafeObject<CCLabelVQ> m_desLabel, m_infoTTF, m_refreshTime;
    CCSafeObject<ControlButton> m_refreshBtn, m_breakBtn;
    Countdown m_free{this};
    Timer m_light{this};
    Observers m_observers{this};
};

PopupBaseView* openDrawBoard() { return asPanel(QJLotteryActView::create()); }
PopupBaseView* openLuckyDraw() { return luckyDraw().shots.empty() ? openDrawBoard() : openDrawRange(); }

// --- to look at, and to share

class QJLotteryShareConfirmView : public PopupBaseView {
public:
    static QJLotteryShareConfirmView* create() { return make<QJLotteryShareConfirmView>(); }
    bool init() override {
        if (!load("QJLotteryShareConfirmView")) return false;
        const bool hasShots = !luckyDraw().shots.empty();
        m_desLabel->setString(lang(hasShots ? "170154" : "170151"));
        m_allShareBtn->setEnabled(hasShots);
        m_kingShareBtn->setEnabled(hasShots);
        closeOutside(m_touchNode);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_desLabel, m_allShareBtn, m_kingShareBtn, onClickAllSharBtn, onClickKingShareBtn, onCloseClick);
    static void report(const char* what) { game().callJWApi(std::string("action=lottery_share_") + what); }
    void share(const char* channel, const char* what) {
        auto* request = new CountryChatCommand(channel, lang("170155"), chatPost::lottery, "", "170155");
        request->with("lotteryInfo", luckyDraw().shareText());
        request->then([what](const Dictionary&) { report(what); });
        request->sendAndRelease();
        closeSelf();
    }
    void onClickAllSharBtn() {
        report("alliance_click");
        if (player().isInAlliance()) return share("al.msg", "alliance");
        tell("170157");
        closeSelf();
    }
    void onClickKingShareBtn() { share("chat.country", "king"); }
    void onCloseClick() { closeSelf(); }

    CCSafeObject<Node> m_touchNode;
    CCSafeObject<CCLabelVQ> m_desLabel;
    CCSafeObject<ControlButton> m_allShareBtn, m_kingShareBtn;
};

class QJLotteryActShowView : public PopupBaseView {
public:
    static QJLotteryActShowView* create(const std::vector<DrawCell>& cells, bool isOwn) { return make<QJLotteryActShowView>(cells, isOwn); }
    using PopupBaseView::init;
    bool init(const std::vector<DrawCell>& cells, bool isOwn) {
        if (!load("QJLotteryActShowView", {itemIcons()})) return false;
        showDrawCells(m_listNode, cells);
        m_isOwn = isOwn;
        if (isOwn) closeWithout([] { return !luckyDraw().board.empty(); });
        m_ShareBtn->setVisible(isOwn && luckyDraw().shareOpen);
        if (!m_ShareBtn->isVisible()) resizeOnPlate(m_bg, m_ShareBtn, 0);
        closeOutside(m_bg);
        return true;
    }
    void onNewLogin() override {
        if (m_isOwn) showDrawCells(m_listNode, ownCells());
    }

private:
    BIND_ALL(m_bg, m_listNode, m_ShareBtn, onCloseClick, onClickShareBtn);
    void onCloseClick() { closeSelf(); }
    void onClickShareBtn() { openDialog(QJLotteryShareConfirmView::create()); }
    bool m_isOwn = false;
    CCSafeObject<Node> m_bg, m_listNode, m_ShareBtn;
};

PopupBaseView* openDrawPrizes() { return asDialog(QJLotteryActShowView::create(ownCells(), true)); }
PopupBaseView* openShareQuestion() { return asDialog(QJLotteryShareConfirmView::create()); }

// "id,count,place,shot;" nine times; what others wrote may be anything.
PopupBaseView* openSharedDraw(const std::string& info) {
    std::vector<DrawCell> cells(kDrawPrizes);
    int found = 0;
    for (std::string_view entry : splitText(info, ";")) {
        const auto parts = splitText(entry, ",");
        const int place = parts.size() < 4 ? -1 : toInt(parts[2]);
        if (place < 0 || place >= kDrawPrizes) continue;
        const int shot = std::clamp(toInt(parts[3]), 0, kDrawPrizes);
        const DrawPrize prize{toInt(parts[0]), std::max(1, toInt(parts[1]))};
        const bool isKnown = prize.multiplier() || !rewardName(prize.reward()).empty();
        if (!isKnown) continue;
        cells[place] = {prize.id, prize.count, shot > 0, shot};
        ++found;
    }
    if (found == kDrawPrizes) return asDialog(QJLotteryActShowView::create(cells, false));
    toast("lottery_shared_odd");
    return nullptr;
}
