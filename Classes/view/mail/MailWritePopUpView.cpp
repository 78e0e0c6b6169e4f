// Writing a mail, with or without a gift, and choosing that gift.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/Utf8Utils.h"
#include "Ext/notices.h"
#include "commands/mail/MailCommands.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "mailWindows.h"
#include "records/mail/notices.h"
#include "view/alliance/alliance.h"
#include "view/kit/draft.h"
#include "view/kit/kit.h"

static ToolInfo& giftItem(int id) { return tools().getToolInfoById(id); }

class MailGiftItemCell : public LayoutCell<MailGiftItemCell> {
public:
    bool init() override { return load("MailGiftItemCell"); }
    void setData(int itemId) {
        setName("gift" + std::to_string(itemId));
        ItemCell::in(m_picNode, Reward::item(itemId, giftItem(itemId).getCNT()), 104, {.named = true, .tip = false});
    }

private:
    BIND_ALL(m_picNode);
    CCSafeObject<Node> m_picNode;
};

class MailGiftItemView : public PopupBaseView {
public:
    static MailGiftItemView* create() { return make<MailGiftItemView>(); }
    bool init() override {
        if (!load("MailGiftItemView", {itemIcons()})) return false;
        closeOutside(m_touchNode);
        m_list.make(m_nodeList, {144, 160}, [this](int index) { choose(m_items[index]); }, {.columns = 4, .empty = "2210043"});
        return true;
    }
    void onShown() override { m_list.show(m_items = generateData()); }

private:
    BIND_ALL(m_touchNode, m_nodeList);

    static std::vector<int> generateData() {
        std::vector<int> items = tools().bagList;
        std::ranges::stable_sort(items, {}, [](int id) { return giftItem(id).orderNum; });
        std::ranges::copy_if(
            tools().giftItemList, std::back_inserter(items), [&](int id) { return std::ranges::count(tools().bagList, id) == 0; });
        std::erase_if(items, [](int id) { return id == itemIds::kGiftBox || giftItem(id).getCNT() < 1 || !giftItem(id).notGift; });
        return items;
    }

    void choose(int itemId) {
        postNotification("msg.mail.gift.choose", Integer::create(itemId));
        closeSelf();
    }

    CCSafeObject<Node> m_touchNode, m_nodeList;
    std::vector<int> m_items;
    ListOf<MailGiftItemCell> m_list;
};

class MailGiftCell : public Node, public LayoutView {
public:
    static MailGiftCell* create(int itemId) { return make<MailGiftCell>(itemId); }
    using Node::init;
    bool init(int itemId) {
        if (!load("MailGiftCell", {itemIcons()})) return false;
        TapArea::over(m_sprChoose,
                      [] { giftItem(itemIds::kGiftBox).getCNT() > 0 ? void(openDialog(makeGiftPicker())) : toast("2210047"); });
        for (const char* effect : {"xinfengup_1", "xinfeng_1"})
            for (float y : {60.f, -60.f}) {
                Node* particles = ParticleController::createParticle(effect);
                particles->setPosition(0, y);
                m_effectNode->addChild(particles);
            }
        refreshData(itemId);
        return true;
    }

    int getItemID() const { return m_itemId; }
    void refreshData(int itemId) {
        m_itemId = itemId;
        m_lblDes->setString(lang("101382", giftItem(itemIds::kGiftBox).getCNT()));
        m_lblInfo->setString(itemId > 0 ? giftItem(itemId).getName() : lang("101381"));
        if (itemId > 0) ItemCell::in(m_headNode, Reward::item(itemId), 112, {.counted = false, .tip = false});
    }

private:
    BIND_ALL(m_headNode, m_effectNode, m_sprChoose, m_lblDes, m_lblInfo);
    CCSafeObject<Node> m_headNode, m_effectNode, m_sprChoose;
    CCSafeObject<CCLabelVQ> m_lblDes, m_lblInfo;
    int m_itemId = -1;
};

class MailWritePopUpView : public PopupBaseView {
public:
    using Text = const std::string&;
    static MailWritePopUpView* create(Text toName, Text allianceId, Text thanksUid) {
        return make<MailWritePopUpView>(toName, allianceId, thanksUid);
    }
    static MailWritePopUpView* createWithGift(Text toName, int itemId) { return make<MailWritePopUpView>(toName, "", "", &itemId); }

    using PopupBaseView::init;
    bool init(Text toName, Text allianceId, Text thanksUid, const int* gift = nullptr) {
        if (!load("MailWriteView")) return false;
        m_allianceId = allianceId;
        m_thanksUid = thanksUid;
        if (gift) leaveRoomForGift();
        m_nameInput = addField(m_nameContainer, "m_nameInput", 1, 30);
        m_nameInput->setOnlySingleLine(true);
        m_nameInput->setText(toName);
        m_nameInput->setEnabled(toName.empty() || (allianceId.empty() && thanksUid.empty()));
        m_contentInput =
            addField(m_contentContainer, "m_contentInput", int(m_contentContainer->getContentSize().height / kLineHeight), kLongestMail);
        if (!thanksUid.empty()) m_contentInput->setText(lang("101387"));
        else if (!gift) keepDraft(m_contentInput, m_place = "letter:" + toName);

        m_observers.on(notice::textTyped, [this] { updateBtnStatus(); });
        m_observers.on("msg.mail.gift.choose", [this](Integer* item) {
            if (m_gift) m_gift->refreshData(item->getValue());
            updateBtnStatus();
        });
        m_observers.on(notice::giftReceiverChosen, [this](String* name) {
            m_nameInput->setText(name->str());
            updateBtnStatus();
        });
        if (gift) addGift(*gift);
        return true;
    }

