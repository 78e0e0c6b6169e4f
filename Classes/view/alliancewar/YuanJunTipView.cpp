#include "Ext/utils/written.h"
#include "commands/alliance/AllianceServiceCommands.h"
#include "controller/marches/WorldController.h"
#include "reinforcing.h"
#include "view/kit/kit.h"

namespace {
class YuanJunTipView : public PopupBaseView {
public:
    static YuanJunTipView* create(int tile) { return make<YuanJunTipView>(tile); }
    using PopupBaseView::init;
    bool init(int tile) {
        if (!load("YuanJunTipView")) return false;
        m_tile = tile;
        closeOutside(m_bg);
        m_numNode->setVisible(false);
        m_sendBtn->setEnabled(false);
        (new AllianceReinforceSoldier(tile))->then(this, [this](const Dictionary& reply) { getData(reply); })->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_bg, m_numNode, m_numTxt, m_tipTxt1, m_sendBtn, onSendClick, onCancelClick);
    void getData(const Dictionary& reply) {
        const int forces = reply.getInt("forces"), most = reply.getInt("max");
        m_room = most - forces;
        m_numTxt->setString(written::count(forces) + "/" + written::count(most));
        m_numNode->setVisible(most > 0);
        m_sendBtn->setEnabled(m_room > 0);
        if (most > 0) return;
        m_tipTxt1->setString(lang("115174"));
        m_tipTxt1->setColor(palette::red);
    }
    void onCancelClick() { closeSelf(); }
    void onSendClick() {
        const MarchSetUp setUp{
            .targetIndex = m_tile, .haveOwner = 1, .troopLimit = m_room, .method = kReinforceMarch, .targetType = kCityTile};
        closeSelf();
        ::world().openMarchDeploy(setUp);
    }

    CCSafeObject<Node> m_bg, m_numNode;
    CCSafeObject<CCLabelVQ> m_numTxt, m_tipTxt1;
    CCSafeObject<ControlButton> m_sendBtn;
    int m_tile = 0, m_room = 0;
};
}

PopupBaseView* openReinforceTip(int tile) {
    if (world().getCurrentMarchCount() >= world().getMaxMarchCount()) return world().showMarchAlert(world().getMaxMarchCount()), nullptr;
    return asDialog(YuanJunTipView::create(tile));
}
