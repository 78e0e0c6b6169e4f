// Filling a red packet with gold, or buying a filled one.
#include "Ext/Utf8Utils.h"
#include "Ext/notices.h"
#include "Ext/tell.h"
#include "chatWindows.h"
#include "controller/items/ToolController.h"
#include "controller/payment/PayController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/convert.h"
#include "engine/base/utf8.h"
#include "records/data.h"
#include "records/payment/StoreState.h"

// Lets the player set up a red packet on one of two tabs: gold he types in, or a package he pays
// for. The gold tab shows the input boxes at once; the other shows the packages first and the
// boxes after the confirm button. Both then go through the same checks and part only at the end,
// in send or buy. Nothing typed is copied into fields: total, count and message read the boxes
// whenever they are called, so m_forGold and m_chosen must be right before anything asks them.
enum PacketRange { kPacketToState, kPacketToAlliance };

class HongBaoUseBuyCell : public LayoutCell<HongBaoUseBuyCell> {
public:
    bool init() override { return load("HongBaoUseBuyCell"); }
    void setData(const GoldExchangeItem& package, bool isChosen) {
        m_select->setVisible(isChosen);
        m_descTxt->setString(written::count(package.redPacketGold()));
        m_moneyText->setString(PayController::getDollarText(package.dollar, package.product_id));
    }

private:
    BIND_ALL(m_select, m_descTxt, m_moneyText);
    CCSafeObject<Node> m_select;
    CCSafeObject<CCLabelVQ> m_descTxt, m_moneyText;
};

class HongBaoUseView : public PopupBaseView {
public:
    static HongBaoUseView* create(bool forGold) { return make<HongBaoUseView>(forGold); }
    using PopupBaseView::init;
    bool init(bool forGold) {
        const bool sellsForGold = CCCommonUtils::checkIsOpenByKey("red_packet_gold"),
                   sells = CCCommonUtils::checkIsOpenByKey("red_packet_cash");
        // With both kinds switched off there is no tab to show, so the window isn't made.
        if ((!sellsForGold && !sells) || !load("HongBaoUseView")) return false;
        hudRecord().help = true;
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45219"); });
        // Comes before the placeholders below, which print these limits.
        readLimits();
        for (auto& [id, package] : storeState().goldExchangeMap)
            if (package->type == "1" && package->is_show == 1 && package->redPacketGold() > 0) m_packages.emplace_back(package);
        m_totalTyped.listen(m_totalBox, 9, {}, [this] { checkTyped(m_totalBox); });
        m_countTyped.listen(m_countBox, 4, {}, [this] { checkTyped(m_countBox); });
        m_msgTyped.listen(m_msgBox, 0, {}, [this] { shortenMessage(); });
        m_totalBox->setInputMode(InputMode::numeric);
        m_countBox->setInputMode(InputMode::numeric);
        m_totalBox->setPlaceHolder(lang("79010966", written::count(m_mostGold)));
        m_countBox->setPlaceHolder(lang("79011030", m_fewest, m_most));
        m_msgBox->setPlaceHolder(lang("79010921"));

        // The state is the last option with or without an alliance, and range relies on that.
        m_ranges.make(m_rangeNode,
                      player().isInAlliance() ? std::vector<std::string>{"105605", "79010909"} : std::vector<std::string>{"79010909"});
        m_ranges.select(0);
        m_list.make(m_container, {608, 110}, [this](int index) {
            m_chosen = index;
            showPackages();
        });
        m_tabs.make(m_tabNode, {"79011002", "79011003"}, [this](int tab) { showPage(tab == 0); });
        // A tab that is switched off answers with a toast, and the comma makes the result false.
        // The two switches are captured by copy, since the guard outlives init.
        m_tabs.setGuard([=](int tab) { return (tab == 0 ? sellsForGold : sells) || (toast("115359"), false); });
        // The bool becomes the tab's index: false is 0 for gold, true is 1 for packages. Asked for
        // gold while gold is off, !sellsForGold gives 1. One of the two is on, as checked above,
        // so the tab picked here passes the guard.
        m_tabs.select(forGold ? !sellsForGold : sells);
        return true;
    }
    void onShown() override {
        setTitleName(lang("79010903"));
        m_goldGetTxt->setString(std::to_string(held()));
    }

private:
    BIND_ALL(m_tabNode, m_cashNode, m_container, m_confirmBtn, m_inputNode, m_goldGetTxt, m_goldNumTxt, m_totalBox, m_countBox, m_msgBox,
             m_rangeNode, m_downBtn, onConfirmClick, onInfoBtnClick, onDownBtnClick);

