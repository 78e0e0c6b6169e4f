#include "heroParts.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/ToastView.h"
#include "Ext/GUI/touchTests.h"
#include "Ext/utils/written.h"
#include "controller/world/WorldController.h"
#include "controller/world/WorldMap.h"
#include "engine/scene/actions.h"
#include "records/data.h"
#include "records/heroes/notices.h"

Color3B heroTierColor(int tier) {
    constexpr Color3B colors[] = {{255, 255, 255}, {64, 185, 127}, {81, 162, 202}, {204, 96, 217}, {203, 122, 81}, {254, 222, 150}};
    return colors[tier >= 0 && tier <= 5 ? tier : 0];
}

void showStars(Node* holder, int stars, float size) {
    holder->removeAllChildren();
    stars = std::clamp(stars, 0, kTopStar);
    for (int i = 0; i < stars; ++i) {
        Sprite* star = CCLoadSprite::createSprite("star.png");
        CCCommonUtils::setSpriteMaxSize(star, int(size), true);
        star->setPosition(Vec2(holder->getContentSize()) / 2 + Vec2((i - (stars - 1) / 2.f) * size * 0.95f, 0));
        holder->addChild(star);
    }
}

bool comesWithMonthCard(const HeroConfig& hero) { return hero.id == "240037"; }

const char* giftOf(const HeroConfig& hero) { return comesWithMonthCard(hero) ? "100900" : "190984"; }

int jobOf(const HeroConfig& hero) { return toInt(CCCommonUtils::getPropById(hero.turret, "towerType")); }

std::string jobPicture(const HeroConfig& hero) {
    constexpr int numbers[] = {2, 2, 3, 5, 6};
    const int job = jobOf(hero);
    return fmt::format("Gk_icon_{}.png", numbers[job >= 0 && job <= 4 ? job : 0]);
}

// --- the carousel

HeroCarousel* HeroCarousel::make(Node* area, ControlButton* left, ControlButton* right, const std::vector<std::string>& ids) {
    auto* carousel = createNode<HeroCarousel>();
    carousel->setContentSize(area->getContentSize());
    carousel->setName("m_tabHeroView");
    carousel->m_ids = ids;
    carousel->m_left = left;
    carousel->m_right = right;
    area->addChild(carousel);
    carousel->setTouchEnabled(true);
    return carousel;
}

HeroCarousel* HeroCarousel::in(Node* area, ControlButton* left, ControlButton* right, const std::string& heroId) {
    HeroCarousel* carousel = make(area, left, right, heroes().getHaveHeroIdlist());
    carousel->show(heroId, 0);
    carousel->m_observers.on(notice::heroShown, [carousel](String* id) {
        if (id->getCString() != carousel->m_heroId) carousel->show(id->getCString(), 0);
    });
    return carousel;
}

HeroCarousel* HeroCarousel::ofAll(Node* area, ControlButton* left, ControlButton* right, const std::vector<std::string>& ids) {
    HeroCarousel* carousel = make(area, left, right, ids);
    carousel->m_wraps = true;
    carousel->show(ids.front(), 0);
    return carousel;
}

void HeroCarousel::turn(int steps) {
    const int count = int(m_ids.size());
    int index = int(std::ranges::find(m_ids, m_heroId) - m_ids.begin()) + steps;
    if (m_wraps) index = (index + count) % count;
    if (index < 0 || index >= count || m_ids[index] == m_heroId) return;
    show(m_ids[index], steps > 0 ? 1 : -1);
    if (!m_wraps) postNotification(notice::heroShown, String::create(m_heroId));
}

