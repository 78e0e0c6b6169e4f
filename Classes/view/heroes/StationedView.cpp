// Who is posted in a building. The others' rows are compared with his.
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/screenOwner.h"
#include "Ext/notices.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/city/FunBuildController.h"
#include "controller/city/buildingBuffs.h"
#include "controller/platform/ECServiceNative.h"
#include "heroParts.h"
#include "records/city/notices.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "records/stages/StageState.h"

struct PostBonus {
    buildBuffDate now;
    std::optional<float> before;  // of the hero who is there
    bool counts = true;           // the chosen one is not the player's, or can't work there
};

class StationedCell : public LayoutCell<StationedCell> {
public:
    bool init() override { return load("OfficerStaCell"); }
    void setData(const PostBonus& bonus) {
        const auto& [name, value, isIncrease, isPercent, order] = bonus.now;
        const auto text = [&](float amount) {
            return isPercent ? fmt::format("{:.1f}%", std::abs(amount)) : written::count(std::llround(std::abs(amount)));
        };
        const char* sign = isIncrease ? "+" : "-";
        m_text1->setString(lang(name));
        m_num2->setString(sign + text(bonus.before.value_or(value)));
        const float more = value - bonus.before.value_or(value);
        m_num1->setString(std::abs(more) >= (isPercent ? 0.05f : 0.5f) ? (more > 0 ? "+" : "-") + text(more) : "");
        m_num2->setPositionX(getContentSize().width - (m_num1->getString().empty() ? 16 : 130));
        m_num1->setColor(!bonus.counts ? palette::dim : (more > 0) == isIncrease ? palette::green : palette::red);
    }

private:
    BIND_ALL(m_text1, m_num1, m_num2);
    CCSafeObject<CCLabelVQ> m_text1, m_num1, m_num2;
};

class StationedView : public ArcPopupBaseView, public GuidedHeroWindow {
public:
    static StationedView* create(int buildingId) { return make<StationedView>(buildingId); }
    using PopupBaseView::init;
    bool init(int buildingId) {
        constexpr int kLowerSpot = 5;
        m_buildingId = buildingId;
        if (!info() || !ArcPopupBaseView::init(kLowerSpot, 1) || !load("OfficerStationView", {common(13), general(100)})) return false;
        m_nameLabel->setString(lang(info()->name));
        m_prenum->setString(written::level(info()->level));
        m_capacityLab->setString(lang(isWall() ? "200604" : "200603"));
        m_strip.make(m_tabNode, [this](const std::string& id) { choose(id); });
        m_list.make(m_scrollNode, {m_scrollNode->getContentSize().width, 32});
        hudRecord().help = true;
        m_observers.on(notice::helpWanted, [] { CCCommonUtils::showSingleFAQ("45210"); });
        m_observers.on(notice::stationedHeroesChanged, [this] { choose(posted().empty() ? m_heroId : posted()); });
        m_observers.on(notice::heroesChanged, [this] { choose(m_heroId); });
        return true;
    }
    void onShown() override {
        setTitleName(lang("200602"));
        choose(m_heroId);
        m_strip.scrollTo(m_heroId);
    }
    void onNewLogin() override { choose(m_heroId); }
    Node* getGuideNode(const std::string&) override { return m_select_btn; }

protected:
    HudMode hudMode() const override { return HudMode::panel; }  // its title and the help button
    bool hasBackButton() const override { return false; }

private:
    BIND_ALL(m_nameLabel, m_prenum, m_capacityLab, m_tabNode, m_scrollNode, m_select_btn, onSelectReset);

    const FunBuildInfo* info() const { return buildings().getFunbuildById(m_buildingId); }
    bool isWall() const { return m_buildingId / 1000 == buildingTypes::kWall; }
    std::string posted() const { return buildings().getHeroIDByBuildId(m_buildingId); }

    // A prisoner's bonus waits for his return.
    bool canWork(const std::string& heroId) const {
        const HeroInfo* hero = ownHero(heroId);
        return hero && (isWall() ? hero->getHeroState() == HERO_FREE : hero->isAvailable());
    }

    std::string firstChoice() const {
        constexpr const char* kForNewcomers = "240049";
        if (m_strip.ids().empty()) return "";
        return stageState().towerDefenseInfo.isNewState ? kForNewcomers : m_strip.ids().front();
    }

    void choose(const std::string& heroId) {
        if (!info()) return;
        m_heroId = !heroId.empty() ? heroId : posted();
        if (m_heroId.empty()) m_heroId = firstChoice();
        m_strip.show(m_heroId, [this](const std::string& id) {
            return id == posted() ? 1 : buildings().getFunbuildByHeroId(toInt(id)) ? 2 : 0;
        });
        const HeroInfo* hero = ownHero(m_heroId);
        const auto rows = buildings().getBuffBybuildId(m_buildingId, m_heroId),
                   before = buildings().getBuffBybuildId(m_buildingId, canWork(posted()) ? posted() : "0");
        std::vector<PostBonus> bonuses;
        for (size_t i = 0; i < rows.size(); ++i)
            bonuses.push_back({rows[i], i < before.size() ? std::optional(before[i].value) : std::nullopt, canWork(m_heroId)});
        m_list.show(bonuses);
        CCCommonUtils::setButtonSprite(m_select_btn, hero && m_heroId == posted() ? "btn_dark.png" : "btn_green.png");
        CCCommonUtils::setButtonTitle(m_select_btn, lang(!hero ? "200538" : m_heroId == posted() ? "108725" : "200505").c_str());
        if (hero && hero->getHeroState() == HERO_CAPTURED && m_heroId != m_warned) toast("200607");
        m_warned = m_heroId;
    }

    void onSelectReset() {
        if (!info()) return;
        tellGuide("StationedView_choose");
        if (!ownHero(m_heroId)) return void(openSourcesOf(m_heroId));
        if (m_heroId == posted()) {
            popups().waitForPause();  // it then posts him again
            return void((new CancelHeroCMD(info()->uuid))->withSpinner()->sendAndRelease());
        }
        (new StationHeroCMD(info()->uuid, m_heroId))->withSpinner()->sendAndRelease();
        constexpr int kFirstPost = 25;
        if (stageState().towerDefenseInfo.isNewState) CCCommonUtils::recordQHLog(kFirstPost, "");
        closeSelf();
    }

    int m_buildingId = 0;
    std::string m_heroId, m_warned;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_prenum, m_capacityLab;
    CCSafeObject<Node> m_tabNode, m_scrollNode;
    CCSafeObject<ControlButton> m_select_btn;
    HeroStrip m_strip;
    ListOf<StationedCell> m_list;
    Observers m_observers{this};
};

PopupBaseView* openStationed(int buildingId) { return asPanel(StationedView::create(buildingId)); }
