// The refit of a class of soldiers: parts buy experience, and each new level raises a point that the server draws.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/TipsView.h"
#include "Ext/shorthands.h"
#include "Ext/utils/written.h"
#include "commands/troops/ArmyCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/items/ToolController.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/troops/RefitState.h"
#include "records/troops/notices.h"
#include "troops.h"
#include "troopsWindows.h"
#include "unitParts.h"
#include "view/tutorial/tutorial.h"

namespace {
class TransformSoldiersView : public PopupBaseView {
public:
    static TransformSoldiersView* create(int soldierClass) { return make<TransformSoldiersView>(soldierClass); }
    using PopupBaseView::init;
    bool init(int soldierClass) {
        if (!refits().getTransfromEventObj(soldierClass) || !load("SoldierSpeciesView", {common(17)})) return false;
        m_class = soldierClass;
        m_tabs.use({m_button1, m_button2, m_button3, m_button4}, [this](int tab) {
            m_class = tab + 1;
            showClass();
        });
        m_tabs.setGuard([this](int tab) { return !m_isPlaying && hasBarracks(tab + 1); });
        m_tabs.mark(m_class - 1);
        TapArea::over(m_shuxing, live([this] { openRefitGains(m_class); }));
        TapArea::over(m_tool, live([this] { tellOfParts(); }));
        setModelLayerTouchCallback(live([this](Touch* touch) { hideTipBeside(touch); }));
        m_observers.on(notice::promotionDone, [this] { showGain(); });
        m_observers.on(notice::promotionUpgraded, [this](Integer* point) { m_raisedPoint = point->getValue(); });
        m_observers.on(notice::promotionGift, [] { setGuideStep("9990082"); });
        if (isFirstTime("FirstInTransformSoldiers")) pointAt(m_particleNode, "9990080");
        return true;
    }

    void onShown() override {
        setTitleName(lang("109102"));
        stopPlaying();
        showClass();
    }

private:
    BIND_ALL(m_button1, m_button2, m_button3, m_button4, m_shuxing, m_species_level, m_species_pic, m_detailNode, m_detailName, m_nextLabel,
             m_alreadyLabel, m_beforelevel, m_afterlevel, m_speed_bar, m_barParticle, m_progress, m_getNumText, m_tool, m_neednum, m_allnum,
             m_trainBtn, m_particleNode, onTrainBtnClick, onInfoBtnClick);

    static constexpr int kIcons = 6, kValueIcons = 4, kLastOfFirstGroup = 10, kGuideParticles = 77;
    static int iconOf(int point) { return point <= kValueIcons ? point : point <= kLastOfFirstGroup ? 5 : 6; }
    static int partsHeld() { return tools().getToolInfoById(itemIds::kRefitParts).getCNT(); }
    const TransfromEventObj* refit() const { return refits().getTransfromEventObj(m_class); }

    Node* part(const char* name, int number) {
        Node* found = findByName(name + std::to_string(number));
        return found ? found : Node::create();
    }

    static bool hasBarracks(int soldierClass) {
        const Trainer& trainer = *trainerOfClass(soldierClass);
        if (buildings().getMaxLvBuildByType(trainer.building) != 0) return true;
        CCCommonUtils::flyHint("", "", lang("109115", lang(trainer.nameKey), lang(trainer.classKey)), 2);
        return false;
    }

    // --- what stands

    void showClass() {
        if (!refit()) return;
        icon(m_species_pic, fmt::format("{}_soldier.png", m_class), 330);
        showFigures();
        showPoints();
        m_speed_bar->setScaleX(refit()->totalExp > 0 ? float(refit()->exp) / float(refit()->totalExp) : 0);
    }

    void showFigures() {
        const TransfromEventObj& now = *refit();
        const bool isAtTop = now.totalExp <= 0;
        m_species_level->setString(lang("109103", written::count(now.level)));
        m_beforelevel->setString(lang("109113", now.level));
        m_afterlevel->setString(isAtTop ? "" : lang("109113", now.level + 1));
        m_progress->setString(isAtTop ? lang("102183") : written::count(now.exp) + "/" + written::count(now.totalExp));
        m_neednum->setString(isAtTop ? "" : lang("refit_cost", written::count(now.singleCostAmount)));
        m_neednum->setColor(partsHeld() < now.singleCostAmount ? palette::red : palette::bone);
        m_allnum->setString(lang("104907", written::count(partsHeld())));
        m_trainBtn->setEnabled(!isAtTop);
        m_detailNode->setVisible(false);
    }

