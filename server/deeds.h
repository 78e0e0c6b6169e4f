#pragma once
// What a lord has done. Every rule says it, once, when the thing is finished; quests, achievements, daily tasks, statistics and events
// count on it, each by a `DeedRow`, in the same turn and also while he is away.
//
//     happened(player, {.kind = Deed::trained, .amount = 200, .id = 107001, .level = 2});
//     happened(player, {Deed::helped});
#include "server/handlers.h"

namespace server {

struct Deed {
    // clang-format off
    enum Kind {
        //                  amount      id                        level
        built,           // 1           type of building          the one reached
        toreDown,        //                                                           a building
        researched,      // 1           science                   the one reached
        gainedPower,     // power       built or researched
        changedPower,    // 1                                                         by whatever, up or down; not while he is away
        roseInLevel,     // 1                                     the lord's new one
        collected,       // resources   resource                                      from the city's mines
        spedUp,          // seconds     type of queue                                 by items or gold
        trained,         // soldiers    unit                      tier                hired ones too
        builtTraps,      // traps       unit                      tier
        healed,          // soldiers    unit                      tier

        spent,           // gold
        paid,            // base gold   package                                       for real money
        bought,          // items       item                                          in any shop
        usedItem,        // items       item
        shielded,        // 1           state
        prayed,          // 1           resource

        gathered,        // resources   resource                                      brought home
        plundered,       // resources   resource                                      likewise
        beatHorde,       // 1           monster                   the horde's
        scouted,
        reinforced,
        movedCity,
        openedLand,      // 1           district                                      in the city
        renamed,         //                                                           himself
        wonAttack,       // these four: between lords
        lostAttack,
        wonDefence,
        lostDefence,
        killed,          // soldiers    unit                      tier                with `victimLevel`
        lostSoldiers,    // the dead    unit                      tier
        destroyedCity,

        joinedAlliance,
        helped,
        donated,         // 1           alliance science
        boughtFromAlliance,  // items   item

        recruitedHero,   // 1           hero
        forged,          // 1           equipment                 quality
        wonStage,        // 1           stage                     stars
        heldCity,        // 1           battle                                        its defence, but for the opening's
        endedMission,
        endedExpedition,
        killedZombie,
        captured,
        signedIn,        // 1                                                         for the day's reward
    };
    // clang-format on
    Kind kind;
    long long amount = 1;
    int id = 0;
    int level = 0;
    int victimLevel = 0;  // of the other lord's headquarters
};

void happened(Player& lord, const Deed& deed);  // an amount of 0 is no deed

inline int tierOf(int unit) { return unit % 100 + 1; }

}  // namespace server
