/*
 * Turns the server's JSON document of a fight into a BattleObjectManager that a replay can walk
 * through round by round. The two players come first, then the text of steps, which Pieces cuts at
 * ";" into steps and at "|" into fields. readStep finds the form of a step's action in stepForms
 * and takes the values from the places given there. Each step lands in the slot of the round in
 * which it starts. Steps that can't be read are skipped, whereas a round beyond kMostRounds
 * rejects the whole document.
 */
#include "BattleObjectManager.h"
#include "engine/base/convert.h"
#include "engine/host/json.h"
#include "records/GlobalData.h"

namespace {
constexpr int kMostRounds = 10000;

// The pieces of a text; empty ones don't count.
struct Pieces : std::vector<std::string_view> {
    // The pieces are views into the text, which must outlive them. Dropping the empty ones moves
    // the later ones up: in "a||b", b is piece 1.
    Pieces(std::string_view text, std::string_view separator) : vector(splitText(text, separator)) { std::erase(*this, ""); }
    // The lower bound leaves room for the "- 1" that callers apply, which would overflow on the
    // smallest int.
    int number(size_t index) const { return std::clamp(toInt((*this)[index]), -INT_MAX + 1, INT_MAX); }
    BattleUnitId unit(size_t index) const {
        const Pieces id((*this)[index], "_");
        // The text counts from 1, the members from 0: "2_1_3" is side 1, kind 0, index 2. Anything
        // without three parts gives the default unit, which equals "1_1_1".
        return id.size() == 3 ? BattleUnitId{id.number(0) - 1, id.number(1) - 1, id.number(2) - 1} : BattleUnitId();
    }
};

BattlePlayer createBPlayer(const Value& json, int side) {
    constexpr int kGeneralForces = 9999;
    BattlePlayer player{json["playerid"].asString(),
                        json["playername"].asString(),
                        json["pic"].asString(),
                        json["playerlevel"].asInt(1),
                        side,
                        json["arenaRWD"]["reputation"].asInt()};
    // Named strings, since the pieces cut from them only point into their text.
    const std::string members = json["member"].asString(), generals = json["general"].asString();
    // "2|7|500|800|3|4" is position 1, arm 7, 500 forces now and at the start, at most 800, on
    // grid 2,3. Entries with fewer than six fields are skipped.
    for (std::string_view entry : Pieces(members, ";"))
        if (const Pieces f(entry, "|"); f.size() >= 6)
            player.member.push_back(
                {f.number(0) - 1, f.number(1), 0, f.number(2), f.number(2), f.number(3), {f.number(4) - 1, f.number(5) - 1}});
    for (std::string_view entry : Pieces(generals, ";"))
        if (const Pieces f(entry, "|"); f.size() >= 3)
            player.generals.push_back({f.number(0) - 1, f.number(1), f.number(2), kGeneralForces, kGeneralForces, kGeneralForces});
    return player;
}

// Where a step of each action has its values; 0: nowhere.
constexpr struct StepForm {
    // `fields` is the least number of fields; the others are indexes into the step. Index 0 can
    // mean "nowhere" because none of these values stands in the first field.
    std::string_view action;
    size_t fields, round, count, target, value, object;
} stepForms[] = {
    {"mv", 7, 5, 6, 4, 0, 0},
    {"gj", 6, 3, 4, 2, 5, 0},
    {"jn", 7, 3, 0, 4, 6, 2},
    {"xj", 6, 1, 0, 3, 5, 2},
    {"sk", 4, 3, 0, 0, 0, 2},
};

CCSafeObject<BattleResult> readStep(const Pieces& f) {
    if (f.size() < 2) return nullptr;
    // A trap has "xj" where other steps have their actor, so its action is in the first field and
    // its actor stays the default unit.
    const StepForm* form = std::ranges::find(stepForms, f[0] == "xj" ? f[0] : f[1], &StepForm::action);
    // The round becomes an index into the slots in `read`, so a negative one can't pass.
    if (form == std::end(stepForms) || f.size() < form->fields || f.number(form->round) < 0) return nullptr;

    auto step = CCSafeObject<BattleResult>::adopt(new BattleResult());
    step->action = form->action;
    step->actor = f.unit(0);
    // Capped one above the limit rather than at it, so that `read` still sees that the round is
    // too high and rejects the report.
    step->round = std::min(f.number(form->round), kMostRounds + 1);
    // A form without a count keeps the default of one round.
    if (form->count) step->count = std::clamp(f.number(form->count), 0, kMostRounds);
    if (form->target) step->target = f.unit(form->target);
    if (form->value) step->value = f.number(form->value);
    if (form->object) step->objectId = f[form->object];
    if (step->action == "mv") step->attackPos = {f.number(2) - 1, f.number(3) - 1};

    const auto isHit = [&](size_t i) { return i + 1 < f.size() && (f[i] == "sh" || f[i] == "bj"); };
    // Hits are pairs of kind and value from field 6 on: "sh|30|bj|60" is a hit of 30 and a lucky
    // one of 60. If the first pair is no hit, none is read.
    if (step->action == "gj" && isHit(6))
        for (size_t i = 6; i < f.size(); i += 2)
            if (isHit(i)) step->hurtList.push_back({step->round + int(i), std::string(f[i]), f.number(i + 1)});
    // Triples of target, effect and value from field 4 on; an incomplete last one is dropped.
    if (step->action == "sk")
        for (size_t i = 4; i + 2 < f.size(); i += 3) step->skillhHurtEffs.push_back({f.unit(i), std::string(f[i + 1]), f.number(i + 2)});
    return step;
}
}

