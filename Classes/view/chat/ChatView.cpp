// The game's own chat: the State's and the alliance's lines, and the horn that everybody hears.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/NoticeBanner.h"
#include "Ext/LocalTextController.h"
#include "Ext/notices.h"
#include "chatWindows.h"
#include "commands/alliance/AllianceCommands.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "records/account/languages.h"
#include "records/chat/notices.h"
#include "records/core/textLimits.h"
#include "records/data.h"
#include "view/alliance/alliance.h"
#include "view/hud/UIComponent.h"
#include "view/kit/draft.h"
#include "view/lord/lord.h"

// One line with the date above it, if there is one. From the top down: date, name, bubble, what belongs to the line below it.
struct ChatRow {
    CCSafeObject<ChatInfo> line;
    std::string date;

    static constexpr float kTextWidth = 410, kFont = 22, kPadding = 16, kButton = 60, kName = 26, kFooter = 40, kDate = 40;
    bool isTranslated() const { return ChatController::showsTranslation(*line); }
    const std::string& text() const { return isTranslated() ? line->translationMsg : line->msg; }
    bool hasButton() const { return lookOf(*line).buttonKey && (!lookOf(*line).isOpen || lookOf(*line).isOpen(*line)); }
    bool isTranslatable() const {
        return !line->isOwn() && lookOf(*line).bubble != ChatPostLook::share &&
               (!line->translationMsg.empty() || ChatController::mayTranslate(line->originalLang));
    }
    bool greets() const { return line->isNewMember && !line->isOwn(); }
    bool isPacket() const { return line->post == chatPost::redPacket; }

    Size textSize() const {
        const std::string& language = LocalTextController::shared()->getLanguageFileName();
        // The same line is shown again and again.
        if (line->measuredText != &text() || line->measuredLanguage != language) {
            line->measured = Label::measure(text(), "Helvetica", kFont, kTextWidth - (isPacket() ? 60 : 0));
            line->measuredText = &text();
            line->measuredLanguage = language;
        }
        return line->measured;
    }
    Size bubble() const {
        const Size size = textSize();
        return {std::max(size.width + (isPacket() ? 60.f : 0.f), hasButton() ? 200.f : 30.f) + 2 * kPadding,
                std::max(size.height, isPacket() ? 54.f : 26.f) + (hasButton() ? kButton : 0) + 2 * kPadding};
    }
    float dateHeight() const { return date.empty() ? 0 : kDate; }
    float height() const {
        return dateHeight() + std::max(84.f, kName + bubble().height + (isTranslatable() ? 30 : 0)) + (greets() ? kFooter + 8 : 0) + 12;
    }
};

// A line has its date above it when the last one was long ago, on another day. Of the first line only an earlier day is told; so it is of
// each in an alliance, where days pass between the lines.
static std::string dateAbove(const ChatInfo& line, const ChatInfo* before) {
    constexpr int kQuietSeconds = 600;
    const std::string day = CCCommonUtils::timeStampToYMD(line.time);
    const int lastTime = before && line.type == chatChannel::country ? before->time : data().getTimeStamp();
    if (before && line.time - before->time < kQuietSeconds) return "";
    return day == CCCommonUtils::timeStampToYMD(lastTime) ? "" : day;
}

class ChatCell : public LayoutCell<ChatCell> {
public:
    bool init() override {
        if (!load("ChatCell")) return false;
        TapArea::over(m_langNode, [this] { onTranslateClick(); });
        return true;
    }

