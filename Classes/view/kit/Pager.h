#pragma once
// Pages side by side, which follow the finger, snap, and go round. Only those in sight and their neighbours are made.
#include "Ext/GUI/OnScreen.h"
#include <map>

class Pager : public Node {
public:
    struct Options {
        Size size;
        float deadZone = 10, swipe = 20;  // a finger moves the pages from here on, and turns one from there on
        float turnsAfter = 0;             // seconds; 0: only by hand
        float dotsY = 0, dotStep = 30;
        std::function<Node*(const std::string& id)> makePage;
        std::function<void(const std::string& id)> shown = {};
    };
    static Pager* create(Options options) { return createNode<Pager>(std::move(options)); }
    using Node::init;
    bool init(Options options);

    void show(const std::vector<std::string>& ids, const std::string& firstId = "");  // without one, it keeps its place
    std::string current() const { return m_ids.empty() ? "" : m_ids[realPage(m_place)]; }
    Node* currentPage() const { return m_pages.contains(m_place) ? m_pages.at(m_place).get() : nullptr; }
    void setTurning(bool turns);

private:
    class Finger;
    int realPage(int place) const { return (place % int(m_ids.size()) + int(m_ids.size())) % int(m_ids.size()); }
    void turnTo(int place, float seconds);
    void arrange();

    Options m_options;
    std::vector<std::string> m_ids;
    int m_place = 0;                            // counts on past the last page and back before the first
    std::map<int, CCSafeObject<Node>> m_pages;  // by place
    CCSafeObject<Node> m_band, m_dots;
    Timer m_turning{this};
};
