#include "MailCell.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/Utf8Utils.h"
#include "Ext/utils/written.h"
#include "controller/mail/MailController.h"
#include "engine/scene/actions.h"
#include "mailWindows.h"
#include "records/alliance/AllianceRecords.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/mail/mailContents.h"
#include "records/mail/notices.h"
#include "records/world/worldGrid.h"

constexpr float kSwipeWidth = 155;

// --- what a row says

std::string resizeString(const std::string& text, int width) {
    std::string line;
    for (size_t at = 0; at < text.size();) {
        const int bytes = std::max(1, Utf8Utils::fetch_utf_length(&text[at]));
        if ((width -= bytes > 2 ? 2 : 1) < 0) return line + "...";
        line += text[at] == '\n' || text[at] == '\r' ? " " : text.substr(at, bytes);
        at += bytes;
    }
    return line;
}

void showMailPicture(Node* holder, const MailInfo& mail, float size) {
    const std::string picture = mailContents::pictureOf(mail);
    holder->removeAllChildren();
    if (picture.empty()) PlayerHead::in(holder, {.uid = mail.fromUid, .pic = mail.pic, .picVer = mail.picVer}, size);
    else icon(holder, picture + ".png", size);
}

static std::string ageOf(const MailInfo& mail) {
    const int age = data().getTimeStamp() - mail.createTime;
    if (age >= 2 * 86400) return CCCommonUtils::timeStampToMD(mail.createTime);
    return CCCommonUtils::getLanguageFormatTime(age);
}

static std::string scoutedLordOf(const MailInfo& mail) {
    const Dictionary& user = *CCCommonUtils::castDict(CCCommonUtils::castDict(mail.detectReport)->objectForKey("user"));
    std::string name = user.getString("name");
    if (name.empty() && user.has("noDef"))  // an alliance's building
        name =
            user.has("tItemId") && !user.has("count") ? territoryName(user.getString("tItemId")) : lang("115312", user.getInt("count", 1));
    return nameWithTag(name, user.getString("abbr"));
}

static std::string expeditionSummaryOf(const MailInfo& mail) {
    std::string summary;
    eachDictionary(mail.exploreReward, [&](const Dictionary& reward) {
        if (summary.empty() && reward.getInt("type") == Reward::kExp)
            summary = lang("107509") + " " + written::change(reward.getInt("value")) + "  ";
    });
    const Dictionary& traps = *CCCommonUtils::castDict(mail.trap);
    long long lost = 0;
    for (const std::string& key : traps.allKeys()) lost += traps.getInt(key);
    return lost > 0 ? summary + lang("105545") + " " + written::count(lost) : summary;
}

// "" leaves the sender and the title.
static mailContents::Headline summaryOf(MailInfo& mail) {
    using mailContents::byPlace;
    switch (mail.type) {
        case mailType::battle: {
            auto* waves = dynamic_cast<MailHeiqishiCellInfo*>(&mail);
            return mailContents::headlineOf(waves && waves->isListed() ? *waves->knights.front() : mail);
        }
        case mailType::missile: {
            auto* strikes = dynamic_cast<MailMissileCellInfo*>(&mail);
            if (!strikes || !strikes->isListed()) return {};
            const auto nameOf = [](Dictionary* side) { return CCCommonUtils::castDict(side)->getString("name"); };
            return {"", lang("105547", nameOf(strikes->missiles[0]->atkUser), nameOf(strikes->missiles[0]->defUser))};
        }
        case mailType::hunt: {
            const auto [monster, result] = mailContents::headlineOfHunts(mail);
            return {"", monster + "  " + result};
        }
        case mailType::scouting:
            if (mail.pointType == mailContents::kScoutingFailed) return {mail.title, mail.showContent};
            return {mail.pointType == kTerritoryTile ? lang("115356") : byPlace(mail, "105708", "105709", "105527"),
                    lang("114101", scoutedLordOf(mail))};
        case mailType::camp: return {byPlace(mail, "105710", "105711", "105537"), mailContents::occupationText(mail)};
        case mailType::gathering: return {"", lang("108896")};  // unless there are amounts
        case mailType::resourceHelp: return {mail.senderName, ""};
        case mailType::scouted: return {mail.title, mail.showContent};
        case mailType::expedition: return {lang("108675"), expeditionSummaryOf(mail)};
        case mailType::invitation: return {lang("103738"), ""};
        case mailType::kickOut: return {lang("103783"), ""};
        case mailType::ownModLine:
        case mailType::modLine: return {"[MOD]" + mail.senderWithTag(), ""};
        case mailType::gift:
        case mailType::worldBoss: return {"", mail.showContent};
        default: return {};
    }
}

