// The jobs that allies want help with.
#include "records/alliance/notices.h"
#include "records/data.h"
#include "records/queue/notices.h"
#include "records/queue/queueTypes.h"
#include "servicesKit.h"

namespace {

// One job for help, held by value. The list and the rows keep copies of their own, so a row can
// still hand over its job after the list has dropped it.
struct AllianceHelp {
    std::string helpId, senderId, name, pic, itemId;
    int picVer = 0, type = 0, level = 0, currentHelp = 0, amount = 0, stats = 0;

    // The table ties the keys of a reply to fields. SAME_NAMES covers those whose key and field
    // are spelled alike, while the others, such as maxcount for amount, are paired by hand.
    static AllianceHelp from(const Dictionary& dict) {
        using H = AllianceHelp;
        static constexpr Field<H> fields[] = {
            SAME_NAMES(H, helpId, itemId, level),
            {"maxcount", &H::amount},
            {"name", &H::name},
            {"nowcount", &H::currentHelp},
            {"pic", &H::pic},
            {"picVer", &H::picVer},
            {"qType", &H::type},
            {"senderId", &H::senderId},
            {"stats", &H::stats},
        };
        H help;
        fillRecord(help, fields, dict);
        return help;
    }
    bool isOpen() const { return stats == 1; }  // to the player; his own aren't

    // The level is used for buildings alone, and healing names no item. A type without a case here
    // still gives a readable row: the word type followed by its number.
    std::string description() const {
        const std::string item = CCCommonUtils::getNameById(itemId);
        switch (type) {
            case queueTypes::kBuilding: return lang("115082", level, item);
            case queueTypes::kHealing: return lang("115081");
            case queueTypes::kResearch:
            case queueTypes::kForging: return lang("115080", item);
            default: return fmt::format("type{}", type);
        }
    }
};

class AllianceHelpViewCell : public LayoutCell<AllianceHelpViewCell> {
public:
    using Tapped = std::function<void(const AllianceHelp& help)>;
    bool init() override { return load("AllianceHelpViewCell"); }
    void setData(const AllianceHelp& help, Tapped tapped) {
        setName("help:" + help.name);
        m_help = help;
        m_tapped = std::move(tapped);
        const bool isHealing = help.type == queueTypes::kHealing;
        m_descTxt->setString(help.description());
        m_nameLabel->setString(help.name);
        PlayerHead::in(m_picNode, {.uid = help.senderId, .pic = help.pic, .picVer = help.picVer}, 92);
        m_progressTxt->setString(fmt::format("{} {}/{}", lang("115078"), help.currentHelp, help.amount));
        const float share = shareOf(help.currentHelp, help.amount);
        for (Node* bar : {m_progress.get(), m_progressTreatment.get()}) {
            // One bar at most is seen: m_progressTreatment for healing, m_progress for the other
            // types, and neither while nobody has helped. The two comparisons must agree for a bar
            // to show.
            bar->setVisible(share > 0 && (bar == m_progressTreatment) == isHealing);
            // The full width is 333, so a share of 0.5 gives 166.5.
            bar->setContentSize({share * 333, 23});
        }
        m_selectBg->setVisible(isHealing);
        m_helpBtn->setVisible(help.isOpen());
    }

private:
    // giveHelp takes the job by reference and ends in showHelps, which can reach setData on this
    // very row and overwrite m_help and m_tapped. The copies on the stack outlast that call, so
    // neither the job nor the running function is replaced under it.
    void onHelpClick() {
        // The row may be filled anew meanwhile.
        const Tapped tapped = m_tapped;
        const AllianceHelp help = m_help;
        tapped(help);
    }
    BIND_ALL(m_descTxt, m_nameLabel, m_progressTxt, m_picNode, m_progress, m_progressTreatment, m_selectBg, m_helpBtn, onHelpClick);
    CCSafeObject<CCLabelVQ> m_descTxt, m_nameLabel, m_progressTxt;
    CCSafeObject<Node> m_picNode, m_progress, m_progressTreatment, m_selectBg;
    CCSafeObject<ControlButton> m_helpBtn;
    AllianceHelp m_help;
    Tapped m_tapped;
};

// m_helps is what the rows are drawn from, and its order is the order of the rows. A reply
// replaces it whole, notices add to it or change one job, and the help buttons take jobs out
// before the server has answered. After changing it, call showHelps, or showHelp when a single row
// differs.
class AllianceHelpView : public PopupBaseView {
public:
    static AllianceHelpView* create() { return make<AllianceHelpView>(); }
    bool init() override {
        if (!load("AllianceHelpView", {common(16)})) return false;
        m_list.make(m_infoList, {640, 150});
        // It stays off until showHelps has found an open job.
        m_helpAll->setEnabled(false);
        // The second one: a job of the player's own may be done.
        m_observers.on({notice::allianceJoined, notice::queueRemoved}, [this] { onShown(); });
        m_observers.on(notice::helpAsked, [this](Dictionary* params) { addOneHelp(*params); });
        m_observers.on(notice::helpProgress, [this](Dictionary* params) { updateHelpData(*params); });
        return true;
    }
    // Runs again on the notices observed in init, so it must bear being repeated: it sets both
    // nodes anew and asks for a fresh list.
    void onShown() override {
        setTitleName(lang("115077"));
        const bool isMember = player().isInAlliance();
        m_bottomNode->setVisible(isMember);
        m_noAllianeNode->setVisible(!isMember);
        if (isMember) ask();
    }

private:
    void ask() {
        (new AllianceShowHelpCommand)
            ->fills(m_list)
            ->then(this, [this](const Dictionary& params) { updateData(params); })
            ->sendAndRelease();
    }

