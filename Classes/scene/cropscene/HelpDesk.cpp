#include "HelpDesk.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/serviceSettings.h"
#include "controller/chat/ChatServiceNative.h"
#include "controller/platform/ECServiceNative.h"
#include "controller/platform/GATrackingController.h"
#include "controller/platform/SoundController.h"
#include "records/data.h"
#include "special/SpeBuild.h"
#include "view/kit/kit.h"
#include "view/tutorial/tutorial.h"

HelpDesk::HelpDesk(DozizedoScene& city) : CityPart(city) {}
HelpDesk::~HelpDesk() = default;

static bool hasSupport() { return !service::text("supportDomain").empty(); }

void HelpDesk::onBuildingsUp() {
    m_desk = SpeBuild::standOn(m_city, specialIds::kHelpDesk, m_city.anchor("m_questNPC"));
    if (!m_desk) return;
    m_offer = CCLabelVQ::create("", 20, {180, 0}, TextHAlignment::center);
    m_offer->setFntFile("Arial_Bold.fnt");  // black needs no border
    m_offer->setName("helpOffer");
    m_offer->setAnchorPoint(kAnchorMiddle);
    m_offer->setColor({0, 0, 0});
    if (Node* holder = m_desk->member("m_guideHelp")) holder->addChild(m_offer);
    typeOffer(0);
    m_city.onTap(TapRank::signs, [this](Touch* touch) {
        for (Node* area :
             {m_desk->getGuideNode(), m_desk->member("m_tipsHelpBg"), m_desk->member("m_elvaChatNode"), m_city.anchor("m_desNode1")})
            if (area && area->isVisible() && isTouchInside(area, touch)) {
                onElvaChatClick();
                return true;
            }
        return false;
    });
}

// Letter by letter; the whole offer stands for two seconds, and comes again after ten.
void HelpDesk::typeOffer(int letters) {
    const std::string whole = lang("101230") + lang("101231"), typed = CCCommonUtils::subStrByUtf8(whole, 0, letters);
    const bool shown = letters > 0 && hasSupport() && !isInNewGuide();
    for (const char* name : {"m_tipsHelpBg", "m_tipsHelpBg2", "m_guideHelp"})
        if (Node* piece = m_desk->member(name)) piece->setVisible(shown);
    if (shown) m_offer->setString(typed);
    if (typed == whole) m_typing.once(2, [this] { typeOffer(0); });
    else m_typing.once(letters == 0 && !m_offer->getString().empty() ? 10 : 0.2f, [this, letters] { typeOffer(letters + 1); });
}

void HelpDesk::onElvaChatClick() {
    sounds().playEffects("ui_confirm");
    m_desk->timelines()->runAnimationsForSequenceNamed("Default");
    m_desk->onElvaChatBtnClick();
    data().supportMessageFlag = 0;
    if (!hasSupport()) return toast("E100008");
    auto openAliceBot = [] {
        data().supportViewOpened = true;
        ECServiceNative::showElva(player().name, player().uid, player().serverId, data().parseRegisterId, "1", supportConfig(true));
    };
    auto openHelpShift = [] { CCCommonUtils::showHelpShiftFAQ(0); };
    if (!data().aiServiceSwitch) openHelpShift();
    else if (!ChatServiceNative::enableChatBot) openAliceBot();
    else
        YesNoDialog::open({.text = lang("170140"),
                           .ok = lang("170142"),
                           .cancel = lang("170141"),
                           .hasCancel = true,
                           .yes = CallFunc::create(openAliceBot),
                           .no = CallFunc::create(openHelpShift),
                           .offersTwoWays = true});
    tracking().changeScreen("HnSBoard");
}

void HelpDesk::onTick(int count) {
    if (count % 2 != 0 || !m_desk || data().supportMessageFlag != 1) return;
    data().supportMessageFlag = 2;
    m_desk->showElvaChat();
}
