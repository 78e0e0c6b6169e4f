// The trees: the lord's own, one of a report, a hero's, and those of the last line. They are one window; a table says what differs.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/LocalController.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "commands/lord/GeneralCommands.h"
#include "controller/core/SceneController.h"
#include "controller/items/ToolController.h"
#include "controller/lord/GeneralManager.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "engine/ui/scroll_view.h"
#include "linePath.h"
#include "lord.h"
#include "lordParts.h"
#include "records/core/notices.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/heroes/notices.h"
#include "records/lord/notices.h"
#include "records/stages/StageState.h"

namespace {

enum class TreeUse { own, shown, hero, defence };

struct TreeTab {
    const char *ability, *title, *particles;
    Color3B tint;
};
constexpr TreeTab lordTabs[] = {{abilityGroups::kWar, "128000", "SkillBG_R_", {0x5a, 0x24, 0x1c}},
                                {abilityGroups::kGrowth, "128001", "SkillBG_B_", {0x1c, 0x3a, 0x58}},
                                {abilityGroups::kSupport, "128002", "SkillBG_G_", {0x24, 0x48, 0x22}}};
constexpr TreeTab defenceTabs[] = {{abilityGroups::kHeroes, "192392", "SkillBG_R_", {0x5a, 0x24, 0x1c}},
                                   {abilityGroups::kTurrets, "201002", "SkillBG_B_", {0x1c, 0x3a, 0x58}}};
std::span<const TreeTab> tabsOf(TreeUse use) { return use == TreeUse::defence ? std::span<const TreeTab>(defenceTabs) : lordTabs; }

// A tree with its general: what window, nodes and study ask alike.
struct Tree {
    TreeUse use;
    CCSafeObject<GeneralInfo> general;

