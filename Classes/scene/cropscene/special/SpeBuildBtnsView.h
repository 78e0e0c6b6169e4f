#pragma once
// The ring of buttons in front of a special building. It has one for each feature that is there.
#include "Ext/GUI/WindowKit.h"

class SpeBuildBtnsView : public CCAniNode, public LayoutView {
public:
    static SpeBuildBtnsView* create() { return make<SpeBuildBtnsView>(); }
    bool init() override;

    bool onShow(int itemId);  // false: the building has nothing to offer
    void onHide();
    bool isShown() const { return m_shown; }
    int getItemId() const { return m_itemId; }
    Vec2 lacksRoom() const { return m_lacksRoom; }  // see `keepRingOnScreen`
    Node* getSOSBtn() const { return m_layout.find("m_btn3"); }
    bool onTouchBegan(Touch* touch, Event*) override;

private:
    struct Entry {
        int button;               // 1 to 5
        const char *icon, *text;  // no icon: the price stands there
        std::function<void()> action;
        bool glows = false;
    };
    using Entries = std::vector<Entry>;  // from left to right
    Entries tavernEntries(), addSignBoxInfo(), addHeroInfo(), addHelicopterInfo();

    void bindLayout(const Layout& layout) override;
    template <int button> void onBtnClick() { onClickFunc(button); }
    void onClickFunc(int button);
    void place();
    void showEntry(const Entry& entry, Vec2 place);
    void show(const std::string& name, bool visible);
    void setText(const std::string& name, const std::string& text);

    Layout m_layout;
    Entries m_entries;
    int m_itemId = 0;
    Vec2 m_lacksRoom;
    bool m_shown = false;
    Timer m_priceTick{this};
};
