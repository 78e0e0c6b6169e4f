#pragma once
// A page of the game server, as a browser on this machine gets it. Nothing: it is refused.
#include "engine/host/http.h"
#include "tests/game.h"
#include <optional>

inline std::optional<std::string> fetched(Game& game, const std::string& url) {
    std::optional<std::string> body;
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(url);
    request->setResponseCallback([&](HttpClient*, HttpResponse* response) {
        if (response->isSucceed()) body = response->getText();
    });
    HttpClient::getInstance().send(request);
    game.wait(0.5);
    return body;
}
