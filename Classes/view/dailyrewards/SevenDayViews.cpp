// The seven days: a page for each package, and the ring of prizes.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/RollingText.h"
#include "Ext/GUI/game/Carousel.h"
#include "Ext/utils/written.h"
#include "controller/chat/ChatController.h"
#include "controller/dailyrewards/SevenDayController.h"
#include "controller/payment/PayController.h"
#include "dailyrewards.h"
#include "engine/base/random.h"
#include "engine/scene/actions.h"
#include "records/chat/chatPosts.h"
#include "records/dailyrewards/notices.h"
#include "records/data.h"
#include "view/kit/kit.h"

namespace {

constexpr int kPlaces = 10;

// --- the prize that was drawn

class SevenDayRewardView : public PopupBaseView {
public:
    static SevenDayRewardView* create() { return make<SevenDayRewardView>(); }
    bool init() override {
        if (!load("SevenDayConsumptionPopUp", {common(12), itemIcons()})) return false;
        closeOutside(m_touchNode);
        m_prize = sevenDays().lastLottery;
        icon(m_iconNode, m_prize.icon + ".png", 100);
        m_nameLab->setString(lang(m_prize.name) + (m_prize.count > 1 ? " " + written::times(m_prize.count) : ""));
        m_tipsLab->setString(lang(m_prize.description));
        // With the State it is shared without a choice.
        m_withAlliance = (sevenDays().canShare & 1) && player().isInAlliance();
        m_withState = sevenDays().canShare & 2;
        m_shareNode1->setVisible(m_withAlliance);
        TapArea::over(m_shareNode1, [this] { m_shareSpr1->setVisible(m_withAlliance = !m_withAlliance); });
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_iconNode, m_nameLab, m_tipsLab, m_shareNode1, m_shareSpr1, onClickClose, onAgainClick);
    void onClickClose() { closeSelf(); }
    void onAgainClick() {
        if (m_withAlliance)
            chats().sendCountryChat(lang("79010316") + lang(m_prize.name) + lang("79010317"), chatChannel::alliance, chatPost::sevenDays);
        if (m_withState) sevenDays().shareWithState(m_prize.id);
        closeSelf();
    }
    SevenLotteryData m_prize;
    bool m_withAlliance = false, m_withState = false;
    CCSafeObject<Node> m_touchNode, m_iconNode, m_shareNode1, m_shareSpr1;
    CCSafeObject<CCLabelVQ> m_nameLab, m_tipsLab;
};

// --- the ring

class SevenDayRewardCell : public Node, public LayoutView {
public:
    static SevenDayRewardCell* create(const SevenLotteryData& prize) { return make<SevenDayRewardCell>(prize); }
    using Node::init;
    bool init(const SevenLotteryData& prize) {
        if (!load("SevenDayRewardCell")) return false;
        constexpr int grounds[] = {11, 11, 13, 14, 12};  // by colour
        const int ground = grounds[prize.color >= 1 && prize.color <= 4 ? prize.color : 0];
        m_IconBg->setSpriteFrame(CCLoadSprite::loadResource(fmt::format("u_SevenDayRewardBg{}.png", ground)));
        icon(m_iconImage, prize.icon + ".png", 74);
        m_iconNum->setString(prize.count > 1 ? written::count(prize.count) : "");
        TapArea::over(this, [this, prize] { showTipAt(this, getContentSize().height, "", lang(prize.name), lang(prize.description)); });
        return true;
    }

private:
    BIND_ALL(m_IconBg, m_iconImage, m_iconNum);
    CCSafeObject<Sprite> m_IconBg;
    CCSafeObject<Node> m_iconImage;
    CCSafeObject<CCLabelVQ> m_iconNum;
};

// A light that goes round while the server draws, then slows down and stops on the prize.
class PrizeRing {
public:
    explicit PrizeRing(Node* owner) : m_step(owner) {}
    void make(const std::vector<Node*>& places, const std::vector<SevenLotteryData>& prizes) {
        m_places = places;
        m_prizes = prizes;
        for (size_t i = 0; i < std::min(places.size(), prizes.size()); ++i) places[i]->addChild(SevenDayRewardCell::create(prizes[i]));
    }
    bool isWhole() const { return m_places.size() == kPlaces && m_prizes.size() >= kPlaces; }
    void start() {
        m_light = LayerColor::create({255, 255, 255, 100});
        m_light->setContentSize(m_places[0]->getContentSize());
        m_place = randomInt(0, 7);
        m_delay = 0.03f;
        m_stop.clear();
        step();
    }
    void stopAt(const std::string& prize, std::function<void()> stopped) {
        m_stop = prize;
        m_stopped = std::move(stopped);
        if (std::ranges::none_of(m_prizes, [&](auto& each) { return each.id == prize; })) finish();  // none of these
    }
    void stop() {
        m_step.stop();
        if (m_light) m_light->removeFromParent();
        m_light = nullptr;
    }

private:
    void step() {
        constexpr float kSlowest = 0.25f;
        m_place = (m_place + 1) % kPlaces;
        m_light->removeFromParent();
        m_places[m_place]->addChild(m_light, 9);
        if (!m_stop.empty()) m_delay = std::min(kSlowest, m_delay + 0.02f);
        if (m_delay >= kSlowest && m_prizes[m_place].id == m_stop) return m_step.once(0.4f, [this] { finish(); });
        m_step.once(m_delay, [this] { step(); });
    }
    void finish() {
        stop();
        if (auto stopped = std::exchange(m_stopped, nullptr)) stopped();
    }
    std::vector<Node*> m_places;
    std::vector<SevenLotteryData> m_prizes;
    CCSafeObject<LayerColor> m_light;
    Timer m_step;
    int m_place = 0;
    float m_delay = 0;
    std::string m_stop;
    std::function<void()> m_stopped;
};

// --- the window

class SevenDayNewCell2 : public Node, public LayoutView {  // a day's page
public:
    static SevenDayNewCell2* create(const SevenDayItem& day, int number, Size size) { return make<SevenDayNewCell2>(day, number, size); }
    using Node::init;
    bool init(const SevenDayItem& day, int number, Size size) {
        if (!load("SevenDayNewCell2")) return false;
        Node* root = m_listNode->getParent();
        setContentSize(size);
        m_indexLabel->setString(lang(std::to_string(8000002 + number)));
        RewardGrid::in(m_listNode, day.rewards, {.size = 92, .gap = 30, .centred = true, .item = {.named = true}});
        // In the middle of a tall screen, with the crate itself above.
        if (!root) return true;
        constexpr float kCrate = 240;
        const bool hasCrate = size.height > root->getContentSize().height + kCrate;
        root->setPositionY((size.height - root->getContentSize().height - (hasCrate ? kCrate : 0)) / 2);
        if (!hasCrate) return true;
        Node* crate = Node::create();
        crate->setPosition(size.width / 2, root->getPositionY() + root->getContentSize().height + kCrate / 2);
        addChild(crate);
        icon(crate, "Commond7_5_9_open.png", kCrate - 30);
        return true;
    }

private:
    BIND_ALL(m_indexLabel, m_listNode);
    CCSafeObject<CCLabelVQ> m_indexLabel;
    CCSafeObject<Node> m_listNode;
};

class SevenDayNewView : public PopupBaseView {
public:
    static SevenDayNewView* create() { return make<SevenDayNewView>(); }
    bool init() override {
        if (!load("SevenDayNewView", {common(12), common(15), itemIcons()})) return false;
        std::vector<Node*> places;
        for (int i = 0; i < kPlaces; ++i)
            if (Node* place = m_layout.find("m_itemNode" + std::to_string(i))) places.push_back(place);
        m_ring.make(places, sevenDays().prizes());
        TapArea::over(m_buffNode, [this] { showDesNode(); });
        m_observers.on(notice::sevenDaysChanged, [this] { makePages(); });
        m_observers.on(notice::sevenDaysRolled, [this] { updateRollLabel(); });
        m_observers.on("sevenday.send.world", [this] { sendWorldMes(); });
        m_buffTick.every(1, [this] { updateBuff(); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("79010330"));
        if (sevenDays().loaded) makePages();
        else sevenDays().requestInfo()->busy(m_listNode)->orElse(this, [this] { closeSelf(); })->sendAndRelease();
        updateBuff();
    }

protected:
    void onRemoveAnimationPlayBack(bool keep) override {
        PopupBaseView::onRemoveAnimationPlayBack(keep);
        sevenDays().lotteryRunning = false;
        postNotification(notice::sevenDaysBubble);
    }

private:
    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_listNode, m_buyNode, m_buyBtn, m_price, m_originalPrice, m_frequencyNum, m_lotteryBtn, m_completeNode, m_pageNode,
                     m_timeNode, m_timeLabel, m_buffNode, m_buffIcon, m_buffTime, m_rollingNode, m_Roll, onClickbuyBtn, onLotterClick);
        m_layout = layout;
    }

