/*
 * Builds a popup of things to do, a page around a web view, and question marks beside labels. A
 * tapped cell hands its tag to the popup's onChoice. The question marks share one
 * ExplainController, which maps item ids to text keys read from two configuration files;
 * addExplainNode() sets a mark and a touch area, and onTouchExplainNode() finds that area again by
 * a name made from the mark's address.
 */
#include "HelpViews.h"
#include "Ext/GUI/CCWebView.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/LocalController.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "controller/platform/ECServiceNative.h"
#include "engine/base/find.h"
#include <fmt/format.h>

void HelpBoxInfoCell::bindLayout(const Layout& layout) { BIND_MEMBERS(m_icon, m_first, m_bg, m_name_label); }

bool HelpBoxInfoCell::init(const HelpItem& item, const Choose& choose) {
    if (!load("DailyHelpCell")) return false;
    m_choose = choose;
    // The tag is how onTouchEnded() knows which item to choose.
    setTag(item.id);
    m_first->setVisible(item.first);
    m_name_label->setString(lang(item.nameKey));
    Sprite* icon = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite(item.icon + ".png"), 125, true);
    m_icon->addChild(icon, 1);
    // Grey is looks alone: the cell still takes taps, and refusing is left to whoever gets the id.
    if (!item.enabled)
        for (Node* part : std::initializer_list<Node*>{icon, m_name_label, m_bg}) part->setColor({88, 88, 88});
    setTouchEnabled(true);
    return true;
}

bool HelpBoxInfoCell::onTouchBegan(Touch* touch, Event*) { return isTouchInside(m_bg, touch); }

void HelpBoxInfoCell::onTouchEnded(Touch* touch, Event*) {
    // The finger must also lift inside, so sliding off the plate cancels the choice.
    if (!isClosing() && isTouchInside(m_bg, touch)) m_choose(getTag());
}

// --- what to do next

void HelpPopupView::bindLayout(const Layout& layout) {
    using W = HelpPopupView;
    BIND_MEMBERS(m_node1, m_node2, m_node3, m_node4, m_node5, onHelpClick);
    static constexpr Binding<W> table[] = {
        {"onCloseClick", &W::closeSelf},
    };
    layout.bind(*this, table);
}

bool HelpPopupView::init() {
    if (!load("DailyHelpView", {common(15)})) return false;
    show(helpItems(1), helpItems(2));
    setModelLayerTouchCallback(live([this](Touch*) { closeSelf(); }));
    return true;
}

void HelpPopupView::show(const std::vector<HelpItem>& firstList, const std::vector<HelpItem>& secondList) {
    auto fill = [this](std::initializer_list<Node*> holders, const std::vector<HelpItem>& items) {
        auto item = items.begin();
        for (Node* holder : holders) {
            holder->removeAllChildren();
            // onChoice is looked up at the tap, so replacing it also works for cells already
            // shown. Two items fill the first two holders and leave the rest empty; items beyond
            // the last holder are dropped.
            if (item != items.end()) holder->addChild(HelpBoxInfoCell::create(*item++, [this](int id) { onChoice(id); }));
        }
    };
    fill({m_node1, m_node3, m_node4, m_node5}, firstList);
    fill({m_node2}, secondList);
    // m_node5 takes the fourth item of the first list, so its 100 points are asked for from four
    // items on.
    resizeOnPlate(m_node5->getParent(), m_node5, firstList.size() < 4 ? 0 : 100);
}

void HelpPopupView::onHelpClick() { CCCommonUtils::showHelpShiftFAQSimple(); }

// --- a long page

void HelpView::bindLayout(const Layout& layout) {
    static constexpr Binding<HelpView> table[] = {{"m_infoList", &HelpView::m_infoList}, {"onCloseClick", &HelpView::closeSelf}};
    layout.bind(*this, table);
}

bool HelpView::init() {
    if (!load("HelpView")) return false;
    m_webView = CCWebView::create({}, m_infoList->getContentSize(), m_infoList);
    return true;
}

// --- question marks

constexpr int kLabelAreaTag = 1;

static std::string areaName(const Node* mark) { return fmt::format("label of {}", fmt::ptr(mark)); }  // one parent may hold several

static ExplainController* explainer;

ExplainController* ExplainController::getInstance() {
    if (!explainer) (explainer = new ExplainController)->init();
    return explainer;
}

void ExplainController::purgeData() {
    // The pointer is emptied before the release, so the next getInstance() makes a new one and
    // reads the configuration again.
    if (explainer) std::exchange(explainer, nullptr)->release();
}

void ExplainController::init() {
    // emplace() doesn't overwrite, so without this a second reading would keep old texts. For the
    // same reason an id in both files gets its text from kXmlExplain, which is read first.
    clearExplainList();
    for (int file : {kXmlExplain, kXmlMain})
        for (auto& [key, object] : *CCCommonUtils::castDict(LocalController::shared()->getGroupByKey("explain", file))) {
            const Dictionary* record = CCCommonUtils::castDict(object);
            m_textKeys.emplace(record->getString("id"), record->getString("description"));
        }
}

std::string ExplainController::getTextID(const std::string& itemId) const { return itemId.empty() ? "" : valueIn(m_textKeys, itemId); }

Sprite* ExplainController::addExplainNode(const std::string& itemId, CCLabelVQ* label, int maxSize) {
    // The label must already hang somewhere, as mark and area become its siblings.
    if (!label || !label->getParent() || getTextID(itemId).empty()) return nullptr;
    const Rect box = label->boundingBox();
    Sprite* mark = CCLoadSprite::createSprite("explain.png");
    if (maxSize > 0) CCCommonUtils::setSpriteMaxSize(mark, maxSize, true);
    mark->setAnchorPoint({0, 0.5f});
    // Right behind the label, at half its height: a box of 100 by 30 at (10, 20) puts the mark's
    // left edge at (110, 35).
    mark->setPosition(box.origin + Vec2(box.size.width, box.size.height / 2));
    label->getParent()->addChild(mark);

    // A copy of the label's box as it is now; it doesn't follow if the label moves or gets another
    // text. Taking away the mark leaves this area with the parent.
    Node* area = Node::create();
    area->setPosition(box.origin);
    area->setContentSize(box.size);
    area->setName(areaName(mark));
    label->getParent()->addChild(area, 0, kLabelAreaTag);
    return mark;
}

bool ExplainController::onTouchExplainNode(const std::string& itemId, Node* mark, Touch* touch, bool show) {
    const std::string key = getTextID(itemId);
    if (!mark || !touch || key.empty()) return false;
    Node* area = mark->getParent() ? mark->getParent()->getChildByName(areaName(mark)) : nullptr;
    if (!isTouchInside(mark, touch) && !(area && isTouchInside(area, touch))) return false;
    if (show) CCCommonUtils::flyHint("explain.png", "", "#FF0000" + lang(key));
    // True also when show is off, so a caller can merely ask whether the touch belongs to the
    // mark.
    return true;
}
