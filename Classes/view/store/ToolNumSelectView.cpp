// How many of an item to use, or how often to run one of its recipes.
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "storeKit.h"

// Asks for an amount and passes it to a function that sends the command. One window serves both
// uses: openToolNumSelect and openToolFuseSelect fill a Choice with the texts, the item to show,
// the highest amount and the sender. The highest amount is a function rather than a number because
// the stock can change while the window is open; it is asked again after a new login and in the
// condition for closing.
class ToolNumSelectView : public AmountDialog {
public:
    struct Choice {
        int shownItem;
        const char *questionKey, *buttonKey;
        std::function<int()> most;
        int proposed;
        std::function<CommandBase*(int count)> send;
    };
    static ToolNumSelectView* create(Choice choice) { return make<ToolNumSelectView>(std::move(choice)); }
    using PopupBaseView::init;
    bool init(Choice choice) {
        if (!load("ToolNumSelect", {itemIcons()})) return false;
        m_send = std::move(choice.send);
        ItemCell::in(m_infoNode, Reward::item(choice.shownItem, 0), 112);
        m_infoLabel->setString(lang(choice.questionKey, toolOf(choice.shownItem).getName()));
        // Has to be in place before the lines below, which call m_most for the label and the
        // picker.
        m_most = std::move(choice.most);
        m_numMaxText->setString("/" + written::count(m_most()));
        CCCommonUtils::setButtonTitle(m_useBtn, lang(choice.buttonKey));
        makePicker(m_most(), choice.proposed);
        closeOutside(m_touchNode);
        closeWithout([this] { return m_most() > 0; });
        return true;
    }
    void onNewLogin() override {
        m_numMaxText->setString("/" + written::count(m_most()));
        m_picker.setRange(1, m_most());
    }

private:
    BIND_ALL(m_touchNode, m_infoNode, m_infoLabel, m_numMaxText, m_useBtn, m_barNode, m_editNode, onUseClick, onAddClick, onSubClick);
    void onUseClick() {
        closeAndTell([this] { return m_send(m_picker.amount()); });
    }
    std::function<CommandBase*(int)> m_send;
    std::function<int()> m_most;
    CCSafeObject<Node> m_touchNode, m_infoNode;
    CCSafeObject<CCLabelVQ> m_infoLabel, m_numMaxText;
    CCSafeObject<ControlButton> m_useBtn;
};

// Tells how often a recipe can be run with what the bag holds. An unknown recipe, or materials and
// counts of different lengths, gives 0.
static int getTotalFuseNum(const ToolInfo& item, int recipe) {
    std::vector<std::string> targets, materials, counts;
    if (!item.getComposeInfo(targets, materials, counts) || recipe < 0 || recipe >= int(targets.size())) return 0;
    const auto ids = CCCommonUtils::splitString(materials[recipe], "|;"), needs = CCCommonUtils::splitString(counts[recipe], "|;");
    if (ids.empty() || ids.size() != needs.size()) return 0;
    // The scarcest material decides: 7 held with 2 needed allow 3 runs, 20 held with 5 needed
    // allow 4, so the result is 3. The starting value stays as the ceiling if no material has a
    // need above 0.
    int most = 100000;
    for (size_t i = 0; i < ids.size(); ++i)
        if (const int need = toInt(needs[i]); need > 0) most = std::min(most, toolOf(toInt(ids[i])).getCNT() / need);
    return most;
}

PopupBaseView* openToolNumSelect(int itemId, int proposed, const std::string& heroId) {
    // The capture copies the string behind heroId, so the function can run after the caller's
    // string has gone.
    auto send = [=](int count) { return sendItemUse(itemId, count, false, heroId); };
    return asDialog(ToolNumSelectView::create({itemId, "104955", "102137", [itemId] { return toolOf(itemId).getCNT(); }, proposed, send}));
}

PopupBaseView* openToolFuseSelect(int itemId, const std::string& target, int recipe) {
    auto send = [=](int count) { return tools().useToolForFuse(itemId, count, 1, target, recipe); };
    auto most = [=] { return getTotalFuseNum(toolOf(itemId), recipe); };
    // The window shows the item that the recipe makes, while the command is sent for the item it
    // starts from.
    return asDialog(ToolNumSelectView::create({toInt(target), "104963", "104959", most, 1, send}));
}