    // Anew after each login. That makes new skills for the lord, which the copy shares; of a hero's own it has the levels.
    void readLevels() {
        const bool isLords = use == TreeUse::own || use == TreeUse::defence;
        if (isLords && lordGeneral()) general = autoreleased(new GeneralInfo(*lordGeneral()));
        const HeroInfo* hero = use == TreeUse::hero ? ownHero(general->uuid) : nullptr;
        if (!hero) return;
        general->level = hero->heroLevel;
        for (const char* ability : abilityGroups::kOfLord)
            for (auto& [id, skill] : general->abilitySkills[ability])
                if (const GeneralSkillInfo* own = hero->getSkill(ability, id)) skill->level = own->level;
    }
    bool isLocked(const GeneralSkillInfo& skill) const { return skill.isLocked(use != TreeUse::own, general); }
    int freePoints(const std::string& ability) const {
        if (use == TreeUse::defence) return generals().getTotalFreeEnergyPoint(*general, ability);
        return generals().getTotalFreeSkillPoint(*general, use == TreeUse::hero);
    }
    int usedPoints(const std::string& ability) const {
        return use == TreeUse::defence ? generals().getTotalUsedEnergyPoint(*general, ability) : general->getUsePoint(ability);
    }
    bool canLearn(const GeneralSkillInfo& skill) const {
        return !skill.isComplete() && !isLocked(skill) && freePoints(skill.abilityId()) >= skill.getUpgradeSkillPointNeed();
    }
    bool isLit(const GeneralSkillInfo& from, const GeneralSkillInfo& to) const {
        return (use == TreeUse::defence ? from.level > 0 : from.isComplete()) && !isLocked(to);
    }
    // The reset gives back all of the lord's trees, or the one of the last line that is shown.
    bool hasPoints(const std::string& ability) const {
        if (use == TreeUse::defence) return general->getUsePoint(ability) > 0;
        return std::ranges::any_of(abilityGroups::kOfLord, [&](const char* each) { return general->getUsePoint(each) > 0; });
    }
};

int resetPrice() { return data().generalConfig.abilityCostK3; }

void openStudy(const Tree& tree, GeneralSkillInfo* skill);

// --- a skill in its tree; 164 wide, its picture's middle 82 from the left

class SkillNode : public CCAniNode, public LayoutView {
public:
    static SkillNode* create(const Tree& tree, GeneralSkillInfo* skill, int needed = 0) { return make<SkillNode>(tree, skill, needed); }
    using CCAniNode::init;
    bool init(const Tree& tree, GeneralSkillInfo* skill, int needed) {  // 0: shows the level that it has
        if (!load("Generaltianfu_01")) return false;
        m_skill = skill;
        setName("skill " + skill->skillId());
        const bool isGray = needed > 0 || tree.isLocked(*skill);
        Sprite* frame = icon(m_skillItemBg, GeneralManager::getBgByAbility(skill->abilityId()), 124);
        Sprite* picture = icon(m_picNode, CCCommonUtils::getIcon(skill->skillId()), 88);
        for (Sprite* sprite : {frame, picture}) CCCommonUtils::setSpriteGray(sprite, isGray);
        m_nameLabel->setString(CCCommonUtils::getNameById(skill->skillId()));
        m_lvLabel->setString(needed > 0 ? lang("102272", needed) : fmt::format("{}/{}", skill->level, skill->config->maxLevel));
        for (CCLabelVQ* label : {m_nameLabel.get(), m_lvLabel.get()}) label->setColor(isGray ? Color3B(166, 166, 166) : palette::bone);
        if (skill->config->isUsedByHand())
            ParticleController::burst(m_particleNode2, isGray ? "SkillIconGlowW_" : glowOf(skill->abilityId()), 3, {}, 0, false);
        return true;
    }
    GeneralSkillInfo& skill() const { return *m_skill; }
    Node* touchArea() const { return m_touchLayer; }
    Node* picture() const { return m_picNode; }
    void showUnlocked() { ParticleController::burst(m_particleNode, "ScienceOut_", 7); }

private:
    static const char* glowOf(const std::string& ability) {
        return ability == abilityGroups::kGrowth || ability == abilityGroups::kTurrets ? "SkillIconGlowB_"
               : ability == abilityGroups::kSupport                                    ? "SkillIconGlowG_"
                                                                                       : "SkillIconGlowR_";
    }
    BIND_ALL(m_picNode, m_lvLabel, m_nameLabel, m_touchLayer, m_particleNode, m_particleNode2, m_skillItemBg);
    CCSafeObject<Node> m_picNode, m_touchLayer, m_particleNode, m_particleNode2, m_skillItemBg;
    CCSafeObject<CCLabelVQ> m_lvLabel, m_nameLabel;
    CCSafeObject<GeneralSkillInfo> m_skill;
};

// --- the window

class SkillTreeView : public PopupBaseView {
public:
    static SkillTreeView* create(const Tree& tree, const std::string& ability, const std::string& focus) {
        return make<SkillTreeView>(tree, ability, focus);
    }
    using PopupBaseView::init;
    bool init(const Tree& tree, const std::string& ability, const std::string& focus) {
        m_tree = tree;
        m_focus = focus;
        if (!load(tree.use == TreeUse::defence ? "Generaltianfu_03" : "Generaltianfu_02", {common(100), common(105), common(30)}))
            return false;
        std::vector<std::string> titles;
        for (const TreeTab& tab : tabsOf(tree.use)) titles.push_back(tab.title);
        m_tabs.make(m_tabNode, titles, [this](int tab) {
            m_ability = tabsOf(m_tree.use)[tab].ability;
            showTab();
        });
        if (tree.use == TreeUse::shown) {  // without free points below
            const Size size = m_container->getContentSize();
            m_container->setContentSize({size.width, size.height + m_container->getPositionY()});
            m_container->setPositionY(0);
        }
        m_scroll = ScrollView::create(m_container->getContentSize());
        m_scroll->setDirection(ScrollView::vertical);
        m_container->addChild(m_scroll);
        m_starIcon->setVisible(tree.use == TreeUse::defence);
        m_addPointBtn->setVisible(tree.use == TreeUse::defence);

        m_observers.on(notice::skillsReset, [this] { flyPoints(); });
        m_observers.on(
            {notice::lordSkillsChanged, notice::skillsSaved, notice::skillsRefused, notice::towerTalentSaved, notice::towerTalentsChanged},
            [this] {
                if (!m_waits.isRunning()) refresh();
            });
        m_observers.on(notice::heroSkillsRefused, [this](String* text) {
            const auto parts = CCCommonUtils::splitString(text->str(), "|");
            if (GeneralSkillInfo* skill = parts.size() == 3 ? m_tree.general->getSkill(parts[0], parts[1]) : nullptr)
                skill->level = toInt(parts[2]);
        });
        m_observers.on("generalUnlockSkillUpdate", [this](String* id) { showUnlocked(id->getCString()); });
        m_observers.on("msg.general.skill.detail", [this](String* id) {
            if (SkillNode* node = nodeOf(id->getCString())) openStudy(m_tree, &node->skill());
        });

        const auto tabs = tabsOf(tree.use);
        const auto first = std::ranges::find(tabs, ability, [](const TreeTab& tab) { return std::string(tab.ability); });
        m_tabs.select(first == tabs.end() ? 0 : int(first - tabs.begin()));
        return true;
    }
    void onShown() override { setTitleName(lang(m_tree.use == TreeUse::defence ? "defence_trees" : "192077")); }
    void onNewLogin() override {
        m_tree.readLevels();
        refresh();
    }
    void onExit() override {
        if (m_tree.use == TreeUse::defence) tellGuide("TowerTalent_close");
        PopupBaseView::onExit();
    }
    Node* getGuideNode(const std::string& name) {
        if (name != "slot") return nullptr;
        const auto canLearn = [this](const auto& config) {
            const GeneralSkillInfo* skill = m_tree.general->getSkill(m_ability, config->skillId);
            return skill && m_tree.canLearn(*skill);
        };
        const AbilityConfig& group = abilityConfig(m_ability);
        const auto next = std::ranges::find_if(group, canLearn);
        SkillNode* node = next != group.end() ? nodeOf((*next)->skillId) : nullptr;
        return node ? node->picture() : nullptr;
    }