BattleObjectManager* BattleObjectManager::shared() { return &GlobalData::state<BattleObjectManager>(); }

// Builds a separate battle and leaves the one of `shared` untouched; the caller decides what
// becomes of it.
std::optional<BattleObjectManager> BattleObjectManager::read(std::string_view document) {
    std::string fault;
    const Value json = Value::parse(document, &fault);
    for (const char* part : {"battlereport", "attacker", "defender"})
        if (json[part].kind() != Value::Kind::map) return {};
    const Value& report = json["battlereport"];
    BattleObjectManager battle{.winside = report["winside"].asInt(),
                               .battleType = report["battleType"].asInt(),
                               .fround = report["fround"].asInt(),
                               .maxRound = std::max(0, report["maxRound"].asInt()),
                               .attForces = report["attlost"].asInt(),
                               .defForces = report["deflost"].asInt(),
                               .attRemainForces = report["attRemainForces"].asInt(),
                               .defRemainForces = report["defRemainForces"].asInt(),
                               .attacker = createBPlayer(json["attacker"], 0),
                               .defender = createBPlayer(json["defender"], 1)};
    // Checked before the resize below, whose size comes from the document.
    if (battle.maxRound > kMostRounds) return {};
    auto& slots = battle.battleSequences;
    // Rounds index the slots directly, so a maxRound of 5 gives slots 0 to 6.
    slots.resize(battle.maxRound + 2);

    const std::string steps = report["report"].asString();
    int lastRound = 0;
    for (std::string_view text : Pieces(steps, ";")) {
        const auto step = readStep(Pieces(text, "|"));
        if (!step) continue;
        if (step->round > kMostRounds) return {};
        // A step of round 5 that lasts 2 rounds reaches to 7.
        lastRound = std::max(lastRound, step->round + step->count);
        if (size_t(step->round) >= slots.size()) slots.resize(step->round + 1);
        slots[step->round].results.push_back(step);
    }
    // The steps overrule the document's own maxRound, up or down. Only starting rounds widen the
    // slots, so a long last step can put maxRound beyond the last slot.
    if (lastRound > 0) battle.maxRound = lastRound;
    return battle;
}