void HeroCarousel::show(const std::string& heroId, int from) {
    m_heroId = heroId;
    const int count = int(m_ids.size()), index = int(std::ranges::find(m_ids, heroId) - m_ids.begin());
    m_left->setVisible(m_wraps ? count > 1 : index > 0 && index < count);
    m_right->setVisible(m_wraps ? count > 1 : index + 1 < count);

    const Size area = getContentSize();
    const auto slide = [&](Node* page, float to) { page->runAction(EaseSineOut::create(MoveTo::create(0.2f, {to, 0}))); };
    if (m_page) {
        m_page->stopAllActions();
        if (from) m_page->runAction(Sequence::create(MoveTo::create(0.2f, {-from * area.width, 0}), RemoveSelf::create()));
        else m_page->removeFromParent();
    }
    m_page = Node::create();
    Sprite* bust = CCLoadSprite::createSpriteWithDefault(CCCommonUtils::getHeroBustPicById(heroId), "default_bust.png");
    const Size drawn = bust->getContentSize();
    bust->setScale(std::min(area.width / std::max(1.f, drawn.width), area.height / std::max(1.f, drawn.height)));
    bust->setAnchorPoint({0.5f, 0});
    bust->setPosition(area.width / 2, 0);
    m_page->addChild(bust);
    m_page->setPosition(from * area.width, 0);
    addChild(m_page);
    if (from) slide(m_page, 0);
    if (turned) turned();
}

bool HeroCarousel::onTouchBegan(Touch* touch, Event*) { return isNodeVisible(this) && isTouchInside(this, touch) && !isClosing(this); }

void HeroCarousel::onTouchEnded(Touch* touch, Event*) {
    const float way = touch->getLocation().x - touch->getStartLocation().x;
    if (std::abs(way) >= getContentSize().width / 4) turn(way < 0 ? 1 : -1);
}

// --- attributes

void HeroAttributeRow::setCellSize(Size size) {
    setContentSize(size);
    const float middle = size.height / 2;
    addPlate(this, "list_cell_bg1.png", {{2, 2}, {size.width - 4, size.height - 4}});
    m_barWidth = size.width - 12;
    m_nextBar = addPlate(this, "progress_bg.png", {{6, 4}, {m_barWidth, 6}});
    m_nextBar->setColor(palette::green);
    m_bar = addPlate(this, "progress_blue.png", {{6, 4}, {m_barWidth, 6}});
    addChild(m_picNode = Node::create());
    m_picNode->setPosition(22, middle);
    m_name = addText(this, "m_nameLabel", {42, middle}, {.font = 20, .color = palette::dim, .max = size.width * 0.42f});
    m_value = addText(this, "m_valueLabel", {size.width - 72, middle}, {.font = 22, .anchor = 1});
    m_gain = addText(this, "m_gainLabel", {size.width - 10, middle}, {.font = 20, .color = palette::green, .anchor = 1, .max = 60});
}

void HeroAttributeRow::setData(const HeroAttributeLine& line) {
    icon(m_picNode, fmt::format("attr_{}.png", line.attribute), 28);
    m_name->setString(lang(QJHeroController::getHeroAttributeName(line.attribute)));
    m_value->setString(written::count(line.value));
    m_gain->setString(line.gain > 0 ? "+" + written::count(line.gain) : "");
    m_value->setPositionX(getContentSize().width - (line.gain > 0 ? 72 : 12));
    for (auto& [bar, share] : {std::pair(&m_nextBar, line.nextShare), {&m_bar, line.share}}) {
        (*bar)->setVisible(line.share >= 0);
        (*bar)->setScaleX(std::clamp(share, 0.f, 1.f));
    }
}

void makeAttributeList(ListOf<HeroAttributeRow>& list, Node* area, int rows, int columns) {
    const Size size = area->getContentSize();
    list.make(area, {size.width / columns, std::clamp(std::floor(size.height / rows), 31.f, 56.f)}, nullptr, {.columns = columns});
}

std::vector<HeroAttributeLine> attributesOf(const HeroInfo& hero) {
    const HeroConfig& config = heroConfig(hero.heroId);
    std::vector<HeroAttributeLine> lines;
    for (int id : config.attributes) {
        if (lines.size() == 8) break;
        lines.push_back({id, config.attribute(id, std::min(hero.heroLevel, config.topLevel), hero.quality, hero.star)});
    }
    return lines;
}

// --- skills