    void onSkillReset() {
        const bool hasItem = tools().isHaveToolByID(itemIds::kFreshStart);
        YesNoDialog::show(lang(m_tree.use == TreeUse::defence ? "skill_reset_tree" : "105453"),
                          live([this] { reset(); }),
                          hasItem ? 0 : resetPrice(),
                          lang("105447").c_str());
    }

    // Hordes bring turret points, the stages of the last line hero points.
    void onGetPointBtnClick() {
        constexpr int kStagesToBegin = 5;
        const bool needsStages = m_ability == abilityGroups::kHeroes;
        const int scene = needsStages ? kStageMapScene : kWorldScene;
        if (sceneSwitch().currentSceneId == scene) return closeSelf();
        if (needsStages && stageState().stageSelectMap[1].size() <= kStagesToBegin) return toast("192395");
        closeAllWindows();
        sceneSwitch().gotoScene(scene);
    }

private:
    BIND_ALL(m_tabNode, m_container, m_tint, m_parNode, m_expTxt, m_expNum, m_starIcon, m_skillResetBtn, m_btnReseValue, m_resetNode,
             m_aniContainer, m_bottomNode, m_addPointBtn, onSkillReset, onGetPointBtnClick);

    const TreeTab& tab() const { return tabsOf(m_tree.use)[std::max(0, m_tabs.selected())]; }
    SkillNode* nodeOf(const std::string& id) const { return valueIn(m_nodes, id); }

    void showTab() {
        m_tint->setColor(tab().tint);
        m_parNode->removeAllChildren();
        ParticleController::burst(m_parNode, tab().particles, 6, {}, 0, false);
        build();
        SkillNode* focus = nodeOf(std::exchange(m_focus, ""));
        const float height = m_scroll->getViewSize().height, top = height - m_scroll->getContentSize().height;
        m_scroll->setContentOffset(m_scroll->clampedOffset({0, focus ? height / 2 - focus->getPositionY() - 110 : top}));
    }

    void refresh() {
        const Vec2 offset = m_scroll->getContentOffset();
        build();
        m_scroll->setContentOffset(m_scroll->clampedOffset(offset));
    }

    void build() {
        constexpr float kColumn = 80, kRow = 240;
        m_scroll->getContainer()->removeAllChildren();
        m_nodes.clear();
        int rows = 1;
        for (auto& config : abilityConfig(m_ability)) rows = std::max(rows, config->row);
        const float height = float(rows) * kRow + 40;
        m_scroll->setContentSize({640, height});
        for (auto& config : abilityConfig(m_ability)) {
            GeneralSkillInfo* skill = m_tree.general->getSkill(m_ability, config->skillId);
            if (!skill) skill = GeneralSkillInfo::create(config->skillId, 0, "", m_ability);  // nobody's: it is locked
            SkillNode* node = SkillNode::create(m_tree, skill);
            node->setPosition({kColumn * float(config->column) - 82, height - kRow * float(config->row) - 40});
            m_scroll->addChild(node, 2);
            m_nodes[config->skillId] = node;
            if (m_tree.use != TreeUse::shown)
                TapArea::over(node->touchArea(), [this, skill = CCSafeObject<GeneralSkillInfo>(skill)] {
                    sounds().playEffects("ui_confirm");
                    openStudy(m_tree, skill);
                });
        }
        for (auto& [id, node] : m_nodes) {
            bool isWide = false;
            eachLink(*node, [&, grows = id == m_growing](int, PathLine line, Vec2 middle) {
                line.lit &= !grows;
                isWide |= line.isLevel();
                addLine(line, middle);
            });
            if (isWide) addMarks(height - kRow * float(node->skill().config->row) - 40);
        }
        showPoints();
    }

