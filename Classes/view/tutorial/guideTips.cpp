// What to build next: an icon in the HUD, and somebody who explains it. Stages stand in the group "guide_tip"; the first that isn't done
// is the present one.
#include "guideTips.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/shorthands.h"
#include "GuideController.h"
#include "controller/city/FunBuildController.h"
#include "controller/research/ScienceController.h"
#include "engine/base/convert.h"
#include "records/data.h"
#include "records/tutorial/notices.h"
#include "scene/cropscene/DozizedoScene.h"
#include "scene/cropscene/special/CitySpecials.h"
#include "tutorialParts.h"
#include "view/hud/hudIcons.h"
#include "view/kit/kit.h"
#include "view/quests/quests.h"
#include "view/research/research.h"

static Dictionary* stageRecord(int stage) {
    return LocalController::shared()->getGroupByKey("guide_tip")->getDictionary(std::to_string(stage));
}
static int stageCount() { return int(LocalController::shared()->getGroupByKey("guide_tip")->count()); }
static std::string usedKey(int stage) { return fmt::format("{}_{}_isShow", settings().getStringForKey("game_uid"), stage); }

static int levelOf(int type) {
    const FunBuildInfo* building = buildings().getFunbuildById(buildings().getMaxLvBuildByType(type));
    return building ? building->level : 0;
}
static bool asksForBuilding(const Dictionary& stage) { return !stage.getString("buildReqkey").empty(); }
static bool asksForScience(const Dictionary& stage) { return !asksForBuilding(stage) && !stage.getString("scienceReqId").empty(); }
static bool isMet(const Dictionary& stage) {
    if (asksForBuilding(stage)) return levelOf(stage.getInt("buildReqkey")) >= stage.getInt("buildlv");
    return asksForScience(stage) && sciences().getScienceLevel(stage.getInt("scienceReqId")) >= stage.getInt("scienceLv");
}

int guideTips::currentStage() {
    for (int number = 1; number <= stageCount(); ++number) {
        const Dictionary* stage = stageRecord(number);
        if (!stage || (!asksForBuilding(*stage) && !asksForScience(*stage))) continue;
        const bool isDone = stage->getBool("show_once") ? settings().getBoolForKey(usedKey(number))
                                                        : buildings().getBuildNumByType(stage->getInt("buildkey")) > 0;
        if (!isMet(*stage) || !isDone) return number;
    }
    return 0;
}
bool guideTips::bounces(int stage) {
    const Dictionary* record = stageRecord(stage);
    return record && isMet(*record) && !settings().getBoolForKey(usedKey(stage));
}

class GuideTipIcon : public CCAniNode, public LayoutView {
public:
    static GuideTipIcon* create() { return make<GuideTipIcon>(); }
    bool init() override { return load("M_GuideTipIcon"); }

private:
    BIND_ALL(m_nameLabel);
    CCSafeObject<CCLabelVQ> m_nameLabel;
};

class GuideTipView : public PopupBaseView {
public:
    static GuideTipView* create(int stage) { return make<GuideTipView>(stage); }
    using PopupBaseView::init;
    bool init(int stage) {
        Dictionary* record = stageRecord(stage);
        if (!record || !load("GuideTipInfoView", {common(115)})) return false;
        m_stage = stage;
        m_record = record;
        closeOutside(m_touchNode);
        refreshView();
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_unlockNode, m_goBtn, m_openInfo, m_desc, m_titleText, m_dialog, m_figureShadow, onClickGo);

    static std::string nameOf(const std::string& id) {
        constexpr std::pair<const char*, const char*> special[] = {
            {"9990009", "170067"},
            {"9990008", "170183"},
            {"9990013", "102605"},
        };
        for (auto [building, key] : special)
            if (id == building) return lang(key);
        return CCCommonUtils::getNameById(id);
    }

    void refreshView() {
        const bool byBuilding = asksForBuilding(*m_record);
        m_titleText->setString(nameOf(m_record->getString("buildkey")));
        m_openInfo->setString(lang("77775149",
                                   nameOf(m_record->getString(byBuilding ? "buildReqkey" : "scienceReqId")),
                                   m_record->getInt(byBuilding ? "buildlv" : "scienceLv")));
        m_desc->setString(lang(m_record->getString("functionDialog")));
        m_dialog->setString(lang(m_record->getString("tipDialog")));
        // Whoever speaks steps out of the shadow when the building can be had.
        Sprite* figure = icon(m_figureShadow, m_record->getString("figure") + ".png", 330);
        if (!isMet(*m_record)) figure->setColor({32, 36, 44});
        m_unlockNode->setVisible(!isMet(*m_record));
    }

    void onClickGo() {
        DozizedoScene* city = DozizedoScene::shown();
        const std::string wanted = m_record->getString("buildkey");
        if (city && !isMet(*m_record)) {
            closeAllWindows();
            if (asksForScience(*m_record)) goToScience(m_record->getInt("scienceReqId"));
            else city->onMoveToBuildAndPlay(buildings().getMaxLvBuildByType(m_record->getInt("buildReqkey")), false, false, true);
        } else if (city) {
            settings().setBoolForKey(usedKey(m_stage), true);
            settings().flush();
            closeAllWindows();
            const int site = city->findCanBuildTile(0, wanted);
            if (city->part<CitySpecials>().find(toInt(wanted))) city->part<CitySpecials>().onMoveToSpeBuildAndPlay(toInt(wanted), false);
            else if (site < 0) toast("77775135", wayToRoom(toInt(wanted)));
            else {
                guide().setWillBuildItemId(toInt(wanted));
                city->onMoveToBuildAndPlay(site, false, false, false);
            }
        } else closeSelf();
        postNotification(notice::guideTips);
    }

    int m_stage = 0;
    CCSafeObject<Dictionary> m_record;
    CCSafeObject<Node> m_touchNode, m_unlockNode, m_figureShadow;
    CCSafeObject<CCLabelVQ> m_openInfo, m_desc, m_titleText, m_dialog;
    CCSafeObject<ControlButton> m_goBtn;
};

PopupBaseView* openGuideTip(int stage) { return asDialog(GuideTipView::create(stage)); }

void addTipHooks() {
    addHudIcon(hudIconType::kTip,
               {.make = []() -> Node* { return GuideTipIcon::create(); },
                .tap = [] { openGuideTip(guideTips::currentStage()); },
                .isOn = [] { return !guide().isInTutorial() && guideTips::currentStage() > 0; },
                .isListed = [] { return !isInNewGuide() && guideTips::currentStage() > 0; },
                .bounces = [] { return guideTips::bounces(guideTips::currentStage()); }});
}
