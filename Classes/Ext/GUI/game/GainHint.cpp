/*
 * Shows a band with a figure, a name and a count for something gained. The static entry goes
 * through create, which clears older hints by a notice, builds the new one, sets its height and
 * starts its timed sequence. While it is built, makeFigure chooses the picture and the coloured
 * frame and remembers the matching light in m_light; sweep uses both about a second later.
 */
#include "GainHint.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/VQSkeleton.h"
#include "Ext/notices.h"
#include "Ext/shorthands.h"
#include "Ext/utils/configUtils.h"
#include "Ext/utils/pictureUtils.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/written.h"
#include "engine/base/convert.h"
#include "engine/scene/actions.h"

static constexpr float kBand = 208;  // its height

// The unnamed parameters have no effect here.
void FlyHint_new::static_FlyHint(const std::string& icon, const std::string&, const std::string&, const std::string& nameText, int count,
                                 const std::string& configId, bool centred, int, float, float offset, bool centreOnScreen,
                                 float heightRatio, bool showTip) {
    FlyHint_new* hint =
        create({.icon = icon, .nameText = nameText, .configId = configId, .count = count, .centred = centred, .offset = offset});
    // Both cases replace the position that create chose, and centreOnScreen wins. A heightRatio of
    // 0.25 in a window 1000 high gives y = 250; 0 or less keeps create's place.
    if (centreOnScreen) hint->setPosition(Vec2(window()) / 2);
    else if (heightRatio > 0) hint->setPosition(window().width / 2, window().height * heightRatio);
    // Comes after the positioning, because showTipNode raises the hint from where it stands.
    if (showTip) hint->showTipNode();
    else hint->hideTipNode();
}

FlyHint_new* FlyHint_new::create(const Gain& gain) {
    // Must be posted before the new hint is made: init subscribes it to this same notice, so it
    // would remove itself too.
    postNotification(notice::hideHints);
    auto* hint = createNode<FlyHint_new>(gain);
    // Beside a touch the height is never below 104, half of kBand.
    hint->place(gain.centred ? window().height / 2 : std::max(besideTouch(140, gain.offset) / 2, kBand / 2));
    // The last 0.25 s leave time for the sweep's 0.1 s slide and 0.2 s fade.
    hint->openAndFold(Sequence::create(DelayTime::create(1), CallAction::create([hint] { hint->sweep(); }), DelayTime::create(0.25f)));
    return hint;
}

void FlyHint_new::bindLayout(const Layout& layout) {
    BIND_MEMBERS(m_titleText, m_contentText, m_contentText_num, m_labTip, m_tipNode, m_picContainer, m_greennode, m_rednode, m_yelnode,
                 m_bluenode, m_orangenode, m_light_red, m_light_green, m_light_blue, m_light_orange);
}

bool FlyHint_new::init(const Gain& gain) {
    CCLoadSprite::setLoadResourceNode(this);
    if (!load("FlyHintNewCCB")) return false;
    m_observers.on(notice::hideHints, [this] { removeSelf(); });
    if (!gain.icon.empty()) makeFigure(gain);
    m_contentText->setString(gain.nameText);
    m_contentText->setLocalZOrder(100);
    m_contentText_num->setString("+" + written::count(gain.count));
    m_contentText_num->setLocalZOrder(101);
    return true;
}

void FlyHint_new::makeFigure(const Gain& gain) {
    const int id = toInt(gain.configId);
    // These ids skip the skeleton and go straight to the picture below.
    const bool trap = id >= 108000 && id <= 108999;
    if (const std::string figure = CCCommonUtils::getPropById(gain.configId, "icon"); !trap && !figure.empty())
        m_figure = CCCommonUtils::getIcoSoldierSpine(figure);
    Size room(300, 184);
    // A picture stands in for a figure that is missing.
    if (!m_figure || m_figure->boundingBox().size.height <= 0) {
        CCLoadSprite::autoDoResourceByCommonIndex(106, this);
        CCLoadSprite::autoDoResourceItemIcon(this);  // the traps
        m_figure = CCLoadSprite::createSprite(gain.icon, gain.useDefault, 0);
        room = {150, 150};
    }
    // Men are high and tanks are long: each is shown whole, as large as the band allows.
    const Rect box = m_figure->boundingBox();
    // The smaller ratio keeps the proportions: a box of 100 by 368 in 300 by 184 gives min(3, 0.5)
    // = 0.5. The 1 guards against division by an empty side.
    const float scale = std::min(room.width / std::max(1.f, box.size.width), room.height / std::max(1.f, box.size.height));
    m_figure->setScale(m_figure->getScale() * scale);
    // Puts the middle of the box on the container's origin. The box was measured before scaling,
    // so the offset is scaled too.
    m_figure->setPosition((m_figure->getPosition() - box.origin - Vec2(box.size) / 2) * scale);
    m_picContainer->addChild(m_figure);

    const std::pair<Node*, Sprite*> arms[] = {
        {m_rednode, m_light_red},
        {m_bluenode, m_light_blue},
        {m_greennode, m_light_green},
        {m_orangenode, m_light_orange},
    };
    const int arm = toInt(CCCommonUtils::getPropById(gain.configId, "icon_type"));
    // Types 1 to 4 pick red, blue, green and orange in the order of the table. Any other keeps the
    // yellow frame and leaves m_light null, so sweep moves no light.
    if (arm < 1 || arm > int(std::size(arms))) return;
    m_yelnode->setVisible(false);
    arms[arm - 1].first->setVisible(true);
    m_light = arms[arm - 1].second;
}

void FlyHint_new::sweep() {
    if (m_light) {
        m_light->setVisible(true);
        m_light->runAction(MoveTo::create(0.1f, Vec2(window().width, 0)));
    }
    if (m_figure) m_figure->runAction(FadeOut::create(0.2f));
    for (Node* node : std::initializer_list<Node*>{m_contentText, m_contentText_num, m_greennode}) node->setVisible(false);
}

void FlyHint_new::showTipNode() {
    m_tipNode->setVisible(true);
    // With the tip at y = -150 the hint is raised to at least 180, which keeps the tip at 30 or
    // more.
    setPositionY(std::max(getPositionY(), 30 - m_tipNode->getPositionY()));  // it hangs below the band
    m_labTip->setString(lang("170675"));
}
