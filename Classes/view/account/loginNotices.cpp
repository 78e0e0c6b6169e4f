// Why the game can't go on, what must be agreed to before it begins, and that States are about to merge.
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "accountWindows.h"
#include "commands/net/LogoutCommand.h"
#include "controller/account/accountSwitch.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/loadingRecords.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "engine/text/label.h"
#include "records/account/AccountStore.h"
#include "records/core/notices.h"
#include "records/data.h"

static void quitGame() { game().quitGame(); }

static void showOnce(const char* className, const std::function<Node*()>& show) {
    const PopupBaseView* top = popups().getCurrentPopupView();
    if (top && top->getName() == className) return;
    if (g_isInLoadingScene) show();
    else net().endSession(show);  // the city behind it is dead
}

// A window that ends the game when it is tapped away, or when the phone's back key is.
class FinalView : public PopupBaseView {
public:
    bool onBackKey() override {
        quitGame();
        return true;
    }
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch* touch, Event*) override {
        if (!isTouchInside(m_buildBG, touch)) quitGame();
    }
    void onEnter() override {
        PopupBaseView::onEnter();
        setTouchEnabled(true);
    }

protected:
    CCSafeObject<Node> m_buildBG;
};

// --- maintenance

class AnnouncementView : public FinalView {
public:
    using PopupBaseView::init;
    static AnnouncementView* create(const std::string& text) { return make<AnnouncementView>(text); }
    bool init(const std::string& text) {
        if (!load("StopSeverPopUp2")) return false;
        setName("AnnouncementView");
        const auto parts = splitText(text, "|");
        m_titleLabel->setString(parts.size() > 1 ? std::string(parts[0]) : "");
        m_msgLabel->setString(parts.size() > 1 ? std::string(parts[1]) : text.empty() ? lang("E100069") : text);
        return true;
    }

private:
    void onConfirmClick() { quitGame(); }
    void onFunClick() { CCCommonUtils::showSingleFAQ("8720"); }
    BIND_ALL(m_buildBG, m_titleLabel, m_msgLabel, onConfirmClick, onFunClick);
    CCSafeObject<CCLabelVQ> m_titleLabel, m_msgLabel;
};

void showAnnouncement(const std::string& text) {
    showOnce("AnnouncementView", [text] { return asDialog(AnnouncementView::create(text)); });
}

// --- a banned player

class BanPlayerPopUpView : public FinalView {
public:
    using PopupBaseView::init;
    static BanPlayerPopUpView* create(const std::string& reason) { return make<BanPlayerPopUpView>(reason); }
    bool init(const std::string& reason) {
        constexpr const char* kForGood = "9223372036854775806";
        if (!load("BanPlayerPopUp")) return false;
        setName("BanPlayerPopUpView");
        if (const auto parts = splitText(reason, ";"); parts.size() == 4) {
            m_reasonTime->setString(
                lang("170822") + (parts[1] == kForGood ? lang("171306") : CCCommonUtils::timeStampToDate(long(toDouble(parts[1]) / 1000))));
            m_levelLabel->setString(written::joined(lang("105298"), std::string(parts[2])));
            m_nameLabel->setString(lang("170818") + std::string(parts[3]));
        }
        m_serveLabel->setString(lang("108755") + serverIdOfZone(net().getZone()));
        return true;
    }

private:
    void onQuitClick() { quitGame(); }
    void onContactClick() {
        askTo(lang("105265"), live([this] { onBanRelogin(); }), [] {});
    }
    void onBanRelogin() {
        closeSelf();
        AccountStore::forgetPlayer();
        LogoutCommand::beginLogin();
    }
    BIND_ALL(m_buildBG, m_reasonTime, m_nameLabel, m_levelLabel, m_serveLabel, onQuitClick, onContactClick);
    CCSafeObject<CCLabelVQ> m_reasonTime, m_levelLabel, m_serveLabel;
    CCSafeObject<CCLabelVQTTF> m_nameLabel;
};

void showBan(const std::string& reason) {
    showOnce("BanPlayerPopUpView", [reason] { return asDialog(BanPlayerPopUpView::create(reason)); });
}

// --- terms. They run to hundreds of lines, so only a few are measured in a frame.

class KoreaTextTab {
public:
    explicit KoreaTextTab(Node* owner) : m_measuring(owner) {}
    void make(Node* area, const std::vector<std::string>& lines) {
        m_lines = lines;
        m_width = area->getContentSize().width;
        m_list.make(area, {m_width, 30}, nullptr, {.lengthOf = [this](int line) { return m_heights[line]; }});
        measureSome();
    }

private:
    void measureSome() {
        constexpr size_t kAtOnce = 6;
        const size_t end = std::min(m_lines.size(), m_heights.size() + kAtOnce);
        for (size_t line = m_heights.size(); line < end; ++line) m_heights.push_back(ParagraphRow::heightOf(m_lines[line], m_width));
        m_list.show(int(end), [this](ParagraphRow* cell, int line) { cell->setData(m_lines[line]); });
        if (end < m_lines.size()) m_measuring.once(0.01f, [this] { measureSome(); });
    }
    std::vector<std::string> m_lines;
    std::vector<float> m_heights;
    float m_width = 0;
    ListOf<ParagraphRow> m_list;
    Timer m_measuring;
};