    // --- pages
    const std::vector<SevenDayItem>& days() const { return sevenDays().items; }
    int currentPage() const { return std::clamp(sevenDays().curStage - 1, 0, std::max(0, int(days().size()) - 1)); }
    void makePages() {
        const Size size = m_listNode->getContentSize();
        m_listNode->removeAllChildren();
        if (days().empty()) return;
        m_pages = ScrollTableView::create(size, size.width, int(days().size()));
        for (int i = 0; i < int(days().size()); ++i) {
            auto* page = SevenDayNewCell2::create(days()[i], i + 1, size);
            page->setPosition(size.width * (float(i) - 0.5f), 0);
            m_pages->addChild(page);
        }
        m_pages->onScroll = [this] { showPage(); };
        m_pages->show(currentPage());
        m_listNode->addChild(m_pages);
        m_page = -1;
        showPage();
        updateRollLabel();
    }
    void showPage() {
        const int page = std::clamp(m_pages->nearestIndex(), 0, int(days().size()) - 1);
        if (m_page == page) return;
        m_page = page;
        m_pageNode->removeAllChildren();
        for (int i = 0; i < int(days().size()); ++i) {
            Sprite* dot = CCLoadSprite::createSprite(i == page ? "icon_page_select.png" : "icon_page_bg.png");
            dot->setPositionX(30 * (float(i) - float(days().size() - 1) / 2));
            m_pageNode->addChild(dot);
        }
        refreshButton();
    }
    void refreshButton() {
        if (size_t(m_page) >= days().size()) return;
        const SevenDayItem& day = days()[m_page];
        const int number = m_page + 1, left = sevenDays().secondsLeft();
        m_frequencyNum->setString(written::count(sevenDays().lotteryNum));
        m_originalPrice->setString(PayController::getDollarText(day.price, ""));
        m_price->setString(PayController::getDollarText(day.dollar, day.productId));
        const bool isBought = number < sevenDays().curStage, isCurrent = number == sevenDays().curStage;
        m_buyNode->setVisible(!isBought);
        m_completeNode->setVisible(isBought);
        m_buyBtn->setEnabled(isCurrent && left == 0);
        m_timeNode->setVisible(isCurrent && left > 0);
        if (isCurrent && left > 0) m_left.start(m_timeLabel, sevenDays().endTime, [this] { refreshButton(); });
        else m_left.stop();
    }
    void onClickbuyBtn() {
        if (sevenDays().lotteryRunning) return;
        Request::make("sevenday.buy")
            ->with("pf", data().publishRegion)
            ->busy(m_buyBtn)
            ->then(this,
                   [](const Dictionary& reply) {
                       const CCSafeObject<GoldExchangeItem> package = sevenDays().packageNow();
                       if (!reply.getBool("result") || !package) return void(sevenDays().requestInfo()->sendAndRelease());
                       sevenDays().payPending = true;
                       // Its result asks for the days anew.
                       payments().callPayment(package, "SevenDayNewView");
                   })
            ->sendAndRelease();
    }

