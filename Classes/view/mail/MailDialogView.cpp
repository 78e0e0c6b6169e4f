// A conversation with a lord or a moderator, or in a room.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/Utf8Utils.h"
#include "Ext/notices.h"
#include "controller/mail/MailController.h"
#include "engine/base/convert.h"
#include "mailWindows.h"
#include "records/account/languages.h"
#include "records/data.h"
#include "records/mail/notices.h"
#include "view/kit/draft.h"
#include "view/kit/kit.h"
#include "view/lord/lord.h"

struct DialogRow {
    CCSafeObject<MailInfo> mail;
    CCSafeObject<MailDialogInfo> line;  // null: the row at the top, which tells that there are older ones

    // From the top down: the time, the sender's name, the bubble, the translation's switch.
    static constexpr float kTextWidth = 400, kFont = 24, kPadding = 18;
    float timeHeight() const { return line->showTime ? 44 : 0; }
    bool isNews() const { return line->tipFlag == 1; }
    float nameHeight() const { return mail->isRoom() && !line->isOwn() ? 26 : 0; }
    const std::string& text() const {
        return line->showUntranslated || line->translationMsg.empty() ? line->contents : line->translationMsg;
    }
    Size bubble() const {
        const Size size = Label::measure(text(), "Helvetica", kFont, kTextWidth);
        return {std::max(size.width, 30.f) + 2 * kPadding, std::max(size.height, 28.f) + 2 * kPadding};
    }
    float height() const {
        if (!line) return 50;
        return timeHeight() + (isNews() ? 56 : std::max(76.f, nameHeight() + bubble().height + (line->isOwn() ? 0 : 32)) + 14);
    }
};

class MailDialogCell : public LayoutCell<MailDialogCell> {
public:
    bool init() override {
        if (!load("MailDialogCell")) return false;
        TapArea::over(m_langNode2, [this] { onSwitchLanguage(); });
        return true;
    }

    void setData(const DialogRow& row) {
        m_row = row;
        m_loadLabel->setVisible(!row.line);
        m_totalNode->setVisible(bool(row.line));
        if (!row.line) return;
        m_totalNode->setPositionY(row.height() - row.timeHeight());
        m_timeText1->setVisible(row.line->showTime);
        m_timeText1->setString(CCCommonUtils::timeStampToDHM(row.line->createTime));
        m_newsText->setString(row.isNews() ? resizeString(row.line->contents, 110) : "");
        m_lineNode->setVisible(!row.isNews());
        if (!row.isNews()) showLine();
    }

private:
    BIND_ALL(m_totalNode, m_lineNode, m_timeText1, m_newsText, m_loadLabel, m_headNode, m_senderText, m_cellBGSpr1, m_cellBGSpr2,
             m_contentText, m_langNode2, m_translateLabel2, m_deleteLineBtn, onTranslateClick);

    LordFace sender() const {
        const MailDialogInfo& line = *m_row.line;
        if (line.isOwn()) return LordFace::own();
        if (m_row.mail->isRoom()) return {line.fromUid, line.fromName, line.asn, line.pic, line.picVer};
        return {.uid = m_row.mail->fromUid, .pic = m_row.mail->pic, .picVer = m_row.mail->picVer};
    }

    std::function<void()> menuOf(const LordFace& lord) const {
        if (lord.uid.empty()) return nullptr;
        PlayerMenu menu = {.uid = lord.uid, .name = lord.name, .mail = false};
        // A conversation of two.
        if (menu.name.empty()) {
            menu.name = m_row.mail->senderName;
            menu.referenceName = m_row.mail->fromName;
        }
        return [menu] { openPlayerMenu(menu); };
    }

