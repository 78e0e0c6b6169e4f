#pragma once
// The store's second tab: what the player holds, four to a row, with a panel under the one that is chosen.
#include "storeKit.h"

class StoreBagCell;

class StoreBagView : public CCVQTouchNode, public LayoutView {
public:
    static constexpr int kSlots = 4;
    static StoreBagView* create() { return make<StoreBagView>(); }
    StoreBagView();
    ~StoreBagView() override;
    bool init() override;
    void onEnter() override;
    void onExit() override;
    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;
    Node* getGuideNode(const std::string& name);
    void select(int itemId);  // the chosen one again: none

private:
    BIND_ALL(m_infoList);
    void refreshView();
    void bringPanelIntoSight();
    void playUseEffect(int itemId);

    std::vector<int> m_ids;
    bool m_guided = false;
    CCSafeObject<Node> m_infoList;
    std::unique_ptr<ListOf<StoreBagCell>> m_list;
    Observers m_observers{this};
    Timer m_news{this};
};

// The panel's two buttons. The spinner of a request lies over the use button.
void useFromBag(int itemId, Node* button);
void fuseFromBag(int itemId);
