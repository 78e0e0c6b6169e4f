#include "allianceKit.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/mail/MailController.h"
#include "controller/platform/SoundController.h"
#include "engine/scene/actions.h"
#include "records/data.h"

void playConfirmSound() { sounds().playEffects("ui_confirm"); }

void hintOfKind(const std::string& text, int kind) { CCCommonUtils::flyHint("", "", text, kind); }

bool isBarredByWar() { return isBarredByWar(CCCommonUtils::isKuaFuWangZhan); }
bool isBarredByWar(bool (*atWar)()) { return atWar() && (toast("79000005"), true); }

void writeMailTo(const std::string& name, const std::string& uid) { mails().openMailDialogViewFirst(name, uid); }

void showFoundingPrice(CCLabelVQ* label, Node* goldIcon) {
    const bool isFree = buildings().getMainCityLv() >= priceOf(AllianceCost::freeLevel);
    goldIcon->setVisible(!isFree);
    label->setString(isFree ? lang("115062")
                            : written::count(priceOf(AllianceCost::founding)) + "/" + lang("115241", priceOf(AllianceCost::freeLevel)));
    goldIcon->setPositionX(label->getPositionX() - label->getContentSize().width * label->getScaleX() / 2 - 18);
}

JoinConditions joinConditions(const AllianceInfo& alliance, bool isOpen) {
    return isOpen ? JoinConditions{alliance.castleRestriction, alliance.powerRestriction, alliance.monthlyCardRestriction == 1}
                  : JoinConditions{alliance.castleRestrictionN, alliance.powerRestrictionN, alliance.monthlyCardRestrictionN == 1};
}

std::string rankTitle(int rank, const std::string& ownName) {
    constexpr const char* keys[] = {"115171", "115100", "115101", "115102", "115103", "115104"};
    return ownName.empty() ? lang(keys[std::clamp(rank, 0, kLeaderRank)]) : ownName;
}

std::string rankBadge(int rank) { return fmt::format("icon_Alliance_0{}.png", std::clamp(rank, kLowestRank, kLeaderRank)); }

const AlliancePost& alliancePost(int post) {
    static constexpr AlliancePost posts[kPostCount] = {{"77000032", "alliance_icon_zhanshen.png"},
                                                       {"77000033", "alliance_icon_zhaoren.png"},
                                                       {"77000034", "alliance_icon_neizheng.png"},
                                                       {"77000035", "alliance_icon_waijiao.png"}};
    return posts[std::clamp(post, 1, kPostCount) - 1];
}

void AllianceFacts::bind(const Layout& layout) { BIND_MEMBERS(m_allianceIcon, m_nameTxt, m_leaderTxt, m_powerTxt, m_membersTxt, m_language); }

void AllianceFacts::show(const AllianceInfo& alliance, float flagHeight) {
    m_flag = AllianceFlagPar::in(m_allianceIcon, alliance.getAllianceIcon(), flagHeight);
    m_nameTxt->setString(nameWithTag(alliance.name, alliance.abbr));
    m_leaderTxt->setString(lang("115015", alliance.leaderName));
    m_powerTxt->setString(written::count(alliance.fightPower));
    m_membersTxt->setString(fmt::format("{}/{}", alliance.curMember, alliance.getSelfAllianceNum()));
    m_language->setString(lang(hasText(alliance.language) ? alliance.language : "115600"));
}

// --- fields