    // --- the ring
    void onLotterClick() {
        if (sevenDays().lotteryNum < 1) return toast("79010328");
        if (!m_ring.isWhole() || std::exchange(sevenDays().lotteryRunning, true)) return;
        m_lotteryBtn->setEnabled(false);
        m_ring.start();
        sevenDays()
            .requestDraw()
            ->then(this, [this] { m_ring.stopAt(sevenDays().lastLottery.id, [this] { showPrize(); }); })
            ->orElse(this,
                     [this] {
                         m_ring.stop();
                         endDraw();
                     })
            ->sendAndRelease();
    }
    void endDraw() {
        sevenDays().lotteryRunning = false;
        m_lotteryBtn->setEnabled(true);
        refreshButton();
        updateBuff();
    }
    void showPrize() {
        endDraw();
        // A prize that this version doesn't know.
        if (sevenDays().lastLottery.name.empty()) toast("E100085");
        else openDialog(SevenDayRewardView::create());
    }
    void sendWorldMes() {
        const std::string prize = sevenDays().lastLottery.name;
        if (!prize.empty())
            chats().sendCountryChat(lang("79010316") + lang(prize) + lang("79010317"), chatChannel::country, chatPost::sevenDays);
    }

    // --- winners, and the state that a prize has brought
    void updateRollLabel() {
        m_rollingNode->removeAllChildren();
        const CCSafeObject<Array>& lines = sevenDays().rollList;
        m_Roll->setVisible(lines->count() > 0);
        if (lines->count()) m_rollingNode->addChild(RollingText::create(lines, 590, {212, 230, 225}, -1, false));
    }
    void updateBuff() {
        if (!sevenDays().lotteryRunning) {  // what is drawn shows once the light has stopped on it
            m_buff = sevenDays().isHave_Buff();
            m_buffEnd = sevenDays().buffEndTime;
        }
        m_buffNode->setVisible(m_buff != 0);
        if (!m_buff) return;
        if (m_shownBuff != m_buff) icon(m_buffIcon, CCCommonUtils::getPropById(std::to_string(m_buff), "icon") + ".png", 40);
        m_shownBuff = m_buff;
        m_buffTime->setString(written::countdown(int(std::max(0., m_buffEnd - data().getWorldTime()))));
    }
    void showDesNode() {
        const std::string state = std::to_string(m_buff);
        showTipAt(m_buffNode,
                  m_buffNode->getContentSize().height,
                  "",
                  lang(CCCommonUtils::getPropById(state, "name")),
                  lang(CCCommonUtils::getPropById(state, "description")));
    }

    Layout m_layout;
    PrizeRing m_ring{this};
    CCSafeObject<ScrollTableView> m_pages;
    int m_page = -1, m_buff = 0, m_shownBuff = 0;
    double m_buffEnd = 0;
    CCSafeObject<Node> m_listNode, m_buyNode, m_completeNode, m_pageNode, m_timeNode, m_buffNode, m_buffIcon, m_rollingNode, m_Roll;
    CCSafeObject<ControlButton> m_buyBtn, m_lotteryBtn;
    CCSafeObject<CCLabelVQ> m_price, m_originalPrice, m_frequencyNum, m_timeLabel, m_buffTime;
    Countdown m_left{this};
    Timer m_buffTick{this};
    Observers m_observers{this};
};
}

PopupBaseView* openSevenDays() { return asPanel(SevenDayNewView::create()); }
PopupBaseView* openSevenDayPrize() {
    if (sevenDays().lastLottery.id.empty() && !sevenDays().prizes().empty()) sevenDays().lastLottery = sevenDays().prizes()[0];
    return asDialog(SevenDayRewardView::create());
}
