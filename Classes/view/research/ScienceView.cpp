#include "ScienceView.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/shorthands.h"
#include "controller/platform/SoundController.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/scene/actions.h"
#include "engine/scene/nine_slice.h"
#include "records/city/FunBuildInfo.h"
#include "records/city/buildingTypes.h"
#include "records/research/ScienceField.h"
#include "records/research/notices.h"
#include "research.h"
#include <numbers>

constexpr float kTreeColumn = 80, kTreeRow = 160;
constexpr char kGoToScience[] = "msg.go.scienceandtechnology";  // Integer: a science of the open tree

// --- a science's cell

class ScienceCell : public CCAniNode, public LayoutView {
public:
    static ScienceCell* create(int scienceId, int instituteId) { return make<ScienceCell>(scienceId, instituteId); }
    using CCAniNode::init;
    bool init(int scienceId, int instituteId) {
        constexpr int notOpen[] = {730400, 730900, 731400, 732000, 732500, 733000, 733600, 734100, 734600};
        const ScienceItemInfo* science = scienceInfo().find(scienceId);
        if (!science || !load("ScienceCellView")) return false;
        m_scienceId = scienceId;
        m_buildingId = instituteId;
        m_notOpen = std::ranges::count(notOpen, scienceId) > 0;
        m_nameLabel->setString(science->getName());
        m_nameLabel->setVisible(!m_notOpen);
        m_lvLabel->setVisible(!m_notOpen);
        m_progressTimer = barOfTaggedSprite(progressNode, {0, 0.5f});
        m_icon = icon(m_picNode, science->getIcon(), 80);
        m_icon->setAnchorPoint({0.5f, 0});
        TapArea::over(m_mainNode, [this] { m_notOpen ? toast("E100008") : openPopup(); })->setName(fmt::format("science {}", scienceId));
        refreash();
        return true;
    }

    void refreash() {
        const ScienceItemInfo* science = scienceInfo().find(m_scienceId);
        if (!science) return;
        const bool isLocked = science->level <= 0 && science->getCondition() > 0, isDone = science->maxLevel > 0 && science->isComplete();
        m_lvLabel->setString(fmt::format("{}/{}", science->level, science->maxLevel));
        m_progressTimer->setPercentage(science->maxLevel > 0 ? 100.f * science->level / science->maxLevel : 0);
        m_icon->setGray(isLocked || m_notOpen);
        m_bg->setGray(isLocked || m_notOpen);
        m_lockSpr->setVisible(!isLocked && !isDone && !science->isRunning() && lacksBuilding(*science));

        const bool isWanted = m_scienceId == kFirstQuestScience && isFirstResearchQuest();
        Look look = isWanted ? Look::wanted : Look::idle;
        if (isDone) look = Look::complete;
        else if (science->isRunning()) look = Look::researching;
        m_white_2->setVisible(look == Look::wanted);
        const Look before = std::exchange(m_look, look);
        if (look == before) return;
        if (look == Look::complete) play("Complete");
        else if (look == Look::researching) play("ResearchFadeIn_Yellow");
        else if (before == Look::researching) play("ResearchFadeOut_Yellow", [this] { m_look = Look::idle; });
        else if (look == Look::wanted) play("Task");
    }

    void celebrate() {
        m_particleNode->removeAllChildren();
        for (int i = 1; i <= 8; ++i)
            if (Node* sparks = ParticleController::createParticle("ScienceOut_" + CC_ITOA(i))) m_particleNode->addChild(sparks);
    }

    void showHand(bool opens) {
        removeHand();
        Sprite* hand = CCLoadSprite::createSprite("UI_hand.png");
        hand->setName("science hand");
        hand->setAnchorPoint({0, 0});
        auto* swing = Sequence::create(MoveBy::create(0.5f, {30, 50}), MoveBy::create(0.5f, {-30, -50}));
        hand->runAction(Sequence::create(Repeat::create(swing, opens ? 1 : 3),
                                         CallAction::create([this, opens] {
                                             if (opens) openPopup();
                                         }),
                                         RemoveSelf::create()));
        m_picNode->addChild(hand, 1, kHandTag);
    }

