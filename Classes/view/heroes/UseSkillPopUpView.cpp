// The skills that are used by hand: the lord's, and one of each hero.
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/core/SceneController.h"
#include "controller/heroes/skillResults.h"
#include "controller/world/WorldController.h"
#include "heroParts.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/lord/GeneralState.h"
#include "records/lord/SkillCDInfo.h"
#include "records/troops/TroopState.h"
#include "scene/cropscene/DozizedoScene.h"
#include "view/lord/lord.h"

PopupBaseView* openInvestment(const Dictionary& state);

namespace {
constexpr const char *kInvest = "650005", *kGatherFaster = "690006", *kVolunteers = "650007", *kFillLoad = "605300", *kCoffee = "625100",
                     *kMedics = "602700", *kPlunder = "605200";

// What a skill is doing just now.
struct SkillStep {
    bool isLearned = false, isHeroes = false, isBusy = false;  // busy: its hero is a prisoner or worse
    int cooling = 0, running = 0;                              // seconds; running -1: until it is spent
    bool isReady() const { return isLearned && !isBusy && cooling <= 0 && running == 0; }
};

std::string fieldOf(const std::string& skill, const char* key) { return CCCommonUtils::getPropById(skill, key); }

SkillStep stepOf(const std::string& skill) {
    SkillStep step{heroes().checkStudySkillByIdFromAllOfficer(skill), CCCommonUtils::isAdjutantSkill(skill)};
    if (step.isHeroes) {
        const HeroInfo* owner = ownHero(heroes().getOfficerIdByOfficerSkillId(skill));
        step.isBusy = owner && !owner->isAvailable();
    }
    const auto& times = GlobalData::state<SkillCDState>().skillCDMap;
    const auto found = times.find(skill);
    if (found == times.end()) return step;
    const double now = data().getWorldTime();
    step.cooling = std::max(0, int(found->second.endTime - now));
    const int lasts = toInt(fieldOf(skill, "time"));
    if (found->second.stat && found->second.endTime <= 0) step.running = -1;
    else if (lasts > 0) step.running = std::max(0, int(found->second.startTime + lasts - now));
    // Its window tells how far it is.
    if (skill == kInvest) step.cooling = step.running = 0;
    return step;
}

// How long it cools down, as the client must know it before.
int coolingOf(const std::string& skill) { return toInt(fieldOf(skill, "cd_time")) * 60; }

std::string progressOf(const std::string& skill, const SkillStep& step) {
    if (!step.isLearned) return lang("118005");
    if (step.isBusy) return lang("200499");
    if (step.running) return step.running > 0 ? lang("130898", written::countdown(step.running)) : lang("130899");
    if (skill == kInvest) return "";
    return lang("105459", written::countdown(step.cooling > 0 ? step.cooling : coolingOf(skill)));
}

std::string descriptionOf(const std::string& skill) {
    const int type = toInt(fieldOf(skill, "type"));
    if (type == 2) {
        const HeroInfo* owner = ownHero(heroes().getOfficerIdByOfficerSkillId(skill));
        return skillText(skill, owner ? owner->star : 0);
    }
    const std::string base = fieldOf(skill, "base");
    const auto figures = CCCommonUtils::splitString(base, "|");
    if (figures.size() >= 2) return lang(fieldOf(skill, "description"), figures[0], figures[1]);
    return figures.empty() ? lang(fieldOf(skill, "description")) : lang(fieldOf(skill, "description"), figures[0]);
}

enum SkillList { kAllSkills = 1, kOfHeroes, kWarTree, kGrowthTree, kSupportTree };

void addTree(std::vector<std::string>& ids, const char* tree) {
    for (const std::string& skill : CCCommonUtils::splitString(fieldOf(tree, "skill"), "|"))
        if (const int type = toInt(fieldOf(skill, "type")); type >= 10 && type <= 37) ids.push_back(skill);
}

std::vector<std::string> skillsIn(int list) {
    std::vector<std::string> ids;
    constexpr const char* trees[] = {"50000", "50001", "50002"};
    for (int i = 0; i < 3; ++i)
        if (list == kAllSkills || list == kWarTree + i) addTree(ids, trees[i]);
    if (list <= kOfHeroes)
        for (const std::string& id : heroes().getHaveHeroIdlist())
            for (const std::string& skill : heroConfig(id).skills)
                if (fieldOf(skill, "type") == "2") {
                    ids.insert(ids.begin(), skill);
                    break;
                }
    std::ranges::stable_partition(ids, [](const std::string& id) { return heroes().checkStudySkillByIdFromAllOfficer(id); });
    return ids;
}

// "A march that gathers": one that collects at a tile, whose load the skill fills, as its text says.
const MarchInfo* gatherer() {
    const MarchInfo* first = nullptr;
    for (auto& [uuid, march] : world().marches)
        if (march.isOwn() && march.state == kMarchStaying && march.targetType == kResourceTile &&
            (!first || march.startTime < first->startTime))
            first = &march;
    return first;
}

// Text of why a ready skill can't be used now; empty: it can.
std::string conflictOf(const std::string& skill) {
    if (skill == kMedics && lordSkillState(kPlunder) == 1) return lang("105479");
    if (skill == kPlunder && lordSkillState(kMedics) == 1) return lang("105480");
    if (skill == kCoffee && world().stamina.points >= data().worldConfig.maxStamina) return lang("118011");
    if (skill == kFillLoad && !gatherer()) return lang("118012");
    if (skill == kVolunteers &&
        std::ranges::none_of(troopState().armyMap, [](auto& entry) { return entry.second.isArmy && entry.second.free > 0; }))
        return lang("131960");
    return "";
}
}