// Of a group's newest report.
static Rewards amountsOf(const MailInfo& mail) {
    if (auto* gathered = dynamic_cast<const MailResourceCellInfo*>(&mail); gathered && gathered->hasFirstReward)
        return {{gathered->firstRewardType, 0, gathered->firstRewardValue}};
    auto* helped = dynamic_cast<const MailResourceHelpCellInfo*>(&mail);
    return helped && helped->isListed() ? rewardsOf(helped->helps.front()->reward) : Rewards();
}

// --- the row

bool MailCell::init() {
    if (!load("MailRenderNew")) return false;
    m_observers.on(notice::mailCellsClosed, [this] { slide(false); });
    m_observers.on(notice::mailSelectionChanged, [this] { showDelState(); });
    setTouchEnabled(true);
    return true;
}

void MailCell::setData(const MailRow& row) {
    m_row = row;
    if (s_openRow.get() == this) s_openRow = {};
    m_moveNode->stopAllActions();
    m_moveNode->setPositionX(0);
    m_moveNode->setVisible(bool(row.mail));
    m_loadLabel->setVisible(!row.mail);
    m_deleteBG->setVisible(false);
    m_touchShade->setVisible(false);
    if (!row.mail) return;

    const MailInfo& mail = *row.mail;
    const int unread = row.isFolder ? mailState().mailCount.unreadIn(mail.tabType) : mail.unreadItems();
    const bool isCounted = row.isFolder || mail.isConversation() || dynamic_cast<const MailGroupInfo*>(&mail);
    Badge::on(m_unreadNode, unread, isCounted ? Badge::number : Badge::dot);
    m_readShade->setVisible(unread == 0);
    showMailPicture(m_picNode, mail, 90);
    if (row.isFolder && mail.tabType == mailFolder::moderator) icon(m_picNode, "mange-mod.png", 90);
    showTexts();
    showDelState();
}

void MailCell::showTexts() {
    constexpr const char* folderNames[] = {"", "", "105569", "103731", "105519", "132000"};
    MailInfo& mail = *m_row.mail;
    const auto [name, text] = summaryOf(mail);
    const Rewards amounts = amountsOf(mail);
    m_nameText->setString(m_row.isFolder ? lang(folderNames[mail.tabType]) : resizeString(name.empty() ? mail.senderWithTag() : name, 26));
    m_summaryText->setString(amounts.empty() ? resizeString(text.empty() ? mail.title : text, 38) : "");
    m_timeText->setString(ageOf(mail));
    showAmounts(amounts);
}

void MailCell::showAmounts(const Rewards& amounts) {
    constexpr float kRoom = 400, kIcon = 36;
    m_rewardNode1->removeAllChildren();
    float x = 0;
    for (const Reward& amount : amounts) {
        auto* label = CCLabelVQTTF::create("+" + written::count(amount.count), 22);
        const bool fits = x + kIcon + label->boundingBox().size.width < kRoom;
        if (!fits) label->setString("...");
        label->setColor(m_summaryText->getColor());
        label->setAnchorPoint({0, 0.5f});
        label->setPositionX(fits ? x + kIcon + 4 : x);
        m_rewardNode1->addChild(label);
        if (!fits) return;
        Node* picture = Node::create();
        picture->setPositionX(x + kIcon / 2);
        m_rewardNode1->addChild(picture);
        icon(picture, rewardPicture(amount), kIcon);
        x = label->boundingBox().getMaxX() + 12;
    }
}

