#include "survivorStrip.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "controller/exploration/ExploreQuestController.h"
#include "records/data.h"
#include "records/exploration/notices.h"
#include "view/tutorial/tutorial.h"

static void showEffect(Node* holder, int effect) {
    holder->removeAllChildren();
    if (effect != 0) icon(holder, fmt::format("personBuff{}.png", effect), 34);
}

// --- one of them

void ExploreSOSPersonCell::setData(int person) {
    m_person = person;
    const RescuedPeople* record = exploreQuests().survivor(person);
    m_tick.stop();
    if (!record) return;
    icon(m_PersonIcon, record->picture + ".png", 84);
    showEffect(m_flagIcon, record->effect);
    showTime();
    m_tick.every(1, [this] {
        showTime();
        const RescuedPeople* shown = exploreQuests().survivor(m_person);
        if (shown && shown->finishTime < data().getTimeStamp()) exploreQuests().removeSurvivor(m_person);
    });
}

void ExploreSOSPersonCell::showTime() {
    const RescuedPeople* record = exploreQuests().survivor(m_person);
    m_progressBar->setScaleX(record ? float(record->partLeft(data().getTimeStamp())) : 0);
}

// --- the strip

bool ExploreSOSPersonView::init() {
    if (!load("ExploreSOSPerson")) return false;
    m_showInfor->setVisible(false);
    m_list.make(m_listNode,
                {120, 120},
                [this](int place) {
                    if (place >= int(exploreQuests().survivors.size())) return;
                    refreshPersonInfor(m_showInfor->isVisible() ? 0 : exploreQuests().survivors[size_t(place)].id);
                    if (isInTutorial() && !isInNewGuide()) nextGuideStep();
                },
                {.horizontal = true});
    m_arrows.every(0.2f, [this] { showArrows(); });
    setSwallowsTouches(true);
    setTouchEnabled(true);
    reflushData();
    return true;
}

// What it tells of somebody lies over the missions, which don't hear a touch on it. One beside it closes it, and goes on to them.
bool ExploreSOSPersonView::onTouchBegan(Touch* touch, Event*) {
    if (!m_showInfor->isVisible() || isTouchInside(m_listNode, touch)) return false;
    if (isTouchInside(m_showInfor, touch)) return true;
    refreshPersonInfor(0);
    return false;
}

void ExploreSOSPersonView::showArrows() {
    const Node* content = m_list.table()->getContainer();
    const float left = content->getPositionX(), right = left + m_list.table()->getContentSize().width;
    m_moreLeft->setVisible(left < 0);
    m_moreRight->setVisible(right > m_listNode->getContentSize().width + 1);
}

Node* ExploreSOSPersonView::placeOf(int person) const {
    for (int place = 0; place < m_list.count(); ++place)
        if (ExploreSOSPersonCell* cell = m_list.cellAt(place); cell && cell->person() == person) return cell->picture();
    return nullptr;
}

void ExploreSOSPersonView::reflushData() {
    std::vector<int> people;
    for (const RescuedPeople& each : exploreQuests().survivors) people.push_back(each.id);
    m_tipsShow->setString(people.empty() ? lang("77330051") : "");
    m_list.show(int(people.size()), [this, people](ExploreSOSPersonCell* cell, int place) {
        cell->setData(people[size_t(place)]);
        cell->setSelected(people[size_t(place)] == m_chosen);
    });
    refreshPersonInfor(exploreQuests().survivor(m_chosen) ? m_chosen : 0);
}

void ExploreSOSPersonView::refreshPersonInfor(int person) {
    m_chosen = person;
    m_list.refresh();
    m_tick.stop();
    const RescuedPeople* record = exploreQuests().survivor(person);
    m_showInfor->setVisible(record);
    if (!record) return;
    icon(m_personIcon, record->picture + ".png", 96);
    m_name->setString(lang(record->name));
    m_desc->setString(lang(record->description));
    m_effectName->setString(record->value > 0 ? record->describeEffect() : "");
    showEffect(m_buffNode, record->effect);
    const auto showTime = [this] {
        const RescuedPeople* shown = exploreQuests().survivor(m_chosen);
        if (!shown) return refreshPersonInfor(0);
        const double now = data().getTimeStamp();
        m_timelabel->setString(written::countdown((long long)(std::max(0., shown->finishTime - now))));
        m_timeBar->setScaleX(float(shown->partLeft(now)));
    };
    showTime();
    m_tick.every(1, showTime);
}

void ExploreSOSPersonView::onClickOuster() {
    const auto sendAway = [person = m_chosen] { (new ExploreRescueCommand("refugeeLeave", person))->sendAndRelease(); };
    YesNoDialog::show2BtnsDiaLog(lang("77330065"), CallFunc::create(sendAway), nullptr, lang("77330067").c_str(), lang("77330068").c_str());
}
