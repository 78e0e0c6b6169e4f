#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char alliedMarchesChanged[] = "msg_change_alliance_military_num";
constexpr char alliedMarchesTold[] = "alliance.marches.told";  // by the server: open windows about them ask anew
constexpr char rallyTimeChanged[] = "msg_change_alliance_team_arrive_time";
constexpr char territoryUpdated[] = "msg.qj.territory.update.info";  // each with the reply's params
constexpr char territoryDetail[] = "msg.qj.territory.detail";
constexpr char territoryContributed[] = "msg.qj.territory.contri";
constexpr char territoryTilesTold[] = "msg.res.add";
constexpr char territoryKicked[] = "msg.qj.occupied.marck.kick";  // with the march's uuid
constexpr char territoryChanged[] = "territory.changed";          // with the tile of a building that a push told of
constexpr char territoryStatusChanged[] = "territory.status";     // of the alliance: placed, done, taken, freed, gone, or given stones
}