// "5_10": up to three values.
static std::string withValues(const std::string& key, const std::string& values) {
    auto parts = CCCommonUtils::splitString(values, "_");
    parts.resize(3);
    return lang(key, parts[0], parts[1], parts[2]);
}

std::string skillText(const std::string& skill, int star) {
    const std::string level = fmt::format("{}{:02}", skill, std::clamp(star, 0, kTopStar) + 1);
    const std::string text = CCCommonUtils::getPropById(level, "description");
    const auto values = CCCommonUtils::splitString(CCCommonUtils::getPropById(level, "des_para"), ";");
    if (text.empty()) return lang(CCCommonUtils::getPropById(skill, "description"));
    return values.empty() ? lang(text) : withValues(text, values[std::min<size_t>(star, values.size() - 1)]);
}

// What each star makes of it: "7%  9%  11%".
static std::string valuesByStar(const std::string& skill) {
    const std::string level = skill + "01", unit = CCCommonUtils::getPropById(level, "value_type") == "1" ? "%" : "";
    const auto values = CCCommonUtils::splitString(CCCommonUtils::getPropById(level, "des_para"), ";");
    std::string text;
    for (size_t i = 1; i < values.size(); ++i)
        text += fmt::format("{}{}{}", i > 1 ? "  " : "", values[i].substr(0, values[i].find('_')), unit);
    return text;
}

NewHeroSkillCell* NewHeroSkillCell::create(const std::string& skill, int quality, int star, const HeroConfig& hero, float size) {
    auto* cell = createNode<NewHeroSkillCell>();
    const bool isOpen = hero.opens(skill, quality), isActive = CCCommonUtils::getPropById(skill, "type") == "2";
    cell->setName(skill);
    Node* picture = Node::create();
    cell->addChild(picture);
    Sprite* sprite = icon(picture, CCCommonUtils::getIcon(skill), size);
    CCCommonUtils::setSpriteGray(sprite, !isOpen);
    if (!isOpen) {
        Sprite* lock = CCLoadSprite::createSprite("new_lock_105.png");
        cell->addChild(CCCommonUtils::setSpriteMaxSize(lock, int(size * 0.45f), true));
    }
    const HeroInfo* own = ownHero(hero.id);
    const float font = std::clamp(size * 0.26f, 16.f, 24.f);
    addText(cell, "m_skill_lv", {size / 2 - 6, font / 2 + 4 - size / 2}, {.font = font, .anchor = 1})
        ->setString(std::to_string(own ? own->getSkillLevel(skill) : 1));
    const int opening = hero.openingOf(skill);
    std::string note = isActive ? lang("118000") : "";
    if (!isOpen) note = opening >= 1 && opening <= 5 ? lang(std::to_string(192010 + opening)) : "";
    addText(cell,
            "m_skillTypeLabel",
            {0, -size / 2 - 12},
            {.font = 18, .color = isOpen ? palette::amber : palette::dim, .anchor = 0.5f, .max = size + 26})
        ->setString(note);
    TapArea::over(cell, {{-size / 2, -size / 2}, {size, size}}, [cell, skill, star, size] {
        const std::string stars = valuesByStar(skill);
        ToastView* tip = showTipAt(cell,
                                   size,
                                   skill,
                                   lang(CCCommonUtils::getPropById(skill, "name")),
                                   skillText(skill, star) + (stars.empty() ? "" : "\n" + lang("192053") + " " + stars));
        if (tip) tip->setSwallowsTouches(false);  // a tap beside it may ask about the next skill
    });
    return cell;
}

void showSkills(Node* holder, const std::vector<std::string>& skills, const HeroConfig& hero, int quality, int star, float gap) {
    holder->removeAllChildren();
    float x = gap / 2;
    for (const std::string& skill : skills) {
        auto* cell = NewHeroSkillCell::create(skill, quality, star, hero);
        cell->setPosition(x, holder->getContentSize().height / 2 + 8);
        x += gap;
        holder->addChild(cell);
    }
}

// --- the captor

