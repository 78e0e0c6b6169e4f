#include "QJHeroInfoCell.h"
#include "Ext/utils/written.h"
#include "controller/city/FunBuildController.h"
#include "controller/heroes/QJHeroController.h"
#include "controller/troops/TroopsController.h"
#include "engine/scene/child.h"
#include "records/data.h"
#include "records/heroes/HeroState.h"
#include "records/heroes/notices.h"

constexpr float kHeroCardSize = 100;

static const char* pictureOfState(HeroStateType state) {
    if (state == HERO_MARCH) return "leader_commom305.png";
    return state == HERO_CAPTURED || state == HERO_EXECUTED || state == HERO_CLONED ? "prison_common305.png" : nullptr;
}

bool QJHeroInfoCell::init(int kind) {
    m_kind = kind;
    return load("QJHeroInfoCell", {common(100), common(13), general(100)});
}

void QJHeroInfoCell::setData(const std::string& heroId, int level) {
    m_heroId = heroId;
    const HeroInfo* hero = ownHero(heroId);
    const char* state = hero && m_kind == kWithState ? pictureOfState(hero->getHeroState()) : nullptr;
    m_iconNode->removeAllChildren();
    if (hero || (m_kind == kWithName && !heroId.empty())) {
        const std::string picture = CCCommonUtils::getPropById(heroId, "pic");
        Sprite* portrait = picture.empty() ? CCLoadSprite::createSprite("dafaultHeroIcon.png")
                                           : CCLoadSprite::createSpriteWithDefault(picture + ".png", "dafaultHeroIcon.png");
        CCCommonUtils::setSpriteGray(portrait, state);
        for (Sprite* layer :
             {portrait, CCLoadSprite::createSprite(QJHeroController::getHeroQuality(hero ? hero->getRealQuality().tier : 0))})
            m_iconNode->addChild(CCCommonUtils::setSpriteMaxSize(layer, int(kHeroCardSize), true));
    }
    m_status->setVisible(state);
    if (state) CCLoadSprite::setTexture(m_status, state);
    setStar(hero ? hero->star : 0);
    m_nameNode->setVisible(m_kind == kWithName);
    m_editNode->setVisible(m_kind != kWithName);
    unselect();
    if (auto* name = childOf<Label>(m_nameNode, 1)) name->setString(lang(CCCommonUtils::getPropById(heroId, "name")));
    if (auto* label = childOf<Label>(m_nameNode, 2)) label->setString(level > 0 ? written::level(level) : "");
}

void QJHeroInfoCell::setStar(int count) {
    for (auto& star : m_starNode->getChildren()) star->setVisible(count-- > 0);
}

void QJHeroInfoCell::mark(bool chosen) {
    if (Node* mark = m_editNode->getChildByTag(2)) mark->setVisible(chosen);
}

void HeroPicker::readHeroes() {
    m_ids = heroes().getHeroIdList(false);
    if (buildings().getMainCityLv() < data().heroEntry) m_ids.clear();
    if (m_kind == QJHeroInfoCell::kOfHeroWindow && !m_ids.empty()) m_ids.push_back("");  // nobody
}

bool HeroPicker::make(Node* area, int kind, std::function<void(const std::string&)> tapped) {
    m_kind = kind;
    readHeroes();
    if (m_ids.empty()) return false;
    m_list.make(area, {112, 110}, [this, tapped](int index) { tapped(m_ids[index]); }, {.horizontal = true});
    m_observers.emplace(area).on(notice::heroesChanged, [this] { show(m_chosenId); });
    show("");
    return true;
}

void HeroPicker::show(const std::string& chosenId) {
    if (!m_list.table()) return;
    m_chosenId = chosenId;
    readHeroes();
    m_list.show(int(m_ids.size()), [this](QJHeroInfoCell* card, int index) {
        card->setKind(m_kind);
        card->setData(m_ids[index]);
        if (m_ids[index] == m_chosenId) card->select();
    });
}