    static int held() { return tools().getToolInfoById(itemIds::kRedPacket).getCNT(); }

    // "least gold;most gold;fewest shares;most shares"
    void readLimits() {
        const std::string text = CCCommonUtils::getPropById(std::to_string(itemIds::kRedPacket), "para1");
        const auto limits = splitText(text, ";");
        // From "100;50000;5;50" come a most of 50000 gold and 5 to 50 shares. The first number
        // isn't kept; whyNotTotal asks for one gold per share instead. Text with another number of
        // parts leaves the limits at 0.
        if (limits.size() == 4) {
            m_mostGold = toInt(limits[1]);
            m_fewest = toInt(limits[2]);
            m_most = toInt(limits[3]);
        }
    }

    // --- pages: gold; the packages; and once one is chosen, its shares and words

    void showPage(bool forGold) {
        // This and m_chosen are set before showInputs, which reads both to choose the nodes and to
        // enable the confirm button.
        m_forGold = forGold;
        m_chosen = m_packages.empty() ? -1 : 0;
        for (EditBox* box : {m_totalBox.get(), m_countBox.get(), m_msgBox.get()}) box->setText("");
        showInputs(forGold);
        showPackages();
    }

    // Switches between the boxes with their send button and the packages with their confirm
    // button; one pair is hidden while the other shows.
    void showInputs(bool show) {
        m_inputNode->setVisible(show);
        m_downBtn->setVisible(show);
        m_cashNode->setVisible(!show);
        m_confirmBtn->setVisible(!show);
        // A package brings its own total, so there is no box for it, even once its other inputs
        // are shown.
        for (Node* node : std::initializer_list<Node*>{m_goldNumTxt, m_totalBox}) node->setVisible(m_forGold);
        m_confirmBtn->setEnabled(m_chosen >= 0);
        checkReady();
    }

    void showPackages() {
        m_list.show(int(m_packages.size()),
                    [this](HongBaoUseBuyCell* cell, int index) { cell->setData(*m_packages[index], index == m_chosen); });
    }

    void onConfirmClick() { showInputs(true); }
    void onInfoBtnClick() { tell("79011027"); }

    // --- what was typed

    int total() const { return m_forGold ? toInt(m_totalBox->getText()) : m_chosen >= 0 ? m_packages[m_chosen]->redPacketGold() : 0; }
    int count() const { return toInt(m_countBox->getText()); }
    // Without an alliance there is one option, and 0 == 1 - 1 gives the state. With one, index 0
    // is the alliance and 1 the state.
    int range() const { return m_ranges.selected() == m_ranges.count() - 1 ? kPacketToState : kPacketToAlliance; }

    // An empty text means that nothing is wrong. Each share needs at least one gold: 5 gold for 10
    // shares is refused. The upper limit holds only for typed gold, not for a package.
    std::string whyNotTotal() const {
        if (m_forGold && total() > m_mostGold) return lang("79010966", written::count(m_mostGold));
        return total() < count() ? lang("79010967", count()) : "";
    }
    std::string whyNotCount() const { return count() < m_fewest || count() > m_most ? lang("79010965", m_fewest, m_most) : ""; }

