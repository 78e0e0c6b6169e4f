#pragma once
// The services of an alliance, as other rules see them.
#include "server/handlers.h"

namespace server {

struct Alliance;

int scienceLevelsOf(const Alliance& alliance);  // the sum over its sciences

// What a member gave: `progress` counts in the donation rankings; `contribution` is his to spend, and as many points are the alliance's.
// All members are told.
void addContribution(Player& lord, const Alliance& alliance, int progress, int contribution);
int contributionOf(const Player& lord);  // that he has left to spend
long long pointsOf(const Alliance& alliance);

void remindMembers(const Alliance& alliance, double now);  // to sign in: some sample lords do so within minutes

void addKingdomScore(int kingdom, int wins);  // of the States' leaderboard

}  // namespace server
