/*
 * Builds a scrolling list of field tiles, shows up to two running researches in panels and
 * explains a field's bonuses in a bubble. init reads which kinds were already celebrated and then
 * creates the tiles; refresh later updates tiles and panels together. A tile decides what a tap
 * means from the field's access, and calls back into the page to open the tree or the bubble. Two
 * settings outlast the page: the highest main building level seen here, and the celebrated kinds.
 */
#include "ScienceListViewEx.h"
#include "Ext/CCAsyncTask.h"
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/shorthands.h"
#include "Ext/tell.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"
#include "records/research/ScienceField.h"
#include "research.h"
#include <fmt/ranges.h>

// Governs two things: whether fields above the main building's level are left out, and whether
// anything is celebrated. With it off, each tile is marked kListedBefore and checkIsNewUnlock
// isn't called.
static bool hidesLaterFields() { return CCCommonUtils::checkIsOpenByKey("science_hide_switch"); }

// --- a field's tile

class ScienceListViewItemEx : public CCAniNode, public LayoutView {
public:
    // kFirstVisit means no level was stored yet, so the tile stays quiet. kNewlyListed means the
    // main building reached the field's level since the stored one. The two later marks also
    // choose the text and the sparks in showUnlockEff.
    enum Mark { kFirstVisit, kNewlyListed, kListedBefore };
    static ScienceListViewItemEx* create(int fieldId, ScienceListViewEx* page, Mark mark) {
        return make<ScienceListViewItemEx>(fieldId, page, mark);
    }
    using CCAniNode::init;
    bool init(int fieldId, ScienceListViewEx* page, Mark mark) {
        if (!load("ResearchCenterCell2")) return false;
        // Field, page and mark are set before anything else, because updateInfo below already
        // needs the field and can reach showUnlockEff, which reads the mark.
        m_field = ScienceField(fieldId);
        m_page = page;
        m_mark = mark;
        m_progress = barOfTaggedSprite(progressNode, {0.5f, 0});
        m_glow = CCLoadSprite::createSprite("technology_guangqiu.png");
        m_glow->setName("research glow");
        // One beat takes 0.45 + 0.1 + 0.45 = 1 second. It runs from the start; updateInfo only
        // shows or hides the glow.
        m_glow->runAction(
            RepeatForever::create(Sequence::create(ScaleTo::create(0.45f, 1.3f), DelayTime::create(0.1f), ScaleTo::create(0.45f, 0.75f))));
        m_progressBar->addChild(m_glow);
        m_icon = CCLoadSprite::createSprite(m_field.icon());
        m_icon->setScale(0.65f);
        m_ItemImage->addChild(m_icon);
        if (!m_field.hasSciences()) m_ItemImage->addChild(CCLoadSprite::createSprite("science_closed.png"));
        m_ConstructionTips->setString(m_field.name());
        m_ConstructionTips->setVisible(m_field.hasSciences());
        m_maxDescriptionNode->setVisible(!m_field.text("maxDescription").empty());
        showStar();
        TapArea::over(m_bg, [this] { onTapped(); })->setName(fmt::format("field {}", fieldId));
        TapArea::over(m_maxDescriptionNode, [this] {
            m_page->onBtnMaxDescriptionClick(m_field.name(), m_field.bonusLines(), m_field.isComplete(), m_maxDescriptionNode);
        })->setName(fmt::format("bonus {}", fieldId));

        updateInfo();
        m_unlockTxt->setVisible(false);
        if (mark == kNewlyListed) showUnlockEff();
        return true;
    }

    int fieldId() const { return m_field.id(); }
    Node* getGuideNode() const { return m_bg; }

    // Run by init and again at each refresh of the page, so a field that opens while the page is
    // up turns coloured, and is celebrated, without a rebuild.
    void updateInfo() {
        const bool isOpen = m_field.checkScienceStatus() == ScienceField::Access::open, isFull = m_field.isComplete();
        m_progress->setPercentage(m_field.percent());
        m_FullNode->setVisible(isFull);
        m_maxDescriptionNode->setGray(!isFull);
        m_UnfullNode->setVisible(isOpen);
        for (Sprite* sprite : {m_icon, starSp0.get(), starSp1.get(), starSp2.get(), starSp3.get()}) sprite->setGray(!isOpen);
        // Several researches can run at once, so all of them are searched for this field.
        m_glow->setVisible(std::ranges::count(ScienceController::running(), fieldId(), &ScienceItemInfo::tab) > 0);
        if (isOpen && hidesLaterFields()) checkIsNewUnlock();
    }

private:
    BIND_ALL(starSp0, starSp1, starSp2, starSp3, m_ItemImage, m_UnfullNode, m_FullNode, m_progressBar, m_ConstructionTips, m_bg,
             m_maxDescriptionNode, m_effNode, m_unlockTxt, progressNode);