void MailCell::showDelState() {
    if (!m_row.mail) return;
    const bool editing = mails().IsDeleteMode, holdsReward = !m_row.isFolder && m_row.mail->holdsReward();
    m_editNode->setVisible(editing);
    m_sprSel->setVisible(mails().isInOpMails(m_row.uid(), m_row.folder()));
    m_mailRwardIcon->setVisible(holdsReward);
    m_saveMark->setVisible(!holdsReward && !m_row.isFolder && m_row.mail->save);
    for (Node* mark : {m_mailRwardIcon.get(), m_saveMark.get()}) mark->setPositionX(editing ? 532 : 590);
    m_summaryText->setShrinkWidth(editing && (holdsReward || m_saveMark->isVisible()) ? 370 : 425);
}

bool MailCell::onTouchBegan(Touch* touch, Event*) {
    if (!m_row.mail || isClosing() || !isTouchInside(this, touch)) return false;
    m_gesture = kResting;
    m_touchShade->setVisible(true);
    return true;
}

void MailCell::onTouchMoved(Touch* touch, Event*) {
    constexpr float kSlop = 15;
    const Vec2 moved = touch->getLocation() - touch->getStartLocation();
    const bool isOpen = s_openRow.get() == this;
    if (m_gesture == kResting && moved.length() > kSlop) {
        const bool maySwipe = m_row.mail && !m_row.isFolder && (isOpen || !s_openRow.get());
        m_gesture = maySwipe && std::abs(moved.x) > std::abs(moved.y) ? kSwiping : kScrolling;
        m_touchShade->setVisible(false);
        for (Node* around = getParent(); m_gesture == kSwiping && around; around = around->getParent())
            if (auto* list = dynamic_cast<ScrollView*>(around)) list->onTouchCancelled(touch, nullptr);  // it rests meanwhile
    }
    if (m_gesture != kSwiping) return;
    m_deleteBG->setVisible(true);
    m_moveNode->stopAllActions();
    m_moveNode->setPositionX(std::clamp(moved.x - (isOpen ? kSwipeWidth : 0), -kSwipeWidth, 0.f));
}

void MailCell::onTouchEnded(Touch* touch, Event* event) {
    const CCSafeObject<Node> kept = this;
    onTouchMoved(touch, event);
    m_touchShade->setVisible(false);
    if (m_gesture == kSwiping) slide(m_moveNode->getPositionX() < (s_openRow.get() == this ? -114 : -40));
    else if (m_gesture == kResting && m_row.mail) onTap(touch);
    else if (s_openRow.get() && s_openRow.get() != this) postNotification(notice::mailCellsClosed);
}

void MailCell::onTouchCancelled(Touch*, Event*) {
    m_touchShade->setVisible(false);
    slide(false);
}

void MailCell::onTap(Touch* touch) {
    // What follows may fill this cell anew.
    const MailRow row = m_row;
    if (s_openRow.get()) {
        const bool deletes = s_openRow.get() == this && isTouchInside(m_deleteBG, touch);
        postNotification(notice::mailCellsClosed);
        if (!deletes) return;
        mails().removeMail(*row.mail);
        popups().restUnderFinger();  // the mail itself comes back there
    } else if (m_editNode->isVisible() && isTouchInside(m_editNode, touch)) {
        if (m_sprSel->isVisible()) mails().removeFromOpMails(row.uid(), row.folder());
        else mails().addToOpMails(row.uid(), row.folder());
        showDelState();
    } else if (row.isFolder) {
        openPanel(makeMailFolder(row.folder()));
    } else {
        mails().openMailReadPop(row.uid());
    }
}

void MailCell::slide(bool open) {
    if (open) s_openRow = this;
    else if (s_openRow.get() == this) s_openRow = {};
    if (!open && m_moveNode->getPositionX() == 0) return m_deleteBG->setVisible(false);
    m_moveNode->stopAllActions();
    m_moveNode->runAction(Sequence::create(EaseBackOut::create(MoveTo::create(0.4f, {open ? -kSwipeWidth : 0, m_moveNode->getPositionY()})),
                                           CallAction::create([this, open] { m_deleteBG->setVisible(open); })));
}