// In the city the soldiers who came march out of their camp.
static void showRecruits(const Dictionary& reply) {
    const Dictionary* gain = reply.getDictionary("itemEffectObj");
    DozizedoScene* city = DozizedoScene::shown();
    const int camp = gain && gain->getInt("armynum") > 0 ? buildings().getMaxLvBuildByType(gain->getInt("building")) : 0;
    if (!city || !camp) return;
    city->setUnMoveScence(false);
    city->onMoveToBuildAndOpen(camp, kMoveCentre, 0.25f, true);
    postNotification(notice::recruitsCame, Integer::create(camp));
}

static void takeUse(const std::string& skill, const Dictionary& reply) {
    if (!applySkillResult(skill, reply)) toast("118001");
    showRecruits(reply);
}

bool isSkillReady(const std::string& skill) { return stepOf(skill).isReady() && heroes().checkSkillCanUse(skill); }

CommandBase* lordSkillRequest(const std::string& skill) {
    return (new UseSkillCommand(skill, lordGeneral()->uuid))->then(holding(skill, takeUse));
}

class UseSkillItemCell : public LayoutCell<UseSkillItemCell> {
public:
    bool init() override {
        m_tick.every(1, [this] { refresh(); });
        return load("UseSkillItemCell", {common(13)});
    }
    void setData(const std::string& skill) {
        m_skill = skill;
        setName("skill" + skill);
        m_glows = false;
        m_particleNode->removeAllChildren();
        m_picture = icon(m_head, CCCommonUtils::getIcon(skill), 82);
        m_nameLabel->setString(lang(fieldOf(skill, "name")));
        refresh();
    }

private:
    BIND_ALL(m_head, m_particleNode, m_lock, m_nameLabel, m_timeTxt);
    void refresh() {
        if (m_skill.empty()) return;
        const SkillStep step = stepOf(m_skill);
        const bool isLocked = !step.isLearned || step.isBusy, runs = step.running != 0;
        CCCommonUtils::setSpriteGray(m_picture, isLocked || (!runs && step.cooling > 0));
        m_lock->setVisible(isLocked);
        m_timeTxt->setString(!step.isLearned    ? lang("118005")
                             : step.isBusy      ? lang("200499")
                             : runs             ? lang("130899")
                             : step.cooling > 0 ? written::countdown(step.cooling)
                                                : lang("105460"));
        if (isLocked || (!runs && step.cooling > 0)) m_timeTxt->setColor(palette::dim);
        else m_timeTxt->setColor(runs ? palette::amber : palette::green);
        if (m_glows == runs) return;
        m_glows = runs;
        m_particleNode->removeAllChildren();
        if (runs) ParticleController::burst(m_particleNode, "SkillIconGlowR_", 3, {}, 0, false);
    }
    std::string m_skill;
    bool m_glows = false;
    Sprite* m_picture = nullptr;
    CCSafeObject<Node> m_head, m_particleNode, m_lock;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_timeTxt;
    Timer m_tick{this};
};

class UseSkillPopUpView : public PopupBaseView {
public:
    static UseSkillPopUpView* create() { return make<UseSkillPopUpView>(); }
    bool init() override {
        if (!load("UseSkillView", {common(13), general(100)})) return false;
        m_list.make(
            m_listContainer, {m_listContainer->getContentSize().width / 3, 176}, [this](int i) { onPicClick(m_ids[i]); }, {.columns = 3});
        m_tabs.make(m_tabNode, {"200617", "200618", "200619", "200620", "200621"}, [this](int) { showSkills(false); });
        m_tabs.select(0);
        m_shade->setTouchFunction([this](Touch* touch) {
            if (!isTouchInside(m_clickArea, touch)) closeDetail();
        });
        m_tick.every(1, [this] { updateCDTime(); });
        m_observers.on(notice::heroesChanged, [this] { m_list.refresh(); });
        return true;
    }
    void onShown() override { setTitleName(lang("118000")); }
    void onNewLogin() override { showSkills(true); }
    bool onBackKey() override { return closeDetail(); }

private:
    BIND_ALL(m_tabNode, m_listContainer, m_useSkillNode, m_shade, m_clickArea, m_head, m_skillName, m_heroName, m_descTxt, m_tipsTxt, m_useBtn,
             onUseClick);

