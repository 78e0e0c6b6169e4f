// Urges a newcomer to use a card that would help right now.
#include "records/items/notices.h"
#include "records/store/VipUtil.h"
#include "storeKit.h"

class PropGuidePopupView : public PopupBaseView {
public:
    static PropGuidePopupView* create(int itemId) { return make<PropGuidePopupView>(itemId); }
    using PopupBaseView::init;
    bool init(int itemId) {
        if (!load("GuideConstruction", {itemIcons()})) return false;
        m_itemId = itemId;
        ItemCell::in(m_picNode, Reward::item(itemId, 0), 104, {.tip = false});
        m_nameLabel->setString(toolOf(itemId).getName());
        m_desLabel->setString(rewardDescription(Reward::item(itemId)));
        if (const PropGuideInfo* guide = tools().getGuidePropInfoById(itemId)) showGuide(*guide);
        closeOutside(m_touchNode);
        closeOnceChanged([itemId] { return toolOf(itemId).getCNT(); });
        m_observers.on(notice::toolUseEnded, [this] { closeSelf(); });
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_title, m_advText, m_picNode, m_picNode_1, m_nameLabel, m_desLabel, m_effetDes, m_nowValue, m_nextValue,
             m_btnUse, onClickUseBtn);
    void showGuide(const PropGuideInfo& guide) {
        m_title->setString(lang(guide.title));
        m_advText->setString(lang(guide.advertise));
        m_effetDes->setString(lang(guide.describe));
        icon(m_picNode_1, guide.icon + ".png", 100);
        if (m_itemId != itemIds::kVip1d && m_itemId != itemIds::kSecondBuilderVoucher) return;
        const auto [now, next] =
            m_itemId == itemIds::kVip1d ? std::pair(5, VipUtil::valueAtLevel(VipUtil::ownLevel(), "speedup")) : std::pair(1, 2);
        const std::string unit = guide.unit == 1 ? "%" : guide.unit == 2 ? lang("103033") : "";
        m_nowValue->setString(CC_ITOA(now) + unit);
        m_nextValue->setString(CC_ITOA(next) + unit);
    }
    void onClickUseBtn() {
        if (CommandBase* request = sendItemUse(m_itemId, 1)) request->busy(m_btnUse);
    }

    int m_itemId = 0;
    CCSafeObject<Node> m_touchNode, m_picNode, m_picNode_1, m_btnUse;
    CCSafeObject<CCLabelVQ> m_title, m_advText, m_nameLabel, m_desLabel, m_effetDes, m_nowValue, m_nextValue;
    Observers m_observers{this};
};

PopupBaseView* openPropGuide(int itemId) { return asDialog(PropGuidePopupView::create(itemId)); }