CaptorPanel* CaptorPanel::in(Node* holder, const HeroInfo& hero) {
    auto* panel = make<CaptorPanel>(hero);
    holder->removeAllChildren();
    holder->addChild(panel);
    return panel;
}

bool CaptorPanel::init(const HeroInfo& hero) {
    if (!Node::init() || !load("HeroCaptor", {common(13)})) return false;
    PlayerHead::in(m_iconNode, {.uid = hero.ownerUid, .name = hero.ownerName, .pic = hero.ownerPic, .picVer = hero.ownerPicVer}, 84);
    m_leaderName->setString(hero.ownerName);
    m_point = hero.ownerPoint;
    const Vec2 point = WorldController::getPointByIndex(m_point);
    m_posText->setString(m_point > 0 ? lang("105521", int(point.x), int(point.y)) : lang("captor_hidden"));
    m_goBtn->setVisible(m_point > 0);
    const double whole = hero.cdTime / 1000, end = hero.captureTime > 0 ? data().changeTime((hero.captureTime + hero.cdTime) / 1000) : 0;
    const auto show = [this, whole](int left) {
        m_progress->setScaleX(whole > 0 ? float(1 - std::min(1., left / whole)) : 1);  // a full bar when nobody knows
        m_timeTxt->setString(written::countdown(left));
    };
    show(0);
    if (end > 0) m_left.start(show, end);
    return true;
}

void CaptorPanel::onPosClick() {
    const int point = m_point;
    closeAllWindows();
    showOnWorldMap(placeAt(point));
}

// --- the strip

static std::pair<const char*, const char*> stateSign(HeroStateType state) {
    switch (state) {
        case HERO_FREE: return {"free_common305.png", "200525"};
        case HERO_MARCH: return {"leader_commom305.png", "200526"};
        case HERO_CAPTURED: return {"prison_common305.png", "200528"};
        case HERO_EXECUTED: return {"death_common305.png", "200530"};
        case HERO_CLONED: return {"revival_common305.png", "200529"};
        default: return {"", ""};
    }
}

void HeroItemCell::setData(const std::string& heroId, bool selected, int postedAt) {
    m_heroId = heroId;
    setName("hero" + heroId);
    const HeroInfo* hero = ownHero(heroId);
    Sprite* portrait = icon(m_nodeIcon, heroConfig(heroId).pic + ".png", 90);
    CCCommonUtils::setSpriteGray(portrait, !hero);
    for (Node* mark : {m_selected_flag.get(), m_select_spr.get()}) mark->setVisible(selected);
    m_unselect_spr->setVisible(!selected);
    const auto [sign, text] = hero ? stateSign(hero->getHeroState()) : std::pair("resetUnlockIcon.png", "200540");
    m_statusSpr->setVisible(*sign);
    if (*sign) CCLoadSprite::setTexture(m_statusSpr, sign);
    m_statuslable->setString(*text && !postedAt ? lang(text) : "");  // his post says more
    m_stationTip->setVisible(postedAt == 1);
    m_stationTip2->setVisible(postedAt == 2);
}

// A choice shows the strip anew, so it gets its own copy of the id.
void HeroStrip::make(Node* area, std::function<void(const std::string& heroId)> chosen) {
    m_ids = heroes().getHeroIdList(true);
    m_list.make(area, {112, area->getContentSize().height}, [this, chosen](int i) { chosen(std::string(m_ids[i])); }, {.horizontal = true});
}

void HeroStrip::show(const std::string& selected, const std::function<int(const std::string& heroId)>& postedAt) {
    m_ids = heroes().getHeroIdList(true);
    m_list.show(int(m_ids.size()), [this, selected, postedAt](HeroItemCell* cell, int i) {
        cell->setData(m_ids[i], m_ids[i] == selected, postedAt ? postedAt(m_ids[i]) : 0);
    });
}

void HeroStrip::scrollTo(const std::string& heroId) {
    if (const auto found = std::ranges::find(m_ids, heroId); found != m_ids.end())
        m_list.scrollTo(std::max(0, int(found - m_ids.begin()) - 2), false);
}
