#include "ReportView.h"
#include "Ext/tell.h"
#include "commands/chat/ChatCommands.h"
#include "controller/world/WorldMap.h"
#include "engine/base/convert.h"
#include "records/alliance/AllianceRecords.h"
#include "records/data.h"
#include "records/mail/mailContents.h"
#include "reportRows.h"
#include "view/lord/lord.h"

void ReportView::bindCommon(const Layout& layout) {
    MailWindow::bindCommon(layout);
    BIND_MEMBERS(m_listContainer, m_downNode, m_upNode, m_battlePicNode, m_posBG, m_upTitle, m_attackText, m_mailTitle, m_posText,
                 m_shareBtn, m_shareWorldBtn, onShareClick, onShareWorldClick);
}

void ReportView::refreshContent() {
    const bool wasBuilt = m_isBuilt;
    m_isBuilt = m_info->isReadContent;
    if (wasBuilt) return;
    MailWindow::refreshContent();
    spreadButtons();
}

void ReportView::rebuild() {
    m_isBuilt = false;
    refreshContent();
}

void ReportView::fillColumn() {
    m_column.add(m_upNode, 8);
    // The lines below the picture take no room when they are empty.
    if (m_posText->getString().empty()) m_column.addGap(m_attackText->getString().empty() ? -72 : -36);
    fillReport();
}

void ReportView::spreadButtons() {
    if (!isOwn())
        for (ControlButton* button : {m_deleteBtn.get(), m_addSaveBtn.get(), m_unSaveBtn.get(), m_shareBtn.get(), m_shareWorldBtn.get()})
            button->setVisible(false);
    const std::vector<std::vector<ControlButton*>> places = {{m_deleteBtn}, {m_addSaveBtn, m_unSaveBtn}, {m_shareBtn}, {m_shareWorldBtn}};
    const auto isShown = [](const auto& place) { return std::ranges::any_of(place, &Node::isVisible); };
    // Deleting and keeping take little room, sharing more.
    constexpr float kGap = 10, widths[] = {144, 144, 158, 158};
    float width = -kGap;
    for (size_t i = 0; i < places.size(); ++i)
        if (isShown(places[i])) width += widths[i] + kGap;
    float x = (m_downNode->getContentSize().width - width) / 2;
    for (size_t i = 0; i < places.size(); ++i) {
        if (!isShown(places[i])) continue;
        for (ControlButton* button : places[i]) {
            button->setPositionX(x + widths[i] / 2);
            button->setPreferredSize({widths[i], 64});
        }
        x += widths[i] + kGap;
    }
}

// --- the picture and what stands on it

void showEventPicture(Node* holder, const std::string& picture, float width) {
    Sprite* sprite = CCLoadSprite::createSprite(CCLoadSprite::getSF(picture) ? picture : "Mail_caiji.png");
    sprite->setScale(width / sprite->getContentSize().width);
    holder->removeAllChildren();
    holder->addChild(sprite);
}

void ReportView::showEvent(const std::string& picture, const std::string& headline, const std::string& text) {
    showEventPicture(m_battlePicNode, picture, 600);
    m_upTitle->setString(headline);
    m_attackText->setString(text);
}

void ReportView::showPlace(const std::string& caption, const worldGrid::Place& place) {
    m_mailTitle->setString(caption);
    const float width = m_mailTitle->getContentSize().width * m_mailTitle->getOriginScaleX();
    m_posBG->setPositionX(m_mailTitle->getPositionX() + (caption.empty() ? 0 : width + 10));
    placeLink(m_posText, place);
}

void ReportView::addNote(const std::string& text) {
    Node* plate = Node::create();
    auto* label = addText(plate, "m_hintText", {DetectBgCell::kWidth / 2, 0}, {.font = 22, .anchor = 0.5f});
    label->Label::setDimensions(560, 0);
    label->Label::setAlignment(TextHAlignment::center, TextVAlignment::center);
    label->setString(text);
    const Size size(DetectBgCell::kWidth, label->getContentSize().height * label->getOriginScaleY() + 48);
    plate->setContentSize(size);
    addPlate(plate, "list_cell_bg1.png", {{}, size})->setLocalZOrder(-1);
    label->setPositionY(size.height / 2);
    m_column.add(plate, 14);
}

void ReportView::addGoods() {
    const Rewards goods = amountsOf(m_info->reward);
    if (goods.empty()) return;
    DetectBgCell* section = DetectBgCell::create(lang("104904"));
    for (const Reward& reward : goods) section->addRow(RewardLine::create(reward));
    m_column.add(section, 10);
}

// --- places and lords

void placeLink(CCLabelVQ* label, const worldGrid::Place& place, const std::string& before) {
    const Vec2 point = mailContents::pointOf(place.index);
    const std::string state = before.empty() && liesAbroad(place) ? fmt::format(" #{}", place.kingdom) : "";
    label->setString(before + lang("105521", int(point.x), int(point.y)) + state);
    label->setColor({0x8f, 0xcb, 0xff});
    const Size size = label->getContentSize();
    TapArea::over(label, Rect({-8, -14}, {size.width + 16, size.height + 28}), [place] { showOnWorldMap(place, true); });
}

void linkToCity(CCLabelVQ* label, const Dictionary& user) { placeLink(label, placeAt(user.getInt("pointId"), user.getInt("serverId"))); }

bool opensNextHorde(const std::string& monsterId) {
    const auto levelOf = [](int id) { return toInt(CCCommonUtils::getPropById(std::to_string(id), "level")); };
    return levelOf(toInt(monsterId) + 1) == levelOf(toInt(monsterId)) + 1;
}

std::string hordePicture(const std::string& id) {
    const std::string own = CCCommonUtils::getPropById(id, "icon_body") + ".png";
    return CCLoadSprite::getSF(own) ? own : "horde_bust_1.png";
}

LordFace faceOf(const Dictionary* user) {
    if (!user) return {};
    LordFace face = LordFace::from(*user);
    if (face.tag.empty()) face.tag = user->getString("alliance");
    if (face.name.empty() && user->getInt("noDef")) face.name = territoryName(user->getString("tItemId"));
    return face;
}

void openLordOf(const Dictionary* user) {
    if (user && !user->getBool("monster") && user->getString("npcId").empty()) openProfile(user->getString("uid"));
}

// --- sharing

void shareReport(MailInfo& mail, const ReportShare& share, Node* button) {
    constexpr int kLocked = 599;
    const int now = data().getWorldTime(), left = mail.shareLockUntil - now;
    if (!share.toWorld && left >= 0) return toast("115276", left / 60 + 1);
    auto* request = new CountryChatCommand(share.toWorld ? "chat.country" : "al.msg", share.text, share.post);
    request->with("reportUid", mail.uid)->with("reportLang", share.textKey);
    if (share.toWorld) request->with("gold", std::to_string(data().reportShareGold));
    else mail.shareLockUntil = now + kLocked;
    request->orElse([held = CCSafeObject<MailInfo>(&mail), toWorld = share.toWorld] {
        if (!toWorld) held->shareLockUntil = 0;
    });
    request->busy(button);
    request->sendAndRelease();
}
