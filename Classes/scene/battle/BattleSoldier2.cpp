#include "BattleSoldier2.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCMathUtils.h"
#include "Ext/GUI/CCLabelVQ.h"
#include "Ext/GUI/LayoutView.h"
#include "Ext/LocalController.h"
#include "GongJian2.h"
#include "engine/scene/actions.h"
#include "records/data.h"

void playStatus(Figure& figure, ActionStatus status, int loops, std::function<void()> then, int mostFrames) {
    constexpr struct {
        const char* action;
        float frameSeconds;
    } looks[] = {
        {"attack", 0.2f},
        {"move", 0.07f},
        {"attack", 0.07f},
        {"hurt", 0.1f},
        {"die", 0.13f},
    };
    const Frames frames =
        status == ACTION_HURT ? figure.hurtFrames() : figure.frames(looks[status].action, status == ACTION_STANDBY ? 1 : mostFrames);
    figure.play(frames, looks[status].frameSeconds * (status == ACTION_MOVE ? 1 : data().randomScale), loops, std::move(then));
}

// --- one soldier

BattleSoldier2* BattleSoldier2::create(Node* batchNode, Node* pNode, int type, int pictureId, const std::string& prefix,
                                       const std::string& endDirection) {
    auto* soldier = createNode<BattleSoldier2>();
    soldier->m_figure = Figure::create(fmt::format("{}_{}", prefix, pictureId), "NE");
    soldier->m_projectiles = pNode;
    soldier->m_type = type;
    soldier->m_endDirection = endDirection;
    if (prefix == "a020") soldier->m_mostFrames = 1;
    batchNode->addChild(soldier->m_figure);
    return soldier;
}

void BattleSoldier2::setSoldierPosition(Vec2 point) {
    m_figure->setPosition(point);
    m_figure->setLocalZOrder(-int(point.y));
}

void BattleSoldier2::changeDirect(const std::string& direction, bool play) {
    m_figure->face(direction);
    if (play) animate();
}

void BattleSoldier2::playAnimation(ActionStatus status, float delay, std::function<void()> then, int loops) {
    m_status = status;
    m_then = std::move(then);
    m_loops = loops ? loops : status == ACTION_ATTACK && (m_type == 100 || m_type == 101) ? 1 : Figure::kForever;
    if (status == ACTION_STANDBY) m_figure->stopAllActions();
    if (delay > 0) m_figure->runAction(callAfter(delay, live(this, [this] { animate(); })));
    else animate();
}

void BattleSoldier2::playDie() {
    if (m_figure->getParent()) playAnimation(ACTION_DIE, 0, nullptr, 1);
}

void BattleSoldier2::animate() {
    m_figure->stopAllActions();
    playStatus(*m_figure, m_status, m_loops, m_then, m_mostFrames);
    m_throws.stop();
    if (m_status != ACTION_ATTACK || !m_projectiles) return;
    m_throws.every(2, [this] { playAttack(); });
    playAttack();
}

void BattleSoldier2::playAttack() {
    constexpr struct Throw {
        int type;
        Vec2 least, sign;
        int spread;  // of x; that of y is 100
        const char* picture;
    } throws[] = {
        {1, {450, 300}, {1, -1}, 150, "jian_0.png"},
        {3, {600, 400}, {-1, 1}, 100, "stone_che.png"},
        {4, {450, 300}, {-1, 1}, 150, "jian_0.png"},
        {7, {600, 400}, {1, -1}, 100, "stone_che.png"},
    };
    const Throw* row = std::ranges::find(throws, m_type, &Throw::type);
    if (row == std::end(throws) || m_status != ACTION_ATTACK || !m_projectiles || !m_figure->getParent()) return;
    const Vec2 start = m_projectiles->convertToNodeSpace(m_figure->getParent()->convertToWorldSpace(getSoldierPosition()));
    const Vec2 way{row->sign.x * (row->least.x + CCMathUtils::getRandomInt(0, row->spread)),
                   row->sign.y * (row->least.y + CCMathUtils::getRandomInt(0, 100))};
    GongJian2::create(m_projectiles.get(), start, start + way, 1, row->picture);
}

