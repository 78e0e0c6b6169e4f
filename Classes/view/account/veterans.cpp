// A returning player's old account has been taken over: what he is told, and how long it lasts.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "accountWindows.h"
#include "engine/base/find.h"
#include "records/account/AccountStore.h"
#include "records/account/notices.h"
#include "records/core/EffectState.h"
#include "records/core/effectIds.h"
#include "records/data.h"
#include "view/hud/hudIcons.h"
#include "view/payment/paymentWindows.h"

static double veteranEnd() {  // world seconds; 0: he is none
    return valueIn(effectState().stateEndTimeMap, stateIds::kDoubleGold);
}

class VeteranPlayerImportPopUp : public PopupBaseView {
public:
    static VeteranPlayerImportPopUp* create() { return make<VeteranPlayerImportPopUp>(); }
    bool init() override {
        if (!load("VeteranPlayerImportPopUp", {dozizedo(28)})) return false;
        closeOutside(m_touchNode);
        icon(m_iconNode, "tukou-1.png", 150);
        return true;
    }

private:
    void onAgainClick() {
        closeSelf();
        if (data().exchangeSwitch) openOffers();
        else openOffer(kAnyOffer);
    }
    void onClickClose() {
        const std::string firstTime = AccountStore::load().uid + "_VateranPlayerImport";
        if (settings().getBoolForKey(firstTime, true)) {
            postNotification(notice::veteranOffer, Integer::create(1));
            settings().setBoolForKey(firstTime, false);
            settings().flush();
        }
        closeAllWindows();
    }
    BIND_ALL(m_touchNode, m_iconNode, onAgainClick, onClickClose);
    CCSafeObject<Node> m_touchNode, m_iconNode;
};

PopupBaseView* openVeteranImport() { return asDialog(VeteranPlayerImportPopUp::create()); }

class VeteranPlayerImportIcon : public Node, public LayoutView {
public:
    static VeteranPlayerImportIcon* create() { return make<VeteranPlayerImportIcon>(); }
    bool init() override {
        if (!Node::init() || !load("VeteranPlayerImportIcon", {dozizedo(28)})) return false;
        m_timer.every(1, [this] { onTimer(); });
        onTimer();
        return true;
    }

private:
    void onTimer() {
        const double left = veteranEnd() - data().getWorldTime();
        if (left > 0) m_lblTime->setString(written::countdown(int(left)));
        else postNotification(notice::veteranOffer, Integer::create(0));
    }
    BIND_ALL(m_lblTime);
    CCSafeObject<CCLabelVQ> m_lblTime;
    Timer m_timer{this};
};

void addVeteranIcon() {
    addHudIcon(hudIconType::kVeteran,
               {
                   .make = []() -> Node* { return VeteranPlayerImportIcon::create(); },
                   .tap = [] { openVeteranImport(); },
                   .isListed = [] { return veteranEnd() > data().getWorldTime(); },
               });
}

extern const std::vector<WindowRow> veteranWindowRows = {{"VeteranPlayerImportPopUp", openVeteranImport}};
