#pragma once
// All that a window's source needs: the base, lists, countdowns, dialogs, and the small moves that windows have in common.
//
//     class SuitView : public PopupBaseView {
//     public:
//         static SuitView* create() { return make<SuitView>(); }
//         bool init() override {
//             if (!load("SuitView", {common(26), equipIcons()})) return false;  // sheets, layout, binding, size
//             m_list.make(m_listNode, {640, 230}, [this](int i) { openPanel(SuitDetail::create(m_suits[i])); });
//             m_observers.on(notice::queueRemoved, [this] { onShown(); });
//             return true;
//         }
//         void onShown() override {  // each time it comes on screen
//             setTitleName(lang("77100020"));
//             m_list.show(m_suits = visibleSuits());
//             m_timeLeft.start(m_timeLabel, forgeEnd(), [this] { onShown(); });
//         }
//         void onStopClick() { ask("77100052", [] { stopForge(); }); }
//     private:
//         BIND_ALL(m_listNode, m_timeLabel, onStopClick);
//         CCSafeObject<Node> m_listNode;
//         CCSafeObject<CCLabelVQ> m_timeLabel;
//         std::vector<CCSafeObject<Dictionary>> m_suits;
//         ListOf<SuitCell> m_list;           // SuitCell: a LayoutCell (view/kit) with setData(Dictionary*)
//         Countdown m_timeLeft{this};
//         Observers m_observers{this};
//     };
//
// Fixed texts, places and pictures stand in the layout. A row in the feature's list of windows puts it under test.
// Tabs, rewards, heads, badges and rankings: view/kit/kit.h, and docs/windows.md.
#include "Ext/tell.h"
#include "Ext/utils/formatUtils.h"
#include "Ext/utils/textUtils.h"
#include "ListOf.h"
#include "OnScreen.h"
#include "PopupBaseView.h"

class BoxListener;
class CCSliderBar;
class EditBox;

// --- opening. The view's id, or -1.
int openPanel(PopupBaseView* view);                       // fills the screen; the panel below waits for its return
int openDialog(PopupBaseView* view, bool grows = false);  // over everything, centred; grows from the last touch
// The same for a row of the list of windows: the view, or null.
inline PopupBaseView* asPanel(PopupBaseView* view) { return openPanel(view) < 0 ? nullptr : view; }
inline PopupBaseView* asDialog(PopupBaseView* view) { return openDialog(view) < 0 ? nullptr : view; }

// A question that outlives the window which asks it: see `holding`. The text is no key.
void confirm(const std::string& text, std::function<void()> yes, int gold = 0);

// --- pictures and texts
// Empties the holder and shows a picture in its middle, as large as fits. Icon sheets are loaded when needed.
Sprite* icon(Node* holder, const std::string& frame, float size);
// Puts a text into an area: it scrolls only when it is too high, and starts at its top. Null when it fits.
ScrollView* scrollText(Node* area, Label* text);

// Gives a part of a small window's plate another height, and the plate with it: what stands above the part goes along.
void resizeOnPlate(Node* plate, Node* part, float height);

// --- while the server thinks
// A spinner over the node that stops touches there; gone with the node or this holder, and after 15 seconds at the latest. A request
// that the window sends itself has one of its own, until the reply or refusal: `request->busy(m_buyBtn)->sendAndRelease()`.
class Busy {
public:
    Busy() = default;
    Busy(const Busy&) = delete;
    ~Busy() { hide(); }
    void show(Node* over, int darkness = 64);
    void hide();
    bool isShown() const;

private:
    WeakObject<Node> m_spinner;
};

// --- an amount from 1 (or another least one) to what is possible, by slider, plus, minus and a field, all in step. What a layout
// lacks may be null. With nothing to choose from, the bar is full and the amount stays.
class AmountPicker {
public:
    struct Parts {
        Node* bar = nullptr;    // where the slider goes, as wide as it is
        Node* field = nullptr;  // where the number is typed
    };
    AmountPicker();
    ~AmountPicker();
    void make(const Parts& parts, std::function<void(int amount)> changed);
    void setRange(int least, int most);
    void setAmount(int amount);                     // the nearest possible one
    void add(int by) { setAmount(m_amount + by); }  // for the plus and minus buttons
    int amount() const { return m_amount; }

private:
    void hear();
    void show();
    int m_least = 0, m_most = 0, m_amount = 0;
    bool m_showing = false;
    std::function<void(int)> m_changed;
    CCSafeObject<CCSliderBar> m_slider;
    CCSafeObject<EditBox> m_edit;
    std::unique_ptr<BoxListener> m_listener;
};

// --- nodes that the tutorial points to, by name:
//     static constexpr GuideNode<W> table[] = {{"levelup", &W::m_upLevelBtn}};
//     Node* getGuideNode(const std::string& name) { return guideNode(*this, table, name); }
template <class W> class GuideNode {
public:
    template <class T, class Base> constexpr GuideNode(std::string_view name, CCSafeObject<T> Base::* member)
        : m_row(name.data(), member), m_name(name) {}
    std::string_view name() const { return m_name; }
    Node* in(W& window) const { return m_row.held(window); }

private:
    Binding<W> m_row;
    std::string_view m_name;
};
template <class W, size_t count> Node* guideNode(W& window, const GuideNode<W> (&table)[count], std::string_view name) {
    for (const GuideNode<W>& row : table)
        if (row.name() == name)
            if (Node* node = row.in(window); node && node->getParent()) return node;  // a stand-in has no place to point to
    return nullptr;
}
