// Whatever a server leaves out of a report, or gets wrong, the rest of it can be read.
#include "engine/text/label.h"
#include "records/mail/mailContents.h"
#include "server/stateFile.h"
#include "tests/mail/mailPlay.h"
#include "view/kit/kit.h"
#include "view/reports/reportWindows.h"

namespace {

struct Sample {
    const char* kind;
    int type;
    PopupBaseView* (*make)(MailInfo&);
};
constexpr Sample samples[] = {
    {"captive", mailType::battle, makeNewBattleReport},
    {"defence", mailType::battle, makeOldBattleReport},
    {"siege", mailType::battle, makeNewBattleReport},
    {"scout", mailType::scouting, makeScoutReport},
    {"scouted", mailType::scouted, makeScoutReport},
    {"wave", mailType::battle, makeWaveList},
    {"harvest", mailType::gathering, makeHarvestList},
    {"goods", mailType::resourceHelp, makeGoodsList},
    {"hunt", mailType::hunt, makeHuntList},
    {"struck", mailType::missile, makeMissileList},
    {"camp", mailType::camp, makeCampReport},
    {"boss", mailType::worldBoss, makeBossReport},
};

constexpr Ref* (*oddValues[])() = {
    []() -> Ref* { return nullptr; },
    []() -> Ref* { return String::create(""); },
    []() -> Ref* { return String::create("999999999"); },  // an id that nobody knows
    []() -> Ref* { return Array::create({Array::create()}); },
    []() -> Ref* { return Dictionary::create(); },
};

// All keys, also those of dictionaries and of the first rows of lists, as paths.
void eachPath(Dictionary& dict, const std::function<void(Dictionary& owner, const std::string& key)>& visit, int depth = 0) {
    for (const std::string& key : dict.allKeys()) {
        if (Dictionary* inner = dict.getDictionary(key); inner && depth < 2) eachPath(*inner, visit, depth + 1);
        if (const Array* list = dict.getArray(key); list && list->getDictionary(0) && depth < 2)
            eachPath(*list->getDictionary(0), visit, depth + 1);
        visit(dict, key);
    }
}

void checkTexts(const Node* node) {
    if (!node->isVisible()) return;
    if (auto* label = dynamic_cast<const Label*>(node)) {
        const std::string& text = label->getString();
        CAPTURE(text);
        CHECK(text.find("nan") == text.npos);
        CHECK(text.find("inf%") == text.npos);
        CHECK_FALSE((text.size() >= 6 && text.find_first_not_of("0123456789") == text.npos && hasText(text)));
    }
    for (const auto& child : node->getChildren()) checkTexts(child);
}

}

TEST_CASE("every report opens with any of its keys missing, empty or of another kind") {
    Game game({.level = 12});
    game.play("server lord Anna 12; wait 0.5");
    for (const Sample& sample : samples) {
        CAPTURE(sample.kind);
        game.play(fmt::format("server report {} 1 Anna; wait 0.5", sample.kind));
        CCSafeObject<Dictionary> detail, row = Dictionary::create();
        bool isGroup = false;
        for (const server::StoredMail* mail : server::mailsOf(game.player().uid)) {
            if (mail->type != sample.type || !mail->detail) continue;
            detail = server::readState(server::writeState(*mail->detail));  // of the test's own
            row->set("rewardId", mail->reward);
            isGroup = mailGroupKindOf(sample.type) && (sample.type != mailType::battle || mail->isWave);
        }
        REQUIRE(detail);
        row->set("type", sample.type);
        row->set("uid", "odd");
        const auto open = [&] {
            if (isGroup) row->setObject(Array::create({detail.get()}), mailGroupKindOf(sample.type)->key);
            MailInfo* odd = MailInfo::createFor(*row);
            odd->parse(*row);
            if (!isGroup) mailContents::fill(*odd, *autoreleased(new Dictionary(*detail)));
            PopupBaseView* window = sample.make(*odd);
            REQUIRE(window);
            openPanel(window);
            game.wait(0.05);
            checkTexts(window);
            game.play("close");
        };
        eachPath(*detail, [&](Dictionary& owner, const std::string& key) {
            CAPTURE(key);
            const CCSafeObject<Ref> before = owner.objectForKey(key);
            for (auto makeOdd : oddValues) {
                owner.setObject(makeOdd(), key);
                open();
            }
            owner.setObject(before, key);
        });
    }
}
