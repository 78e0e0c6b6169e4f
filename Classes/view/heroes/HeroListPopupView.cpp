// All heroes as cards. A tap opens one's own, recruits one that may come, or tells where what he needs is found.
#include "Ext/GUI/screenOwner.h"
#include "Ext/utils/written.h"
#include "commands/heroes/HeroCommands.h"
#include "controller/items/ToolController.h"
#include "heroParts.h"
#include "records/data.h"
#include "records/heroes/notices.h"
#include "view/payment/paymentWindows.h"

PopupBaseView* openRecruitCommander();

using HeroTap = std::function<void(const std::string& heroId)>;

class HeroListCell : public Node, public LayoutView {
public:
    static HeroListCell* create() { return make<HeroListCell>(); }
    bool init() override {
        if (!Node::init() || !load("HeroListCell", {common(13), general(100)})) return false;
        TapArea::over(m_clickArea, [this] { m_tapped(m_heroId); });
        m_observers.on(notice::heroTips, [this] { addTipNode(); });
        return true;
    }
    const std::string& getHeroId() const { return m_heroId; }

    void setData(const std::string& heroId, const HeroTap& tapped) {
        m_tapped = tapped;
        m_heroId = heroId;
        setName("hero" + heroId);
        const HeroInfo* hero = ownHero(heroId);
        const HeroConfig& config = heroConfig(heroId);
        const int tier = hero ? hero->getRealQuality().tier : 0;
        const auto gray = [&](Sprite* sprite) { CCCommonUtils::setSpriteGray(sprite, !hero); };
        const std::string picture = fmt::format("new{}.png", config.pic);
        const bool isThere = CCLoadSprite::getSF(picture);
        if (!isThere) CCLoadSprite::loadResource(picture);  // tells the log what is missing
        gray(icon(m_iconNode, isThere ? picture : "dafaultHeroIcon.png", 106));
        gray(icon(m_towerTypeNode, fmt::format("td_tower_{}.png", jobOf(config)), 42));
        CCLoadSprite::setTexture(m_iconBg, QJHeroController::getHeroQuality(tier, QJHeroController::Frame::tall));
        m_nameLabel->setString(lang(config.name));
        m_nameLabel->setColor(hero ? heroTierColor(tier) : palette::bone);
        m_lvLabel->setString(hero ? written::level(hero->heroLevel) : "");
        showStars(m_starNode, hero ? hero->star : 0, 22);
        m_recruitNode->setVisible(hero);
        m_unrecruitNode->setVisible(!hero);
        if (!hero) showProgress(config);
        addTipNode();
    }

private:
    BIND_ALL(m_itemNode, m_iconBg, m_iconNode, m_towerTypeNode, m_nameLabel, m_starNode, m_recruitNode, m_lvLabel, m_unrecruitNode,
             m_composeSprite, m_starSprite, m_progress, m_cardNumLabel, m_progresshighlight, m_tipNode, m_clickArea);

    void showProgress(const HeroConfig& config) {
        m_composeSprite->setVisible(config.way == HeroConfig::kByShards);
        m_starSprite->setVisible(config.way == HeroConfig::kByStars);
        const bool isGift = config.way == HeroConfig::kByGift, byStars = config.way == HeroConfig::kByStars;
        const int need = isGift ? 1 : byStars ? config.starsNeeded : config.shards.count;
        const int held = isGift ? 0 : byStars ? std::min(heroState().stars, need) : tools().getToolInfoById(config.shards.item).getCNT();
        m_progress->setScaleX(shareOf(held, need));
        m_cardNumLabel->setString(isGift ? lang(giftOf(config)) : fmt::format("{}/{}", held, need));
        m_progresshighlight->setVisible(held >= need);
    }

    void addTipNode() {
        m_tipNode->setVisible(heroes().checkCanLevelUp(m_heroId) || heroes().checkCanAdvance(m_heroId) ||
                              heroes().checkCanEvolution(m_heroId) || heroes().checkCanUnlockCard(m_heroId));
    }

    std::string m_heroId;
    HeroTap m_tapped;
    CCSafeObject<Node> m_itemNode, m_iconNode, m_towerTypeNode, m_starNode, m_recruitNode, m_unrecruitNode, m_composeSprite, m_starSprite,
        m_progress, m_progresshighlight, m_tipNode, m_clickArea;
    CCSafeObject<Sprite> m_iconBg;
    CCSafeObject<CCLabelVQ> m_nameLabel, m_lvLabel, m_cardNumLabel;
    Observers m_observers{this};
};

