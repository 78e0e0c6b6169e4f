/*
 * Builds the common ground of the institute's pages: their list, their clock, and the way from a
 * field to its tree. initPage loads the layout and listens for changes; onShown then sets the
 * title, refreshes, starts the tick of one second and fades the page in, after which m_ready is
 * set and onReady called. What refresh shows is left to the derived page. openTree fades the page
 * out and opens the tree from a timer, which onExit stops.
 */
#include "researchParts.h"
#include "Ext/GUI/screenOwner.h"
#include "ScienceView.h"
#include "controller/city/FunBuildController.h"
#include "controller/quests/QuestController.h"
#include "engine/scene/child.h"
#include "records/queue/notices.h"
#include "records/research/ScienceField.h"
#include "records/research/notices.h"
#include "research.h"
#include "view/city/buildingTexts.h"

bool isFirstResearchQuest() { return quests().isRecommended("2402502"); }

ScrollView* addScienceList(Node* area) {
    ScrollView* list = ScrollView::create(area->getContentSize());
    list->setDirection(ScrollView::vertical);
    area->addChild(list);
    return list;
}

// The offset is that of the content's lower edge: 1000 high in a view of 400 gives -600, and 300
// gives 100, so short content also hangs from the top.
void scrollToTop(ScrollView* list, float contentHeight) {
    list->setContentSize({list->getViewSize().width, contentHeight});
    list->setContentOffset({0, list->getViewSize().height - contentHeight});
}

// The safe pointer holds the sprite between leaving its parent and entering the bar. An edge with
// x 0 fills sideways, any other upwards or downwards.
ProgressTimer* barOfTaggedSprite(Node* holder, Vec2 from) {
    CCSafeObject<Sprite> sprite = childOf<Sprite>(holder, 110);
    if (sprite) sprite->removeFromParent();
    ProgressTimer* bar = ProgressTimer::create(sprite ? sprite.get() : Sprite::create());
    bar->setType(ProgressTimer::Type::bar);
    bar->setMidpoint(from);
    bar->setAnchorPoint(from);
    bar->setBarChangeRate(from.x == 0 ? Vec2(1, 0) : Vec2(0, 1));
    holder->addChild(bar);
    return bar;
}

bool ScienceFieldsPage::initPage(const char* layout, int instituteId) {
    if (!buildings().getFunbuildById(instituteId) || !load(layout, {common(31)})) return false;
    m_buildingId = instituteId;
    // The list grows by the extra height and sinks by as much, so its upper edge stays. This must
    // come before addScienceList, which takes the area's size as it is then.
    const float extra = std::floor(getExtendHeight());
    m_infoList->setContentSize({m_infoList->getContentSize().width, m_infoList->getContentSize().height + extra});
    m_infoList->setPositionY(m_infoList->getPositionY() - extra);
    m_scrollView = addScienceList(m_infoList);
    m_observers.on({notice::sciencesChanged, notice::scienceFinished, notice::queueRemoved, notice::queueTimeChanged},
                   [this] { refresh(); });
    return true;
}

void ScienceFieldsPage::onShown() {
    if (const FunBuildInfo* institute = buildings().getFunbuildById(m_buildingId))
        setTitleName(lang(institute->name) + " " + levelText(*institute));
    refresh();
    m_tick.every(1, [this] { refresh(); });
    play("FadeIn", [this] {
        m_ready = true;
        onReady();
    });
}

void ScienceFieldsPage::onExit() {
    m_ready = false;
    m_leaving.stop();
    PopupBaseView::onExit();
}

void ScienceFieldsPage::openTree(int fieldId, int focusId, int handId) {
    if (!ScienceField(fieldId).hasSciences()) return toast("122074");
    // A second tap during the 0.15 seconds of fading would otherwise start the wait again.
    if (m_leaving.isRunning()) return;
    play("FadeOut");
    m_leaving.once(0.15f, [=, this] {
        openPanel(ScienceView::create(m_buildingId, fieldId, ScienceView::kAtTop, focusId, handId, true));
        tellGuide(fmt::format("SC1_{}", fieldId));
    });
}

// First in the order of the map. The pointer leads into the map itself, so use it at once and
// don't keep it.
ScienceItemInfo* ScienceFieldsPage::firstRunning() {
    for (auto& [id, science] : scienceInfo().scienceMap)
        if (science.isRunning()) return &science;
    return nullptr;
}

void ScienceFieldsPage::onClearCDClick() {
    if (const ScienceItemInfo* science = firstRunning()) openSciencePopup(science->scienceId, m_buildingId);
}
