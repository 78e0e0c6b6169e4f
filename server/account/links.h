#pragma once
// The outside accounts by which players find their games again: each leads to one player, and a player has one of each kind. Letters of the
// e-mail account are read with the driver's `server letter`.
#include "records/account/accountKinds.h"
#include "server/handlers.h"

namespace server {

Dictionary* gameOf(Player& owner);  // what a device needs to go on as him, with a new secret; for who has proved that he is it

bool rewardFirstLink(Player& player);  // once in a lifetime; false: he has had it
void addLinkRules(Rules& rules);

// The outside accounts are test people, whom every client can sign in. So the proof by which an account is
// linked counts, and none but that until it is unlinked; of who was linked before there were proofs, the first one of the linked lord. An
// account that is free is anybody's. It is "facebook:ID". Who isn't believed is refused, and after five wrong guesses at an account he is
// locked out of it for a while; others aren't.
bool provesAccount(const std::string& account, const std::string& token, const Id& asker);

std::string linkedIdOf(const Player& player, const AccountKind& kind);                               // "": none
Id ownerOfLink(const AccountKind& kind, const std::string& id);                                      // whose game it opens; "": nobody's
void link(Player& player, const AccountKind& kind, const std::string& id, const std::string& name);  // no proof is asked for

}  // namespace server
