#pragma once
// What the store's sources share.
#include "controller/items/ToolController.h"
#include "records/data.h"
#include "store.h"
#include "view/kit/kit.h"

inline const ToolInfo& toolOf(int id) { return tools().getToolInfoById(id); }

// Each answers its request; null when a check has stopped it, and the player knows why.
CommandBase* sendItemUse(int id, int count, bool stateConfirmed = false, const std::string& heroId = "");
CommandBase* sendItemPurchase(int id, int count, const char* source);  // without a hint: something follows

void confirmOneItem(int id, std::function<void()> yes);  // its price on the button
void showCurrency(Node* holder, int costType, float size);
void strikeThrough(Label* price, Node* line, long long amount);  // 0 hides both
void closeBuyConfirmation();                                     // when it is the window on top
void tellItemUsed(int id);                                       // where the request doesn't
void playTapSound();
bool holdsPrisoners();

Rewards contentsOf(const ToolInfo& box);  // none for other items, and for chests of chance
// While a finger rests on the picture: what the item is, or what the box holds.
void showDetailsOnHold(Node* picture, int itemId);

// A dialog with the layouts' piece `amount`.
class AmountDialog : public PopupBaseView {
protected:
    void makePicker(int most, int proposed, std::function<void(int)> changed = nullptr);  // with nothing to choose from it shows 1
    void onAddClick() { m_picker.add(1); }
    void onSubClick() { m_picker.add(-1); }
    void closeAndTell(const std::function<CommandBase*()>& send);  // the list below waits for the request
    CCSafeObject<Node> m_barNode, m_editNode;
    AmountPicker m_picker;
};

class ItemListWindow;

// The row of the lord's skill that brings all marches home, which stands among the items that do so.
constexpr int kRecallSkillRow = 300000;

class UseToolCell : public LayoutCell<UseToolCell> {
public:
    bool init() override { return load("UseToolCell"); }
    void setData(int itemId, ItemListWindow* window);
    void setChosen(bool chosen);  // of an item that is picked, not used
    ControlButton* useButton() const { return m_useBtn; }

private:
    BIND_ALL(m_picNode, m_nameLabel, m_desLabel, m_numLabel, m_useBtn, m_buyNode, m_inBtnGoldNum, m_receiveGlow, onClickUseBtn,
             onClickBuyBtn);
    void onClickUseBtn();
    void onClickBuyBtn();
    void showRecallSkill();
    int m_itemId = 0;
    ItemListWindow* m_window = nullptr;
    CCSafeObject<Node> m_picNode, m_buyNode, m_receiveGlow;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_desLabel, m_numLabel, m_inBtnGoldNum;
    CCSafeObject<ControlButton> m_useBtn;
};

// A window that lists items, each to use or to buy and use. What a tap starts keeps the item's id, never its row.
class ItemListWindow : public PopupBaseView {
public:
    virtual void use(int itemId) = 0;
    virtual void buy(int itemId) = 0;
    void useRecallSkill();  // and closes
    virtual void dress(UseToolCell&, int /*itemId*/) {}
    void onShown() override { refreshItems(); }

protected:
    void makeList();            // which follows the number of items
    void placeList(float top);  // it reaches from the window's lower edge to there
    virtual std::vector<int> listedItems() = 0;
    virtual void refreshItems();
    CommandBase* waitFor(CommandBase* request) { return request ? request->busy(m_infoList) : nullptr; }

    CCSafeObject<Node> m_infoList;
    ListOf<UseToolCell> m_list;
    Observers m_observers{this};
};