    void setData(const ChatRow& row) {
        m_row = row;
        ChatInfo& line = *row.line;
        setName("line:" + line.senderName);
        m_chatCellRoot->setPositionY(row.height() - row.dateHeight());
        m_timeNode->setVisible(!row.date.empty());
        m_timeLabel->setString(row.date);
        m_userNode->setPositionX(line.isOwn() ? 640 - 54 : 54);
        PlayerHead::in(m_userNode, faceOf(line), 76, {.tapped = profileOf(line.senderUid)});
        showName(line);
        showBubble(line);
    }

private:
    BIND_ALL(m_chatCellRoot, m_timeNode, m_timeLabel, m_userNode, m_vipLabel, m_nameLabel, m_modIcon, m_cardIcon, m_msgTime, m_chatBG,
             m_chatBG2, m_cardBG, m_noticeBG, m_sysBG, m_packetBG, m_touchNode1, m_packetIcon, m_msgLabel, m_joinBtn, m_langNode, m_translateLabel,
             m_welcomeNode, m_welcomeLabel, m_welcomeBtn, onShareClick, onWelcomeClick);

    static constexpr float kEdge = 104;  // of the bubble, beside the head

    // VIP level, name, badges and time; in a line of the player's own from the right.
    void showName(const ChatInfo& line) {
        const char* badge = line.gmFlag == staff::kModerator         ? "mod.png"
                            : line.gmFlag == staff::kChatMaster      ? "gm.png"
                            : line.gmFlag == staff::kChiefModerator  ? "smod.png"
                            : line.gmFlag == staff::kSeniorModerator ? "tmod.png"
                                                                     : nullptr;
        m_vipLabel->setString(line.vip > 0 ? lang("103001", line.vip) : "");
        m_nameLabel->setString(line.nameWithTag());
        m_msgTime->setString(CCCommonUtils::timeStampToHour(line.time));
        m_modIcon->setVisible(badge);
        if (badge) m_modIcon->setSpriteFrame(CCLoadSprite::loadResource(badge));
        m_cardIcon->setVisible(line.brand > 0);

        const struct {
            Node* node;
            bool isThere;
        } parts[] = {{m_vipLabel, line.vip > 0},
                     {m_nameLabel, true},
                     {m_modIcon, m_modIcon->isVisible()},
                     {m_cardIcon, line.brand > 0},
                     {m_msgTime, true}};
        float x = kEdge + 6;
        for (const auto& part : parts) {
            if (!part.isThere) continue;
            const float width = part.node->boundingBox().size.width, left = line.isOwn() ? 640 - x - width : x;
            part.node->setPositionX(left + width * part.node->getAnchorPoint().x);
            x += width + 8;
        }
    }

    void showBubble(const ChatInfo& line) {
        const ChatPostLook& look = lookOf(line);
        const Size size = m_row.bubble();
        const float left = line.isOwn() ? 640 - kEdge - size.width : kEdge, top = -ChatRow::kName;
        Scale9Sprite* shown = m_row.isPacket()                     ? m_packetBG
                              : look.bubble == ChatPostLook::horn  ? m_noticeBG
                              : look.bubble == ChatPostLook::share ? m_sysBG
                              : line.bubble > 0                    ? m_cardBG
                              : line.isOwn()                       ? m_chatBG2
                                                                   : m_chatBG;
        for (Scale9Sprite* bubble : {m_chatBG.get(), m_chatBG2.get(), m_cardBG.get(), m_noticeBG.get(), m_sysBG.get(), m_packetBG.get()})
            bubble->setVisible(bubble == shown);
        shown->setPreferredSize(size);
        shown->setPosition(left, top);
        m_touchNode1->setContentSize(size);
        m_touchNode1->setPosition(left, top - size.height);
        TapArea::over(m_touchNode1, [this] { onLineTapped(); });

        const float textLeft = left + ChatRow::kPadding + (m_row.isPacket() ? 60 : 0);
        m_packetIcon->setVisible(m_row.isPacket());
        m_packetIcon->setPosition(left + ChatRow::kPadding + 27, top - ChatRow::kPadding - 27);
        m_msgLabel->setDimensions(m_row.textSize().width + 2, 0);
        m_msgLabel->setString(m_row.text());
        m_msgLabel->setColor(m_row.isPacket() ? palette::amber : Color3B{0x5a, 0x46, 0x30});
        m_msgLabel->setPosition(textLeft, top - ChatRow::kPadding);
        m_joinBtn->setVisible(m_row.hasButton());
        if (m_row.hasButton()) CCCommonUtils::setButtonTitle(m_joinBtn, lang(look.buttonKey));
        CCCommonUtils::setButtonSprite(m_joinBtn, m_row.isPacket() ? "btn_amber.png" : "btn_blue.png");
        m_joinBtn->setPosition(left + size.width / 2, top - size.height + ChatRow::kPadding + 24);

        m_langNode->setVisible(m_row.isTranslatable());
        m_langNode->setPosition(left, top - size.height - 60);
        m_translateLabel->setString(m_row.isTranslated() ? lang("105321", languageInWords(line.originalLang)) : lang("105322"));
        if (!chats().isTranslating(&line)) m_translating.hide();

        m_welcomeNode->setVisible(m_row.greets());
        m_welcomeNode->setPosition(left, top - size.height - (m_row.isTranslatable() ? 60 : 28));
        m_welcomeLabel->setString(lang("77000050", line.senderName));
        m_welcomeBtn->setVisible(!line.isWelcomed);
    }