    void showPoints() {
        for (int number = 1; number <= kIcons; ++number) {
            Node* holder = part("m_species_icon", number);
            auto* name = dynamic_cast<Label*>(part("m_pointName", number));
            const SkillInfo* value = number <= kValueIcons ? refit()->getSkillInfoByPointType(number) : nullptr;
            if (value) showSkillIcon(holder, *value, 80);
            else if (number > kValueIcons) {
                const bool isBegun = std::ranges::any_of(
                    refit()->skills, [&](auto& entry) { return iconOf(entry.first) == number && entry.second.skillLevel > 0; });
                CCCommonUtils::setSpriteGray(icon(holder, number == 5 ? "refit_group_5.png" : "refit_group_6.png", 76), !isBegun);
            } else holder->removeAllChildren();
            std::string title = value ? value->name() : "";
            if (!value && number == 5) title = lang("refit_group_5");
            if (!value && number == 6) title = lang("refit_group_6");
            if (name) name->setString(title);
            TapArea::over(holder, live([this, number] { tapIcon(number); }));
        }
    }

    void tapIcon(int number) {
        if (number > kValueIcons) return void(openSkillGroup(m_class, number == kIcons));
        const SkillInfo* value = refits().findSkill(m_class, number);
        if (!value) return;
        m_detailNode->setVisible(true);
        m_detailNode->setPositionY(part("m_species_icon", number)->getParent()->getPositionY());
        m_detailName->setString(value->name() + "  " + skillLevelText(*value));
        m_nextLabel->setString(value->valueOf("effect"));
        m_alreadyLabel->setString(value->skillLevel < 1 ? "0" : value->valueOf("effect_all"));
    }

    void hideTipBeside(Touch* touch) {
        for (int number = 1; number <= kValueIcons; ++number)
            if (isTouchInside(part("m_species_icon", number), touch)) return;
        m_detailNode->setVisible(false);
    }

    void tellOfParts() {
        m_tool->removeChildByTag(kGuideParticles);
        std::string text;
        for (const std::string& key : CCCommonUtils::splitString(data().trooptranK3, "|"))
            text += (text.empty() ? "-" : "\n\n-") + lang(key);
        openDialog(TipsView::create(text, TextHAlignment::left));
    }

    void onInfoBtnClick() { CCCommonUtils::showSingleFAQ("45211"); }

    // --- the first time

    static bool isFirstTime(const char* setting) {
        if (settings().getIntegerForKey(setting) == 1) return false;
        settings().setIntegerForKey(setting, 1);
        return true;
    }

    static void pointAt(Node* node, const char* guideStep) {
        setGuideStep(guideStep);
        const Size size = node->getContentSize();
        Node* sparks = Node::create();
        for (float side : {0.f, 1.f}) {
            sparks->addChild(ParticleController::createParticle("huodegengduo_1", {size.width / 2, size.height * side}));
            sparks->addChild(ParticleController::createParticle("huodegengduo_2", {size.width * side, size.height / 2}));
        }
        node->addChild(sparks, 1, kGuideParticles);
    }

    // --- a try, and what is played after it

    void onTrainBtnClick() {
        m_particleNode->removeAllChildren();
        if (!refit() || m_isAsking || m_raisedPoint > 0) return;
        if (const int needed = player().baseBuildingLevel; buildings().getMainCityLv() < needed) {
            CCCommonUtils::flyHint("", "", lang("109101", written::count(needed)), 2);
            return;
        }
        if (partsHeld() < refit()->singleCostAmount) {
            if (isFirstTime("FirstTransformSoldiersTools")) pointAt(m_tool, "9990081");
            else CCCommonUtils::flyHint("", "", lang("109116"), 2);
            return;
        }
        m_isAsking = m_isPlaying = true;
        m_expBefore = refit()->exp;
        m_totalBefore = refit()->totalExp;
        (new TrainsfromSoldierCommand(m_class))
            ->busy(m_trainBtn)
            ->atEnd(this, [this] { m_isAsking = false; })
            ->orElse(this, [this] { stopPlaying(); })
            ->sendAndRelease();
    }

