#include "contestKit.h"
#include "Ext/utils/written.h"

// --- a page of parts

void PartsPage::make(Node* area) {
    m_scroll = ScrollView::create(area->getContentSize());
    m_scroll->setDirection(ScrollView::vertical);
    area->addChild(m_scroll);
}

void PartsPage::add(Node* part) {
    const CCSafeObject<Node> kept = part;
    part->removeFromParentAndCleanup(false);
    part->setAnchorPoint({0, 0});
    m_scroll->addChild(part);
    m_parts.push_back(kept);
}

void PartsPage::arrange() {
    constexpr float kGap = 8;
    const Size view = m_scroll->getViewSize();
    const float before = m_scroll->getContentSize().height;
    const float fromTop = m_scroll->getContentOffset().y - m_scroll->minContainerOffset().y;
    float height = 0;
    for (Node* part : m_parts)
        if (part->isVisible()) height += part->getContentSize().height + kGap;
    m_scroll->setContentSize({view.width, height});
    float top = height;
    for (Node* part : m_parts)
        if (part->isVisible()) {
            part->setPosition({(view.width - part->getContentSize().width) / 2, top - part->getContentSize().height});
            top -= part->getContentSize().height + kGap;
        }
    // One that is as high as before stays as it is, and may go on moving.
    if (height != before) m_scroll->setContentOffset(m_scroll->clampedOffset(m_scroll->minContainerOffset() + Vec2(0, fromTop)));
}

void PartsPage::showFrom(Node* part) {
    const float top = part->getPositionY() + part->getContentSize().height;
    m_scroll->stopAllActions();
    m_scroll->setContentOffset(m_scroll->clampedOffset({0, m_scroll->getViewSize().height - top}));
}

Node* PartsPage::partAt(float y) const {
    const float place = m_scroll->getViewSize().height - m_scroll->getContentOffset().y - y;
    for (Node* part : m_parts)
        if (part->isVisible() && part->getPositionY() <= place) return part;
    return nullptr;
}

// --- what places win

class BracketRow : public LayoutCell<BracketRow> {
public:
    static constexpr float kHeight = 52;
    bool init() override { return load("SingleListCell"); }
    void setData(const std::string& title, const std::string& own) {
        m_titleLabel->setString(title);
        m_stateNode->setVisible(!own.empty());
        m_stateLabel->setString(own);
    }

private:
    BIND_ALL(m_titleLabel, m_stateNode, m_stateLabel);
    CCSafeObject<Node> m_stateNode;
    CCSafeObject<CCLabelVQ> m_titleLabel, m_stateLabel;
};

void BracketList::make(Node* area, const std::string& ownKey, const std::string& emptyKey) {
    m_ownKey = ownKey;
    m_list.make(area, {area->getContentSize().width, 72}, nullptr, {.empty = emptyKey});
}

void BracketList::show(const std::vector<ScoreBracket>& brackets, int rank) {
    m_ownRow = -1;
    int row = 0;
    for (const ScoreBracket& bracket : brackets) {
        const bool isOwn = bracket.holds(rank);
        if (isOwn) m_ownRow = row;
        m_list.add<BracketRow>(BracketRow::kHeight, lang("150311", bracket.label), isOwn ? lang(m_ownKey) : "");
        for (const Reward& reward : bracket.rewards) m_list.add<RewardRow>(72, reward);
        row += 1 + int(bracket.rewards.size());
    }
    m_list.show();
}

bool BracketList::scrollToOwn() {
    if (m_ownRow >= 0) m_list.scrollTo(m_ownRow, false);
    return m_ownRow >= 0;
}

// --- how to score

class SingleScoreCell : public LayoutCell<SingleScoreCell> {
public:
    bool init() override { return load("SingleScoreCell"); }
    void setData(const std::string& wayId, int row) {
        m_nameLabel->setString(CCCommonUtils::getNameById(wayId));
        m_scoreLabel->setString("+" + CCCommonUtils::getPropById(wayId, "points"));
        m_cellbg->setVisible(row % 2 == 1);
    }

private:
    BIND_ALL(m_nameLabel, m_scoreLabel, m_cellbg);
    CCSafeObject<CCLabelVQ> m_nameLabel, m_scoreLabel;
    CCSafeObject<Node> m_cellbg;
};

void fillWaysToScore(Node* holder, const std::string& ids, bool firstOnTop) {
    auto ways = CCCommonUtils::splitString(ids, "|");
    if (firstOnTop) std::ranges::reverse(ways);
    holder->removeAllChildren();
    float height = 0;
    for (const std::string& way : ways) {
        auto* row = SingleScoreCell::create();
        row->setData(way, int(holder->getChildrenCount()));
        row->setPosition({0, height});
        holder->addChild(row);
        height += row->getContentSize().height;
    }
    holder->setContentSize({holder->getContentSize().width, height});
}

std::string rankText(int rank) { return rank ? written::count(rank) : "5000+"; }