    // A skill's lines, from it outwards, each with its step and its middle.
    void eachLink(const SkillNode& from, const std::function<void(int step, const PathLine& line, Vec2 middle)>& tell) const {
        const SkillConfig& config = *from.skill().config;
        std::vector<PathEnd> ends;
        for (const std::string& id : config.relations)
            if (SkillNode* to = nodeOf(id)) ends.push_back({to->skill().config->column, m_tree.isLit(from.skill(), to->skill())});
        const float top = m_scroll->getContentSize().height - 240 * float(config.row);
        const auto steps = linePath(config.column, ends);
        for (size_t step = 0; step < steps.size(); ++step)
            for (const PathLine& line : steps[step]) {
                const float x = 40 * float(line.startColumn + line.endColumn);
                tell(int(step), line, {x, line.isLevel() ? top - 40 : line.startLevel == 0 ? top + 10 : top - 90});
            }
    }

    static float lengthOf(const PathLine& line) { return line.isLevel() ? 88 : 104; }
    Sprite* addLine(const PathLine& line, Vec2 middle) {
        Sprite* sprite = CCLoadSprite::createSprite(line.lit ? "UI_Skill_line_03.png" : "UI_Skill_line_01.png");
        sprite->setScaleX(lengthOf(line) / std::max(1.f, sprite->getContentSize().width));
        sprite->setRotation(line.isLevel() ? 0 : 90);
        sprite->setPosition(middle);
        m_scroll->addChild(sprite, line.lit ? 1 : 0);
        return sprite;
    }

    // On a level that leads sideways.
    void addMarks(float y) {
        for (const float x : {147, 304, 467}) {
            Sprite* mark = CCLoadSprite::createSprite("UI_Skill_line_02.png");
            mark->setAnchorPoint({0, 0.5f});
            mark->setPosition(x, y);
            m_scroll->addChild(mark, 10);
        }
    }

    // The lit lines of a skill grow out of it, step by step. Returns when the last of them begins.
    float growLinks(const SkillNode& from) {
        constexpr float kStep = 0.65f, kGrows = 0.5f;
        float last = 0;
        eachLink(from, [&](int step, const PathLine& line, Vec2 middle) {
            if (!line.lit) return;
            Sprite* sprite = addLine(line, middle);
            const float length = lengthOf(line), full = sprite->getScaleX();
            const Vec2 half = line.isLevel() ? Vec2(line.endColumn < line.startColumn ? -length / 2 : length / 2, 0) : Vec2(0, -length / 2);
            sprite->setPosition(middle - half);
            sprite->setScaleX(full / 10);
            sprite->setOpacity(0);
            last = kStep * float(step);
            sprite->runAction(Sequence::create(DelayTime::create(last),
                                               FadeIn::create(0.01f),
                                               Spawn::create(ScaleTo::create(kGrows, full, 1), MoveTo::create(kGrows, middle))));
        });
        return last;
    }

    void showPoints() {
        const bool isMine = m_tree.use != TreeUse::shown;
        m_bottomNode->setVisible(isMine);
        const auto tabs = tabsOf(m_tree.use);
        for (size_t i = 0; i < tabs.size(); ++i)
            CCCommonUtils::setButtonTitle(m_tabs.button(int(i)),
                                          fmt::format("{}  {}", lang(tabs[i].title), m_tree.usedPoints(tabs[i].ability)));
        if (!isMine) return;
        m_expTxt->setString(m_tree.use != TreeUse::defence ? lang("105031")
                                                           : lang(m_ability == abilityGroups::kHeroes ? "192397" : "192389"));
        m_expNum->setString(written::count(m_tree.freePoints(m_ability)));
        m_skillResetBtn->setEnabled(m_tree.hasPoints(m_ability));
        const bool hasItem = tools().isHaveToolByID(itemIds::kFreshStart);
        icon(m_resetNode, hasItem ? CCCommonUtils::getIcon(std::to_string(itemIds::kFreshStart)) : "ui_gold.png", 34);
        m_btnReseValue->setString(hasItem ? "1" : written::count(resetPrice()));
    }

