/*
 * Puts the player's flag on a pole in the city and opens the troops view when it is tapped. The
 * pole goes up with the buildings, while the flag has a layer of its own that can be cleared and
 * moved without it. showFlag() redraws that layer from the country in the player's record;
 * raisingFlag() redraws it too, then lets it climb and reports to the guide.
 */
#include "CityFlag.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCDevice.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/GUI/CCBLoadFile.h"
#include "Ext/GUI/SpriteEffects.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/shorthands.h"
#include "citySites.h"
#include "commands/account/FlagCommand.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "records/account/notices.h"
#include "records/data.h"
#include "view/troops/troops.h"

constexpr float kPoleHeight = 200;

// The layer is made in the initialiser list, before the notice that can lead to showFlag() is
// subscribed to.
CityFlag::CityFlag(DozizedoScene& city) : CityPart(city), m_flag(city.addLayer(2017)) {
    m_observers.on(notice::flagChanged, [this] { showFlag(); });
    for (const char* name : {"m_flagArea", "m_flagWaveArea"})
        if (Node* area = city.anchor(name))
            city.onTap(TapRank::flag, [area](Touch* touch) {
                // During the tutorial the tap is refused, so the troops view does not open then.
                if (!isTouchInside(area, touch) || isInTutorial()) return false;
                sounds().playEffects("city_details");
                openTroops();
                tracking().changeScreen("Nationalflag");
                return true;
            });
}

void CityFlag::onBuildingsUp() {
    if (const Node* top = m_city.anchor("m_flagNode")) {
        Sprite* pole = CCLoadSprite::createSprite("flagpole.png");
        // Hung by its top, 60 above m_flagNode, the pole is stretched to 200 and ends 140 below
        // the node.
        pole->setAnchorPoint({0.5f, 1});
        pole->setScaleY(kPoleHeight / pole->getContentSize().height);
        pole->setPosition(top->getPosition() + Vec2(0, 60));
        m_city.getBatchNode()->addChild(pole, depthOfWalker(top->getPositionY() - kPoleHeight));
    }
    if (!m_city.isFreshStart() || !needsTutorial()) showFlag();
}

void CityFlag::showFlag() {
    hideFlag();
    const Node* top = m_city.anchor("m_flagNode");
    // A reference, so a country found below is kept in the player's record. That call only sends
    // it; the flag appears on a later call.
    std::string& country = player().countryFlag;
    // It is drawn when the server knows it too.
    if (country.empty()) {
        country = settings().getStringForKey("TheNationalFlag");
        if (country.empty()) country = CCDevice::getCountry();
        if (!country.empty()) (new SetCountryFlagCommand(country))->silently()->sendAndRelease();
    } else if (SpriteFrame* picture = top ? CCLoadSprite::loadNationalFlag(CCCommonUtils::changeChinaFlag(country), this) : nullptr) {
        Sprite* flag = CCFlagWaveSprite::create(picture);
        flag->setName("nationalFlag");
        flag->setAnchorPoint({});
        flag->setScale(60 / flag->getContentSize().height);
        flag->setPosition(top->getPosition());
        m_flag->addChild(flag);
    }
}

void CityFlag::raisingFlag() {
    constexpr float kRise = 4, kShine = 1.5f;
    showFlag();
    m_flag->stopAllActions();
    // -140 brings the flag's lower edge down to the pole's foot; the move to 0 ends with the flag
    // at the top.
    m_flag->setPositionY(60 - kPoleHeight);
    m_flag->runAction(Sequence::create(MoveTo::create(kRise, {}), CallAction::create([this] {
                                           if (!isInTutorial()) return;
                                           Node* shine = CCBLoadFile("FlagEffect", m_flag);
                                           shine->setScale(1.5f);
                                           if (const Node* top = m_city.anchor("m_flagNode")) shine->setPosition(top->getPosition());
                                           shine->runAction(Sequence::create(DelayTime::create(kShine),
                                                                             CallAction::create([] { tellGuide("raising_flag"); }),
                                                                             RemoveSelf::create()));
                                       })));
}

void CityFlag::moveToFlag() {
    m_city.onMoveToPos(1545, 2948, kMoveCentre, 1, 0.6f, true, true);
    // The guide is told after a delay of 1.1, not as soon as the camera sets off.
    m_step.once(1.1f, [] { tellGuide("moveto_flag"); });
}
