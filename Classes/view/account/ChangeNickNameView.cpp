// The player's name is typed here, and checked while he types.
#include "Ext/GUI/YesNoDialog.h"
#include "account.h"
#include "commands/lord/ProfileCommands.h"
#include "controller/items/ToolController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "view/alliance/allianceKit.h"
#include "view/kit/kit.h"

constexpr int kRenameItem = 200021, kLongest = 16, kShortest = 3;

class ChangeNickNameView : public PopupBaseView {
public:
    static ChangeNickNameView* create() { return make<ChangeNickNameView>(); }
    bool init() override {
        if (!load("ChangeNickName")) return false;
        closeOutside(m_nameOkNode);
        if (!hasItem()) m_okBtn->setTitleForState(lang("101263") + "  " + CC_CMDITOA(price()), ControlState::normal);
        m_listener.listen(m_nameEdit, kLongest, [this] { examine(); });
        examine();
        return true;
    }

private:
    static ToolInfo& item() { return ToolController::getInstance()->getToolInfoById(kRenameItem); }
    static bool hasItem() { return item().getCNT() > 0; }
    static int price() { return CCCommonUtils::getGoldBuyItem(std::to_string(kRenameItem)); }

    void say(const std::string& text, bool isFault) {
        m_msgLabel->setString(text);
        m_msgLabel->setColor(isFault ? palette::red : palette::dim);
        m_okBtn->setEnabled(!isFault && m_isFree);
    }

    void examine() {
        const std::string name = m_nameEdit->getText();
        m_isFree = false;
        m_check.stop();
        if (name.starts_with('(')) return say(lang("113995"), true);
        if (name.empty()) return say(lang("105224", kLongest), false);
        if (lengthOf(name) < kShortest) return say(lang("105223"), true);
        say(lang("105224", kLongest - lengthOf(name)), false);
        m_check.once(0.3f, [this, name] { ask(name); });  // not for each letter
    }
    static int lengthOf(const std::string& name) {
        return int(std::ranges::count_if(name, [](unsigned char byte) { return (byte & 0xc0) != 0x80; }));
    }

    void ask(const std::string& name) {
        auto answered = [this, name](bool isFree) {
            if (name != m_nameEdit->getText()) return;
            m_isFree = isFree;
            if (isFree) say(lang("105224", kLongest - lengthOf(name)), false);
            else say(lang("105251"), true);
        };
        (new CheckNickNameCommand(name))
            ->silently()
            ->then(this, [answered](const Dictionary& reply) { answered(reply.getInt("exist") != -1); })
            ->orElse(this, [answered] { answered(false); })
            ->sendAndRelease();
    }

    void onOkBtnClick() {
        if (hasItem()) return rename();
        if (price() > data().playerInfo->gold) return void(YesNoDialog::gotoPayTips());
        askText(lang("105219", price()), [this] { rename(); }, price());
    }

    void rename() {
        m_okBtn->setEnabled(false);
        CommandBase* request = ToolController::getInstance()->useItemChnageName(kRenameItem, m_nameEdit->getText());
        if (!request) return examine();
        request->busy(m_okBtn)->then(this, [this](const Dictionary&) { closeSelf(); })->orElse(this, [this] { examine(); });
    }

    BIND_ALL(m_nameOkNode, m_msgLabel, m_nameEdit, m_okBtn, onOkBtnClick);
    CCSafeObject<Node> m_nameOkNode;
    CCSafeObject<CCLabelVQ> m_msgLabel;
    CCSafeObject<EditBox> m_nameEdit;
    CCSafeObject<ControlButton> m_okBtn;
    BoxListener m_listener;
    bool m_isFree = false;
    Timer m_check{this};
};

PopupBaseView* openRenaming() { return asDialog(ChangeNickNameView::create()); }