    void reset() {
        const ToolInfo& item = tools().getToolInfoById(itemIds::kFreshStart);
        const std::string uuid = item.getCNT() > 0 ? item.uuid : "";
        if (uuid.empty() && player().gold < resetPrice()) return void(YesNoDialog::gotoPayTips());
        m_skillResetBtn->setEnabled(false);
        CommandBase* request = nullptr;
        if (m_tree.use == TreeUse::defence) request = new GeneralTowerTalentResetCommand(m_tree.general->uuid, m_ability, uuid);
        else if (m_tree.use == TreeUse::hero) {
            request = HeroCommand::resetTree(m_tree.general->uuid, uuid);
            request->withHint()->then([hero = m_tree.general](const Dictionary&) {
                postNotification(notice::skillsReset);
                for (const char* ability : abilityGroups::kOfLord)
                    for (auto& [id, skill] : hero->abilitySkills[ability]) skill->level = 0;
            });
        } else request = new GeneralSkillResetCommand(m_tree.general->uuid, uuid);
        request->withSpinner()->atEnd(this, [this] {
            if (!m_waits.isRunning()) refresh();
        });
        request->sendAndRelease();
    }

    // A ball for each point, from its skill to the free ones.
    void flyPoints() {
        constexpr int kMost = 35;
        const Vec2 target = m_aniContainer->convertToNodeSpace(m_expNum->convertToWorldSpace({}));
        int flown = 0;
        for (auto& [id, node] : m_nodes)
            for (int i = 0; i < node->skill().level && flown < kMost; ++i, ++flown) {
                Sprite* ball = CCLoadSprite::createSprite("skill_fly_ball.png");
                ball->setPosition(m_aniContainer->convertToNodeSpace(node->convertToWorldSpace({82, 130})));
                m_aniContainer->addChild(ball);
                const float time = 0.35f + 0.04f * float(i);
                ball->runAction(
                    Sequence::create(DelayTime::create(0.1f), MoveTo::create(time, target), FadeOut::create(0.15f), RemoveSelf::create()));
            }
        m_waits.once(0.9f, [this] {
            refresh();
            m_expNum->runAction(Sequence::create(ScaleTo::create(0.1f, 1.3f), ScaleTo::create(0.1f, 1)));
        });
    }

    void showUnlocked(const std::string& id) {
        if (!nodeOf(id)) return refresh();
        float delay = 0;
        if (m_tree.use == TreeUse::defence) {
            m_growing = id;
            refresh();
            m_growing.clear();
            delay = growLinks(*nodeOf(id));
        }
        for (const std::string& next : nodeOf(id)->skill().config->relations)
            if (SkillNode* node = nodeOf(next); node && node->skill().level == 0)
                node->runAction(callAfter(delay, [node] { node->showUnlocked(); }));
        m_waits.once(delay + 0.7f, [this] { refresh(); });
    }

