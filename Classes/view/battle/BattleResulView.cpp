// Ends a replay: who fought, and how it went for the attacker.
#include "battle.h"
#include "controller/battle/BattleManager.h"
#include "controller/core/SceneController.h"
#include "records/battle/BattleObjectManager.h"
#include "records/battle/notices.h"
#include "view/kit/kit.h"

// A horde is named by its record.
static std::string nameOfSide(const BattlePlayer& side) {
    const std::string key = side.playerid.empty() ? CCCommonUtils::getPropById(side.playername, "name") : "";
    return key.empty() ? side.playername : lang(key);
}

class BattleResulView : public PopupBaseView {
public:
    static BattleResulView* create() { return make<BattleResulView>(); }
    bool init() override {
        if (!load("BattleResult")) return false;
        const BattleObjectManager& battle = *BattleObjectManager::shared();
        m_attTxt->setString(nameOfSide(battle.attacker));
        m_defTxt->setString(nameOfSide(battle.defender));
        m_resultTxt->setString(lang(battle.winside == 0 ? "105117" : battle.winside == 2 ? "105549" : "105118"));
        m_resultTxt->setColor(battle.winside == 0 ? palette::green : battle.winside == 2 ? palette::amber : palette::red);
        return true;
    }

private:
    BIND_ALL(m_viewBg, m_replayBtn, m_backBtn, m_resultTxt, m_attTxt, m_defTxt, onReplayClick, onBackClick);
    void onReplayClick() {
        postNotification(notice::replayBattle);
        closeSelf();
    }
    void onBackClick() { sceneSwitch().gotoScene(battles().getReturnScene()); }

    CCSafeObject<Node> m_viewBg, m_replayBtn, m_backBtn;
    CCSafeObject<CCLabelVQ> m_resultTxt, m_attTxt, m_defTxt;
};

PopupBaseView* openBattleResult() { return asPanel(BattleResulView::create()); }
