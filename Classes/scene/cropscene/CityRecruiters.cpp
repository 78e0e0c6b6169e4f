#include "CityRecruiters.h"
#include "CityFolk.h"
#include "Ext/CCLoadSprite.h"
#include "commands/core/smallCommands.h"
#include "controller/alliance/AllianceManager.h"
#include "controller/platform/SoundController.h"
#include "records/alliance/AllianceInfo.h"
#include "records/alliance/notices.h"
#include "records/data.h"
#include "view/alliance/AllianceFlagPar.h"
#include "view/alliance/alliance.h"

CityRecruiters::CityRecruiters(DozizedoScene& city) : CityPart(city) {
    m_observers.on(notice::allianceJoined, [this] {
        for (auto& recruiter : m_recruiters)
            if (recruiter) recruiter.get()->removeFromParent();
        m_recruiters.clear();
    });
    m_observers.on(notice::allianceLeft, [this] { onBuildingsUp(); });
}

void CityRecruiters::onBuildingsUp() {
    auto showThem = [this](const Dictionary& reply) {
        if (isRunning()) initAllianceMC(reply);
    };
    (new GetWelcomeInfoCommand)->then(live(this, showThem))->sendAndRelease();
}

void CityRecruiters::initAllianceMC(const Dictionary& reply) {
    constexpr struct {
        const char* post;
        Vec2 way;
    } beats[] = {
        {"m_PatrolsAlliance", {210, 60}},
        {"m_PatrolsAlliance1", {280, -200}},
        {"m_PatrolsAlliance2", {320, -200}},
    };
    const Array* alliances = reply.getArray("allianceList");
    if (player().isInAlliance() || reply.getInt("showType") != 2 || !alliances) return;
    CCLoadSprite::autoDoResourceByCommonIndex(111, this);
    for (size_t i = 0; i < std::min(alliances->count(), std::size(beats)); ++i) {
        const Node* post = m_city.anchor(beats[i].post);
        const CCSafeObject<Dictionary> alliance = alliances->getDictionary(i);
        if (!post || !alliance) continue;
        Person* recruiter = m_city.part<CityFolk>().addPerson(post->getPosition(), {beats[i].way, -beats[i].way}, true);
        recruiter->setName("recruiter");
        recruiter->onSetType(int(i));
        m_recruiters.emplace_back(recruiter);
        recruiter->setPersonScale(0.8f);
        const std::string symbol = alliance->getString("icon");
        if (Node* flag = AllianceFlagPar::create((symbol.empty() ? "Sun" : symbol) + ".png")) {
            flag->setPosition(10, 80);
            flag->setScale(0.8f);
            recruiter->addChild(flag, 1, 123);
        }
        m_city.onTap(TapRank::people, [recruiter = WeakObject<Node>(recruiter), alliance](Touch* touch) {
            if (!recruiter || !recruiter.get()->isRunning()) return false;
            if (!Rect({-50, -20}, {110, 170}).containsPoint(recruiter.get()->convertTouchToNodeSpace(touch))) return false;
            sounds().playEffects("ui_confirm");
            openAlliancePage(AllianceInfo::create(*alliance));
            return true;
        });
    }
}
