#pragma once
// Buttons of which one is open, and looks disabled. As a member of the window, in one of two ways:
//     m_tabs.make(m_tabNode, {"108100", "105607"}, [this](int tab) { refill(tab); });  // side by side in an area, by text key
//     m_tabs.use({m_storeBtn, m_bagBtn}, [this](int tab) { refill(tab); });            // the layout's `tab`s
//     m_tabs.select(0);
#include "engine/ui/control_button.h"

class Tabs {
public:
    using Chosen = std::function<void(int tab)>;
    Tabs() = default;
    Tabs(const Tabs&) = delete;
    ~Tabs() { forgetButtons(); }

    void make(Node* area, const std::vector<std::string>& keys, Chosen chosen = nullptr);  // they are named "m_tab0", "m_tab1"...
    void use(const std::vector<ControlButton*>& buttons, Chosen chosen = nullptr);
    void setPages(const std::vector<Node*>& pages) { m_pages.assign(pages.begin(), pages.end()); }  // only the open tab's is visible
    void setGuard(std::function<bool(int tab)> mayOpen) { m_mayOpen = std::move(mayOpen); }         // asked at a tap; it tells why not

    void select(int tab);  // as a tap does, also when it is open already
    void mark(int tab);    // only the looks; -1: none
    int selected() const { return m_selected; }
    int count() const { return int(m_buttons.size()); }
    ControlButton* button(int tab) const { return m_buttons.at(tab); }

private:
    void forgetButtons();
    std::vector<CCSafeObject<ControlButton>> m_buttons;
    std::vector<CCSafeObject<Node>> m_pages;
    Chosen m_chosen;
    std::function<bool(int)> m_mayOpen;
    int m_selected = -1;
};
