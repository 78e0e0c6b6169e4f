#pragma once
// The leaderboards: what each is called, asked for by, and counts.
#include <initializer_list>

struct RankBoard {
    enum Of { lords, alliances, kingdoms };
    int type;  // of the menu's row
    const char* request;
    Of of;
    const char* value;     // of an entry in the reply
    const char* valueKey;  // heads the values
    const char* names[3];  // text keys of its title
    const char* icon;
};

// clang-format off
constexpr RankBoard rankBoards[] = {  // as the menu lists them
    {30, "get.kingdom.score", RankBoard::kingdoms,  "winScore",   "79000400", {"79000402", "108100"},         "u_rank_icon00.png"},
    {20, "alliance.rank",     RankBoard::alliances, "fightpower", "102163",   {"108102", "102163", "108100"}, "u_rank_icon01.png"},
    {21, "kill.al.rank",      RankBoard::alliances, "armyKill",   "108109",   {"108102", "108108"},           "u_rank_icon02.png"},
    {1,  "server.rank",       RankBoard::lords,     "power",      "102163",   {"108101", "108103"},           "u_rank_icon03.png"},
    {2,  "kill.rank",         RankBoard::lords,     "armyKill",   "108109",   {"108101", "108108"},           "u_rank_icon04.png"},
    {3,  "building.rank",     RankBoard::lords,     "level",      "108634",   {"108101", "108110"},           "u_rank_icon06.png"},
    {4,  "level.rank",        RankBoard::lords,     "level",      "108634",   {"108101", "108112"},           "u_rank_icon05.png"},
};
// clang-format on
constexpr int kKingdomBoard = 30;
