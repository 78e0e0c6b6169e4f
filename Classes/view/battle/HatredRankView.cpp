// The graveyard: who killed the player's soldiers, who plundered him, and whom he beat.
#include "Ext/utils/written.h"
#include "battle.h"
#include "commands/battle/BattleCommands.h"
#include "records/fillRecord.h"
#include "view/kit/kit.h"
#include "view/lord/lord.h"

class HatredCell : public LayoutCell<HatredCell> {
public:
    bool init() override { return load("CemeteryCell"); }

    void setData(const CCSafeObject<Dictionary>& entry) {
        const LordFace enemy{entry->getString("enemyUid"),
                             entry->getString("enemyName"),
                             entry->getString("enemyAllianceName"),
                             entry->getString("enemyPic"),
                             entry->getInt("enemypicVer")};
        m_nameTxt->setString(enemy.nameWithTag());
        PlayerHead::in(m_iconNode, enemy, 110, {.tapped = profileOf(enemy.uid)});

        std::vector<Detail> details;
        eachDictionary(entry->getArray("detail"),
                       [&](const Dictionary& detail) { details.push_back({detail.getInt("t"), detail.getDouble("v")}); });
        const int kind = entry->getInt("type");
        for (int tab = 0; tab < 3; ++tab) m_tabs[tab]->setVisible(tab == kind);
        showKills(details);
        showLoot(std::move(details));
        showAfter(m_beatValue, m_beatDes, entry->getDouble("num"));
        centreBlock({m_nameTxt, m_tabs[0], m_tabs[1], m_tabs[2]}, 8);
    }

private:
    struct Detail {
        int kind;
        double amount;
    };

    void bindLayout(const Layout& layout) override {
        BIND_MEMBERS(m_iconNode, m_nameTxt, m_beatDes, m_beatValue);
        bindNumbered(layout, m_tabs, "m_Tab{}");
        bindNumbered(layout, m_killNodes, "m_killNode{}");
        bindNumbered(layout, m_killCaptions, "m_killDes{}");
        bindNumbered(layout, m_killValues, "m_killValue{}");
        bindNumbered(layout, m_resNodes, "m_resNode{}");
        bindNumbered(layout, m_resIcons, "m_resIcon{}");
        bindNumbered(layout, m_resValues, "m_resValue{}");
    }

    template <class T, size_t count> static void bindNumbered(const Layout& layout, std::array<CCSafeObject<T>, count>& members,
                                                              const char* pattern) {
        for (size_t i = 0; i < count; ++i) members[i] = memberOf<T>(layout, pattern, i);
    }

    static void showAfter(CCLabelVQ* value, CCLabelVQ* caption, double amount) {
        value->setString(written::count((long long)amount));
        value->setPositionX(caption->getPositionX() + caption->getContentSize().width * caption->getScaleX() + 15);
    }

    void showKills(const std::vector<Detail>& details) {
        const auto amount = [&](size_t line) { return line < details.size() ? details[line].amount : 0; };
        for (int line : {0, 1}) {
            m_killNodes[line]->setVisible(amount(line) != 0);
            m_killNodes[line]->setPositionY(amount(1 - line) == 0 ? 30 : line == 0 ? 45 : 15);
            showAfter(m_killValues[line], m_killCaptions[line], amount(line));
        }
    }

    void showLoot(std::vector<Detail> details) {
        std::ranges::stable_sort(details, {}, &Detail::kind);
        for (size_t slot = 0; slot < m_resNodes.size(); ++slot) {
            m_resNodes[slot]->setVisible(slot < details.size());
            if (slot >= details.size()) continue;
            m_resIcons[slot]->setSpriteFrame(CCLoadSprite::loadResource(CCCommonUtils::getResourceIconByType(details[slot].kind)));
            CCCommonUtils::setSpriteMaxSize(m_resIcons[slot], 36, true);
            m_resValues[slot]->setString(written::count((long long)details[slot].amount));
        }
    }

    CCSafeObject<Node> m_iconNode;
    CCSafeObject<CCLabelVQ> m_nameTxt, m_beatDes, m_beatValue;
    std::array<CCSafeObject<Node>, 3> m_tabs;
    std::array<CCSafeObject<Node>, 2> m_killNodes;
    std::array<CCSafeObject<CCLabelVQ>, 2> m_killCaptions, m_killValues;
    std::array<CCSafeObject<Node>, 4> m_resNodes;
    std::array<CCSafeObject<Sprite>, 4> m_resIcons;
    std::array<CCSafeObject<CCLabelVQ>, 4> m_resValues;
};

class HatredRankView : public PopupBaseView {
public:
    static HatredRankView* create() { return make<HatredRankView>(); }
    bool init() override {
        if (!load("CemeteryView")) return false;
        m_list.make(m_tableNode, {640, 136});
        return true;
    }

    void onShown() override {
        setTitleName(lang("181050"));
        (new HateRankCommand(0, 30))->fills(m_list)->then(this, [this](const Dictionary& reply) { refreshData(reply); })->sendAndRelease();
    }

private:
    BIND_ALL(m_tableNode, m_noText);
    void refreshData(const Dictionary& reply) {
        std::vector<CCSafeObject<Dictionary>> enemies;
        eachDictionary(reply.getArray("enemyList"), [&](Dictionary& entry) { enemies.emplace_back(&entry); });
        m_noText->setVisible(enemies.empty());
        m_list.show(enemies);
    }

    CCSafeObject<Node> m_tableNode, m_noText;
    ListOf<HatredCell> m_list;
};

PopupBaseView* openHatredRank() { return asPanel(HatredRankView::create()); }
