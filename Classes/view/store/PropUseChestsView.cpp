// Opens chests in quantity, as far as their keys reach.
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "records/store/notices.h"
#include "storeKit.h"

class ChestsDialog : public AmountDialog {
public:
    void onNewLogin() override { showStock(); }

protected:
    void showChest(int chestId);
    virtual void showStock();
    bool needsKeys() const { return m_keysEach > 0; }
    void bindCommon(const Layout& layout) override;
    int m_chestId = 0;
    CCSafeObject<Node> m_touchNode;

private:
    long long keysNeeded() const { return (long long)m_keysEach * m_picker.amount(); }
    void keyIsEnough();
    void onUseClick() {
        closeAndTell([this] { return sendItemUse(m_chestId, m_picker.amount()); });
    }
    void onCreateClick() { CCCommonUtils::flyHint("", "", lang("170070", toolOf(m_chestId).getName()), 2); }
    void onMoreClick() {
        const int key = m_keyId;
        closeSelf();
        postNotification(notice::supplyChestsLeft, Integer::create(key));
    }

    int m_keyId = 0, m_keysEach = 0;
    CCSafeObject<Node> m_keyNode, m_picKey, m_redKunag, m_needBtn, m_useBtn, m_greyBtn;
    CCSafeObject<CCLabelVQ> m_lblInfo, m_keyName, m_needKey, m_useMax;
};

void ChestsDialog::bindCommon(const Layout& layout) {
    BIND_MEMBERS(m_touchNode, m_lblInfo, m_keyNode, m_picKey, m_keyName, m_needKey, m_redKunag, m_needBtn, m_useBtn, m_greyBtn, m_useMax,
                 m_barNode, m_editNode, onAddClick, onSubClick, onUseClick, onCreateClick, onMoreClick);
}

void ChestsDialog::showChest(int chestId) {
    const ToolInfo& chest = toolOf(m_chestId = chestId);
    if (const auto key = splitText(chest.extraMap.contains(1) ? std::string_view(chest.extraMap.at(1)) : "", ";"); key.size() >= 2) {
        m_keyId = toInt(key[0]);
        m_keysEach = toInt(key[1]);
    }
    m_lblInfo->setString(chest.getName());
    m_keyNode->setVisible(m_keysEach > 0);
    m_keyName->setString(toolOf(m_keyId).getName());
    makePicker(chest.getCNT(), 1, [this](int) { keyIsEnough(); });
    closeOutside(m_touchNode);
    closeWithout([chestId] { return toolOf(chestId).getCNT() > 0; });
    showStock();
}

void ChestsDialog::showStock() {
    const int chests = toolOf(m_chestId).getCNT();
    m_useMax->setString("/" + written::count(chests));
    if (m_keysEach > 0) ItemCell::in(m_picKey, Reward::item(m_keyId, toolOf(m_keyId).getCNT()), 88);
    m_picker.setRange(1, chests);
    keyIsEnough();
}

void ChestsDialog::keyIsEnough() {
    const ToolInfo& key = toolOf(m_keyId);
    const bool isShort = keysNeeded() > key.getCNT();
    m_needKey->setString(written::count(keysNeeded()) + "/" + written::count(key.getCNT()));
    m_needKey->setColor(isShort ? palette::red : palette::green);
    m_redKunag->setVisible(isShort);
    m_needBtn->setVisible(isShort && key.price > 0);
    m_useBtn->setVisible(!isShort);
    m_greyBtn->setVisible(isShort);
}

class PropUseChestsView : public ChestsDialog {
public:
    static PropUseChestsView* create(int chestId) { return make<PropUseChestsView>(chestId); }
    using PopupBaseView::init;
    bool init(int chestId) {
        if (!load("UseChestsView", {itemIcons()})) return false;
        m_shuoming->setString(rewardDescription(Reward::item(chestId)));
        showChest(chestId);
        // What the chest holds takes their room.
        if (!needsKeys()) {
            m_jieshao->setVisible(false);
            RewardGrid::in(m_contentsNode, contentsOf(toolOf(chestId)), {.size = 88, .centred = true, .oneLine = true});
        }
        return true;
    }

private:
    void showStock() override {
        ItemCell::in(m_picBox, Reward::item(m_chestId, toolOf(m_chestId).getCNT()), 144, {.tip = false});
        ChestsDialog::showStock();
    }
    BIND_ALL(m_picBox, m_shuoming, m_jieshao, m_contentsNode);
    CCSafeObject<Node> m_picBox, m_jieshao, m_contentsNode;
    CCSafeObject<CCLabelVQ> m_shuoming;
};

// --- a chest of chance

struct ChestPrize {
    std::string icon, nameKey, count, color;
};

class PropNewUseChestsCell : public LayoutCell<PropNewUseChestsCell> {
public:
    bool init() override { return load("PropNewUseChestsCell"); }
    void setData(const ChestPrize& item, int index) {
        m_iconNode->removeAllChildren();
        if (!item.color.empty()) icon(m_iconNode, CCCommonUtils::getToolBgByColor(toInt(item.color)), 62);
        if (!item.icon.empty())
            m_iconNode->addChild(CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(item.icon + ".png", true), 52, true));
        m_nameLabel->setString(lang(item.nameKey));
        m_numLabel->setString("x" + item.count);
        m_bg->setVisible(index % 2 == 0);
    }

private:
    BIND_ALL(m_bg, m_iconNode, m_nameLabel, m_numLabel);
    CCSafeObject<Node> m_bg, m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_numLabel;
};

class PropNewUseChestsView : public ChestsDialog {
public:
    static PropNewUseChestsView* create(int chestId) { return make<PropNewUseChestsView>(chestId); }
    using PopupBaseView::init;
    bool init(int chestId) {
        if (!load("PropNewUseChestsView", {itemIcons()})) return false;
        for (std::string_view entry : splitText(toolOf(chestId).para, "|")) {
            const auto parts = splitText(entry, ";");
            if (parts.size() < 4) logWarn("chest {}: \"{}\" tells of no reward", chestId, entry);
            else m_rewards.push_back({std::string(parts[0]), std::string(parts[1]), std::string(parts[2]), std::string(parts[3])});
        }
        m_list.make(m_listNode, {500, 72});
        m_list.show(int(m_rewards.size()), [this](PropNewUseChestsCell* cell, int index) { cell->setData(m_rewards[index], index); });
        showChest(chestId);
        return true;
    }

private:
    BIND_ALL(m_listNode, onCloseBtnClick);
    void onCloseBtnClick() { closeSelf(); }
    std::vector<ChestPrize> m_rewards;
    CCSafeObject<Node> m_listNode;
    ListOf<PropNewUseChestsCell> m_list;
};

PopupBaseView* openChestUse(int chestId) {
    if (toolOf(chestId).type == ToolInfo::kKeyChest) return asDialog(PropNewUseChestsView::create(chestId));
    return asDialog(PropUseChestsView::create(chestId));
}
