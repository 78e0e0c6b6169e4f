// Whom the player has blocked.
#include "chatWindows.h"
#include "commands/chat/ChatCommands.h"
#include "records/chat/notices.h"

// Lists the blocked players and lets each be unblocked from his row. The rows come from the shared
// chatShieldInfo, which is requested only if it isn't loaded yet. Unblocking sends a command and
// leaves the list alone; the window redraws when the notice of a change arrives.
class ShieldUnlockCellView : public LayoutCell<ShieldUnlockCellView> {
public:
    bool init() override { return load("ShieldUnlockCellBG"); }
    void setData(const CCSafeObject<ShieldInfo>& entry) {
        // Kept because the unblock button needs the entry's uuid later.
        m_entry = entry;
        setName("blocked:" + entry->name);
        PlayerHead::in(m_picContainer, {entry->uid, entry->name, entry->abbr, entry->pic, entry->picVer}, 84);
        m_nameText->setString(nameWithTag(entry->name, entry->abbr));
        m_power->setString(lang("102163") + " " + written::count(entry->power));
    }

private:
    void onUnBlockClick() { (new ChatUnLockCommand(m_entry->uuid))->busy(m_unBlockBtn)->sendAndRelease(); }
    BIND_ALL(m_picContainer, m_nameText, m_power, m_unBlockBtn, onUnBlockClick);
    CCSafeObject<Node> m_picContainer;
    CCSafeObject<CCLabelVQ> m_nameText, m_power;
    CCSafeObject<ControlButton> m_unBlockBtn;
    CCSafeObject<ShieldInfo> m_entry;
};

class ShieldUnlockPopUpView : public PopupBaseView {
public:
    static ShieldUnlockPopUpView* create() { return make<ShieldUnlockPopUpView>(); }
    bool init() override {
        if (!load("ShieldUnLockView")) return false;
        m_list.make(m_container, {608, 114}, nullptr, {.empty = "115267"});
        // Registered before the request below, so that a change it brings about is heard.
        m_observers.on(notice::shieldedChanged, [this] { m_list.show(chatShieldInfo().list); });
        if (!chatShieldInfo().loaded) (new ChatLockInfoCommand)->fills(m_list)->sendAndRelease();
        return true;
    }
    // Shows what is already known, which may be nothing while the request is under way.
    void onShown() override {
        setTitleName(lang("105315"));
        m_list.show(chatShieldInfo().list);
    }

private:
    BIND_ALL(m_container);
    CCSafeObject<Node> m_container;
    ListOf<ShieldUnlockCellView> m_list;
    Observers m_observers{this};
};

PopupBaseView* openBlockList() { return asPanel(ShieldUnlockPopUpView::create()); }
