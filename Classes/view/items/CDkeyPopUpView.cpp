// Redeeming a gift code.
#include "Ext/GUI/PopupViewController.h"
#include "commands/items/ItemCommands.h"
#include "controller/items/ToolController.h"
#include "engine/ui/edit_box.h"
#include "itemWindows.h"
#include "records/fillRecord.h"
#include "view/account/account.h"
#include "view/kit/kit.h"

static void showCodeResult(const Dictionary& reply) {
    constexpr const char* failures[] = {"101276", "101278", "101277"};  // unknown, used, expired
    const int result = reply.getInt("result", -1);
    if (result >= 1 && result <= 3) CCCommonUtils::flyHint("", "", lang(failures[result - 1]), 2);
    if (result != 0) return;
    const bool isReturning = reply.getInt("exchangeType") == 1;
    if (isReturning) {
        eachDictionary(reply.getArray("reward"), [](const Dictionary& buff) {
            if (const Dictionary* states = buff.getDictionary("value")) tools().applyStates(*states);
        });
        closeAllWindows();
        openVeteranImport();
    }
    CCCommonUtils::flyHint("", "", lang(isReturning ? "77775161" : "101279"), 1);
}

class CDkeyPopUpView : public PopupBaseView {
public:
    static CDkeyPopUpView* create() { return make<CDkeyPopUpView>(); }
    bool init() override {
        if (!load("CDkey")) return false;
        m_editBox->setMaxLength(30);
        closeOutside(m_background);
        checkCanUse();
        m_watch.every(0, [this] { checkCanUse(); });
        return true;
    }

private:
    BIND_ALL(m_background, m_editBox, m_btnOk, onBtnOkClick);
    void checkCanUse() { m_btnOk->setEnabled(!std::string(m_editBox->getText()).empty()); }
    void onBtnOkClick() {
        (new CDkeyRewardCommand(m_editBox->getText(), 1))
            ->busy(m_btnOk)
            ->then(showCodeResult)
            ->then(this, [this] { closeSelf(); })
            ->sendAndRelease();
    }

    CCSafeObject<Node> m_background;
    CCSafeObject<EditBox> m_editBox;
    CCSafeObject<ControlButton> m_btnOk;
    Timer m_watch{this};
};

PopupBaseView* openGiftCode() { return asDialog(CDkeyPopUpView::create()); }
