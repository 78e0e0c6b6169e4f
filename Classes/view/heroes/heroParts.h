#pragma once
// What the heroes' windows are made of.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "controller/heroes/QJHeroController.h"
#include "engine/base/convert.h"
#include "heroes.h"
#include "records/items/notices.h"
#include "view/kit/kit.h"

Color3B heroTierColor(int tier);
void showStars(Node* holder, int stars, float size = 26);  // in a row, around the holder's middle
std::string jobPicture(const HeroConfig& hero);
bool comesWithMonthCard(const HeroConfig& hero);
const char* giftOf(const HeroConfig& hero);   // the text that names what he comes with
std::string packOf(const std::string& hero);  // the one on sale that holds him, for certain or by chance; empty: none
int jobOf(const HeroConfig& hero);            // 1 attacker, 2 defender, 3 controller, 4 supporter; 0: none

// The heroes that the player has, a page each. A swipe or an arrow turns to the next, and all windows that show one follow.
class HeroCarousel : public Touchable<Node> {
public:
    // In an area whose height the portrait fills. An arrow that leads nowhere is hidden.
    static HeroCarousel* in(Node* area, ControlButton* left, ControlButton* right, const std::string& heroId);
    // Of others, round and round; no other window follows.
    static HeroCarousel* ofAll(Node* area, ControlButton* left, ControlButton* right, const std::vector<std::string>& ids);
    const std::string& heroId() const { return m_heroId; }
    std::function<void()> turned;  // another hero is shown
    void turn(int steps);

    bool onTouchBegan(Touch* touch, Event*) override;
    void onTouchEnded(Touch* touch, Event*) override;

private:
    static HeroCarousel* make(Node* area, ControlButton* left, ControlButton* right, const std::vector<std::string>& ids);
    void show(const std::string& heroId, int from);
    bool m_wraps = false;
    std::vector<std::string> m_ids;
    std::string m_heroId;
    CCSafeObject<ControlButton> m_left, m_right;
    CCSafeObject<Node> m_page;
    Observers m_observers{this};
};

// Picture, name and value of one of his attributes, and a gain.
struct HeroAttributeLine {
    int attribute = 0, value = 0, gain = 0;
    float share = -1, nextShare = 0;  // of a bar behind them; below 0: none
};
class HeroAttributeRow : public TableViewCell {
public:
    static HeroAttributeRow* create() { return createNode<HeroAttributeRow>(); }
    void setCellSize(Size size);
    void setData(const HeroAttributeLine& line);

private:
    CCSafeObject<Node> m_picNode;
    CCSafeObject<Scale9Sprite> m_nextBar, m_bar;
    CCSafeObject<CCLabelVQ> m_name, m_value, m_gain;
    float m_barWidth = 0;
};
std::vector<HeroAttributeLine> attributesOf(const HeroInfo& hero);
// Rows share the area's height, on tall screens too.
void makeAttributeList(ListOf<HeroAttributeRow>& list, Node* area, int rows, int columns = 1);

// A skill with its level; a tap tells what it does, now and with more stars.
class NewHeroSkillCell : public Node {
public:
    static NewHeroSkillCell* create(const std::string& skill, int quality, int star, const HeroConfig& hero, float size = 78);
};
// A row of them from the holder's left.
void showSkills(Node* holder, const std::vector<std::string>& skills, const HeroConfig& hero, int quality, int star, float gap = 108);
std::string skillText(const std::string& skill, int star);  // what its record of that many stars says

// Where somebody keeps a hero of the player, and for how long.
class CaptorPanel : public Node, public LayoutView {
public:
    static CaptorPanel* in(Node* holder, const HeroInfo& hero);
    using Node::init;
    bool init(const HeroInfo& hero);

private:
    BIND_ALL(m_iconNode, m_leaderName, m_posText, m_progress, m_timeTxt, m_goBtn, onPosClick);
    void onPosClick();
    CCSafeObject<ControlButton> m_goBtn;
    CCSafeObject<Node> m_iconNode, m_progress;
    CCSafeObject<CCLabelVQ> m_leaderName, m_posText, m_timeTxt;
    int m_point = 0;
    Countdown m_left{this};
};

// A hero in a strip: his picture, and whether he is free.
class HeroItemCell : public LayoutCell<HeroItemCell> {
public:
    bool init() override { return load("HeroItemCell", {common(13), general(100)}); }
    void setData(const std::string& heroId, bool selected, int postedAt = 0);  // 1 here, 2 in another building

    // --- for features to come; nobody uses these yet
    const std::string& getHeroId() const { return m_heroId; }

private:
    BIND_ALL(m_nodeIcon, m_selected_flag, m_select_spr, m_unselect_spr, m_statusSpr, m_statuslable, m_stationTip, m_stationTip2);
    std::string m_heroId;
    CCSafeObject<Node> m_nodeIcon, m_selected_flag, m_select_spr, m_unselect_spr, m_stationTip, m_stationTip2;
    CCSafeObject<Sprite> m_statusSpr;
    CCSafeObject<CCLabelVQ> m_statuslable;
};

// The strip itself: own heroes first, then those that can be won.
class HeroStrip {
public:
    void make(Node* area, std::function<void(const std::string& heroId)> chosen);
    void show(const std::string& selected, const std::function<int(const std::string& heroId)>& postedAt = nullptr);
    void scrollTo(const std::string& heroId);
    const std::vector<std::string>& ids() const { return m_ids; }

private:
    std::vector<std::string> m_ids;
    ListOf<HeroItemCell> m_list;
};