    Tree m_tree{};
    std::string m_ability, m_focus, m_growing;  // the last: whose lines are about to grow
    std::map<std::string, SkillNode*> m_nodes;  // they live in the scroll view
    Tabs m_tabs;
    CCSafeObject<ScrollView> m_scroll;
    CCSafeObject<Node> m_tabNode, m_container, m_tint, m_parNode, m_starIcon, m_resetNode, m_aniContainer, m_bottomNode;
    CCSafeObject<CCLabelVQ> m_expTxt, m_expNum, m_btnReseValue;
    CCSafeObject<ControlButton> m_skillResetBtn, m_addPointBtn;
    Timer m_waits{this};
    Observers m_observers{this};
};

// --- studying one skill

class SkillStudyView : public PopupBaseView {
public:
    static SkillStudyView* create(const Tree& tree, GeneralSkillInfo* skill) { return make<SkillStudyView>(tree, skill); }
    using PopupBaseView::init;
    bool init(const Tree& tree, GeneralSkillInfo* skill) {
        m_tree = tree;
        m_skill = skill;
        m_levelBefore = skill->level;
        if (!load(tree.use == TreeUse::defence ? "TIPS_TowerTalentStudy" : "TIPS_wujiang_02", {common(105), common(30)})) return false;
        closeOutside(m_clickArea);
        icon(m_skillItemBg, GeneralManager::getBgByAbility(skill->abilityId()), 124);
        icon(m_picContainer, CCCommonUtils::getIcon(skill->skillId()), 88);
        m_titleText->setString(CCCommonUtils::getNameById(skill->skillId()));
        m_descriptionText->setString(description());
        m_observers.on({notice::skillsSaved, notice::skillsRefused, notice::towerTalentSaved, notice::towerTalentRefused},
                       [this] { answered(); });
        m_observers.on(notice::towerTalentsChanged, [this] { refresh(); });
        m_observers.on(notice::gameInBackground, [this] { saveHero(); });
        refresh();
        return true;
    }
    void onShown() override { tellGuide("TowerTalent_slot"); }
    void onNewLogin() override {
        m_tree.readLevels();
        if (GeneralSkillInfo* skill = m_tree.general->getSkill(m_skill->abilityId(), m_skill->skillId())) m_skill = skill;
        if (m_unsaved > 0) m_skill->level = m_unsaved;
        refresh();
    }
    void onExit() override {
        PopupBaseView::onExit();
        if (m_skill->level == m_levelBefore) return;
        saveHero();
        const bool opensNext = m_tree.use == TreeUse::defence ? m_levelBefore == 0 : m_skill->isComplete();
        m_levelBefore = m_skill->level;
        if (opensNext) postNotification("generalUnlockSkillUpdate", String::create(m_skill->skillId()));
        else postNotification(notice::lordSkillsChanged);
    }
    Node* getGuideNode(const std::string& name) { return name == "study" ? m_updateBtn.get() : nullptr; }

    void onUpdateClick() {
        GeneralSkillInfo& skill = *m_skill;
        if (skill.isComplete()) return;
        if (!m_tree.canLearn(skill)) {
            const char* why = m_tree.use != TreeUse::defence ? "192390" : skill.abilityId() == abilityGroups::kHeroes ? "190979" : "190980";
            return toast(why);
        }
        m_updateBtn->setEnabled(false);
        if (m_tree.use == TreeUse::defence) return generals().TowerTalentStudy(skill.abilityId(), skill.skillId());
        ++skill.level;
        if (m_tree.use == TreeUse::own) return generals().saveSkill(skill.abilityId(), skill.skillId());
        m_unsaved = skill.level;
        if (skill.isComplete()) saveHero();
        else postNotification(notice::skillsSaved, String::create(skill.skillId()));
    }

private:
    BIND_ALL(m_clickArea, m_skillItemBg, m_picContainer, m_titleText, m_descriptionText, m_lvText, m_curProTxt, m_addTxt, m_proNode,
             m_progress, m_nextPro, m_hintText, m_lockNode, m_updateBtn, m_costTxt, onUpdateClick);

    std::string description() const {
        const Dictionary& record = *LocalController::shared()->getObjectByKey(m_skill->skillId());
        const std::string key = record.getString("description"), base = record.getString("base");
        const int type = m_skill->config->type;
        if (type == 12 || type == 13 || type == 15) return lang(key, base);
        if (const auto parts = CCCommonUtils::splitString(base, "|"); type == 14 && parts.size() == 2) return lang(key, parts[0], parts[1]);
        return lang(key);
    }

    // One request, however many levels. Refused, all of them go back.
    void saveHero() {
        if (std::exchange(m_unsaved, 0) == 0) return;
        generals().saveSkillForMultiHero(m_skill->abilityId(), m_skill->skillId(), *m_tree.general, m_levelBefore)->sendAndRelease();
    }

    void answered() {
        if (m_skill->level != m_levelBefore) tellGuide("TowerTalent_study");
        if (m_skill->isComplete() && m_skill->level > m_levelBefore) return closeSelf();
        refresh();
    }

