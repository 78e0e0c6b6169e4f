// The box of a stage: what is in it, and the way to open it.
#include "controller/stages/TDGameController.h"
#include "records/fillRecord.h"
#include "stages.h"
#include "view/kit/kit.h"

class TDStageBoxGiftView : public PopupBaseView {
public:
    static TDStageBoxGiftView* create(const StageConfig& stage) { return make<TDStageBoxGiftView>(stage); }
    using PopupBaseView::init;
    bool init(const StageConfig& stage) {
        m_stage = stage.id;
        m_canOpen = stages().boxOf(stage) == TDGameController::Box::ready;
        if (!load("TDStageBoxInfoView", {itemIcons()})) return false;
        m_desLabel->setString(lang("192071", lang(stage.title)));
        m_rewardBtn->setTitleForState(lang(m_canOpen ? "105036" : "101274"), ControlState::normal);
        closeOutside(m_touchNode);
        show(stage.box);
        // The server's word counts, should it know of other contents.
        Request::make("zombie.stage.box.info")
            ->with("id", m_stage)
            ->silently()
            ->then(this,
                   [this](const Dictionary& reply) {
                       Rewards rewards;
                       eachDictionary(reply.getArray("boxInfo"), [&](const Dictionary& entry) {
                           rewards.push_back(Reward::item(entry.getInt("id"), entry.getInt("num")));
                       });
                       if (reply.getInt("id") == m_stage) show(rewards);
                   })
            ->sendAndRelease();
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_desLabel, m_infoList, m_rewardBtn, onRewardClick, onClose);
    void show(const Rewards& rewards) { RewardGrid::in(m_infoList, rewards, {.size = 100, .centred = true, .oneLine = true}); }
    void onRewardClick() {
        if (m_canOpen) stages().openBox(m_stage)->sendAndRelease();
        closeSelf();
    }
    void onClose() { closeSelf(); }

    int m_stage = 0;
    bool m_canOpen = false;
    CCSafeObject<Node> m_touchNode, m_infoList;
    CCSafeObject<CCLabelVQ> m_desLabel;
    CCSafeObject<ControlButton> m_rewardBtn;
};

PopupBaseView* openStageBox(int stage) {
    const StageConfig* config = stages().stage(stage);
    return config && !config->box.empty() ? asDialog(TDStageBoxGiftView::create(*config)) : nullptr;
}
