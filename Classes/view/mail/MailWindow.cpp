#include "MailWindow.h"
#include "controller/core/GameController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/convert.h"
#include "engine/host/settings.h"
#include "engine/text/rich_label.h"
#include "mailWindows.h"
#include "records/data.h"
#include "records/mail/notices.h"
#include "view/lord/lord.h"

LinkedText linkedTextOf(const std::string& body) {
    constexpr std::string_view opening = "<a href=\"", middle = "\">", closing = "</a>";
    LinkedText linked;
    size_t done = 0;
    while (true) {
        const size_t open = body.find(opening, done);
        const size_t text = open == body.npos ? open : body.find(middle, open + opening.size());
        const size_t close = text == body.npos ? text : body.find(closing, text + middle.size());
        if (close == body.npos) break;
        linked.urls.push_back(body.substr(open + opening.size(), text - open - opening.size()));
        linked.markup += richText::escape(body.substr(done, open - done)) + "[u][color=ff0b5fb4][link bg=00000000 bg_click=00000000]" +
                         richText::escape(body.substr(text + middle.size(), close - text - middle.size())) + "[/link][/color][/u]";
        done = close + closing.size();
    }
    linked.markup += richText::escape(body.substr(done));
    return linked;
}

void MailWindow::bindCommon(const Layout& layout) {
    PopupBaseView::bindCommon(layout);
    BIND_MEMBERS(m_timeText, m_deleteBtn, m_addSaveBtn, m_unSaveBtn, onDeleteClick, onAddSaveClick);
}

bool MailWindow::loadFor(MailInfo& mail, const std::string& layout, std::initializer_list<Sheets> sheets) {
    if (!load(layout, sheets)) return false;
    m_info = &mail;
    m_column.make(columnArea());
    m_observers.on(notice::mailRead, [this] { refreshContent(); });
    m_observers.on(notice::mailsAdded, [this] { rebuild(); });  // of older ones, what was done unheard comes with their page
    if (!mail.isReadContent)
        mails().readMailFromServer({&mail})->busy(columnArea())->then(this, [this] {
            if (m_info->isReadContent) return;
            toast("2210001");
            closeSelf();
        });
    return true;
}

void MailWindow::refreshContent() {
    m_timeText->setString(CCCommonUtils::timeStampToDHM(m_info->createTime));
    fillHeader();
    showSaveButtons();
    m_column.clear();
    if (m_info->isReadContent) fillColumn();
    m_column.addGap(16);
    m_column.finish();
}

// --- letters

void LetterWindow::bindCommon(const Layout& layout) {
    MailWindow::bindCommon(layout);
    BIND_MEMBERS(m_nameText, m_titleText, m_userHeadContainer, m_contentContainer);
}

void LetterWindow::fillHeader() {
    setTitleName(lang("105513"));
    showMailPicture(m_userHeadContainer, *m_info, 88);
    if (m_info->type == mailType::application) TapArea::over(m_userHeadContainer, {{-44, -44}, {88, 88}}, profileOf(m_info->applicantId));
    m_nameText->setString(m_info->senderWithTag());
    m_titleText->setString(resizeString(m_info->title, 50));
}

void LetterWindow::addBody(const std::string& text, bool withLinks) {
    constexpr Color3B kInk{0x3c, 0x1c, 0x00};
    if (text.empty()) return;
    const std::string lines = replaceAll(replaceAll(text, "\r\n", "\n"), "\r", "\n");
    const LinkedText linked = withLinks ? linkedTextOf(lines) : LinkedText{richText::escape(lines), {}};
    auto* label =
        CCRichLabelTTF::create(linked.markup, "Helvetica", 24, {m_column.width() - 16, 0}, TextHAlignment::left, TextVAlignment::top, kInk);
    label->setName("m_bodyText");
    for (size_t i = 0; i < linked.urls.size(); ++i)
        label->setLinkTarget(int(i), CallFunc::create([url = linked.urls[i]] {
                                 if (!url.empty()) game().goTurntoUrl(url);
                             }));
    m_column.add(label);
    m_column.addGap(12);
}

void MailWindow::addRewards(const Rewards& rewards) {
    for (const Reward& reward : rewards) {
        RewardRow* row = RewardRow::create(reward, {std::min(616.f, m_column.width()), 84});
        row->setName("m_rewardRow");
        if (m_info->rewardStatus == 1) {
            CCCommonUtils::setAllSpriteGray(row, true);
            for (const char* label : {"m_nameLabel", "m_numLabel"}) row->getChildByName(label)->setColor({0x8a, 0x94, 0x99});
        }
        m_column.add(row, 2);
    }
}

void LetterWindow::addButtons(const std::vector<ControlButton*>& buttons) {
    if (buttons.empty()) return;
    const float share = m_column.width() / buttons.size();
    Node* row = Node::create();
    row->setContentSize({m_column.width(), 68});
    for (size_t i = 0; i < buttons.size(); ++i) {
        buttons[i]->removeFromParent();
        buttons[i]->setVisible(true);
        buttons[i]->setPreferredSize({std::min(260.f, share - 12), 68});
        buttons[i]->setPosition(share * (i + 0.5f), 34);
        row->addChild(buttons[i]);
    }
    m_column.add(row, 20);
}

// --- what is done with the mail

void MailWindow::showSaveButtons() {
    const bool canBeSaved = m_info->type != mailType::ownLine && m_info->type != mailType::ownModLine;
    m_addSaveBtn->setVisible(canBeSaved && m_info->save);
    m_unSaveBtn->setVisible(canBeSaved && !m_info->save);
}

void MailWindow::onAddSaveClick() {
    if (CommandBase* request = mails().toggleSave(*m_info))
        request->busy(m_info->save ? m_addSaveBtn : m_unSaveBtn)->then(this, [this] { showSaveButtons(); });
}

void MailWindow::onDeleteClick() {
    if (m_info->holdsReward()) toast("105512");
    else if (m_info->save) toast("105575");
    else ask("105570", [this] { deleteNow(); });
}

void MailWindow::deleteNow() {
    if (CommandBase* request = mails().removeMail(*m_info)) request->busy(m_deleteBtn)->then(this, [this] { closeSelf(); });
}

void MailWindow::claim(Node* button) {
    mails().collect(*m_info)->busy(button)->then(this, [this] { rebuild(); });
}

void LetterWindow::askSupport() {
    const std::string server = UserDefault::getInstance().getStringForKey("server_id");
    Value tags = Value::list(), metadata = Value::map(), config = Value::map();
    for (const std::string& tag : {CCCommonUtils::timeStampToYMD(m_info->createTime),
                                   std::string("mailreply"),
                                   m_info->title,
                                   data().publishRegion == "market_global" ? "" : data().publishRegion,
                                   server})
        if (!tag.empty()) tags.add(tag);
    metadata.set("GM", supportConfig(true)["hs-custom-metadata"]["GM"]);
    metadata.set("hs-tags", tags);
    config.set("hs-custom-metadata", metadata);
    data().supportViewOpened = true;
    ECServiceNative::setUserName(player().name);
    ECServiceNative::showConversation(player().uid, player().serverId, config);
}