class HeroCardRow : public TableViewCell {
public:
    static constexpr int kCards = 3;
    static HeroCardRow* create() { return createNode<HeroCardRow>(); }
    void setCellSize(Size size) {
        setContentSize(size);
        for (auto& card : m_cards) {
            addChild(card = HeroListCell::create());
            card->setPosition(size.width / 2 + (&card - m_cards - 1.5f) * (size.width / kCards), 0);
        }
    }
    void setData(const std::vector<std::string>& ids, const HeroTap& tapped) {
        for (size_t i = 0; i < kCards; ++i) {
            m_cards[i]->setVisible(i < ids.size());
            if (i < ids.size()) m_cards[i]->setData(ids[i], tapped);
            else m_cards[i]->setName("");  // of a hero who now stands in another row
        }
    }

private:
    CCSafeObject<HeroListCell> m_cards[kCards];
};

class HeroListPopupView : public PopupBaseView, public GuidedHeroWindow {
public:
    static HeroListPopupView* create() { return make<HeroListPopupView>(); }
    bool init() override {
        if (!load("HeroList", {common(13), general(100), itemIcons()})) return false;
        m_list.make(m_infoList, {m_infoList->getContentSize().width, 236}, nullptr, {});
        m_observers.on({notice::heroesChanged, notice::toolsChanged}, [this] { refresh(); });
        constexpr int kHeroList = 10;
        CCCommonUtils::recordQHLog(kHeroList, "");
        return true;
    }
    void onShown() override {
        setTitleName(lang("200618"));
        refresh();
    }
    bool onBackKey() override {
        tellGuide("TDJ_back");
        return false;
    }
    Node* getGuideNode(const std::string& heroId) override {
        return m_infoList->findByName("hero" + (heroId == "first" ? firstHero() : heroId));
    }

private:
    BIND_ALL(m_infoList, m_rechargeBtn, m_saleBtn, onRechargeClicked, onSaleClicked);

    static std::string firstHero() {  // for the tutorial
        if (const std::string ready = heroToPromote(); !ready.empty()) return ready;
        const std::vector<std::string> owned = heroes().getHeroIdList(false);
        return owned.empty() ? "" : owned[0];
    }

    void refresh() {
        const auto [owned, others] = heroes().getRecruitAndNotRecruitIdList();
        addRows(owned);
        if (!others.empty()) m_list.add<HeadingRow>(48, lang("200540"));
        addRows(others);
        m_list.show();
        const bool sells = std::ranges::any_of(others, [](auto& id) { return heroConfig(id).isOnSale; });
        const float middle = m_infoList->getPositionX() + m_infoList->getContentSize().width / 2;
        m_saleBtn->setVisible(sells);
        m_rechargeBtn->setPositionX(sells ? 2 * middle - m_saleBtn->getPositionX() : middle);
    }
    void addRows(const std::vector<std::string>& ids) {
        for (size_t i = 0; i < ids.size(); i += HeroCardRow::kCards)
            m_list.add<HeroCardRow>(236,
                                    std::vector(ids.begin() + i, ids.begin() + std::min(ids.size(), i + HeroCardRow::kCards)),
                                    HeroTap([this](const std::string& id) { tapHero(id); }));
    }
    void tapHero(const std::string& id) {
        if (m_isAsking || m_recruiting.isRunning()) return;
        tellGuide("TDJ_" + id + "_view");
        const QJHeroController::Recruiting type = heroes().getHeroRecruitType(id);
        if (type == QJHeroController::kOwned) openHero(id);
        else if (type == QJHeroController::kNotYet) openSourcesOf(id);
        else {
            m_isAsking = true;
            HeroCommand::recruit(id, std::to_string(heroConfig(id).shards.item))
                ->then(this, [this] { m_recruiting.once(kUntilCard, [] {}); })
                ->atEnd(this, [this] { m_isAsking = false; })
                ->sendAndRelease();
        }
        tellGuide("TDJ_" + id + "_cell");
        if (id == firstHero()) tellGuide("TDJ_first");
    }
    void onSaleClicked() { openRecruitCommander(); }
    void onRechargeClicked() {
        closeSelf();
        if (!openOffers()) openGoldStore();
    }

    CCSafeObject<Node> m_infoList;
    CCSafeObject<ControlButton> m_rechargeBtn, m_saleBtn;
    MixedList m_list;
    static constexpr float kUntilCard = 1;  // a second tap opens nothing before the new hero shows himself
    Timer m_recruiting{this};
    bool m_isAsking = false;
    Observers m_observers{this};
};

std::string heroToPromote() {
    constexpr size_t kInSight = 2 * HeroCardRow::kCards;
    std::vector<std::string> owned = heroes().getHeroIdList(false);
    owned.resize(std::min(owned.size(), kInSight));
    const auto ready = std::ranges::find_if(owned, [](const std::string& id) { return heroes().checkCanAdvance(id); });
    return ready == owned.end() ? "" : *ready;
}

PopupBaseView* openHeroList() { return asPanel(HeroListPopupView::create()); }
