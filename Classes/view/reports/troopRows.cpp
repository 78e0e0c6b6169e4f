#include "troopRows.h"
#include "Ext/utils/written.h"
#include "view/troops/unitParts.h"

std::string countText(long long count, bool approximate) { return (approximate ? "~" : "") + written::count(count); }

static void showAirBadge(Node* holder, const std::string& unit, Vec2 place) {
    if (!CCCommonUtils::isAirSolder(unit)) return;
    Sprite* badge = CCCommonUtils::setSpriteMaxSize(CCLoadSprite::createSprite("airSolder.png"), 45);
    badge->setPosition(place);
    holder->addChild(badge);
}

// A numeral takes the place of the name.
static void showUnit(const ReportRow& row, Node* head, Node* level, CCLabelVQ* name) {
    const bool hasLevel = row.kind == ReportRow::soldier;
    icon(head, row.picture(), 90);
    name->setString(hasLevel ? "" : row.name());
    level->setVisible(hasLevel);
    if (!hasLevel) return;
    showAirBadge(head, row.id, {-30, 30});
    showTierNumeral(level, row.id);
}

bool DetailBattleCellCCBNew::init(const ReportRow& row, bool isStriped) {
    if (!load("DetailArmyCell")) return false;
    m_titleBG->setVisible(isStriped);
    const std::array labels = {m_numTxt, m_killTxt, m_lostTxt, m_hurtTxt};
    for (int i = 0; i < ReportRow::figureCount; ++i)
        labels[i]->setString(row.has(ReportRow::Figure(i)) ? written::count(row.figures[i]) : "~");
    showUnit(row, m_picHead, m_levelSprNode, m_nameTxt);
    return true;
}

// --- bars

constexpr float kBarLength = 390;

bool DetailBattlePercentCell::init(const ReportRow& row, bool isStriped, const ShownFigures& shown, long long full) {
    if (!load("DetailArmyPercentCell")) return false;
    m_titleBG->setVisible(isStriped);
    showUnit(row, m_picHead, m_levelSprNode, m_nameTxt);
    if (full < 1) full = 10000;

    struct Spacing {
        float first, step, height, icon;
    };
    constexpr Spacing spacings[] = {{60, 0, 1, 0.8f}, {60, 0, 1, 0.8f}, {80, 40, 0.8f, 0.7f}, {90, 30, 0.7f, 0.6f}, {95, 25, 0.5f, 0.5f}};
    const Spacing& spacing = spacings[std::ranges::count(shown, true)];
    const std::array groups = {m_aliveNode, m_killNode, m_deadNode, m_hurtNode};
    constexpr const char* names[] = {"m_alive", "m_kill", "m_dead", "m_hurt"};
    for (int i = 0; i < ReportRow::figureCount; ++i) {
        groups[i]->setVisible(shown[i]);
        if (!shown[i]) continue;
        groups[i]->setPositionY(spacing.first - spacing.step * float(m_bars.size()));
        const auto part = [&](const char* end) { return groups[i]->findByName(names[i] + std::string(end)); };
        Node* bar = part("Pro");
        auto* number = dynamic_cast<CCLabelVQ*>(part("Txt"));
        bar->setScaleY(spacing.height);
        part("Spr")->setScale(spacing.icon);
        const long long figure = row.has(ReportRow::Figure(i)) ? row.figures[i] : 0;
        number->setString(written::count(figure));
        m_bars.push_back({bar, number, float(std::min(1.01, double(figure) / double(full) + 0.01))});
    }
    setProgress();
    m_growth.every(0.01f, [this] { setProgress(); });
    return true;
}

void DetailBattlePercentCell::setProgress() {
    bool isGrowing = false;
    for (const Bar& bar : m_bars) {
        const float length = std::min(m_progress, bar.target);
        isGrowing |= m_progress < bar.target;
        bar.bar->setScaleX(length);
        bar.number->setPositionX(bar.bar->getPositionX() + length * kBarLength + 10);
    }
    m_progress += 0.05f;
    if (!isGrowing) m_growth.stop();
}

// --- armies

bool DetectArmyCell::init(const std::string& armyId, int count, bool approximate, const std::string& nameKey) {
    if (!load("DetectMailNewView")) return false;
    m_nameKey = nameKey;
    setData(armyId, count, approximate);
    return true;
}

void DetectArmyCell::setData(const std::string& armyId, int count, bool approximate) {
    m_nunText->setString(count < 0 ? "" : countText(count, approximate));
    m_levelNode->removeAllChildren();
    if (!m_nameKey.empty()) {
        icon(m_headPicNode, armyId + ".png", 100);
        return m_nameText->setString(lang(m_nameKey));
    }
    showUnitHead(m_headPicNode, armyId, 92);
    showAirBadge(m_headPicNode, armyId, {-35, 35});
    showTierNumeral(m_levelNode, armyId);
    m_nameText->setString(CCCommonUtils::getNameById(armyId));
}
