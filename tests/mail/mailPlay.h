#pragma once
// What the tests of the mail's client do again and again.
#include "Ext/GUI/InputFieldMultiLine.h"
#include "controller/mail/MailController.h"
#include "desktop/screen_names.h"
#include "desktop/server_hook.h"
#include "server/Realm.h"
#include "server/mail/mail.h"
#include "server/net/GameServer.h"
#include "tests/cityPlay.h"
#include "tests/wireData.h"

using Texts = std::vector<std::string>;

inline void onServer(Game& game, const std::function<void(server::Player&)>& work) {
    runningServer()->realm().turn(game.now(), [&] {
        work(server::lord(game.player().uid));
        return true;
    });
    game.wait(0.3);
}

inline std::string receive(Game& game, const server::Mail& mail) {
    std::string uid;
    onServer(game, [&](server::Player& player) { uid = server::sendMail(player.uid, mail, game.now()); });
    return uid;
}

inline std::vector<MailInfo*> heldOf(int type) {  // newest first
    std::vector<MailInfo*> list;
    for (auto& [uid, mail] : mailState().mailMap)
        if (mail->type == type) list.push_back(mail);
    MailController::getSortMailByTime(list);
    return list;
}

inline void openMail(Game& game, const std::string& uid) {
    mails().openMailReadPop(uid);
    game.wait(1);
}

inline std::string shownWindow() {
    const Node* window = PopupViewController::getInstance()->getCurrentPopupView();
    return window ? classOf(window) : "";
}

inline std::vector<Node*> allOnScreen(const std::string& name) {  // from the top down
    std::vector<Node*> nodes = findNodes(name);
    std::erase_if(nodes, [](Node* node) { return !isOnScreen(node); });
    std::ranges::stable_sort(nodes, std::greater(), [](Node* node) { return rectangleOf(node).getMidY(); });
    return nodes;
}

inline Texts textsOnScreen(const std::string& name) {
    Texts texts;
    for (Node* node : allOnScreen(name)) texts.push_back(textOf(node));
    return texts;
}

inline Texts linesOf(const MailInfo& conversation) {
    Texts texts;
    for (const MailDialogInfo* line : conversation.dialogs) texts.push_back(line->contents);
    return texts;
}

inline void pullUp(Game& game) { game.play("drag 320,150 320,950 0.4; wait 1.5"); }
inline std::string typed(Game& game, const char* field) { return dynamic_cast<InputFieldMultiLine&>(*game.find(field)).getText(); }

inline void checkSameAfterLogin(Game& game) {
    const auto counters = [] {
        std::vector<int> all;
        for (int folder = 0; folder < mailFolder::count; ++folder)
            all.insert(all.end(), {mailState().mailCount.unreadIn(folder), mailState().mailCount.totalIn(folder)});
        return all;
    };
    const std::vector<int> before = counters();
    game.logInAgain();
    CHECK(counters() == before);
}
