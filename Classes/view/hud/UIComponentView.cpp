#include "UIComponentView.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/notices.h"
#include "engine/base/convert.h"
#include "engine/ui/scroll_view.h"
#include "hudIcons.h"
#include "hudKit.h"
#include "records/account/notices.h"
#include "records/core/notices.h"
#include "records/events/notices.h"
#include "records/heroes/HeroInfo.h"
#include "records/heroes/notices.h"
#include "records/payment/notices.h"
#include "records/tutorial/notices.h"
#include <set>

using namespace hud;
using namespace hudIconType;

constexpr float kWidth = 120;

void addHudIcon(int type, HudIcon icon) {
    const bool isFresh = hudIcons().emplace(type, std::move(icon)).second;
    assert(isFresh);
    (void)isFresh;
}

std::map<int, HudIcon>& hudIcons() {
    static auto* icons = new std::map<int, HudIcon>;
    return *icons;
}

// --- one icon

namespace {
class CaptionIcon : public Node, public LayoutView {
public:
    static CaptionIcon* create(const char* name, const char* layout, const char* caption) {
        return make<CaptionIcon>(name, layout, caption);
    }
    using Node::init;
    bool init(const char* name, const char* layout, const char* caption) {
        if (!load(layout, {common(15)})) return false;
        setName(name);
        m_nameLabel->setString(lang(caption));
        return true;
    }

private:
    BIND_ALL(m_nameLabel);
    CCSafeObject<CCLabelVQ> m_nameLabel;
};
}

Node* makeCaptionIcon(const char* name, const char* layout, const char* caption) { return CaptionIcon::create(name, layout, caption); }

bool UIComponentCell::init(int type, Node* window) {
    const HudIcon& row = hudIcons().at(type);
    m_type = type;
    m_window = window;
    m_icon = row.make();
    if (!m_icon) return false;
    setContentSize({kWidth, row.height});
    if (dynamic_cast<Sprite*>(m_icon.get())) m_icon->setPosition({kWidth / 2, row.height / 2});
    addChild(m_icon);
    m_iconHome = m_icon->getPosition();
    // The list scrolls by the same finger.
    setSwallowsTouches(false);
    setTouchEnabled(true);
    refreshGuideTipIcon();
    m_observers.on(notice::guideTips, [this] { refreshGuideTipIcon(); });
    return true;
}

void UIComponentCell::refreshGuideTipIcon() {
    constexpr int kBounceTag = 10001;
    m_icon->stopActionByTag(kBounceTag);
    m_icon->setPosition(m_iconHome);
    if (!hudIcons().at(m_type).bounces()) return;
    std::vector<FiniteTimeAction*> steps;
    for (float by : {5, -10, 10, -10, 10, -5}) steps.push_back(MoveBy::create(0.2f, {0, by}));
    steps.push_back(DelayTime::create(5));
    m_icon->runAction(RepeatForever::create(Sequence::create(steps)))->setTag(kBounceTag);
}

bool UIComponentCell::onTouchBegan(Touch* touch, Event*) {
    // Where two icons meet, only the upper one is touched.
    const auto isUnder = [touch](Node* node) {
        return isTouchInside(node, touch) && node->getParent()->convertToNodeSpace(touch->getLocation()).y < node->boundingBox().getMaxY();
    };
    return hasVisibleParents() && !isWindowOpen() && isUnder(this) && isUnder(m_window);
}

void UIComponentCell::onTouchEnded(Touch* touch, Event*) {
    if (std::abs(touch->getLocation().y - touch->getStartLocation().y) <= 20 && isTouchInside(this, touch)) hudIcons().at(m_type).tap();
}

// --- the list

bool UIComponentView::init(Node* holder, Node* arrow) {
    m_holder = holder;
    m_arrow = arrow;
    m_maxHeight = holder->getContentSize().height;
    holder->addChild(this);
    updateHeroSaleIconStatues();
    m_observers.on(notice::viewChanged, [this] { resetTypeList(); });
    // Its last stage may be over, and lessons hide it.
    m_observers.on({notice::guideTips, notice::guideEnded}, [this] { follow(kTip); });
    // The last one on sale may be his now.
    m_observers.on({notice::heroGained, notice::initDone}, [this] {
        updateHeroSaleIconStatues();
        follow(kHeroSale);
    });
    for (auto [name, type] :
         {std::pair(notice::luckyPackageCame, kOffer), std::pair(notice::repayCame, kPayback), std::pair(notice::veteranOffer, kVeteran)})
        m_observers.on(name, [this, type = type] {
            m_listed.erase(type);  // its feature knows
            resetTypeList();
        });
    return true;
}