    void onShown() override {
        setTitleName(lang("105513"));
        m_chooseBtn->setVisible(m_gift && m_nameInput->getEnabled());
        if (m_gift) m_gift->refreshData(m_gift->getItemID());
        updateBtnStatus();
    }

private:
    BIND_ALL(m_nameContainer, m_contentContainer, m_listNode, m_sendBtn, m_chooseBtn, onSendClick, onCloseClick, onChooseName);

    void onChooseName() {
        if (!m_isSending) openPlayerPicker({.mode = PlayerPick::kMailReceiver});
    }

    static constexpr float kLineHeight = 36;
    void leaveRoomForGift() {
        const float room = m_listNode->getContentSize().height;
        const Size area = m_contentContainer->getContentSize();
        m_contentContainer->setContentSize({area.width, area.height - room});
        m_contentContainer->setPositionY(m_contentContainer->getPositionY() + room);
    }
    void addGift(int itemId) {
        m_listNode->addChild(m_gift = MailGiftCell::create(itemId));
        m_nameInput->setEnabled(m_nameInput->getText().empty());
        m_contentInput->setText(lang("101383"));
    }

    static InputFieldMultiLine* addField(Node* area, const char* name, int lines, int letters) {
        constexpr Color3B kInk{0x3c, 0x1c, 0x00};
        const Size size = area->getContentSize();
        for (int line = 1; line <= lines; ++line) {
            Scale9Sprite* rule = CCLoadSprite::createScale9Sprite("mail_rule.png");
            rule->setPreferredSize({size.width, 2});
            rule->setPosition(size.width / 2, size.height - size.height / lines * line);
            area->addChild(rule);
        }
        InputFieldMultiLine* field = InputFieldMultiLine::create(size, "u_spite28.png", 24);
        field->setBgVisible(false);
        field->setFontColor(kInk);
        field->setName(name);
        field->setLineNumber(lines);
        field->setMaxChars(letters);
        area->addChild(field);
        return field;
    }

    void updateBtnStatus() {
        const bool isFilled = !trimmed(m_nameInput->getText()).empty() && !trimmed(m_contentInput->getText()).empty();
        m_sendBtn->setEnabled(!m_isSending && isFilled && (!m_gift || m_gift->getItemID() > 0));
    }

    void await(CommandBase* request) {
        if (!request) return;
        m_isSending = true;
        updateBtnStatus();
        request->busy(m_sendBtn)->then([place = m_place](const Dictionary&) { draftOf(place).clear(); });
        request->then(this, [this] { onCloseClick(); })->orElse(this, [this] {
            m_isSending = false;
            updateBtnStatus();
        });
    }

    void onSendClick() {
        const std::string name = m_nameInput->getText(), text(trimmed(m_contentInput->getText()));
        if (m_isSending) return;
        if (m_gift) return askText(lang("101385", giftItem(m_gift->getItemID()).getName(), name), [this] { onSendGift(); });
        size_t end = text.size() > 30 ? 29 : text.size();
        while (end < text.size() && (text[end] & 0xc0) == 0x80) --end;  // not within a character
        await(mails().sendMail(
            {.name = name, .title = text.substr(0, end), .contents = text, .allianceId = m_allianceId, .thanksUid = m_thanksUid}));
    }

    void onSendGift() {
        if (!m_isSending)
            await((new MailGiftSendCommand(
                       m_nameInput->getText(), itemIds::kGiftBox, m_gift->getItemID(), std::string(trimmed(m_contentInput->getText()))))
                      ->sendAndRelease());
    }
    void onCloseClick() {
        m_contentInput->setText("");  // leaves no draft
        closeSelf();
    }

    std::string m_allianceId, m_thanksUid, m_place;  // the last: of the draft
    bool m_isSending = false;
    CCSafeObject<Node> m_nameContainer, m_contentContainer, m_listNode;
    CCSafeObject<InputFieldMultiLine> m_nameInput, m_contentInput;
    CCSafeObject<MailGiftCell> m_gift;  // null: a plain mail
    CCSafeObject<ControlButton> m_chooseBtn, m_sendBtn;
    Observers m_observers{this};
};

PopupBaseView* makeMailWriter(const std::string& toName, const std::string& allianceId, const std::string& thanksUid) {
    return MailWritePopUpView::create(toName, allianceId, thanksUid);
}
PopupBaseView* makeGiftWriter(const std::string& toName, int itemId) { return MailWritePopUpView::createWithGift(toName, itemId); }
PopupBaseView* makeGiftPicker() { return MailGiftItemView::create(); }