    // Takes the box just edited, which is the one emptied on a fault. The share count is judged by
    // itself first; total and count are compared only once both boxes are filled, so the first one
    // typed isn't blamed for the other. For a package the total box is empty, and that comparison
    // waits for onDownBtnClick.
    void checkTyped(EditBox* box) {
        std::string fault;
        if (box == m_countBox && !box->getText().empty()) fault = whyNotCount();
        if (fault.empty() && !m_totalBox->getText().empty() && !m_countBox->getText().empty()) fault = whyNotTotal();
        if (fault.empty() && box == m_totalBox && total() > player().gold) fault = lang("E100001");
        if (!fault.empty()) {
            toastText(fault);
            box->setText("");
        }
        // Comes after the box may have been emptied, because the button depends on what is left in
        // it.
        checkReady();
    }
    void shortenMessage() {
        // The limit counts bytes, so 48 Latin letters fit but only 16 characters of three bytes.
        constexpr size_t kLongest = 48;  // bytes
        const std::string typed = m_msgBox->getText();
        if (typed.size() <= kLongest) return;
        toast("79010969");
        m_msgBox->setText(std::string(clampUtf8(typed, kLongest)));
    }
    // Asks only that the boxes are filled. Whether the numbers fit is checked again on the click.
    void checkReady() { m_downBtn->setEnabled(!m_countBox->getText().empty() && (!m_forGold || !m_totalBox->getText().empty())); }

    // What the server's other players can't read is left out: characters of four bytes.
    std::string message() const {
        std::string text;
        const std::string& typed = m_msgBox->getText();
        for (size_t i = 0; i < typed.size();) {
            const size_t length = Utf8Utils::fetch_utf_length(&typed[i]);
            // The whole character is skipped, not a part of it: "a", an emoji of four bytes and
            // "b" become "ab".
            if (length < 4) text += typed.substr(i, length);
            i += length;
        }
        // Nothing or only spaces gives npos, and the default words are used. A message made up of
        // four-byte characters ends here too.
        return text.find_first_not_of(' ') == std::string::npos ? lang("79010921") : text;
    }

    // Repeats the checks for both kinds, since the ones made while typing never compare a
    // package's gold with the shares. Only the gold kind needs a packet item in the bag and asks
    // before it sends.
    void onDownBtnClick() {
        if (const std::string fault = whyNotCount(); !fault.empty()) return void(tellText(fault));
        if (const std::string fault = whyNotTotal(); !fault.empty()) return void(tellText(fault));
        if (!m_forGold) return buy();
        if (held() < 1) return void(tellText(lang("79010903") + lang("102198")));
        askText(lang("79010968", written::count(total()), CCCommonUtils::getPropById(std::to_string(itemIds::kRedPacket), "para2")),
                [this] { send(); });
    }

    // Everything is read from the boxes before closeSelf, and the request uses only these local
    // values, so it doesn't depend on the window still being there.
    void send() {
        const int toRange = range(), gold = total(), shares = count();
        const std::string words = message();
        closeSelf();
        tools().stratSendRedPacket(toRange, gold, shares, std::to_string(itemIds::kRedPacket), words, true);
    }

    void buy() {
        if (m_chosen < 0) return;
        // Stored before the payment starts, because callPayment is given only the package and has
        // no other way to learn the range, shares and words.
        payments().pendingRedPacket = {range(), total(), count(), std::to_string(itemIds::kRedPacket), message()};
        payments().callPayment(m_packages[m_chosen], "HongBaoUseView");
    }

    CCSafeObject<Node> m_tabNode, m_cashNode, m_container, m_inputNode, m_rangeNode;
    CCSafeObject<ControlButton> m_confirmBtn, m_downBtn;
    CCSafeObject<CCLabelVQ> m_goldGetTxt, m_goldNumTxt;
    CCSafeObject<EditBox> m_totalBox, m_countBox, m_msgBox;
    BoxListener m_totalTyped, m_countTyped, m_msgTyped;
    std::vector<CCSafeObject<GoldExchangeItem>> m_packages;
    // m_chosen is an index into m_packages, or -1 when there is none to choose.
    int m_mostGold = 0, m_fewest = 0, m_most = 0, m_chosen = -1;
    bool m_forGold = true;
    Tabs m_tabs, m_ranges;
    Observers m_observers{this};
    ListOf<HongBaoUseBuyCell> m_list;
};

PopupBaseView* openRedPacketSender(bool forGold) { return asPanel(HongBaoUseView::create(forGold)); }
