// A new name is typed here, for the player or for a hero, and checked while it is typed.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/fireBorder.h"
#include "Ext/utils/written.h"
#include "accountWindows.h"
#include "commands/heroes/HeroCommands.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/items/ToolController.h"
#include "controller/quests/QuestController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/utf8.h"
#include "records/core/textLimits.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "records/heroes/HeroState.h"
#include "view/hud/UIComponent.h"
#include "view/tutorial/tutorial.h"

// Lets a name be typed, tests it on the spot and then with the server, and sends it or passes it
// on. Each change of the text runs examine(), which makes the local tests and, after a pause, lets
// ask() put the question; the reply sets m_isFree and m_room, and say() turns the button on or off
// by them. The button leads to rename(), at once with an item or after a question about gold. A
// first name skips the server and goes out as a notification.
constexpr const char* kRenamingQuest = "2403002";

enum class Naming { player, hero, first };  // the first name isn't sent, only told

class ChangeNickNameView : public PopupBaseView {
public:
    using PopupBaseView::init;
    static ChangeNickNameView* create(Naming naming, const std::string& heroKey = "") { return make<ChangeNickNameView>(naming, heroKey); }
    bool init(Naming naming, const std::string& heroKey) {
        if (!load("ChangeNickName")) return false;
        closeOutside(m_nameOkNode);
        // Both fields must be set before the calls below: nameNow() finds the hero by the key, and
        // examine() depends on the kind of naming.
        m_naming = naming;
        m_heroKey = heroKey;
        closeOnceChanged([this] { return nameNow(); });
        m_observers.on(notice::prisonChanged, [this] {
            if (isOutlived()) closeSelf();  // the captive has gone
        });
        if (naming == Naming::first) m_nameLabel->setString(lang("200515"));
        m_listener.listen(m_nameEdit, textLimits::kName, [this] { examine(); });
        if (quests().isRecommended(kRenamingQuest)) fireBorder(m_nameEdit);
        examine();
        return true;
    }
    void onShown() override {
        // When gold is due the button's own title is emptied, because the separate text, icon and
        // price lie in its place.
        CCCommonUtils::setButtonTitle(m_okBtn, costsGold() ? "" : lang("105221"));
        m_goldNum->setString(written::count(price()));
        for (Node* node : std::initializer_list<Node*>{m_btnText, m_goldIcon, m_goldNum}) node->setVisible(costsGold());
    }

private:
    static ToolInfo& item() { return tools().getToolInfoById(itemIds::kNameCard); }
    static int price() { return CCCommonUtils::getGoldBuyItem(std::to_string(itemIds::kNameCard)); }
    // Looked up anew each time, so no pointer is kept while the hero table changes.
    const HeroInfo* hero() const { return findIn(heroState().heroMap, m_heroKey); }  // null: the player himself is named
    std::string nameNow() const { return hero() ? hero()->name : player().name; }
    // A hero's name is paid in gold each time, the player's only when he has no card left, and the
    // first name never.
    bool costsGold() const { return m_naming == Naming::hero || (m_naming == Naming::player && item().getCNT() == 0); }
    int letters() const { return int(countUtf8(m_nameEdit->getText())); }

    void say(const std::string& text, bool isFault) {
        m_msgLabel->setString(text);
        m_msgLabel->setColor(isFault ? palette::red : palette::dim);
        // m_isFree is read here, so it must be set before say() or sayLeft() is called.
        m_okBtn->setEnabled(!isFault && m_isFree);
    }
    void sayLeft(int left) {
        if (left < 0) say(lang("113988"), true);
        else say(lang("105224", left), false);
    }

    void examine() {
        const std::string name = m_nameEdit->getText();
        // Each change takes back the last answer: the button stays off until the server has
        // replied to the new text. Only a first name is free from the start.
        m_isFree = m_naming == Naming::first;
        // Drops a question still waiting for an older text, also when the new one fails a test
        // below and asks nothing.
        m_check.stop();
        if (name.starts_with('(') || name.starts_with('[')) return say(lang("113995"), true);
        if (name.empty()) {
            say(lang("105224", textLimits::kName), false);
            // An empty name isn't shown as a fault, so for a first name say() would have turned
            // the button on; it is turned off here.
            return m_okBtn->setEnabled(false);
        }
        // This limit is in bytes, while letters() counts characters: a single character of three
        // bytes in UTF-8 counts as 3 here.
        if (name.size() < textLimits::kFewestNameBytes) return say(lang("105223"), true);
        sayLeft(m_room - letters());
        if (m_naming != Naming::first) m_check.once(0.3f, [this, name] { ask(name); });  // not for each letter
    }