    void onTranslateClick() {
        ChatInfo& line = *m_row.line;
        if (line.translationMsg.empty()) {
            chats().addLocalTranslate(&line);
            if (chats().isTranslating(&line)) m_translating.show(m_langNode, 0);
            return;
        }
        line.showsSource = m_row.isTranslated();
        postNotification(notice::chatChanged);
    }

    void onShareClick() { lookOf(*m_row.line).open(*m_row.line); }

    void onWelcomeClick() {
        constexpr const char* greetings[] = {"77000060", "77000061", "77000062"};
        const auto mark = [line = m_row.line](bool isWelcomed) {
            line->isWelcomed = isWelcomed;
            postNotification(notice::chatChanged);
        };
        mark(true);
        chats().sendCountryChat(lang(greetings[data().random.nextInt(0, 3)]), chatChannel::alliance)->orElse([mark] { mark(false); });
    }

    // In the State's channel it must be known whether the sender has an alliance before he can be invited.
    void onLineTapped() {
        const CCSafeObject<ChatInfo> line = m_row.line;
        if (line->type == chatChannel::alliance || line->isOwn() || !player().isInAlliance()) {
            openChatActions(line, line->type);
            return;
        }
        auto* request = new ChatIsInAllanceCommand(line->senderUid);
        request->busy(this);
        request->then(this, [line](const Dictionary& params) { openChatActions(line, line->type, params.getString("allianceId", "?")); });
        request->orElse(this, [line] { openChatActions(line, line->type, "?"); });
        request->sendAndRelease();
    }

    ChatRow m_row;
    CCSafeObject<Node> m_chatCellRoot, m_timeNode, m_userNode, m_touchNode1, m_langNode, m_welcomeNode;
    CCSafeObject<Sprite> m_modIcon, m_cardIcon, m_packetIcon;
    CCSafeObject<Scale9Sprite> m_chatBG, m_chatBG2, m_cardBG, m_noticeBG, m_sysBG, m_packetBG;
    CCSafeObject<CCLabelVQ> m_timeLabel, m_vipLabel, m_nameLabel, m_msgTime, m_translateLabel, m_welcomeLabel;
    CCSafeObject<CCLabelVQTTF> m_msgLabel;
    CCSafeObject<ControlButton> m_joinBtn, m_welcomeBtn;
    Busy m_translating;
};