    void setAttention() {
        Scale9Sprite* frame = CCLoadSprite::createScale9Sprite("quest_addTime.png");
        frame->setName("science attention");
        frame->setContentSize(getContentSize());
        frame->setPosition(Vec2(getContentSize()) / 2);
        frame->setOpacity(0);
        frame->runAction(
            Sequence::create(Repeat::create(Sequence::create(FadeIn::create(0.3f), FadeOut::create(0.3f)), 5), RemoveSelf::create()));
        addChild(frame);
    }

    void onExit() override {
        removeHand();
        m_particleNode->removeAllChildren();
        CCAniNode::onExit();
    }

private:
    static constexpr int kHandTag = 110;
    enum class Look { idle, wanted, researching, complete };
    BIND_ALL(m_picNode, m_mainNode, m_nameLabel, m_lvLabel, m_bg, m_lockSpr, m_particleNode, m_white_2, progressNode);

    static bool lacksBuilding(const ScienceItemInfo& science) {
        return std::ranges::any_of(CCCommonUtils::splitString(science.buildingCondition, "|"), [](const std::string& condition) {
            return !FunBuildInfo::stands(toInt(condition) / 1000 * 1000, toInt(condition) % 1000);
        });
    }
    void removeHand() {
        if (Node* hand = m_picNode->getChildByTag(kHandTag)) hand->removeFromParent();
    }
    void openPopup() {
        // A tap was quicker than the hand.
        if (!dynamic_cast<ScienceView*>(popups().getCurrentPopupView())) return;
        tellGuide(fmt::format("SC2_{}", m_scienceId));
        sounds().playEffects("ui_confirm");
        openSciencePopup(m_scienceId, m_buildingId);
    }

    int m_scienceId = 0, m_buildingId = 0;
    bool m_notOpen = false;
    Look m_look = Look::idle;
    ProgressTimer* m_progressTimer = nullptr;
    Sprite* m_icon = nullptr;
    CCSafeObject<Node> m_picNode, m_mainNode, m_lockSpr, m_particleNode, m_white_2, progressNode;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_lvLabel;
    CCSafeObject<Sprite> m_bg;
};

// --- the tree

void goToScience(int scienceId) {
    const ScienceItemInfo* science = scienceInfo().find(scienceId);
    if (!science) return;
    auto* tree = dynamic_cast<ScienceView*>(popups().getCurrentPopupView());
    if (tree && tree->fieldId() == science->tab) return postNotification(kGoToScience, Integer::create(scienceId));
    constexpr int kInstituteOnItsSite =
        buildingIds::of(buildingTypes::kInstitute, 6);  // while there is none, the popup's row leads to building it
    const int institute = ScienceController::instituteId();
    openPanel(ScienceView::create(institute ? institute : kInstituteOnItsSite, science->tab, ScienceView::kAtTop, -1, scienceId, true));
}

void ScienceView::bindLayout(const Layout& layout) { BIND_MEMBERS(m_infoList, m_desLabel, m_bottomNode, m_chiLun1, m_chiLun2); }

bool ScienceView::init(int instituteId, int fieldId, int savedOffsetY, int focusId, int handId, bool handOpens) {
    if (!load("ScienceTreeView", {common(31), scienceIcons()})) return false;
    m_buildingId = instituteId;
    m_categoryId = fieldId;
    m_savedOffsetY = savedOffsetY;
    m_focusId = focusId;
    m_handId = handId;
    m_handFlag = handOpens;
    hudRecord().close = true;

    const float extra = std::floor(getExtendHeight());
    m_infoList->setContentSize({m_infoList->getContentSize().width, m_infoList->getContentSize().height + extra});
    for (Node* node : {m_infoList.get(), m_bottomNode.get()}) node->setPositionY(node->getPositionY() - extra);
    m_scrollView = addScienceList(m_infoList);
    for (Node* gear : {m_chiLun1.get(), m_chiLun2.get()}) {
        gear->runAction(RepeatForever::create(RotateBy::create(4, -180)));
        gear->runAction(FadeIn::create(0.5f));
    }

    m_observers.on(notice::sciencesCame, [this] { m_cells.empty() ? updateInfo() : refreshCells(); });
    m_observers.on(notice::sciencesChanged, [this] { refreshCells(); });
    m_observers.on(notice::scienceFinished, [this](Integer* science) {
        refreshCells();
        if (ScienceCell* cell = cellOf(science->getValue())) cell->celebrate();
    });
    m_observers.on(kGoToScience, [this](Integer* science) { pointAt(science->getValue(), true); });
    if (scienceInfo().stateLoaded) updateInfo();
    sciences().loadIfMissing();
    return true;
}