    void showStar() {
        constexpr float firstX[] = {0, -10, -20, -32}, firstY[] = {0, 0, -4, -8};  // by their number; they rise to the right
        // A quality above 4 shows no stars at all, and neither does 0. For 3, the stars stand at
        // (-20, -4), (-6, 0) and (8, 4). The tables are read only when i < count, so count - 1
        // can't fall below 0.
        const int quality = m_field.number("quality"), count = quality <= 4 ? quality : 0;
        for (int i = 0; Sprite * star : {starSp0.get(), starSp1.get(), starSp2.get(), starSp3.get()}) {
            star->setVisible(i < count);
            if (i < count) star->setPosition(firstX[count - 1] + 14 * i, firstY[count - 1] + 4 * i);
            ++i;
        }
    }

    // Each kind is celebrated once on a device.
    void checkIsNewUnlock() {
        // The last two digits of the id are the kind: 103 and 203 would both be 3, and the first
        // to open uses up the celebration for both. The list is shared by all tiles through
        // sciences().
        std::vector<int>& celebrated = sciences().unlockTypes;
        if (std::ranges::count(celebrated, fieldId() % 100)) return;
        showUnlockEff();
        // Stored even on a first visit, when showUnlockEff does nothing, so fields that were open
        // from the start aren't celebrated next time.
        celebrated.push_back(fieldId() % 100);
        // Written as "1;3", the form that the page's init splits again.
        CCCommonUtils::saveDataToLocal("ScUnlockType", fmt::format("{}", fmt::join(celebrated, ";")));
    }

    void showUnlockEff() {
        if (m_mark == kFirstVisit) return;
        m_unlockTxt->setString(lang(m_mark == kNewlyListed ? "181042" : "181043"));
        m_unlockTxt->setVisible(true);
        // A newly listed field that is already open comes here twice during init, once through
        // updateInfo and once directly. Clearing first keeps the sparks from doubling.
        m_effNode->removeAllChildren();
        for (int i : {1, 2, 3})
            if (Node* sparks =
                    ParticleController::createParticle((m_mark == kNewlyListed ? "jinengjiesuo_" : "jinengjiesuo2_") + CC_ITOA(i)))
                m_effNode->addChild(sparks);
    }

    // Only an open field leads to its tree; the other cases explain what stands in the way. The
    // celebration is cleared before leaving, so it is gone when the player returns to this page.
    void onTapped() {
        switch (m_field.checkScienceStatus()) {
            case ScienceField::Access::oldApp: return toast("102998", m_field.text("needvision"));
            case ScienceField::Access::otherServer: return toast("115359");
            case ScienceField::Access::locked: return void(openDialog(makeScienceUnLockLimit(fieldId(), m_page)));
            case ScienceField::Access::open:
                m_effNode->removeAllChildren();
                m_unlockTxt->setVisible(false);
                m_page->playClose(fieldId(), false, true, -1);
        }
    }

    ScienceField m_field{0};
    // Not owned: the tile hangs in the page's own list.
    ScienceListViewEx* m_page = nullptr;
    Mark m_mark = kFirstVisit;
    ProgressTimer* m_progress = nullptr;
    Sprite *m_glow = nullptr, *m_icon = nullptr;
    CCSafeObject<Sprite> starSp0, starSp1, starSp2, starSp3, m_maxDescriptionNode;
    CCSafeObject<Node> m_bg, m_ItemImage, m_UnfullNode, m_FullNode, m_progressBar, m_effNode, progressNode;
    CCSafeObject<CCLabelVQ> m_ConstructionTips, m_unlockTxt;
};

// --- the page

void openResearch(int instituteId) { openPanel(ScienceListViewEx::create(instituteId)); }

