// Ways from the city to windows that no story goes by taps. Stories show the rest of them.
#include "tests/cityPlay.h"
#include "tests/test.h"
#include <vector>

namespace {
constexpr const char *kCity = "", *kSettings = "tap m_settingsBtn; until SettingPopUpView 3; wait .6; ", *kBag = "tap m_storeBG; wait 1; ",
                     *kProfile = "tap m_playerBG; until GeneralsPopupViewNew 3; wait .8; ",
                     *kAlliance = "tap m_allianceKuang; until AllianceInfoView 3; wait 1; ",
                     *kEvents = "until ActivityListView 3; wait 1; ", *kEmbassy = "tap 402000014; until FunBuildBtnsView 3; wait .6; ",
                     *kArmory = "tap 429000054; until FunBuildBtnsView 3; wait .6; ",
                     *kGearStore = "tap 429000054; until FunBuildBtnsView 3; wait .6; tap Storeroom; wait 1; ";

struct WayIn {
    const char *window, *start, *taps;
};
struct Ways {
    Game::Start game;
    std::string before;  // of the server; a login shows it
    std::vector<WayIn> ways;
};
const Ways all[] = {
    {{.level = 12, .neighbours = true},
     "server item 200026 1; server item 208016 1; server item 200460 5; server item 200601 1; server mail 2 1",
     {
         {"ShieldUnlockPopUpView", kSettings, "tap setting:8"},
         {"MODContactView", kSettings, "tap setting:23"},
         {"IntroPopUpView", kSettings, "tap setting:23; wait 1; tap m_howToBtn"},
         {"ChangePicView", kBag, "tap item200026; wait 1; tap m_useBtn; wait 1; tap m_btnOk"},
         {"HongBaoUseView", kBag, "drag 320,250 320,800 .4; wait 1; tap item208016; wait 1; tap m_useBtn"},
         {"ComposeView", kBag, "drag 320,150 320,950 .4; wait 1; tap item200601; wait 1; tap m_FuseBtn"},
         {"MailSystemListPopUp", kCity, "tap m_mailBG; wait 1.5; tap Notices"},

         {"AllianceRankAttrView", kAlliance, "tap m_memberSpr; wait 1; tap m_helpBtn"},
         {"AllianceDonateRankView", kAlliance, "tap m_managerSpr; wait 1; tap entry:115823"},
         {"AllianceShopView", kAlliance, "tap entry:115206"},
         {"QJAllianceTerritoryView", kAlliance, "tap entry:115301"},
         {"QJDonateResourceView", kAlliance, "tap entry:115301; wait 1; tap Donate"},
         {"YuanJunDetailView", kEmbassy, "tap Reinforce"},

         {"QJEquipMaterialsWareroom", kArmory, "tap Storeroom"},
         {"MaterialSynthesisView", kArmory, "tap m_btnMaterial"},
         {"EquipmentInfoPromptView", kGearStore, "tap m_itemNode1"},
         {"EquipmentSplitInfoPromptView", kGearStore, "tap m_itemNode1; wait 1; tap m_remove"},
         {"EquipmentSynthesisView", kGearStore, "tap m_Btn2; wait 1; tap m_itemNode1; wait 1; tap m_useBtn"},

         {"QJAcountResetPwdView", kSettings, "tap setting:19; wait 1; tap m_loginBtn; wait 1; tap m_okBtn; wait 1; tap m_forgetTouchNode"},
         {"RelieveBindView",
          kSettings,
          "tap setting:0; until AccountBindPopUp 3; wait .5; tap OK; wait .6; tap m_bindBtn; wait 1; signin Ada; tap m_facebokNode; wait 1; "
          "tap Unlink"},
     }},
    {{.level = 5, .neighbours = true},
     "wait 0",
     {
         {"AlertAddAllianceView", kCity, "tap m_chatBG; wait 1.5; tap m_tab1"},
         {"QJCreateAllianceView",
          kCity,
          "tap m_allianceKuang; until QJAlertAddAllianceView 3; wait 1; key back; wait 1; tap m_btnAlliance"},
     }},
    {{.level = 12, .screen = "640x1385", .neighbours = true},
     "server event 57003 start; server event 57010 start; server event 57014 start; server event 57020 start; "
     "server event 57025 soon 7200; server event 57031 start; server score 57014 2400",
     {
         {"AllianceActivityFoolView", kEvents, "tap event:57010"},
         {"AllianceActivityRewardView", kEvents, "tap event:57003; wait 1; tap See rewards"},
         {"AllianceExchangePopupView", kEvents, "tap event:57020"},
         {"TimeExchangeView", kEvents, "drag 320,300 320,900 .4; wait 1; tap event:57031"},
         {"ActivityTipView", kEvents, "drag 320,300 320,900 .4; wait 1; tap event:57025"},
         {"SingleScoreAttenuationPopUp", kEvents, "tap event:57014; wait 2; tap m_tanhao"},
         {"SingleScoreActiveAllotPopUpView", kEvents, "tap event:57014; wait 2; tap m_checkBtn"},
         {"QJserverProLayer", kEvents, "tap event:57014; wait 2; tap 592,1271"},
     }},
    {{.level = 12},
     "server gm 1",
     {
         {"LoginServiceView", kSettings, "tap setting:12"},
         {"ChangeServeView", kSettings, "tap setting:14"},
     }},
    {{.level = 12}, "server gm 4", {{"MODView", kSettings, "tap setting:24"}}},
    {{.level = 12},
     "server gm 1; server event 57011 start",
     {
         {"QJRolePropertyView", kProfile, "tap Attributes"},
         {"TalentPopUpView", kProfile, "tap Talents"},
         {"StatisticsView", kProfile, "tap Battle record"},
         {"AchievementNewView", kProfile, "tap Achievements"},
         {"MonthCardBrandPopUp", kProfile, "tap m_monthCardBrandIcon"},
         {"SocialPopUpView", kSettings, "tap setting:7"},
         {"SuggestionView", kSettings, "tap setting:11"},
         {"PointMallWebView",
          kSettings,
          "drag 320,300 320,800 .4; wait 1; tap setting:20; wait 1; tap Invited friends; wait 1; tap m_mallBtn"},
         {"ActivityChristmasView", kEvents, "tap event:57011"},
         {"SnowBallWindow", kEvents, "tap event:57011; wait 1; tap m_openBtn"},
         {"FortInfoView", kCity, "tap 416000016; until FunBuildBtnsView 3; wait .6; tap m_btn3; wait 1.5; tap m_infoBtn"},
         {"SoldierShuXingTips", kCity, "tap 423000010; until FunBuildBtnsView 3; wait .6; tap m_btn4; wait 1.5; tap m_shuxing"},
         {"UseStrengthToolView", kCity, "tap 9990017; until TDStageSelectScene 5; wait 1.5; tap 606,1092"},
         {"SkillTreeView", kCity, "tap m_gotoTree"},  // from there
     }},
    {{.level = 22},
     "wait 0",
     {{"QJMissileListLayer", kCity, "tap 9990015; wait 5; tap 467000106; until FunBuildBtnsView 3; wait .6; tap m_btn3"}}},
};
}

TEST_CASE("taps from the city lead to each window") {
    for (const Ways& each : all) {
        Game game(each.game);
        game.play(each.before);
        game.answer("foolsday.activity.rq", Dictionary::create());  // the joke would cover the city
        game.logInAgain();
        for (auto& [window, start, taps] : each.ways) {
            game.play("close; wait .8");
            const std::string way = std::string(start) + taps;
            if (start == kEvents) tapEventIcon(game, "TheActivity");
            const auto leadsThere = [&] { return game.attempt(way + "; until " + window + " 3"); };
            // The first tap on a building may take what waits above it.
            CHECK_MESSAGE((leadsThere() || leadsThere()), window, " by ", way);
        }
    }
}
