#include "sign_in.h"
#include "Ext/CCLoadSprite.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/javaMethods.h"
#include "controller/core/GameController.h"
#include "controller/social/FBUtilies.h"
#include "engine/base/find.h"
#include "engine/host/threads.h"
#include "engine/ui/edit_box.h"
#include "question.h"
#include "records/account/accountKinds.h"
#include "records/data.h"
#include "server/signature.h"
#include "server_folder.h"
#include <map>
#include <optional>

namespace {

constexpr TestPerson people[] = {
    {"Ada Moreno", "70001", "ada@people.test"},
    {"Bruno Keller", "70002", "bruno@people.test"},
    {"Chen Yu", "70003", "chen@people.test"},
    {"Dina Farouk", "70004", "dina@people.test"},
    {"Emil Novak", "70005", "emil@people.test"},
};
constexpr int kCancel = -1, kFail = -2, kAsk = -3;

struct {
    bool asksPlayer = false;
    std::optional<int> next;                        // an index of `people`, or one of the above
    std::map<std::string, const TestPerson*> here;  // who is signed in, by network
    std::map<const TestPerson*, std::string> words;
} signIns;

void askWhoSignsIn(const AccountKind& kind, std::function<void(int answer)> then) {
    const int next = std::exchange(signIns.next, std::nullopt).value_or(signIns.asksPlayer ? kAsk : 0);
    if (next != kAsk) return then(next);
    std::vector<std::string> answers;
    for (const TestPerson& person : people) answers.emplace_back(person.name);
    answers.insert(answers.end(), {"Fail", "Cancel"});
    askOverGame(fmt::format("Test sign-in, no real account ({})", kind.idField), answers, [then](int answer) {
        constexpr int kPeople = int(std::size(people));
        then(answer < kPeople ? answer : answer == kPeople ? kFail : kCancel);
    });
}

// Test people are the same for everybody, so only a word that a player chose tells his Ada from another's.
void askWord(const TestPerson& person, std::function<void(bool isKnown)> then) {
    if (!signIns.asksPlayer) return then(true);
    game().removeWaitInterface();  // it would lie over the question
    auto* field = EditBox::create({360, 56}, CCLoadSprite::createScale9Sprite("label_bg.png"));
    field->setFontSize(24);
    field->setMaxLength(32);
    field->setName("word");
    const auto answered = [&person, field = CCSafeObject<EditBox>(field), then](int answer) {
        const bool isKnown = answer == 0 && !field->getText().empty();
        if (isKnown) signIns.words[&person] = field->getText();
        then(isKnown);
    };
    askOverGame(fmt::format("Test sign-in as {}.\nYour word? The first time sets it.", person.name), {"OK", "Cancel"}, answered, field);
}

void answerPlatform(const AccountKind& kind, const std::string& message, const TestPerson* person, const std::string& token = "") {
    Value answer = Value::map();
    answer.set("msgId", message);
    answer.set("platform", std::to_string(kind.platform));
    if (person) {
        const std::string id = idIn(std::string(kind.name), *person);
        answer.set("userId", id);
        answer.set("userName", person->name);
        answer.set("gmail", person->mail);
        answer.set("accessToken", token);
    }
    postNotification("onResponsed3rdPlatform", String::create(answer.toJson()));
}

void endSignIn(const AccountKind& kind, const TestPerson* person, const std::string& token, bool isCancelled = false) {
    signIns.here[std::string(kind.name)] = person;
    if (kind.platform < 0) {
        if (person) FBUtilies::loggedIn(idIn("fb", *person), person->name, token, person->mail);
        return;
    }
    constexpr const char* names[] = {"google", "oicq", "weibo"};
    const std::string name = names[kind.platform];
    const char* end = isCancelled && name == "google" ? "canceled" : "failed";
    if (person) end = name == "weibo" ? "success" : "sucess";
    answerPlatform(kind, fmt::format("login_{}_{}", end, name), person, token);
}

// With the next frame, as a network's own screen would.
void signInTo(const AccountKind& kind) {
    runOnMainThread([&kind] {
        askWhoSignsIn(kind, [&kind](int answer) {
            if (answer < 0) return endSignIn(kind, nullptr, "", answer == kCancel);
            const TestPerson& person = people[answer];
            askWord(person, [&kind, &person](bool isKnown) {
                if (!isKnown) return endSignIn(kind, nullptr, "", true);
                makeToken(kind, person, [&kind, &person](const std::string& token) {
                    endSignIn(kind, token.empty() ? nullptr : &person, token);
                });
            });
        });
    });
}

const AccountKind* platformKind(const std::vector<JavaValue>& args) {
    return firstWith(accountKinds, std::get<int>(args.at(0)), &AccountKind::platform);
}
void answers(const JavaMethod& method, JavaFunction function) {
    JavaBridge::getInstance().provide(method.className, method.name, std::move(function));
}
}

std::span<const TestPerson> testPeople() { return people; }

const TestPerson* signedInPerson(const std::string& network) { return signIns.here[network]; }

void makeToken(const AccountKind& kind, const TestPerson& person, std::function<void(const std::string&)> then) {
    const std::string id = idIn(std::string(kind.name), person);
    const std::string proof = sha256Of(signatureOf(fmt::format("{}:{}:{}", kind.idField, id, signIns.words[&person]), "signInKey"));
    askServerKey([=](std::optional<std::string> key) {
        const std::string address = service::text("listHost") + ":" + service::text("gamePort");
        then(key ? tokenFor(key->empty() ? address : *key, proof) : "");
    });
}

std::string idIn(const std::string& network, const TestPerson& person) { return network + person.number; }

bool setNextSignIn(const std::string& answer) {
    const auto person =
        std::ranges::find_if(people, [&](const TestPerson& each) { return std::string_view(each.name).starts_with(answer); });
    if (answer == "cancel") signIns.next = kCancel;
    else if (answer == "fail") signIns.next = kFail;
    else if (answer == "ask") signIns.next = kAsk;
    else if (person != std::end(people) && !answer.empty()) signIns.next = int(person - people);
    else return false;
    return true;
}

void provideSignIn(bool asksPlayer) {
    signIns.asksPlayer = asksPlayer;
    answers(java::services::login_Platform, [](const std::vector<JavaValue>& args) -> JavaValue {
        if (const AccountKind* kind = platformKind(args)) signInTo(*kind);
        return {};
    });
    answers(java::services::logout_Platform, [](const std::vector<JavaValue>& args) -> JavaValue {
        const AccountKind* kind = platformKind(args);
        if (!kind) return {};
        signIns.here[std::string(kind->name)] = nullptr;
        if (kind->platform == 0) answerPlatform(*kind, "logout_sucess_google", nullptr);
        return {};
    });
    answers(java::services::isConnected_Platform, [](const std::vector<JavaValue>& args) -> JavaValue {
        const AccountKind* kind = platformKind(args);
        return kind && signedInPerson(std::string(kind->name));
    });
    answers(java::publisher::doLogin, [](const std::vector<JavaValue>&) -> JavaValue {  // some stores want it before the game begins
        data().platformUid = "desktop";
        return {};
    });
    answers(java::facebook::Login, [](const std::vector<JavaValue>&) -> JavaValue {
        signInTo(accountKind("fb"));
        return true;
    });
    answers(java::facebook::callFacebookLogout, [](const std::vector<JavaValue>&) -> JavaValue {
        signIns.here["fb"] = nullptr;
        return JavaValue();
    });
    answers(java::facebook::isLogin, [](const std::vector<JavaValue>&) -> JavaValue { return signedInPerson("fb") != nullptr; });
}
