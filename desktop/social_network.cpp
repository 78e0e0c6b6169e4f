#include "social_network.h"
#include "Ext/CCDevice.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "Ext/serviceSettings.h"
#include "controller/platform/DeeplinkController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "question.h"
#include "records/account/accountKinds.h"
#include "records/data.h"
#include "server/signature.h"
#include "server/social/network.h"
#include "sign_in.h"
#include <optional>

namespace {

using Args = std::vector<JavaValue>;

struct {
    bool asksPlayer = false;
    std::optional<bool> next;  // whether the next dialog is sent
} dialogs;

std::string text(const Args& args, size_t index) { return std::get<std::string>(args.at(index)); }

std::string ownId() {
    const TestPerson* person = signedInPerson("fb");
    return person ? idIn("fb", *person) : "";
}

void askToSend(const std::string& what, std::function<void(bool isSent)> then) {
    if (dialogs.next) return then(*std::exchange(dialogs.next, std::nullopt));
    if (!dialogs.asksPlayer) return then(true);
    askOverGame(what + "\n\nTest network, nothing is published", {"Send", "Cancel"}, [then](int answer) { then(answer == 0); });
}

// With the next frame, as the network would answer. Nothing is answered to who isn't signed in.
JavaFunction soon(void (*act)(const Args& args)) {
    return [act](const Args& args) -> JavaValue {
        runOnMainThread([act, args] {
            if (!ownId().empty()) act(args);
        });
        return {};
    };
}

Value entryOf(const std::string& id, const std::string& name) {
    Value entry = Value::map();
    entry.set("id", id);
    entry.set("name", name);
    return entry;
}

void tellPlayingFriends(const Args&) {
    Value list = Value::list();
    for (const TestPerson& person : testPeople())
        if (const std::string id = idIn("fb", person); id != ownId()) list.add(entryOf(id, person.name));
    for (const OutsidePerson& person : playingOutsiders()) list.add(entryOf(person.id, person.name));
    FBUtilies::told(FBUtilies::playingFriends, list.toJson());
}

void tellIdleFriends(const Args&) {
    Value list = Value::list();
    for (const OutsidePerson& person : idleOutsiders()) {
        Value address = Value::map(), data = Value::map(), entry = entryOf(person.id, person.name);
        address.set("url", service::pageAt("graphBase", "/" + person.id + "/picture", {{"type", "square"}}));
        data.set("data", address);
        entry.set("picture", data);
        list.add(entry);
    }
    FBUtilies::told(FBUtilies::idleFriends, list.toJson());
}

// The local server keeps the requests, so that another device finds them.
void askNetwork(const char* path, const TestPerson& as, service::Query query, std::function<void(const std::string& answer)> then) {
    query.insert(query.begin(), {{"id", idIn("fb", as)}, {"uid", player().uid}});
    makeToken(accountKind("fb"), as, [=](const std::string& token) mutable {
        query.emplace_back("token", token);
        auto* request = autoreleased(new HttpRequest);
        request->setUrl(service::pageAt("graphBase", path, query));
        request->setResponseCallback([then](HttpClient*, HttpResponse* response) {
            if (response->isSucceed()) then(response->getText());
        });
        HttpClient::getInstance().send(request);
    });
}

void tellRequests(const Args&) {
    askNetwork("/network/requests", *signedInPerson("fb"), {}, [](const std::string& list) { FBUtilies::told(FBUtilies::requests, list); });
}

void sendRequests(const Args& args) {
    const auto* people = std::get_if<JavaObjects>(&args.at(0));
    if (!people) return FBUtilies::requestEnded(0, "");
    std::string ids;
    for (const std::string& id : people->texts) ids += (ids.empty() ? "" : ",") + id;
    askToSend("Requests to friends", [ids](bool isSent) {
        const TestPerson* sender = signedInPerson("fb");
        if (!isSent || !sender) return FBUtilies::requestEnded(0, "");
        askNetwork("/network/send", *sender, {{"name", sender->name}, {"to", ids}}, [](const std::string&) {
            FBUtilies::requestEnded(1, "request1");
        });
    });
}

void showOutside(const char* what, const std::string& address) { logInfo("{}: {}", what, address); }
}