    // A level that was completed begins at exactly 0.
    void showGain() {
        if (!refit()) return;
        const bool isCompleted = refit()->exp == 0;
        showFigures();
        m_speed_bar->stopAllActions();
        m_speed_bar->runAction(ScaleTo::create(0.5f, isCompleted ? 1 : float(refit()->exp) / float(std::max(1, refit()->totalExp)), 1));
        m_step.once(1, [this, isCompleted] { isCompleted ? beginDraw() : stopPlaying(); });
        m_barParticle->removeAllChildren();
        ParticleController::burst(m_barParticle, "zaobing2_", 4);
        m_getNumText->stopAllActions();
        m_getNumText->setString("+" + written::count((isCompleted ? m_totalBefore : refit()->exp) - m_expBefore));
        m_getNumText->setVisible(true);
        m_getNumText->setScale(0.1f);
        m_getNumText->setOpacity(255);
        m_getNumText->runAction(Sequence::create(
            EaseSineIn::create(ScaleTo::create(0.2f, 1.2f)), DelayTime::create(0.65f), FadeOut::create(0.2f), Hide::create()));
    }

    // A spark jumps over all icons before it lands.
    void beginDraw() {
        m_speed_bar->setScaleX(0);
        for (auto [number, y] : {std::pair(1, -130.f), {2, 0.f}, {3, -130.f}})
            m_species_pic->addChild(ParticleController::createParticle(fmt::format("zaobing1_{}", number), {0, y}));
        m_iconsToVisit = {1, 2, 3, 4, 5, 6};
        for (int i = kIcons - 1; i > 0; --i) std::swap(m_iconsToVisit[i], m_iconsToVisit[data().getRand(0, i + 1)]);
        m_step.every(0.1f, [this] { m_iconsToVisit.empty() ? land() : jump(); });
    }

    void jump() {
        Node* spark = ParticleController::createParticle("zaobing5_1");
        spark->setScale(0.5f);
        part("m_Particle", m_iconsToVisit.back())->addChild(spark);
        m_iconsToVisit.pop_back();
    }

    void land() {
        constexpr float kUntilCard = 0.6f;
        showPoints();
        for (int number = 1; number <= kIcons; ++number) part("m_Particle", number)->removeAllChildren();
        Node* sparks = Node::create();
        sparks->setScale(0.5f);
        ParticleController::burst(sparks, "zaobing4_", 8);
        sparks->runAction(Sequence::create(DelayTime::create(1), RemoveSelf::create()));
        part("m_Particle", iconOf(m_raisedPoint))->addChild(sparks);
        m_step.once(kUntilCard, [this] {
            const int point = m_raisedPoint;
            stopPlaying();
            openRaisedPoint(m_class, point);
        });
    }

    void stopPlaying() {
        m_step.stop();
        m_isPlaying = m_isAsking;
        m_raisedPoint = 0;
    }

    int m_class = kInfantryClass, m_expBefore = 0, m_totalBefore = 0, m_raisedPoint = 0;
    bool m_isAsking = false, m_isPlaying = false;  // the other tabs are locked while it plays
    std::vector<int> m_iconsToVisit;
    CCSafeObject<ControlButton> m_button1, m_button2, m_button3, m_button4, m_trainBtn;
    CCSafeObject<Node> m_shuxing, m_species_pic, m_detailNode, m_speed_bar, m_barParticle, m_tool, m_particleNode;
    CCSafeObject<CCLabelVQ> m_species_level, m_detailName, m_nextLabel, m_alreadyLabel, m_beforelevel, m_afterlevel, m_progress,
        m_getNumText, m_neednum, m_allnum;
    Tabs m_tabs;
    Timer m_step{this};
    Observers m_observers{this};
};
}

PopupBaseView* openRefit(int soldierClass) { return asPanel(TransformSoldiersView::create(soldierClass)); }