void ScienceView::onShown() {
    setTitleName(ScienceField(m_categoryId).name());
    if (m_cells.empty() && scienceInfo().stateLoaded) updateInfo();
    refreshCells();
    m_tick.every(1, [this] { refreshCells(); });
}

void ScienceView::updateInfo() {
    const std::vector<ScienceItemInfo*> sciences = ScienceField(m_categoryId).sciences();
    int lastRow = 0;
    for (const ScienceItemInfo* science : sciences) lastRow = std::max(lastRow, science->row);
    for (const ScienceItemInfo* science : sciences) {
        ScienceCell* cell = ScienceCell::create(science->scienceId, m_buildingId);
        if (!cell) continue;
        cell->setPosition((science->column - 1) * kTreeColumn, (lastRow - science->row) * kTreeRow + 10);
        m_scrollView->addChild(m_cells[science->scienceId] = cell, 1, 0);
        addLines(*science, lastRow);
    }
    scrollToTop(m_scrollView, lastRow * kTreeRow + 50);
    if (m_savedOffsetY != kAtTop) scrollTo(float(m_savedOffsetY));
    ScienceCell* focus = CCCommonUtils::checkIsOpenByKey("science_hide_switch") ? cellOf(m_focusId) : nullptr;
    if (focus) scrollTo((m_scrollView->getViewSize().height - kTreeRow) / 2 - focus->getPositionY());
    pointAt(m_handId, focus != nullptr && m_handId == m_focusId);
}

void ScienceView::addLines(const ScienceItemInfo& science, int lastRow) {
    const auto pointOf = [&](int row, int column) { return Vec2(column * kTreeColumn, (lastRow - row) * kTreeRow + 130); };
    const Vec2 from = pointOf(science.row, science.column);
    for (const std::string& link : CCCommonUtils::splitString(science.relation, "|")) {
        const auto place = CCCommonUtils::splitString(link, ";");
        if (place.size() < 2) continue;
        const Vec2 way = pointOf(toInt(place[0]), toInt(place[1])) - from;
        Sprite* line = CCLoadSprite::createSprite("kji_line.png");
        line->setAnchorPoint({0.5f, 0});
        line->setPosition(from);
        line->setRotation(90 - std::atan2(way.y, way.x) * 180 / std::numbers::pi_v<float>);
        line->setScaleY(way.length() / line->getContentSize().height);
        m_scrollView->addChild(line, 0, 0);
    }
}

void ScienceView::refreshCells() {
    for (auto& [id, cell] : m_cells) cell->refreash();
    const std::vector<ScienceItemInfo*> running = ScienceController::running();
    m_desLabel->setString(running.empty() ? lang("121990") : lang("102273", running[0]->getName()));
}

// Without `centres`, the list moves by quarters of its height until the cell is in view.
void ScienceView::pointAt(int scienceId, bool centres) {
    ScienceCell* cell = cellOf(scienceId);
    if (!cell) return;
    const float view = m_scrollView->getViewSize().height, top = view - m_scrollView->getContentSize().height;
    if (centres) scrollTo((view - kTreeRow) / 2 - cell->getPositionY());
    else if (const float below = -top - cell->getPositionY(); below > 0) scrollTo(top + std::ceil(below / (view / 4)) * view / 4);
    cell->setLocalZOrder(2);  // its hand reaches over the neighbours
    cell->showHand(m_handFlag);
}

void ScienceView::scrollTo(float offsetY) { m_scrollView->setContentOffset(m_scrollView->clampedOffset({0, offsetY})); }

void ScienceView::setAttentionTo(int scienceId) {
    ScienceCell* cell = cellOf(scienceId);
    if (!cell) return;
    cell->setAttention();
    scrollTo(m_scrollView->getViewSize().height - cell->getPositionY() - window().height / 2);
}

ScienceCell* ScienceView::cellOf(int scienceId) const { return valueIn(m_cells, scienceId); }
Node* ScienceView::getGuideNode(int scienceId) const { return cellOf(scienceId); }