class ChatView : public PopupBaseView {
public:
    static ChatView* create(int channel, bool withHorn) { return make<ChatView>(channel, withHorn); }
    using PopupBaseView::init;
    bool init(int channel, bool withHorn) {
        if (!load("ChatView")) return false;
        m_hornMode = withHorn && chats().isNoticeOpen;
        m_input = InputFieldMultiLine::create(m_editNode->getContentSize(), "u_spite28.png", 22);
        m_input->setName("m_input");
        m_input->setLineNumber(2);
        m_input->setReturnAction([this] { onPostBtnClick(); });
        m_editNode->addChild(m_input);
        keepDraft(m_input, "chat");
        const Size strip = m_noticeTxtNode->getContentSize();
        auto* hint = FlyRollingText::create(lang("105332", hornName()), strip.width, 20, {255, 198, 0}, 60, 0);
        hint->setPosition(Vec2(strip) / 2);
        m_noticeTxtNode->addChild(hint);
        m_list.make(m_infoList, {640, 130}, nullptr, {.lengthOf = [this](int index) { return m_heights[index]; }});
        m_tabs.make(
            m_tabNode, {"105300", "105602"}, [this](int tab) { showChannel(tab == 0 ? chatChannel::country : chatChannel::alliance); });
        m_tabs.mark(channel == chatChannel::country ? 0 : 1);
        m_channel = channel;
        // Many lines at once are one change.
        m_observers.on(notice::chatChanged, [this] { m_refresh.once(0.01f, [this] { refresh(); }); });
        m_observers.on(notice::textTyped, [this] { countLetters(); });
        m_observers.on({notice::keyboardOpened, notice::keyboardClosed}, [this] { fitList(); });
        setTouchEnabled(true);
        return true;
    }

    void onShown() override {
        setTitleName(lang("105316"));
        showChannel(m_channel);
    }

    void onExit() override {
        if (auto* hud = UIComponent::getInstance(); hud && player().isInAlliance()) hud->changeChatChannel(m_channel);
        PopupBaseView::onExit();
    }

    // The list's own pull is at its lower end; older lines lie above.
    bool onTouchBegan(Touch*, Event*) override { return true; }
    void onTouchEnded(Touch*, Event*) override {
        constexpr float kPull = 30;
        const Vec2 offset = m_list.table()->getContentOffset();
        if (offset.y < m_list.table()->clampedOffset(offset).y - kPull) askForOlder();
    }

private:
    BIND_ALL(m_tabNode, m_infoList, m_joinNode, m_noticeBGNode, m_noticeTxtNode, m_btnState, m_editNode, m_inputNum, m_sendBtn,
             onChangeState, onPostBtnClick, onJoinClick);

    bool isReader() const { return m_channel == chatChannel::country || player().isInAlliance(); }
    bool usesHorn() const { return m_hornMode && m_channel == chatChannel::country; }
    static std::string hornName() { return tools().getToolInfoById(itemIds::kLoudspeaker).getName(); }

    // --- channels

    void showChannel(int channel) {
        constexpr size_t kFullPage = 20;
        const bool isOther = std::exchange(m_channel, channel) != channel;
        m_joinNode->setVisible(!isReader());
        if (!isReader() && player().isFirstJoin && !std::exchange(m_suggested, true)) openJoinSuggestion();
        showMode();
        refresh(isOther);
        if (isReader() && chats().channel(channel).lines.size() < kFullPage) askForOlder();
    }

    void askForOlder() {
        if (!isReader() || m_list.isWaiting()) return;
        if (CommandBase* request = chats().sendRequestChat(m_channel)) request->fills(m_list);
    }

    // Who reads the newest lines goes on to do so. For others the rows in sight stay where they are, whatever comes before or behind.
    void refresh(bool atEnd = false) {
        TableView* table = m_list.table();
        const float offset = table->getContentOffset().y;
        const int last = m_rows.empty() ? 0 : m_rows.back().line->seqId;
        makeRows();
        m_list.show(int(m_rows.size()), [this](ChatCell* cell, int index) { cell->setData(m_rows[index]); });
        float behind = 0;
        for (size_t i = m_rows.size(); i-- > 0 && m_rows[i].line->seqId != last;) behind += m_heights[i];
        if (atEnd || !last || offset > -20) table->setContentOffset(table->clampedOffset({0, 0}));
        else table->setContentOffset(table->clampedOffset({0, offset - behind}));
    }