void ScienceListViewEx::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_infoList, m_desLabel, m_ResearchNode3, m_desNode, m_desBG, m_des1, m_laboratory, m_des2, m_des3, OnDetailsClick2,
                 OnDetailsClick3);
    // The layout numbers the panels 2 and 3, so m_panels[0] is number 2 and m_panels[1] is number
    // 3, matching OnDetailsClick2 and OnDetailsClick3.
    for (int number = 2; Panel & panel : m_panels) {
        panel = {memberOf<Node>(layout, "m_ResearchInsideNode{}", number),
                 memberOf<CCLabelVQ>(layout, "m_ResearchName{}", number),
                 memberOf<CCLabelVQ>(layout, "m_ResearchTips{}", number),
                 memberOf<CCLabelVQ>(layout, "m_timeText{}", number),
                 memberOf<Scale9Sprite>(layout, "m_progrossBar{}", number)};
        ++number;
    }
}

bool ScienceListViewEx::init(int instituteId) {
    if (!initPage("ScienceListView", instituteId)) return false;
    // The list lives on in sciences() after the page closes, so it is read only while empty;
    // reading it again would add each kind twice. It must be filled before addTiles, since a tile
    // checks it as soon as it is created.
    if (sciences().unlockTypes.empty())
        for (const std::string& kind : CCCommonUtils::splitString(settings().getStringForKey("ScUnlockType"), ";"))
            sciences().unlockTypes.push_back(toInt(kind));
    sciences().loadIfMissing();
    addTiles();
    m_scrollView->setBounceable(false);
    // Releasing the finger on the page closes the bonus bubble; pressing down leaves it open.
    TapArea::over(this, [] {})->held = [this](bool down) {
        if (!down) m_desNode->setVisible(false);
    };
    TapArea::over(m_desBG, [] {})->setSwallowsTouches(true);  // the fields below it don't hear the tap that closes it
    return true;
}

// Sorts the fields into sections, stores the level, then lays the tiles out on strips of four.
void ScienceListViewEx::addTiles() {
    using Tile = ScienceListViewItemEx;
    constexpr size_t kInRow = 4;
    const int level = buildings().getMainCityLv(), lastLevel = settings().getIntegerForKey("lastMainCitylv", -1);
    // The map orders the sections by their "position" number; inside a section the tiles keep the
    // order of scienceTypes.
    std::map<int, std::vector<Tile*>> sections;
    for (int id : sciences().scienceTypes) {
        const ScienceField field(id);
        const int listedFrom = field.number("unlock_level");
        if (hidesLaterFields() && listedFrom > level) continue;
        // With 5 stored and the main building now at 8, a field listed from 7 is new, one from 4
        // was listed before, and one from 9 was skipped above.
        const Tile::Mark mark = !hidesLaterFields()      ? Tile::kListedBefore
                                : lastLevel == -1        ? Tile::kFirstVisit
                                : listedFrom > lastLevel ? Tile::kNewlyListed
                                                         : Tile::kListedBefore;
        // A tile whose layout fails to load is left out of both lists.
        if (Tile* tile = Tile::create(id, this, mark)) sections[field.number("position")].push_back(m_tiles.emplace_back(tile));
    }
    // After the loop, which compares with the old level. It is stored with the switch off too, and
    // only ever raised here.
    if (level > lastLevel) {
        settings().setIntegerForKey("lastMainCitylv", level);
        settings().flush();
    }

    Node* rows = Node::create();  // they hang down from its origin
    float height = 0;
    for (auto& [number, tiles] : sections) {
        Sprite* strip = nullptr;
        for (size_t i = 0; i < tiles.size(); ++i) {
            // A strip starts with each section as well as after four tiles, so sections of 5 and 2
            // tiles take three strips. Since i starts at 0, strip is set before its first use.
            if (i % kInRow == 0) {
                strip = CCLoadSprite::createSprite("keji__10.png");
                strip->setAnchorPoint({0, 1});
                strip->setPosition(0, -height);
                rows->addChild(strip);
                height += strip->getContentSize().height;
            }
            tiles[i]->setScale(0.9f);
            tiles[i]->setAnchorPoint(kAnchorMiddle);
            // i / kInRow * kInRow is the index of the row's first tile. With 6 tiles the second
            // row holds 6 - 4 = 2, at 0.38 and 0.62 of the width; a full row stands at 0.14, 0.38,
            // 0.62 and 0.86. Short rows are thus centred.
            const size_t inThisRow = std::min(kInRow, tiles.size() - i / kInRow * kInRow);
            const float fromMiddle = float(i % kInRow) - float(inThisRow - 1) / 2;
            tiles[i]->setPosition(strip->getContentSize().width * (0.5f + 0.24f * fromMiddle), strip->getContentSize().height / 2);
            strip->addChild(tiles[i]);
        }
    }
    // The strips were placed downwards from 0, so lifting them by the full height puts the lowest
    // edge at the list's bottom.
    rows->setPositionY(height);
    m_scrollView->addChild(rows);
    scrollToTop(m_scrollView, height);
    // The picture appears only when the space left below the tiles can hold it whole.
    m_laboratory->setVisible(m_scrollView->getViewSize().height - height >= m_laboratory->getContentSize().height);
}

