// The two dialogs in which a new flag is chosen: one of the fifteen with their particles, or one of the plain symbols.
#include "Ext/utils/written.h"
#include "allianceKit.h"

namespace {

class FlagCell : public LayoutCell<FlagCell> {
public:
    bool init() override { return load("FlagCell"); }
    void setCellSize(Size size) {
        setContentSize(size);
        m_frame->setContentSize({size.width - 8, size.height - 4});
        for (Node* part : {m_frame, m_flagNode}) part->setPosition(size.width / 2, size.height / 2);
    }
    void setData(const std::string& flag, bool isChosen) {
        setName("flag:" + flag);
        icon(m_flagNode, flag + ".png", getContentSize().height - 20);
        m_frame->setVisible(isChosen);
    }

private:
    BIND_ALL(m_frame, m_flagNode);
    CCSafeObject<Node> m_frame, m_flagNode;
};

class FlagChoice : public PopupBaseView {
protected:
    bool offer(const char* layout, std::vector<std::string> flags, Size cell, int columns) {
        if (!load(layout)) return false;
        closeOutside(m_clickNode);
        m_flags = std::move(flags);
        m_grid.make(m_flagList, cell, [this](int index) { choose(m_flags[index]); }, {.columns = columns});
        m_goldTxt->setString(written::count(priceOf(AllianceCost::flag)));
        choose(ownAlliance().icon);
        return true;
    }

    void choose(const std::string& flag) {
        m_chosen = flag;
        AllianceFlagPar::in(m_icon, AllianceFlagPar::pictureOf(flag), 140);
        m_grid.show(int(m_flags.size()), [this](FlagCell* cell, int index) { cell->setData(m_flags[index], m_flags[index] == m_chosen); });
        m_btnChange->setEnabled(flag != ownAlliance().icon);
    }

    void onChangeClick() {
        if (!AllianceManager::mayI(FLAG)) return tell("115257");
        if (m_chosen == ownAlliance().icon) return toast("105228");
        (new ChangeAllianceAttributesCommand("icon", m_chosen))->withSpinner()->then(this, [this] { closeSelf(); })->sendAndRelease();
    }
    void onCancleClick() { closeSelf(); }

    BIND_ALL(m_clickNode, m_icon, m_flagList, m_goldTxt, m_btnChange, onChangeClick, onCancleClick);
    CCSafeObject<Node> m_clickNode, m_icon, m_flagList;
    CCSafeObject<CCLabelVQ> m_goldTxt;
    CCSafeObject<ControlButton> m_btnChange;
    std::vector<std::string> m_flags;
    std::string m_chosen;
    ListOf<FlagCell> m_grid;
};

class AllianceCheckView : public FlagChoice {
public:
    static AllianceCheckView* create() { return createNode<AllianceCheckView>(); }
    bool init() override { return offer("AllianceCheckView", {std::begin(allianceFlags), std::end(allianceFlags)}, {112, 132}, 5); }
};

class ChangeAllianceFlagView : public FlagChoice {
public:
    static ChangeAllianceFlagView* create() { return createNode<ChangeAllianceFlagView>(); }
    bool init() override {
        std::vector<std::string> symbols;
        for (int number = 1; number <= kSymbolCount; ++number) symbols.push_back(allianceSymbol(number));
        if (!offer("ChangeAllianceFlagView", symbols, {93, 103}, 6)) return false;
        if (ownAlliance().reIcon == 0) m_goldTxt->setString(lang("115062"));
        return true;
    }
};
}

PopupBaseView* openFlagChange() { return asDialog(AllianceCheckView::create()); }
PopupBaseView* openSymbolChoice() { return asDialog(ChangeAllianceFlagView::create()); }
