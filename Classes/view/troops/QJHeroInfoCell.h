#pragma once
// A hero's card, and a row of the player's own to choose from.
#include "view/kit/kit.h"

class QJHeroInfoCell : public CCTableViewTouchVQCell, public LayoutView {
public:
    enum Kind { kPlain = 1, kWithState = 2, kOfHeroWindow = 3, kWithName = 4 };  // the last has no mark of choice, and may be an ally's
    static QJHeroInfoCell* create(int kind = kPlain) { return make<QJHeroInfoCell>(kind); }
    using CCTableViewTouchVQCell::init;
    bool init(int kind);

    void setKind(int kind) { m_kind = kind; }
    void setHeadSize(int percent) { m_headNode->setScale(percent > 0 ? float(percent) / 100 : 1); }
    void setData(const std::string& heroId, int level = 0);  // "": an empty card; level 0: none is shown
    void select() { mark(true); }
    void unselect() { mark(false); }
    void setStar(int count);

    // --- for features to come; nobody uses these yet
    const std::string& getHeroId() const { return m_heroId; }
    bool onTouchNode(Touch* touch) { return isTouchInside(m_clickNode, touch); }

private:
    BIND_ALL(m_headNode, m_iconNode, m_status, m_starNode, m_editNode, m_nameNode, m_clickNode);
    void mark(bool chosen);

    int m_kind = kPlain;
    std::string m_heroId;
    CCSafeObject<Node> m_headNode, m_iconNode, m_starNode, m_editNode, m_nameNode, m_clickNode;
    CCSafeObject<Sprite> m_status;
};

// It follows its heroes: who comes home, is taken or leaves. Whether the chosen one may still be is for the window to say.
class HeroPicker {
public:
    // False, and nothing is made, when the player has no heroes or doesn't know of them yet.
    bool make(Node* area, int kind, std::function<void(const std::string& heroId)> tapped);
    void show(const std::string& chosenId);

private:
    void readHeroes();
    int m_kind = 0;
    std::vector<std::string> m_ids;
    std::string m_chosenId;
    ListOf<QJHeroInfoCell> m_list;
    std::optional<Observers> m_observers;
};