    void showLine() {
        constexpr float kEdge = 104;  // of the bubble, beside the head
        const bool own = m_row.line->isOwn();
        const Size size = m_row.bubble();
        const float left = own ? 640 - kEdge - size.width : kEdge, top = -m_row.nameHeight();
        m_headNode->setPositionX(own ? 640 - 54 : 54);
        PlayerHead::in(m_headNode, sender(), 76, {.tapped = menuOf(sender())});
        m_senderText->setString(m_row.nameHeight() > 0 ? sender().nameWithTag() : "");
        m_cellBGSpr1->setVisible(own);
        m_cellBGSpr2->setVisible(!own);
        Scale9Sprite* bubble = own ? m_cellBGSpr1 : m_cellBGSpr2;
        bubble->setPreferredSize(size);
        bubble->setPosition(left, top);
        m_contentText->setDimensions(std::min(DialogRow::kTextWidth, size.width - DialogRow::kPadding), 0);
        m_contentText->setString(m_row.text());
        m_contentText->setPosition(left + DialogRow::kPadding, top - DialogRow::kPadding);
        m_deleteLineBtn->setVisible(!m_row.mail->isRoom());
        m_deleteLineBtn->setPosition(own ? left - 30 : left + size.width + 30, top - 30);
        m_langNode2->setVisible(!own);
        m_langNode2->setPosition(left, top - size.height - 50);
        m_translateLabel2->setString(isTranslated() ? lang("105321", languageInWords(m_row.line->originalLang)) : lang("105322"));
    }

    bool isTranslated() const { return &m_row.text() == &m_row.line->translationMsg; }

    void onSwitchLanguage() {
        if (m_row.line->translationMsg.empty()) return mails().addLocalTranslate(m_row.line);
        m_row.line->showUntranslated = isTranslated();
        postNotification(notice::conversationChanged);
    }

    void onTranslateClick() { mails().removeMailDialog(*m_row.mail, m_row.line->uid); }  // the layout's name for the delete button

    DialogRow m_row;
    CCSafeObject<Node> m_totalNode, m_lineNode, m_headNode, m_langNode2;
    CCSafeObject<Scale9Sprite> m_cellBGSpr1, m_cellBGSpr2;  // own, and the other's
    CCSafeObject<CCLabelVQ> m_timeText1, m_newsText, m_loadLabel, m_senderText, m_translateLabel2;
    CCSafeObject<CCLabelVQTTF> m_contentText;
    CCSafeObject<ControlButton> m_deleteLineBtn;
};

static std::string getModLangeage(const std::string& code) {
    const std::string name = languageInWords(code);
    return name == code ? lang("102913") : name;
}

class MailDialogView : public PopupBaseView {
public:
    static MailDialogView* create(MailInfo& mail) { return make<MailDialogView>(mail); }
    using PopupBaseView::init;
    bool init(MailInfo& mail) {
        if (!load("MailDialogView")) return false;
        m_info = &mail;
        m_input = InputFieldMultiLine::create(m_editNode->getContentSize(), "u_spite28.png", 22);
        m_input->setName("m_input");
        m_input->setLineNumber(2);
        m_input->setMaxChars(kLongestMail);
        m_editNode->addChild(m_input);
        keepDraft(m_input, place());
        m_list.make(m_infoList,
                    {640, 130},
                    [this](int index) { m_rows[index].line ? void() : sendReloadMoreMail(); },
                    {.lengthOf = [this](int index) { return m_heights[index]; }});
        m_observers.on({notice::conversationChanged, notice::mailsDeleted}, [this] { refresh(); });
        m_observers.on(notice::mailsAdded, [this] { refresh(Place::fromEnd); });
        m_observers.on({notice::keyboardOpened, notice::keyboardClosed}, [this] { m_list.fitScreen(); });
        setTouchEnabled(true);
        return true;
    }

    void onShown() override { refresh(); }
    void onExit() override {
        if (mails().find(m_info->uid) == m_info.get()) mails().exitMailDialog(*m_info);  // not after a logout
        PopupBaseView::onExit();
    }

    // The list's own pull is at its lower end; older lines lie above.
    bool onTouchBegan(Touch*, Event*) override { return hasMore(); }
    void onTouchEnded(Touch*, Event*) override {
        constexpr float kPull = 30;
        const Vec2 offset = m_list.table()->getContentOffset();
        if (offset.y < m_list.table()->clampedOffset(offset).y - kPull) sendReloadMoreMail();
    }

private:
    BIND_ALL(m_infoList, m_editNode, m_addSaveBtn, m_unSaveBtn, onPostBtnClick, onAddSaveClick);
    bool hasMore() const { return int(m_info->dialogs.size()) < m_info->totalNum; }
    // Of the draft. A conversation's own uid changes with each line.
    std::string place() const { return m_info->isRoom() ? m_info->uid : m_info->fromUid; }

