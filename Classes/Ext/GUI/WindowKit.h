#pragma once
// All that a window's source needs: the base, lists, countdowns, dialogs, and the small moves that windows have in common.
#include "ListOf.h"
#include "OnScreen.h"
#include "PopupBaseView.h"

class EditBox; class CCSliderBar;

// --- opening. The view's id, or -1.
int openPanel(PopupBaseView* view);                         // fills the screen; the panel below waits for its return
int openDialog(PopupBaseView* view, bool grows = false);    // over everything, centred; grows from the last touch

// --- a word to the player, by text key
void tell(const std::string& key);   // a box with OK
void toast(const std::string& key);  // a hint that goes by itself

// --- pictures and texts
// Empties the holder and shows a picture in its middle, as large as fits. Icon sheets are loaded when needed.
Sprite* icon(Node* holder, const std::string& frame, float size);
// Puts a text into an area: it scrolls only when it is too high, and starts at its top. Null when it fits.
ScrollView* scrollText(Node* area, Label* text);

// --- while the server thinks
// A spinner over the node that stops touches there; gone with the node, and after 15 seconds at the latest.
class Busy {
public:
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
    void setAmount(int amount);  // the nearest possible one
    void add(int by) { setAmount(m_amount + by); }  // for the plus and minus buttons
    int amount() const { return m_amount; }

private:
    class Field;
    void show();
    int m_least = 0, m_most = 0, m_amount = 0;
    bool m_showing = false;
    std::function<void(int)> m_changed;
    CCSafeObject<CCSliderBar> m_slider;
    CCSafeObject<EditBox> m_edit;
    std::unique_ptr<Field> m_field;
};

// --- nodes that the tutorial points to, by name:
//     static constexpr GuideNode<W> table[] = {{"levelup", &W::m_upLevelBtn}};
//     Node* getGuideNode(const std::string& name) { return guideNode(*this, table, name); }
template <class W> class GuideNode {
public:
    template <class T, class Base> constexpr GuideNode(std::string_view name, CCSafeObject<T> Base::*member) : m_row(name.data(), member), m_name(name) {}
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