void provideSocialNetwork(bool asksPlayer) {
    dialogs.asksPlayer = asksPlayer;
    const auto answers = [](const JavaMethod& method, JavaFunction function) {
        JavaBridge::getInstance().provide(method.className, method.name, std::move(function));
    };
    using namespace java::facebook;
    answers(getFriendsList, soon(tellPlayingFriends));
    answers(inviteFriends, soon(tellIdleFriends));
    answers(getAppRequestList, soon(tellRequests));
    answers(requestForMeInfo, soon([](const Args&) { FBUtilies::told(FBUtilies::ownId, ::ownId()); }));
    answers(sendFriendRequest, soon(sendRequests));
    answers(facebookHasGranted, [](const Args&) -> JavaValue { return !::ownId().empty(); });
    // Who isn't signed in does it in that dialog.
    answers(publishFeedDialog, [](const Args& args) -> JavaValue {
        runOnMainThread([args] {
            askToSend("A post", [about = text(args, 2)](bool isSent) {
                if (!isSent) return;
                showOutside("a post about", about);
                FBUtilies::feedEnded(1);
            });
        });
        return {};
    });
    answers(facebookPostMethod, [](const Args& args) -> JavaValue {
        showOutside("a story", text(args, 0) + " " + text(args, 1) + " " + text(args, 2));
        return {};
    });
    answers(appInvite, soon([](const Args& args) {
                askToSend("An invitation", [address = text(args, 0)](bool isSent) {
                    if (isSent) showOutside("an invitation to", address);
                });
            }));
    answers(showLike, [](const Args&) -> JavaValue {
        runOnMainThread([] {
            askToSend("A like", [](bool isSent) {
                constexpr int kLiked = 0, kCalledOff = 2;
                g_nFBLikeResult = isSent ? kLiked : kCalledOff;
                postNotification("FBLikeResult");
            });
        });
        return {};
    });
    answers(checkIsGameFans_FB, soon([](const Args&) { postNotification("MFBFans", Bool::create(false)); }));
    // A link holds no more than the digest of what it stands for.
    answers(java::services::createBranchLinkUrl, [](const Args& args) -> JavaValue {
        runOnMainThread([link = service::pageAt("dynamicLinkBase", "/invitation", {{"code", sha256Of(text(args, 0))}})] {
            g_theBranchLinkUrl = link;
            postNotification("BranchLinkUrl");
        });
        return {};
    });
}

const char* useSocialNetwork(const std::vector<std::string>& words) {
    const std::string verb = words.empty() ? "" : words[0], object = words.size() > 1 ? words[1] : "";
    if (verb == "send" || verb == "cancel") {
        dialogs.next = verb == "send";
    } else if (verb == "request") {
        const auto people = testPeople();
        const auto person = std::ranges::find_if(people, [&](auto& each) { return std::string_view(each.name).starts_with(object); });
        if (object.empty() || person == people.end()) return "there is no such test person";
        if (ownId().empty()) return "nobody is signed in";
        askNetwork("/network/send", *person, {{"name", person->name}, {"to", ownId()}}, [](const std::string&) {});
    } else if (verb == "link" && object.starts_with("nimb://")) {
        DeeplinkController::postDeeplink(object);
    } else if (const size_t code = object.find("code="); verb == "link" && code != object.npos) {
        g_theBranchLinkData = object.substr(code + 5);
        UserDefault::getInstance().setStringForKey("BranchLinkData", g_theBranchLinkData);
        postNotification("BranchLinkData");
    } else return "send, cancel, request NAME or link ADDRESS?";
    return nullptr;
}
