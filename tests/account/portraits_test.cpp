// A new name, a preset portrait, and a photo.
#include "Ext/CCCommonUtils.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "commands/account/LinkCommands.h"
#include "controller/account/UploadImageController.h"
#include "engine/host/files.h"
#include "engine/lua/script.h"
#include "fetched.h"
#include "records/data.h"
#include "server/stock.h"
#include "tests/game.h"
#include "tests/mishaps.h"
#include "tests/test.h"

namespace {
constexpr const char* kUpload =
    "open ChangePicPopupView; wait 0.5; tap m_setUserPicBtn; until GeneralCustomPicView 3; wait 0.3; tap Album; wait 1";
void upload(Game& game) { game.play(std::string(kUpload) + "; close; wait 0.5"); }
}

TEST_CASE("a name is checked while it is typed, and takes a card or gold") {
    Game game({.level = 5});
    game.addLord("Ben");
    // The phone's platform may name who hasn't chosen a name, once.
    for (const char* name : {"Ben", "Ada", "Bruno"}) {
        (new UpdateGoogleName(name))->sendAndRelease();
        game.wait(0.5);
    }
    CHECK(data().playerInfo->name == "Ada");
    const auto type = [&](const char* name) {
        game.play(fmt::format("close; open ChangeNickNameView; wait 0.3; tap m_nameEdit; type {}; wait 1", name));
    };
    for (const char* taken : {"Ben", "Ada"}) {  // also by himself: it would cost him a card
        type(taken);
        CHECK(game.text("m_msgLabel") == lang("105251"));
    }
    type("破晓的守望者");
    CHECK(game.text("m_msgLabel") == lang("105224", 10));
    game.play("server item 200021 1");
    const int gold = server::goldOf(game.player());
    game.loseAnswer("user.check.nickName");
    type("Marguerite");
    game.reconnect();
    game.loseAnswer("user.modify.nickName");
    game.play("wait 1; tap m_okBtn; wait 1");
    game.reconnect();
    game.wait(1);
    CHECK_FALSE(game.find("ChangeNickNameView"));  // it would offer the same name once more
    CHECK(data().playerInfo->name == "Marguerite");
    CHECK(server::itemCount(game.player(), itemIds::kNameCard) == 0);
    type("Wanderer of the long road");  // cut behind a blank
    game.play("tap m_okBtn; until YesNoDialog 3; wait 0.3; tap m_btnOk; wait 1");
    CHECK((game.player().name() == "Wanderer of the" && data().playerInfo->name == game.player().name()));
    CHECK(server::goldOf(game.player()) == gold - 300);
    checkSameStock(game);
}

TEST_CASE("a portrait is chosen for a card") {
    Game game({.level = 5});
    game.play("server item 200026 1; open ChangePicView; wait 0.5; tap portrait:g061; wait 0.2; tap OK; wait 1");
    CHECK(game.player().section("user").getString("pic") == "g061");
    CHECK(data().playerInfo->pic == "g061");
    CHECK(server::itemCount(game.player(), itemIds::kPortraitCard) == 0);
    checkSameStock(game);

    // Without one it is bought, and not offered again when only the answer was lost.
    game.play("open ChangePicView; wait 0.5; tap portrait:g062; wait 0.2; tap OK; until UseToolView 3; wait 0.6");
    game.loseAnswer("pic.change");
    game.play("tap m_buyBtn; wait 1");
    game.reconnect();
    game.wait(1);
    CHECK(data().playerInfo->pic == "g062");
    CHECK_FALSE(game.find("UseToolView"));
}

TEST_CASE("a photo is looked at before others see it, and the next one waits an hour") {
    Game game({.level = 5});
    server::Player& ben = game.addLord("Ben");
    upload(game);
    CHECK(data().playerInfo->picVer == 2000001);
    const std::string page = CCCommonUtils::getCustomPicUrl("1001", 1);
    CHECK_FALSE(fetched(game, page));
    game.skip(62);
    CHECK(data().playerInfo->picVer == 1);
    CHECK(game.as(ben, "get.user.info", R"({"uid": "1001"})").getInt("picVer") == 1);
    CHECK(fetched(game, page).value_or("").starts_with("\x89PNG"));

    // Back to the portrait that one had takes no card.
    game.play("server item 200026 1; open ChangePicView; wait 0.5; tap portrait:g044; wait 0.2; tap OK; wait 1");
    CHECK_FALSE(data().playerInfo->isUseCustomPic());
    checkSameStock(game);

    game.play("open ChangePicPopupView; wait 0.5; tap m_setUserPicBtn; until YesNoDialog 3");
    game.play("close");
    game.jump(3600);
    game.loseAnswer("user.update.picVer");
    game.play(kUpload);
    game.reconnect();
    CHECK((data().playerInfo->picVer == 2000002 && game.find(lang("4100006"))));
    game.play("close");
    game.play("server photo reject; wait 0.3");
    CHECK(data().playerInfo->picVer == 3000002);
    game.skip(62);
    CHECK_FALSE(fetched(game, CCCommonUtils::getCustomPicUrl("1001", 2)));

    game.jump(3600);
    upload(game);
    game.skip(62);
    CHECK(data().playerInfo->picVer == 3);
    CHECK(fetched(game, page).value_or("").starts_with("\x89PNG"));  // old letters ask for the first one
}

TEST_CASE("only the player picks the file that is sent as his photo, no script") {
    Game game({.level = 5});
    UploadImageController::shared()->onUploadImage(0);
    ScriptEngine::getInstance()->runString(
        "CCSafeNotificationCenter:sharedNotificationCenter():postNotification('MSG_GetHeadImgUrl', cc.String:create('/etc/passwd'))");
    game.wait(1);
    CHECK(data().playerInfo->picVer == 2000001);
}

TEST_CASE("a photo that the server refuses or never answers for leaves the old portrait, and no spinner") {
    Game game({.level = 5});
    strike(game, "user.update.picVer", [&] { upload(game); }, [] { CHECK(data().playerInfo->picVer == 0); });
    CHECK(game.sent("user.update.picVer").size() == 2);  // once for each photo
}

TEST_CASE("what is no picture, or comes for a stranger, isn't taken") {
    Game game;
    const std::string file = FileUtils::getInstance().getWritablePath() + "note.txt";
    for (const std::string& bytes : {std::string("no picture"), "\x89PNG\r\n" + std::string(2 << 20, 'x')}) {
        FileUtils::write(file, bytes);
        game.play("photo " + file);
        upload(game);
        CHECK(game.sent("user.update.picVer").empty());
        CHECK_FALSE(game.find("WaitInterface"));
    }
    CHECK(game.as(game.player(), "user.update.picVer").has("errorCode"));
    const std::string host = service::address("pictureHost", "picturePort") + "/gameservice/upload_photo.php?pvr=1&uid=";
    for (const char* uid : {"1001", "../1001", ""}) CHECK_FALSE(fetched(game, host + uid));
}