    // The player's own come first.
    void add(const AllianceHelp& help) { m_helps.insert(help.isOpen() ? m_helps.end() : m_helps.begin(), help); }

    void updateData(const Dictionary& params) {
        // The player may have left the alliance while the request was under way, and then the
        // reply no longer concerns him.
        if (!player().isInAlliance()) return;
        m_helps.clear();
        // add puts own jobs at the front one by one, which turns their order round. With own jobs
        // A and B and open ones C and D, a reply of A, C, B, D is shown as B, A, C, D.
        eachDictionary(params.getArray("helps"), [this](Dictionary& each) { add(AllianceHelp::from(each)); });
        const int open = int(std::ranges::count_if(m_helps, &AllianceHelp::isOpen));
        alliances().setHelpCount(open);
        // This is where the button gets hidden. showHelps can bring it back but doesn't hide it.
        m_helpAll->setVisible(open > 0);
        showHelps();
    }

    void addOneHelp(const Dictionary& params) {
        AllianceHelp help = AllianceHelp::from(params);
        // Replaces whatever stats came with the notice: 1 when an ally asks, 0 when the player
        // does. isOpen and the place chosen by add depend on it, so it has to be set before add.
        help.stats = help.senderId != player().uid;
        add(help);
        showHelps();
    }

    void updateHelpData(const Dictionary& params) {
        const auto help = std::ranges::find(m_helps, params.getString("helpId"), &AllianceHelp::helpId);
        // Progress may be told for a job already taken out by giveHelp or onClickHellpAll.
        if (help == m_helps.end()) return;
        help->currentHelp = params.getInt("nowCount");
        // An ally's job with all its help, say 10 of 10, leaves the list. The player's own stays
        // and shows a full bar.
        if (help->isOpen() && help->currentHelp >= help->amount) {
            m_helps.erase(help);
            // The rows below have moved up by one, so here the whole list has to be shown again.
            return showHelps();
        }
        // Only this row: to fill all of them would end a press on any.
        const int row = int(help - m_helps.begin());
        // There may be no cell for the row, and then the new count waits in m_helps until showHelp
        // fills one.
        if (AllianceHelpViewCell* cell = m_list.cellAt(row)) showHelp(cell, row);
    }

    void showHelp(AllianceHelpViewCell* cell, int row) {
        cell->setData(m_helps[row], [this](const AllianceHelp& help) { giveHelp(help); });
    }

    void showHelps() {
        m_list.show(int(m_helps.size()), [this](AllianceHelpViewCell* cell, int row) { showHelp(cell, row); });
        m_tipTxt->setVisible(m_helps.empty());
        const bool canHelp = std::ranges::any_of(m_helps, &AllianceHelp::isOpen);
        if (canHelp) m_helpAll->setVisible(true);  // it stays, switched off, when the last one has been helped
        m_helpAll->setEnabled(canHelp);
    }

    // The row goes at once. When the help fails, the list tells what is still open.
    void giveHelp(const AllianceHelp& help) {
        (new AllianceRenderHelpCommand(help.helpId))->with("uid", help.senderId)->orElse(this, [this] { ask(); })->sendAndRelease();
        // Matched by id, since the job passed in is the row's copy and not an element of m_helps.
        std::erase_if(m_helps, [&](const AllianceHelp& each) { return each.helpId == help.helpId; });
        alliances().setHelpCount(ownAlliance().helpCount - 1);
        showHelps();
    }

    void onClickHellpAll() {
        // The player's own jobs stay. The open ones are gone before the answer, so showHelps
        // switches the button off and a second press finds nothing to send.
        std::erase_if(m_helps, [](const AllianceHelp& each) { return each.isOpen(); });
        alliances().sendHelpAllToServer(this, [this] { ask(); });
        showHelps();
    }

    void openJoinAlliance() { leaveForLobby(); }

    BIND_ALL(m_tipTxt, m_helpAll, m_infoList, m_noAllianeNode, m_bottomNode, onClickHellpAll, openJoinAlliance);
    CCSafeObject<Node> m_infoList, m_noAllianeNode, m_bottomNode, m_tipTxt;
    CCSafeObject<ControlButton> m_helpAll;
    std::vector<AllianceHelp> m_helps;
    ListOf<AllianceHelpViewCell> m_list;
    Observers m_observers{this};
};
}

PopupBaseView* openAllianceHelp() { return asPanel(AllianceHelpView::create()); }