    void showTitle() {
        const std::string name = resizeString(m_info->senderWithTag(), 24);
        const bool ofModerator = mailType::isModLine(m_info->type) && !player().isMOD();
        setTitleName(ofModerator ? fmt::format("[Mod] {} [{}]", name, getModLangeage(m_info->modLanguage)) : name);
    }

    void setData() {
        constexpr int kQuietSeconds = 300;
        m_rows.assign(hasMore(), DialogRow{m_info});
        std::optional<int> shownTime;
        for (MailDialogInfo* line : m_info->dialogs) {
            line->showTime = !shownTime || line->createTime > *shownTime + kQuietSeconds;
            if (line->showTime) shownTime = line->createTime;
            m_rows.push_back({m_info, line});
        }
        m_heights.clear();
        for (const DialogRow& row : m_rows) m_heights.push_back(row.height());
    }

    enum class Place { kept, fromEnd, atEnd };  // who is at the end stays there in any case
    void refresh(Place place = Place::kept) {
        TableView* table = m_list.table();
        const float fromEnd = std::min(0.f, table->getContentOffset().y);
        showTitle();
        m_addSaveBtn->setVisible(m_info->save);
        m_unSaveBtn->setVisible(!m_info->save && !m_info->isRoom() && !m_info->dialogs.empty());
        setData();
        m_list.show(m_rows);
        if (place == Place::atEnd || fromEnd > -20) table->setContentOffset(table->clampedOffset({0, 0}));
        else if (place == Place::fromEnd) table->setContentOffset(table->clampedOffset({0, fromEnd}));
        // A login brings only a room's newest line, and any may have been deleted.
        if (hasMore() && m_info->dialogs.size() < kPage) sendReloadMoreMail();
    }

    static constexpr int kPage = 10;
    void sendReloadMoreMail() {
        if (m_list.isWaiting()) return;
        CommandBase* request = m_info->isRoom() ? mails().getChatRoomMsgRecord(m_info->uid, kPage)
                                                : mails().requestMoreMail(m_info->fromUid, m_info->uid, int(m_info->dialogs.size()), kPage);
        if (request) request->fills(m_list)->then(this, [this] { refresh(Place::fromEnd); });
    }

    CommandBase* sendMessage(const std::string& text) {
        if (m_info->isRoom()) return text.empty() ? (tell("105540"), nullptr) : mails().sendChatRoomMsg(text, m_info->uid);
        const bool toAlliance = m_info->fromUid == player().uid;
        return mails().sendMail({.name = m_info->senderName,
                                 .title = Utf8Utils::strlen(text.c_str()) > 10 ? CCCommonUtils::subStrByUtf8(text, 0, 10) + "..." : text,
                                 .contents = text,
                                 .targetUid = toAlliance ? "" : m_info->fromUid,
                                 .allianceId = toAlliance ? player().getAllianceId() : "",
                                 .type = m_info->type,
                                 .getUnread = m_info->dialogs.empty()});
    }

    void onPostBtnClick() {
        if (m_info->fromUid == player().uid && !player().isInAlliance()) return toast("E100068");
        CommandBase* request = sendMessage(std::string(trimmed(m_input->getText())));
        if (!request) return;
        sendDraft(request, m_input, place());
        request->then(this, [this] { refresh(Place::atEnd); });
    }

    void onAddSaveClick() {
        if (CommandBase* request = mails().toggleSave(*m_info))
            request->busy(m_info->save ? m_addSaveBtn : m_unSaveBtn)->then(this, [this] { refresh(); });
    }

    CCSafeObject<MailInfo> m_info;
    CCSafeObject<Node> m_infoList, m_editNode;
    CCSafeObject<ControlButton> m_addSaveBtn, m_unSaveBtn;
    CCSafeObject<InputFieldMultiLine> m_input;
    std::vector<DialogRow> m_rows;
    std::vector<float> m_heights;
    ListOf<MailDialogCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* makeConversation(MailInfo& mail) { return MailDialogView::create(mail); }