class KoreaPermitPopUPView : public PopupBaseView {
public:
    using PopupBaseView::init;
    using Lines = std::vector<std::string>;
    static KoreaPermitPopUPView* create(const Lines& service, const Lines& privacy) { return make<KoreaPermitPopUPView>(service, privacy); }
    bool init(const Lines& service, const Lines& privacy) {
        if (!load("permit")) return false;
        m_title1->setString("게임서비스이용약관");
        m_title2->setString("개인정보취급방침");
        CCCommonUtils::setButtonTitle(m_btn1, "게임 이용 약관에 동의합니다");
        CCCommonUtils::setButtonTitle(m_btn2, "개인 정보 수집 및 이용에 동의합니다");
        m_service.make(m_viewContainer1, service);
        m_privacy.make(m_viewContainer2, privacy);
        return true;
    }
    bool onBackKey() override { return true; }  // the login waits for an answer

private:
    void onBtn1Click() { agreeTo(m_btn1); }
    void onBtn2Click() { agreeTo(m_btn2); }
    void agreeTo(ControlButton* button) {
        button->setEnabled(false);
        if (checkPermit()) doPermit();
    }
    bool checkPermit() const { return !m_btn1->isEnabled() && !m_btn2->isEnabled(); }
    void doPermit() {
        settings().setStringForKey("service_terms_check", "ok");
        settings().flush();
        closeSelf();
    }
    BIND_ALL(m_title1, m_title2, m_viewContainer1, m_viewContainer2, m_btn1, m_btn2, onBtn1Click, onBtn2Click);
    CCSafeObject<CCLabelVQTTF> m_title1, m_title2;
    CCSafeObject<Node> m_viewContainer1, m_viewContainer2;
    CCSafeObject<ControlButton> m_btn1, m_btn2;
    KoreaTextTab m_service{this}, m_privacy{this};
};

void showTerms(const std::vector<std::string>& service, const std::vector<std::string>& privacy) {
    openDialog(KoreaPermitPopUPView::create(service, privacy));
}

// --- a minute until the States merge

class QJMoveServerWarnLayer : public CCVQTouchNode, public LayoutView {
public:
    static QJMoveServerWarnLayer* create() { return make<QJMoveServerWarnLayer>(); }
    bool init() override {
        if (!Node::init() || !load("MoveServerWarn")) return false;
        setTouchEnabled(true);
        m_left.start([this](int left) { m_contentText->setString(std::to_string(left)); },
                     data().getExactWorldTime() + 59,
                     [this] { removeFromParent(); });
        return true;
    }
    bool onTouchBegan(Touch* touch, Event*) override {
        constexpr int kStays = 9;
        return m_left.secondsLeft() > kStays && isTouchInside(m_touchNode, touch);
    }
    void onTouchEnded(Touch* touch, Event*) override {
        if (isTouchInside(m_touchNode, touch)) removeFromParent();
    }

private:
    BIND_ALL(m_touchNode, m_contentText);
    CCSafeObject<Node> m_touchNode;
    CCSafeObject<CCLabelVQ> m_contentText;
    Countdown m_left{this};
};

static void warnOfMerger() {
    Node* layer = sceneSwitch().getLevelNode(5);
    if (!layer) return;
    constexpr const char* kName = "QJMoveServerWarnLayer";
    if (Node* before = layer->getChildByName(kName)) before->removeFromParent();
    QJMoveServerWarnLayer* banner = QJMoveServerWarnLayer::create();
    banner->setName(kName);
    banner->setPosition(window().width / 2, CCCommonUtils::isPad() ? window().height * 0.8f : window().height - 150);
    banner->setScaleY(0);
    banner->runAction(EaseIn::create(ScaleTo::create(0.2f, 1), 3));
    layer->addChild(banner, 1000);
}
extern const PushRow mergerPush = {"push.mergeServer.notice", warnOfMerger};

static std::vector<std::string> sampleTerms() {
    std::vector<std::string> lines;
    for (int i = 1; i <= 200; ++i) lines.push_back(fmt::format("제{}조 회사는 서비스를 안정적으로 제공하기 위하여 최선을 다합니다.", i));
    return lines;
}

extern const std::vector<WindowRow> noticeWindowRows = {
    {"AnnouncementView", [] { return asDialog(AnnouncementView::create("Maintenance|We mend the wall. Back at 14:00.")); }},
    {"BanPlayerPopUpView", [] { return asDialog(BanPlayerPopUpView::create("4;1900000000000;12;Marguerite")); }},
    {"KoreaPermitPopUPView", [] { return asDialog(KoreaPermitPopUPView::create(sampleTerms(), sampleTerms())); }},
};
