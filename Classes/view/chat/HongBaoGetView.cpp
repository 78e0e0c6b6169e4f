// A red packet: grabbing a share of it, and who got how much.
#include "Ext/notices.h"
#include "chatWindows.h"
#include "controller/items/ToolController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/convert.h"
#include "records/chat/notices.h"
#include "records/fillRecord.h"

// Shows one red packet: its sender, its message, the shares taken so far and what the player got.
// Creating the window also sends the request, with infoOnly telling whether a share is reached for
// or the packet is only looked at. The reply comes back as a notice to show, which turns its
// records into rows, marks the luckiest, sorts them and fills the labels. The list is built at the
// first usable reply, because only then is it known whether the player's own gold needs room. A
// refused request closes the window.
struct HongBaoInfo {
    LordFace lord;
    int gold = 0;
    int time = 0;  // UTC seconds
    // Settled only after every record is read, since it depends on the highest share of them all.
    bool isLuckiest = false;
};

class HongBaoGetViewCell : public LayoutCell<HongBaoGetViewCell> {
public:
    bool init() override { return load("HongBaoGetViewCell"); }
    void setData(const HongBaoInfo& share) {
        PlayerHead::in(m_headIconNode, share.lord, 74);
        m_nameTxt->setString(share.lord.name);
        m_goldTxt->setString(written::count(share.gold));
        m_timeTxt->setString(CCCommonUtils::timeStampToDate(share.time));
        m_bestTxt->setVisible(share.isLuckiest);
    }

private:
    BIND_ALL(m_headIconNode, m_nameTxt, m_goldTxt, m_timeTxt, m_bestTxt);
    CCSafeObject<Node> m_headIconNode;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_goldTxt, m_timeTxt, m_bestTxt;
};

class HongBaoGetView : public PopupBaseView {
public:
    static HongBaoGetView* create(const std::string& id, int serverId, const std::string& message, bool infoOnly) {
        return make<HongBaoGetView>(id, serverId, message, infoOnly);
    }
    using PopupBaseView::init;
    // Gives false when the layout can't be loaded, and then no request is sent.
    bool init(const std::string& id, int serverId, const std::string& message, bool infoOnly) {
        if (!load("HongBaoGetView")) return false;
        hudRecord().help = true;
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45219"); });
        m_infoTxt->setString(message);
        // These depend on the reply, so they stay hidden until show decides on them.
        for (Node* node : std::initializer_list<Node*>{m_goldGetNode, m_lucky, m_shakeIcon}) node->setVisible(false);
        // Must be in place before the request below goes out, or its reply could be missed. The
        // cast gives null for no reply as well as for an object of another type, and show takes
        // both as a refusal.
        m_observers.onAny(notice::redPacketOpened, [=, this](Ref* reply) { show(dynamic_cast<Dictionary*>(reply), infoOnly); });
        tools().stratGetRedPacket(id, std::to_string(serverId), infoOnly);
        return true;
    }
    void onShown() override { setTitleName(lang("79010903")); }

private:
    BIND_ALL(m_mainNode, m_infoList, m_headIconNode, m_goldGetNode, m_goldNode, m_lucky, m_shakeIcon, m_nameTxt, m_infoTxt, m_goldGetTxt,
             m_desTxt, m_desTips);

    void show(const Dictionary* reply, bool infoOnly) {
        if (!reply) return closeSelf();  // refused: the hint says why
        const Dictionary& packet = *CCCommonUtils::castDict(reply->objectForKey("redPack"));
        std::vector<HongBaoInfo> shares;
        int sum = 0, best = 0;
        eachDictionary(reply->getArray("record"), [&](const Dictionary& each) {
            shares.push_back({{each.getString("uid"), each.getString("uName"), "", each.getString("pic"), each.getInt("picV")},
                              each.getInt("gold"),
                              int(each.getDouble("getTime"))});
            sum += shares.back().gold;
            best = std::max(best, shares.back().gold);
        });
        const int taken = packet.getInt("curPeople"), people = packet.getInt("totalPeople");
        const bool isOver = taken == people;
        // There is a luckiest only once every share is taken and a single one is the highest.
        // Shares of 20, 50 and 30 leave best at 50; 50, 50 and 20 count two and set it to 0. From
        // here on 0 means that there is none.
        if (!isOver || std::ranges::count(shares, best, &HongBaoInfo::gold) != 1) best = 0;
        for (HongBaoInfo& share : shares) share.isLuckiest = best > 0 && share.gold == best;
        // Newest first. The stable sort keeps the reply's order for shares taken in the same
        // second.
        std::ranges::stable_sort(shares, std::greater(), &HongBaoInfo::time);

        showSender(packet);
        const std::string total = written::count(packet.getInt("total"));
        m_desTips->setString(isOver ? lang("79010971", taken, total) : lang("79010972", taken, people, written::count(sum), total));
        // A reply without getGold falls back to recordGold, so own holds the player's gold in both
        // cases.
        const int own = reply->has("getGold") ? reply->getInt("getGold") : reply->getInt("recordGold");
        m_goldGetNode->setVisible(own > 0 || isOver || !infoOnly);  // who has reached for it hears what he got
        // Done once, and in this order: leaveOutGold changes the size of the node that the list is
        // then built in. Repeating it for a later reply would add the room a second time.
        if (!m_list.table()) {
            if (!m_goldGetNode->isVisible()) leaveOutGold();
            m_list.make(m_infoList, {608, 96});
        }
        m_list.show(shares);
        for (Node* node : std::initializer_list<Node*>{m_goldNode, m_goldGetTxt}) node->setVisible(own > 0);
        m_goldGetTxt->setString(written::count(own));
        m_desTxt->setString(lang(own > 0 ? "79011018" : "79010918"));
        // best is 0 when nobody stands out, so the test of own > 0 keeps a player without gold
        // from matching it.
        m_lucky->setVisible(own > 0 && own == best);
    }

    // With a gold part 120 high, the card moves up by 60 and the list's node grows by 120.
    void leaveOutGold() {  // the card ends above, and the list begins there
        const float room = m_goldGetNode->getContentSize().height;
        resizeOnPlate(m_mainNode, m_goldGetNode, 0);
        m_mainNode->setPositionY(m_mainNode->getPositionY() + room / 2);
        const Size list = m_infoList->getContentSize();
        m_infoList->setContentSize({list.width, list.height + room});
    }

    // The system's packets come from "uid|System".
    void showSender(const Dictionary& packet) {
        // "123|System" gives the uid "123". Without a '|' find returns npos, and substr takes the
        // whole string.
        const std::string sender = packet.getString("uid"), uid = sender.substr(0, sender.find('|'));
        // Without a name in the packet the uid serves as the key of a text, and if there is no
        // such text it is shown as it is.
        const std::string name = packet.has("name") ? packet.getString("name") : hasText(uid) ? lang(uid) : uid;
        m_shakeIcon->setVisible(sender.ends_with("|System"));
        m_nameTxt->setString(lang("79010926", name));
        PlayerHead::in(m_headIconNode, {uid, name, "", packet.getString("pic"), packet.getInt("picV")}, 110);
    }

    CCSafeObject<Node> m_mainNode, m_infoList, m_headIconNode, m_goldGetNode, m_goldNode, m_lucky, m_shakeIcon;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_infoTxt, m_goldGetTxt, m_desTxt, m_desTips;
    ListOf<HongBaoGetViewCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openRedPacket(const std::string& id, int serverId, const std::string& message, bool infoOnly) {
    return asPanel(HongBaoGetView::create(id, serverId, message, infoOnly));
}