    void makeRows() {
        m_rows.clear();
        m_heights.clear();
        if (!isReader()) return;
        const ChatInfo* before = nullptr;
        for (ChatInfo* line : chats().channel(m_channel).lines) {
            m_heights.push_back(m_rows.emplace_back(ChatRow{line, dateAbove(*line, before)}).height());
            before = line;
        }
    }

    void fitList() { m_list.fitScreen(usesHorn() ? 44 : 0); }

    void onJoinClick() { findAlliance(); }

    // --- speaking

    void showMode() {
        const bool mayHorn = m_channel == chatChannel::country && chats().isNoticeOpen;
        m_btnState->setVisible(mayHorn);
        m_noticeBGNode->setVisible(usesHorn());
        m_input->setPosition(mayHorn ? 0 : -64, 0);
        m_input->resize({m_editNode->getContentSize().width + (mayHorn ? 0 : 64), m_editNode->getContentSize().height});
        m_input->setMaxChars(m_letters = usesHorn() ? chats().noticeCharMax : textLimits::kChatLine);
        CCCommonUtils::setButtonSprite(m_btnState, usesHorn() ? "chat_country_btn2.png" : "chat_country_btn1.png");
        countLetters();
        fitList();
    }

    void countLetters() {
        const std::string text = m_input->getText();
        m_inputNum->setString(fmt::format("{}/{}", countUtf8(text), m_letters));
    }

    void onChangeState() {
        m_hornMode = !m_hornMode;
        showMode();
        refresh();
    }

    void onPostBtnClick() {
        const std::string text(trimmed(m_input->getText()));
        if (!isReader()) return toast("E100068");
        if (data().getTimeStamp() - m_lastSent < chats().secondsBetweenLines) return toast("105307");
        if (usesHorn()) return offerHorn(text);
        follow(chats().sendCountryChat(text, m_channel));
    }

    void follow(CommandBase* request) {
        if (!request) return;
        m_lastSent = data().getTimeStamp();
        sendDraft(request, m_input, "chat");
        countLetters();
        request->then(this, [this] { refresh(true); });
    }

    void offerHorn(const std::string& text) {
        m_input->closeIME();
        if (const int left = chats().noticeBanLeft(); left > 0) {
            const std::string prefix = lang("105335");
            YesNoDialog::showTimeWithDes(lang("105334"), prefix.c_str(), left);
            return;
        }
        if (text.empty()) return;
        if (int(countUtf8(text)) > m_letters) return toast("2210007");
        const bool hasHorn = tools().getToolInfoById(itemIds::kLoudspeaker).getCNT() > 0;
        const auto blow = live([this, text, hasHorn] { follow(chats().sendNotice(text, itemIds::kLoudspeaker, !hasHorn)); });
        if (hasHorn) askText(lang("104955", hornName()), blow);
        else if (player().gold < chats().noticePrice) YesNoDialog::gotoPayTips();
        else askText(lang("105333", hornName()), blow, chats().noticePrice);
    }

    CCSafeObject<Node> m_tabNode, m_infoList, m_joinNode, m_noticeBGNode, m_noticeTxtNode, m_editNode;
    CCSafeObject<ControlButton> m_btnState, m_sendBtn;
    CCSafeObject<CCLabelVQ> m_inputNum;
    CCSafeObject<InputFieldMultiLine> m_input;
    int m_channel = 0, m_letters = 0, m_lastSent = 0;
    bool m_hornMode = false, m_suggested = false;
    std::vector<ChatRow> m_rows;
    std::vector<float> m_heights;
    Tabs m_tabs;
    ListOf<ChatCell> m_list;
    Observers m_observers{this};
    Timer m_refresh{this};
};

void openChat(int channel, bool withHorn) {
    using Module = ChatServiceNative;
    if (!Module::enableNativeChat) return void(openPanel(ChatView::create(channel, withHorn)));
    Module::m_channelType = channel == chatChannel::alliance ? Module::kAlliance : Module::kCountry;
    Module::m_isNoticItemUsed = withHorn;
    Module::showChatActivityFrom2dx();
}