void ScienceListViewEx::Panel::show(const ScienceItemInfo& science, float y, float nameY) {
    constexpr float kBarWidth = 406;
    // Kept for openDetails, which looks the science up again at the tap.
    scienceId = science.scienceId;
    node->setPositionY(y);
    name->setString(science.getName());
    name->setPositionY(nameY);
    tips->setString(science.getDescription());
    tips->setPositionY(nameY);
    time->setString(written::countdown(science.secondsLeft()));
    bar->setContentSize({kBarWidth * science.shareDone(), bar->getContentSize().height});
}

void ScienceListViewEx::refresh() {
    for (ScienceListViewItemEx* tile : m_tiles) tile->updateInfo();
    const std::vector<ScienceItemInfo*> running = ScienceController::running();
    m_ResearchNode3->setVisible(!running.empty());
    m_desLabel->setVisible(running.empty());
    // The first panel is used only for two researches. A single one goes to the second panel, at
    // height 10; two are spread to 35 and -20. Any further ones aren't drawn.
    m_panels[0].node->setVisible(running.size() > 1);
    if (running.size() == 1) m_panels[1].show(*running[0], 10, 35);
    if (running.size() < 2) return;
    m_panels[0].show(*running[0], 35, 25);
    m_panels[1].show(*running[1], -20, 25);
}

void ScienceListViewEx::openDetails(const Panel& panel) {
    // The research may have ended since the panel was drawn, so nothing opens unless it is still
    // running.
    if (const ScienceItemInfo* science = scienceInfo().find(panel.scienceId); science && science->isRunning())
        openSciencePopup(panel.scienceId, m_buildingId);
}

void ScienceListViewEx::playClose(int fieldId, bool justClose, bool force, int focusId) {
    // The hand's science is handed over once: exchange resets it to -1, so the next tree opened
    // from here has no hand.
    if (force || (fieldId != 0 && !justClose)) return openTree(fieldId, focusId, std::exchange(m_handId, -1));
    callLater(live([] { popups().goBackPopupView(); }));
}

Node* ScienceListViewEx::getGuideNode(int fieldId) {
    const auto tile = std::ranges::find(m_tiles, fieldId, &ScienceListViewItemEx::fieldId);
    // Also null for a field without a tile, such as one left out for its level.
    return m_ready && tile != m_tiles.end() ? (*tile)->getGuideNode() : nullptr;
}

void ScienceListViewEx::onBtnMaxDescriptionClick(const std::string& name, const std::string& bonuses, bool isFull, Node* anchor) {
    // Without bonuses nothing changes, and a bubble that is already open keeps its text.
    if (bonuses.empty()) return;
    m_des1->setString(name);
    m_des2->setString(bonuses);
    m_des3->setString(lang(isFull ? "181039" : "181040"));
    m_des3->setColor(isFull ? palette::green : palette::red);
    // The place is corrected in world coordinates, where it can be compared with the window, and
    // only then converted for the bubble's parent. In a window 1000 wide, an anchor at 800 is past
    // 700 and moves to 600.
    Vec2 place = anchor->convertToWorldSpace({});
    if (place.x > 0.7f * window().width) place.x -= 200;
    m_desNode->setPosition(m_desNode->getParent()->convertToNodeSpace(place));
    m_desNode->setVisible(true);
}