void BattleSoldier2::moveToPosition(std::vector<Vec2> points, float delay, float speed) {
    if (delay > 0) return m_walkStart.once(delay, [=, this] { moveToPosition(points, 0, speed); });
    const auto onLeg = [this] {
        postNotification("msg_check_zorder", this);
        m_endDirection = m_figure->getDirection();
        m_status = ACTION_MOVE;
        playStatus(*m_figure, m_status, m_loops = Figure::kForever, nullptr, m_mostFrames);
    };
    const auto arrived = [this] {
        m_status = ACTION_STANDBY;
        changeDirect(m_endDirection, true);
        postNotification("msg_soldier_stop", this);
    };
    m_figure->stopAllActions();
    m_figure->walk(std::move(points), speed > 0 ? speed : 90, live(this, onLeg), live(this, arrived));
}

void BattleSoldier2::removeFromBatchNode(float seconds) {
    m_figure->runAction(FadeOut::create(seconds < 0 ? CCMathUtils::getRandom(1.5f, 4) : seconds));
}

// --- what a square says

class SoldierDialog : public Node, public LayoutView {
public:
    static SoldierDialog* create(const std::string& text, const std::string& picture) { return make<SoldierDialog>(text, picture); }
    bool init(const std::string& text, const std::string& picture) {
        if (!load("SoldierDialog")) return false;
        m_soldierNode->addChild(CCLoadSprite::createSprite(picture));
        m_talk->setString(text);
        runAction(MoveBy::create(0.5f, {0, 30}));
        runAction(Sequence::create(DelayTime::create(0.5f), FadeOut::create(0.8f), RemoveSelf::create()));
        return true;
    }

private:
    BIND_ALL(m_talk, m_soldierNode);
    CCSafeObject<CCLabelVQ> m_talk;
    CCSafeObject<Node> m_soldierNode;
};

// --- a square

// clang-format off
constexpr struct GroupType {
    const char* prefix;
    int pictureId, perFigure;
    Vec2 columnStep, rowStep, offset;
} groupTypes[] = {
    {"a020",    0, 40,  {30, -15}, {-30, -15}},  // any other
    {"a010",    0, 40,  {30, -15}, {-30, -15}},
    {"a020",    0, 60,  {30, -15}, {-50, -25}},
    {"a030",    1, 40,  {30, -15}, {-30, -15}},
    {"zhanche", 0, 120, {20, -10}, {-30, -15}, {-20, 0}},
    {"a030",    1, 40,  {30, -15}, {-30, -15}},
};
// clang-format on

BattleSoldier2Group* BattleSoldier2Group::create(int groupType, int troopCount) {
    const GroupType& type = groupTypes[size_t(groupType) < std::size(groupTypes) ? groupType : 0];
    auto* group = createNode<BattleSoldier2Group>();
    group->m_type = groupType;
    group->m_picture = fmt::format("{}_{}_N_attack_0.png", type.prefix, type.pictureId);
    group->setContentSize({80, 60});
    for (int i = 0; i * type.perFigure < troopCount; ++i) {
        BattleSoldier2* soldier = BattleSoldier2::create(group, nullptr, 0, type.pictureId, type.prefix, "SW");
        soldier->setSoldierPosition(type.columnStep * float(i % 3) + type.rowStep * float(i / 3) + type.offset);
        soldier->getIconSpr()->stand("SW");
        group->m_soldiers.emplace_back(soldier);
    }
    return group;
}

void BattleSoldier2Group::setFigureScale(float scale) {
    for (auto& soldier : m_soldiers) soldier->getIconSpr()->setScale(scale);
}

void BattleSoldier2Group::playIntro() {
    for (auto& [id, entry] : *LocalController::shared()->getGroupByKey("armsdialog", kXmlArmsDialog)) {
        const Dictionary& lines = *CCCommonUtils::castDict(entry);
        if (lines.getInt("army") != m_type) continue;
        const auto key = [&] { return lines.getString(fmt::format("dialogId{}", m_dialogIndex)); };
        if (++m_dialogIndex; key().empty()) m_dialogIndex = 0;
        if (SoldierDialog* bubble = SoldierDialog::create(lang(key()), m_picture)) {
            bubble->setPosition(getPosition());
            getParent()->addChild(bubble, getLocalZOrder() + 1);
        }
        m_forget.once(float(lines.getInt("resetTime")), [this] { m_dialogIndex = 0; });
        for (auto& soldier : m_soldiers)
            soldier->playAnimation(ACTION_ATTACK, 0, [figure = soldier->getIconSpr()] { figure->stand("SW"); }, 1);
        return;
    }
}