    void ask(const std::string& name) {
        (new CheckNickNameCommand(name))
            ->withHint()
            ->askAgain()
            ->then(this,
                   [this, name](const Dictionary& reply) {
                       // A reply to an older text must not free or forbid the present one.
                       if (name != m_nameEdit->getText()) return;  // he has typed on
                       const int left = std::max(0, textLimits::kName - reply.getInt("length"));
                       // The server may count letters differently, so the room is worked back from
                       // its count. If kName were 16, a reply of 6 for 4 typed letters leaves 10
                       // and makes the room 14; a fifth letter then shows 9 until the next reply.
                       m_room = left + letters();
                       m_isFree = reply.getInt("exist") != -1;
                       if (m_isFree) sayLeft(left);
                       else say(lang("105251"), true);
                   })
            ->sendAndRelease();
    }

    void onOkBtnClick() {
        if (m_naming == Naming::first) {
            postNotification("reset_name_change", String::create(m_nameEdit->getText()));
            return closeSelf();
        }
        // With a card, or for a first name, nothing is asked. Otherwise the gold is compared
        // before the question is put, so the question comes only to a player who can pay.
        if (!costsGold()) return rename();
        if (price() > player().gold) return void(YesNoDialog::gotoPayTips());
        askText(lang("105219", price()), [this] { rename(); }, price());
    }

    CommandBase* renaming(const std::string& name) const {
        if (m_naming == Naming::player) return tools().useItemChnageName(itemIds::kNameCard, name);
        // Null if the hero has left the table meanwhile; rename() then sends nothing and returns
        // to examine().
        return hero() ? (new ChangeHeroName(hero()->heroUid, hero()->heroId, name))->sendAndRelease() : nullptr;
    }

    void rename() {
        // Off at once, so that a second tap can't send the name twice. If the request fails,
        // examine() tests the text afresh, and that decides about the button.
        m_okBtn->setEnabled(false);
        CommandBase* request = renaming(m_nameEdit->getText());
        if (!request) return examine();
        request->busy(m_okBtn)
            ->then(this,
                   [this](const Dictionary&) {
                       constexpr int kWasLedHere = 4;
                       UIComponent* hud = UIComponent::getInstance();
                       closeSelf();
                       if (m_naming == Naming::player && renameStage() == kWasLedHere && hud) hud->guideChangeNameEnd();
                   })
            ->orElse(this, [this] { examine(); });
    }

    BIND_ALL(m_nameOkNode, m_nameLabel, m_msgLabel, m_nameEdit, m_okBtn, m_btnText, m_goldIcon, m_goldNum, onOkBtnClick);
    CCSafeObject<Node> m_nameOkNode, m_goldIcon;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_msgLabel, m_btnText, m_goldNum;
    CCSafeObject<EditBox> m_nameEdit;
    CCSafeObject<ControlButton> m_okBtn;
    BoxListener m_listener;
    Naming m_naming = Naming::player;
    std::string m_heroKey;
    int m_room = textLimits::kName;  // in letters, as the server counts them
    bool m_isFree = false;
    Timer m_check{this};
    Observers m_observers{this};
};

PopupBaseView* openRenaming() { return asDialog(ChangeNickNameView::create(Naming::player)); }
PopupBaseView* openRenaming(const std::string& heroKey) { return asDialog(ChangeNickNameView::create(Naming::hero, heroKey)); }

// A const at namespace scope is visible only in its own file unless declared extern;
// registerAccount() needs to reach this table.
extern const std::vector<WindowRow> namingWindowRows = {
    {"ChangeNickNameView", openRenaming},
    {"ChangeNickNameView.first", [] { return asDialog(ChangeNickNameView::create(Naming::first)); }},
};