    void showSkills(bool keepPlace) { m_list.show(m_ids = skillsIn(m_tabs.selected() + 1), keepPlace); }
    bool closeDetail() {
        const bool wasOpen = m_useSkillNode->isVisible();
        m_useSkillNode->setVisible(false);
        return wasOpen;
    }

    void onPicClick(const std::string& skill) {
        m_skill = skill;
        const SkillStep step = stepOf(skill);
        const HeroInfo* owner = step.isHeroes ? ownHero(heroes().getOfficerIdByOfficerSkillId(skill)) : nullptr;
        CCCommonUtils::setSpriteGray(icon(m_head, CCCommonUtils::getIcon(skill), 92), !step.isLearned);
        m_skillName->setString(lang(fieldOf(skill, "name")));
        m_heroName->setString(owner ? lang(heroConfig(owner->heroId).name) : "");
        m_descTxt->setString(descriptionOf(skill));
        m_useSkillNode->setVisible(true);
        updateCDTime();
        if (!step.isReady()) return;
        if (const std::string why = conflictOf(skill); !why.empty()) {
            closeDetail();
            tellText(why);
        }
    }

    void updateCDTime() {
        if (m_skill.empty() || !m_useSkillNode->isVisible()) return;
        const SkillStep step = stepOf(m_skill);
        m_tipsTxt->setString(progressOf(m_skill, step));
        const bool canLearn = !step.isLearned && !step.isHeroes;
        CCCommonUtils::setButtonTitle(m_useBtn, lang(step.isLearned ? "105460" : canLearn ? "118009" : "118006").c_str());
        m_useBtn->setEnabled(canLearn || (step.isReady() && !m_isAsking));
    }

    void onUseClick() {
        const std::string skill = m_skill;
        const SkillStep step = stepOf(skill);
        if (!step.isLearned) {
            closeSelf();
            if (const GeneralInfo* lord = lordGeneral()) openSkillTree(lord->getAbilityBySkillId(skill), skill);
            return;
        }
        if (!heroes().checkSkillCanUse(skill)) {
            closeSelf();
            return void(YesNoDialog::showYesDialog(lang("200546")));
        }
        if (const std::string why = conflictOf(skill); !why.empty()) return tellText(why);
        if (std::exchange(m_isAsking, true)) return;
        m_useBtn->setEnabled(false);
        (step.isHeroes ? useHeros(skill) : useLords(skill))
            ->orElse(this,
                     [this] {
                         m_isAsking = false;
                         updateCDTime();
                     })
            ->sendAndRelease();
    }

    CommandBase* useHeros(const std::string& skill) {
        CommandBase* request = HeroCommand::useSkill(heroes().getOfficerIdByOfficerSkillId(skill), skill);
        request->then(holding(skill, [](const std::string& skill, const Dictionary&) {
            toast("118001");
            if (skill == kGatherFaster && !world().isInWorldScene()) goToWorld();
        }));
        return request->then(this, [this] { closeSelf(); });
    }

    CommandBase* useLords(const std::string& skill) {
        const MarchInfo* march = skill == kFillLoad ? gatherer() : nullptr;
        const std::string target = !march ? "" : march->team.empty() ? march->uuid : march->team;
        auto* request = new UseSkillCommand(skill, lordGeneral()->uuid, target);
        request->then(this, [this] { closeSelf(); });
        request->then(holding(skill, [](const std::string& skill, const Dictionary& reply) {
            if (skill == kInvest) openInvestment(reply);
            else takeUse(skill, reply);
        }));
        return request;
    }

    std::string m_skill;
    std::vector<std::string> m_ids;
    bool m_isAsking = false;
    CCSafeObject<Node> m_tabNode, m_listContainer, m_useSkillNode, m_clickArea, m_head;
    CCSafeObject<CCModelLayerColor> m_shade;
    CCSafeObject<CCLabelVQ> m_skillName, m_heroName, m_descTxt, m_tipsTxt;
    CCSafeObject<ControlButton> m_useBtn;
    Tabs m_tabs;
    ListOf<UseSkillItemCell> m_list;
    Timer m_tick{this};
    Observers m_observers{this};
};

PopupBaseView* openUseSkill() { return asPanel(UseSkillPopUpView::create()); }
