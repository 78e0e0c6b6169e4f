// What a chest or a claim has given, and the plain list of what could be won.
#include "ChestUseView.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/utils/written.h"
#include "controller/chat/ChatController.h"
#include "controller/core/RewardController.h"
#include "controller/equipment/QJEquipmentController.h"
#include "controller/items/ToolController.h"
#include "itemWindows.h"
#include "records/GlobalData.h"
#include "records/data.h"
#include "records/fillRecord.h"
#include "records/items/notices.h"

std::vector<Rewards> ChestUseViewCell::rowsOf(const Rewards& rewards) {
    std::vector<Rewards> rows;
    for (const Reward& reward : rewards) {
        if (rows.empty() || rows.back().size() == 3) rows.emplace_back();
        rows.back().push_back(reward);
    }
    return rows;
}

void ChestUseViewCell::setData(const Rewards& rewards) {
    const struct {
        Node *slot, *picture;
        CCLabelVQ *count, *name;
    } slots[] = {{m_cellChild1, m_nodeChest1, m_labCount1, m_labDes1},
                 {m_cellChild2, m_nodeChest2, m_labCount2, m_labDes2},
                 {m_cellChild3, m_nodeChest3, m_labCount3, m_labDes3}};
    for (size_t i = 0; i < std::size(slots); ++i) {
        slots[i].slot->setVisible(i < rewards.size());
        if (i >= rewards.size()) continue;
        slots[i].slot->setPositionX(kSize.width / 2 + (i - (rewards.size() - 1) / 2.f) * 190);  // fewer stand in the middle
        ItemCell::in(slots[i].picture, rewards[i], 100, {.counted = false});
        slots[i].name->setString(rewardName(rewards[i]));
        slots[i].count->setString("+" + written::count(rewards[i].count));
    }
}

// What was gained; to be asked before it is applied, for an item may name only its new count.
static Rewards gainsOf(const Array* entries) {
    Rewards gains;
    eachDictionary(entries, [&](const Dictionary& entry) {
        Reward gain = Reward::from(entry);
        const Dictionary* thing = entry.getDictionary("value");
        if (gain.type == Reward::kGoods && thing && thing->has("count") && !thing->has("rewardAdd"))
            gain.count -= tools().getToolInfoById(gain.id).getCNT();
        if (gain.type == Reward::kEquip && thing) gain = {Reward::kEquip, thing->getInt("equipId", gain.id), 1};
        if (gain.type != Reward::kQueue) gains.push_back(gain);
    });
    return gains;
}

static void applyChestRewards(Array* entries) {
    rewarder().retReward(entries, false, false);
    Array* pieces = Array::create();
    eachDictionary(entries, [&](const Dictionary& entry) {
        if (entry.getInt("type") == Reward::kEquip && entry.getDictionary("value")) pieces->addObject(entry.objectForKey("value"));
    });
    if (pieces->count()) equipment().addEquip(*pieces);
}

class ChestUseView : public PopupBaseView {
public:
    static ChestUseView* create(const Rewards& gains, int sharedChest, bool closeNotice) {
        return make<ChestUseView>(gains, sharedChest, closeNotice);
    }
    using PopupBaseView::init;
    bool init(const Rewards& gains, int sharedChest, bool closeNotice) {
        m_gains = gains;
        m_sharedChest = sharedChest;
        m_closeNotice = closeNotice;
        if (!load(sharedChest ? "ChestShareView" : "ChestUseView", {itemIcons()})) return false;
        m_list.make(m_tableNode, ChestUseViewCell::kSize, nullptr, {.plate = m_sprBG});
        m_list.show(ChestUseViewCell::rowsOf(gains));
        closeOutside(m_sprBG);
        addFireworks(this, 0.2f, 0.35f);
        return true;
    }

private:
    void bindLayout(const Layout& layout) override {
        using W = ChestUseView;
        static constexpr Binding<W> table[] = {SAME_NAMES(W, m_sprBG, m_tableNode)};
        static constexpr Binding<W> sharing[] = {SAME_NAMES(W, onClickShareBtn)};
        layout.bind(*this, table);
        if (m_sharedChest) layout.bind(*this, sharing);
    }

    void onClickShareBtn() {
        std::vector<std::string> lines;
        for (const Reward& gain : m_gains) lines.push_back(rewardInWords(gain));
        const std::string head = lang(tools().getToolInfoById(m_sharedChest).getPara());
        chats().sendCountryChat(fmt::format("{}\n{}", head, fmt::join(lines, " , ")), chatChannel::alliance, chatPost::chest);
        closeSelf();
    }

    void onRemoveAnimationPlayBack(bool flag) override {
        PopupBaseView::onRemoveAnimationPlayBack(flag);
        flyRewardIcons(m_gains);
        if (m_closeNotice) postNotification(notice::chestClosed);
    }

    CCSafeObject<Node> m_sprBG, m_tableNode;
    ListOf<ChestUseViewCell> m_list;
    Rewards m_gains;
    int m_sharedChest = 0;  // the item, when it may be shared
    bool m_closeNotice = false;
};

PopupBaseView* openChest(const Dictionary& reply, bool closeNotice) {
    const Dictionary& effects = *CCCommonUtils::castDict(reply.objectForKey("itemEffectObj"));
    const Rewards gains = gainsOf(effects.getArray("reward"));
    applyChestRewards(effects.getArray("reward"));
    const bool canShare = effects.getInt("canShare") == 1 && player().isInAlliance() && !gains.empty();
    return asDialog(ChestUseView::create(gains, canShare ? reply.getInt("itemId") : 0, closeNotice));
}

class ChestRDView : public PopupBaseView {
public:
    static ChestRDView* create(const Rewards& rewards) { return make<ChestRDView>(rewards); }
    using PopupBaseView::init;
    bool init(const Rewards& rewards) {
        if (!load("ChestUseView2", {itemIcons()})) return false;
        m_list.make(m_tableNode, {500, 72}, nullptr, {.plate = m_sprBG});
        m_list.show(rewards);
        closeOutside(m_sprBG);
        return true;
    }

private:
    BIND_ALL(m_sprBG, m_tableNode);
    CCSafeObject<Node> m_sprBG, m_tableNode;
    ListOf<RewardRow> m_list;
};

PopupBaseView* openRewardPreview(const Rewards& rewards) { return asDialog(ChestRDView::create(rewards)); }