void NameCheck::examine(const std::string& text, bool isTag) {
    m_typed = text;
    if (const char* fault = isTag ? faultOfAllianceTag(text) : faultOfAllianceName(text)) return m_show({false, fault});
    if (text == m_asked) return m_show(m_answer);
    m_asked = text;
    m_show(m_answer = {});
    const auto answered = [this, text](Verdict verdict) {
        if (text != m_asked) return;
        m_answer = verdict;
        if (text == m_typed) m_show(verdict);
    };
    CommandBase* request = isTag ? static_cast<CommandBase*>(new CheckAllianceTagCommand(text)) : new CheckAllianceNameCommand(text);
    request->askAgain()
        ->then(m_owner,
               [=](const Dictionary& params) { answered(params.getInt("result") == 1 ? Verdict{false, "103932"} : Verdict{true}); })
        ->orElse(m_owner,
                 [=, this] {
                     answered({false, "103932"});
                     if (text == m_asked) m_asked.clear();  // it may be asked again
                 })
        ->sendAndRelease();
}

void showVerdict(Node* marks, NameCheck::Verdict verdict) {
    if (Node* cross = marks->getChildByTag(0)) cross->setVisible(verdict.fault);
    if (Node* tick = marks->getChildByTag(1)) tick->setVisible(verdict.isUsable);
}

// --- a lord's card

bool AllianceOneMembersCell::init() {
    if (!load("NewAllianceMemberCell", {general(100)})) return false;
    TapArea::over(m_clickNode, [this] {
        const CCSafeObject<Node> kept = this;
        playConfirmSound();
        // The list may be filled anew meanwhile.
        const Tapped tapped = m_tapped;
        if (const MemberRef member = m_member) tapped(*member, m_headIcon->convertToWorldSpace({}));
    });
    return true;
}

void AllianceOneMembersCell::showLord(AllianceInfoMember* lord, int rank, Tapped tapped) {
    m_member = lord;
    m_tapped = std::move(tapped);
    m_card->stopAllActions();
    m_card->setScale(1);
    m_clickNode->setName("lord:" + lord->name);
    PlayerHead::in(m_headIcon, faceOf(*lord), 116);
    m_nameTxt->setString(lord->name);
    m_powerValue->setString(written::count(lord->power));
    for (Node* plate : m_levelBgs->getChildren()) plate->setVisible(plate->getTag() == std::max(rank, kLowestRank));
    for (Node* holder : {m_titleFlag, m_rankFlag, m_marksNode}) holder->removeAllChildren();
}

void AllianceOneMembersCell::shrink() {
    m_member = nullptr;
    m_card->runAction(ScaleTo::create(kShrinkSeconds, 0.03f));
}

void AllianceOneMembersCell::setData(AllianceInfoMember* member, Tapped tapped) {
    showLord(member, member->rank, std::move(tapped));
    if (member->rank > kLowestRank) icon(m_titleFlag, rankBadge(member->rank), 52);
    if (member->officalType) icon(m_rankFlag, alliancePost(member->officalType).icon, 52);
    const bool isFellow = player().isInAlliance() && member->allianceId == player().getAllianceId();
    const bool isAway = member->rank != kApplicantRank && !member->online;
    m_offLineTime->setString(isAway     ? CCCommonUtils::getLanguageFormatTime(member->secondsAway())
                             : isFellow ? lang("115242")
                                        : lang("170387", member->mainCityLv));
    m_offLineTime->setColor(isFellow && !isAway ? palette::green : palette::dim);
    m_powerValue->setColor(member->online ? palette::amber : palette::bone);
    for (auto [isSet, frame] : {std::pair{member->isTodayLogin, "u_alliance_member_point01.png"},
                                {member->isOverXmlPoint, "u_alliance_member_point02.png"},
                                {member->isOverContributionPoint, "u_alliance_member_point03.png"}}) {
        if (!isSet) continue;
        Sprite* mark = CCLoadSprite::createSprite(frame);
        mark->setPositionX(25.f * m_marksNode->getChildren().size());
        m_marksNode->addChild(mark);
    }
}

void AllianceOneMembersCell::setStranger(AllianceInfoMember* lord, const std::string& secondLine, Tapped tapped) {
    showLord(lord, kLowestRank, std::move(tapped));
    m_offLineTime->setString(secondLine);
    m_offLineTime->setColor(palette::dim);
    m_powerValue->setColor(palette::amber);
}