bool UIComponentView::isListed(int type) const {
    auto row = hudIcons().find(type);
    if (row == hudIcons().end() || !row->second.make || !row->second.isOn()) return false;
    if (sceneId() == kWorldScene && type == kStages) return false;
    if (sceneId() != kCityScene && type == kTip) return false;
    if (type == kHeroSale && (!m_heroSale || mainLevel() < data().heroEntry)) return false;
    auto told = m_listed.find(type);
    return told != m_listed.end() ? told->second : row->second.isListed();
}

void UIComponentView::updateData(int type, bool listed) {
    m_listed[type] = listed;
    follow(type);
}

void UIComponentView::follow(int type) {
    if (isListed(type) != bool(findCell(type))) resetTypeList();
}

// Types and places are told apart, and each is useless without the other.
static void warnOfLostIcons(const std::set<int>& placed) {
    static std::set<int> told;
    for (const int type : placed)
        if (!hudIcons().contains(type) && told.insert(type).second) logWarn("btn_on: no feature adds an icon of type {}", type);
    for (const auto& [type, icon] : hudIcons())
        if (!placed.contains(type) && told.insert(type).second) logWarn("btn_on: no row for the icon of type {}", type);
}

void UIComponentView::resetTypeList() {
    int topType = 0;
    std::set<int> placed;
    std::map<std::pair<int, int>, int> types;  // by order and id
    for (auto& [id, entry] : *CCCommonUtils::getDictionaryData("btn_on", 0)) {
        const Dictionary& item = *CCCommonUtils::castDict(entry);
        const int type = item.getInt("type");
        placed.insert(type);
        if (!isListed(type)) continue;
        if (item.getInt("top") == 1) topType = type;
        else types[{item.getInt("order"), item.getInt("id")}] = type;
    }
    warnOfLostIcons(placed);

    removeAllChildren();
    m_cells.clear();
    ScrollView* list = ScrollView::create();
    UIComponentCell* top = topType ? UIComponentCell::create(topType, m_holder) : nullptr;
    float length = 0;
    for (auto entry = types.rbegin(); entry != types.rend(); ++entry)
        if (UIComponentCell* cell = UIComponentCell::create(entry->second, list)) {
            cell->setPositionY(length);
            length += cell->getContentSize().height;
            list->addChild(cell);
            m_cells.emplace_back(cell);
        }
    const float topHeight = top ? top->getContentSize().height : 0, whole = length + topHeight;
    m_needsArrow = whole > m_maxHeight;
    constexpr float kShortScreen = 900, kTwoIcons = 240;  // alarms stand up to the arrow there
    const float most = Director::getInstance()->getWinSize().height < kShortScreen ? kTwoIcons : m_maxHeight;
    const float height = m_needsArrow ? most : whole;
    m_holder->setContentSize({kWidth, height});
    list->setDirection(ScrollView::vertical);
    list->setViewSize({kWidth, height - topHeight});
    list->setContentSize({kWidth, length});
    list->setContentOffset(list->minContainerOffset());
    if (length > 0) addChild(list);
    if (top) {
        top->setPositionY(height - topHeight);
        addChild(top);
        m_cells.emplace_back(top);
    }
    showArrow();
}

void UIComponentView::showArrow() {
    bool& folded = session().iconsFolded;
    if (!m_needsArrow) folded = false;
    m_holder->setVisible(!folded && !m_cells.empty());
    m_arrow->setVisible(m_needsArrow);
    m_arrow->setPositionY(m_holder->getPositionY() - (folded ? 30 : m_holder->getContentSize().height + 36));
    m_arrow->setRotation(folded ? 0 : 180);
}

void UIComponentView::setShowIndex() {
    session().iconsFolded = !session().iconsFolded;
    showArrow();
    popups().restUnderFinger();  // an icon comes up there, or what lies below the HUD
}

UIComponentCell* UIComponentView::findCell(int type) const {
    auto found = std::ranges::find(m_cells, type, [](auto& cell) { return cell->getType(); });
    return found != m_cells.end() ? found->get() : nullptr;
}

// A hero is on sale here that the player doesn't have. The offer shows for a limited time.
void UIComponentView::updateHeroSaleIconStatues() {
    m_heroSale = false;
    if (hudIcons().contains(kHeroSale))
        for (auto& [key, entry] : *CCCommonUtils::getDictionaryData("hero", 0)) {
            const Dictionary& hero = *CCCommonUtils::castDict(entry);
            const std::string id = hero.getString("id");
            m_heroSale |= id != kLordHero && hero.getInt("onsale") > 0 && !CCCommonUtils::isRecruitAdjutant(id) &&
                          CCCommonUtils::isOnlineServerId(hero.getString("online"));
        }
    const int seconds = toInt(CCCommonUtils::getPropById("240504", "Duration_time"));
    if (m_heroSale && seconds > 0 && !m_heroSaleEnd.isRunning())
        m_heroSaleEnd.once(float(seconds), [this] { updateData(kHeroSale, false); });
    resetTypeList();
}