    void refresh() {
        const GeneralSkillInfo& skill = *m_skill;
        const SkillConfig& config = *skill.config;
        const bool isLocked = !skill.isComplete() && m_tree.isLocked(skill);
        m_lvText->setString(lang("102203") + fmt::format(" {}/{}", skill.level, config.maxLevel));
        showValue();
        m_proNode->setVisible(!isLocked && !config.isUsedByHand());
        m_updateBtn->setVisible(!skill.isComplete() && !isLocked);
        m_updateBtn->setEnabled(m_tree.use == TreeUse::defence || m_tree.canLearn(skill));  // there it tells where points come from
        m_costTxt->setVisible(m_updateBtn->isVisible());
        const int free = m_tree.freePoints(skill.abilityId()), cost = skill.getUpgradeSkillPointNeed();
        m_costTxt->setString(lang("skill_cost", cost, free));
        m_costTxt->setColor(free < cost ? palette::red : palette::green);
        m_hintText->setString(isLocked ? lang("118007") : skill.isComplete() ? lang("190981") : "");
        m_lockNode->removeAllChildren();
        if (isLocked) showNeeds();
    }

    void showValue() {
        const GeneralSkillInfo& skill = *m_skill;
        const SkillConfig& config = *skill.config;
        const bool isPercent = config.typeValue == 0;
        const auto text = [&](float value) { return isPercent ? fmt::format("{:.1f}%", value) : fmt::format("{:.0f}", value); };
        const float now = config.effectAt(0, skill.level), next = config.effectAt(0, std::min(skill.level + 1, config.maxLevel)),
                    most = config.effectAt(0, config.maxLevel);
        m_curProTxt->setString(text(now));
        m_addTxt->setString(next > now ? "+" + text(next - now) : "");
        fillBar(m_progress, now, most);
        fillBar(m_nextPro, next, most);
    }

    void showNeeds() {
        const auto& needs = m_skill->config->needs;
        for (size_t i = 0; i < needs.size(); ++i) {
            GeneralSkillInfo* need = m_tree.general->getSkill(m_skill->abilityId(), needs[i].skillId);
            if (!need) continue;
            SkillNode* node = SkillNode::create(m_tree, need, needs[i].level);
            node->setPosition({160 * (float(i) - float(needs.size()) / 2), 0});
            m_lockNode->addChild(node);
            TapArea::over(node->touchArea(), [this, id = needs[i].skillId] {
                closeSelf();
                postNotification("msg.general.skill.detail", String::create(id));
            });
        }
    }

    Tree m_tree{};
    CCSafeObject<GeneralSkillInfo> m_skill;
    int m_levelBefore = 0;
    int m_unsaved = 0;  // a hero's level that the server hasn't heard of yet; 0: none
    CCSafeObject<Node> m_clickArea, m_skillItemBg, m_picContainer, m_proNode, m_progress, m_nextPro, m_lockNode;
    CCSafeObject<CCLabelVQ> m_titleText, m_descriptionText, m_lvText, m_curProTxt, m_addTxt, m_hintText, m_costTxt;
    CCSafeObject<ControlButton> m_updateBtn;
    Observers m_observers{this};
};

void openStudy(const Tree& tree, GeneralSkillInfo* skill) { openDialog(SkillStudyView::create(tree, skill)); }

Tree ownTree(TreeUse use) {
    Tree tree{use};
    tree.readLevels();
    return tree;
}

PopupBaseView* openTree(const Tree& tree, const std::string& ability, const std::string& focus) {
    return tree.general ? asPanel(SkillTreeView::create(tree, ability, focus)) : nullptr;
}

}  // namespace

PopupBaseView* openSkillTree(const std::string& abilityId, const std::string& focusSkill) {
    return openTree(ownTree(TreeUse::own), abilityId, focusSkill);
}
PopupBaseView* openSkillTree(GeneralInfo* general, const std::string& abilityId) {
    return openTree({TreeUse::shown, general}, abilityId, "");
}
PopupBaseView* openHeroTree(const std::string& heroId, const std::string& abilityId) {
    Tree tree{TreeUse::hero, CCSafeObject<GeneralInfo>::adopt(new GeneralInfo)};
    tree.general->uuid = heroId;
    for (const char* ability : abilityGroups::kOfLord) tree.general->addAbility(ability);
    tree.readLevels();
    return openTree(tree, abilityId, "");
}
PopupBaseView* openTowerTalents(const std::string& focusSkill) {
    return openTree(ownTree(TreeUse::defence), abilityGroups::kTurrets, focusSkill);
}

Node* talentGuideNode(PopupBaseView* window, const std::string& name) {
    if (auto* tree = dynamic_cast<SkillTreeView*>(window)) return tree->getGuideNode(name);
    auto* study = dynamic_cast<SkillStudyView*>(window);
    return study ? study->getGuideNode(name) : nullptr;
}
