// A hero or a piece of a suit that an offer holds, looked at closely.
#include "Ext/GUI/ParticleController.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/JsonConverters.h"
#include "Ext/LocalController.h"
#include "engine/base/convert.h"
#include "offerParts.h"
#include "paymentWindows.h"

class GoldExchangeHeroPopUp : public PopupBaseView {
public:
    static GoldExchangeHeroPopUp* create(const Dictionary& record, bool isHero) { return make<GoldExchangeHeroPopUp>(record, isHero); }
    using PopupBaseView::init;
    bool init(const Dictionary& record, bool isHero) {
        if (!load("GoldExchangeHeroPopUp", {itemIcons(), equipIcons(), general(100)})) return false;
        m_TitleLabel->setString(textOf(record, "name"));
        m_Content1->setVisible(!isHero);
        m_Content2->setVisible(isHero);
        isHero ? updateShowSkill(record) : updateShowSuit(record);
        closeOutside(m_touchNode, 15);
        return true;
    }

private:
    BIND_ALL(m_touchNode, m_Content1, m_Content2, m_BoxImage, m_HeroNPC, m_SkillImage1, m_SkillImage2, m_labNode1, m_labNode2, m_TitleLabel,
             m_TipsText1, m_TipsText2, m_SkillLabel1, m_SkillLabel2, m_SkillTips1, m_SkillTips2, m_PieceLabel1, m_PieceLabel2,
             m_PieceLabel3, m_NumLabel1, m_NumLabel2, m_NumLabel3);
    static std::string textOf(const Dictionary& record, const char* key) { return record.has(key) ? lang(record.getString(key)) : ""; }

    void updateShowSkill(const Dictionary& hero) {
        const struct {
            Node *picture, *area;
            CCLabelVQ *name, *text;
        } places[] = {{m_SkillImage1, m_labNode1, m_SkillLabel1, m_SkillTips1}, {m_SkillImage2, m_labNode2, m_SkillLabel2, m_SkillTips2}};
        const auto skills = CCCommonUtils::splitString(hero.getString("skill"), ";");
        for (size_t i = 0; i < std::min(skills.size(), std::size(places)); ++i) {
            const Dictionary& skill = *LocalController::shared()->getObjectByKey(skills[i]);
            icon(places[i].picture, CCCommonUtils::getIcon(skills[i]), 76);
            places[i].name->setString(textOf(skill, "name"));
            places[i].text->setString(textOf(skill, "description"));
            scrollText(places[i].area, places[i].text);
        }
        icon(m_HeroNPC, CCCommonUtils::getHeroBustPicById(hero.getString("id")), 300)->setFlippedX(true);
        ParticleController::burst(m_HeroNPC, "junguanjiemian_", 2, {}, -1);
    }

    // An effect is "1 for per cent;pieces needed;value;name".
    void updateShowSuit(const Dictionary& piece) {
        const std::pair<CCLabelVQ*, CCLabelVQ*> lines[] = {
            {m_PieceLabel1, m_NumLabel1}, {m_PieceLabel2, m_NumLabel2}, {m_PieceLabel3, m_NumLabel3}};
        m_TipsText1->setString(textOf(piece, "description"));
        m_TipsText2->setString(lang("656001") + textOf(piece, "location"));
        icon(m_BoxImage, piece.getString("icon") + ".png", 140);
        ParticleController::burst(m_BoxImage, "zhanshibaoxiang_", 4, {}, -1);
        size_t shown = 0;
        for (const std::string& effect : CCCommonUtils::splitString(piece.getString("effect"), "|")) {
            const auto parts = splitText(effect, ";");
            if (parts.size() < 4 || shown == std::size(lines)) continue;
            auto [name, value] = lines[shown++];
            name->setString(lang("77100125", parts[1]) + lang(parts[3]));
            value->setString(fmt::format(" {}{}{}", toDouble(parts[2]) > 0 ? "+" : "", parts[2], parts[0] == "1" ? "%" : ""));
        }
    }

    CCSafeObject<Node> m_touchNode, m_Content1, m_Content2, m_BoxImage, m_HeroNPC, m_SkillImage1, m_SkillImage2, m_labNode1, m_labNode2;
    CCSafeObject<CCLabelVQ> m_TitleLabel, m_TipsText1, m_TipsText2, m_SkillLabel1, m_SkillLabel2, m_SkillTips1, m_SkillTips2, m_PieceLabel1,
        m_PieceLabel2, m_PieceLabel3, m_NumLabel1, m_NumLabel2, m_NumLabel3;
};

static PopupBaseView* openOfferDetail(const Dictionary& record, bool isHero) {
    PopupBaseView* view = GoldExchangeHeroPopUp::create(record, isHero);
    return openDialog(view, true) < 0 ? nullptr : view;
}

PopupBaseView* openHeroOffer(const std::string& what) {
    const auto parts = CCCommonUtils::splitString(what, ";");
    if (parts.size() < 2 || (parts[0] != "1" && parts[0] != "5")) return nullptr;
    if (dynamic_cast<GoldExchangeHeroPopUp*>(popups().getCurrentPopupView())) return nullptr;
    return openOfferDetail(*LocalController::shared()->getObjectByKey(parts[1]), parts[0] == "1");
}

PopupBaseView* openHeroOfferSample() {
    constexpr const char* kPiece = R"({"name": "500200603", "description": "600200603", "location": "88160045", "icon": "item_toolkit",
                                       "effect": "1;2;5;88160044|0;4;200;88160041|1;6;-5;88160046|0;8|0;9;1;88160047"})";
    return openOfferDetail(*CCJSONConverter::sharedConverter()->dictionaryFrom(kPiece), false);
}
