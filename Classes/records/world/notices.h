#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char mapChanged[] = "worldMapRefresh";
constexpr char favoriteAdded[] = "world_favo_add";
constexpr char favoritesChanged[] = "world.favorites.changed";
constexpr char serversCame[] = "serverListBack";
constexpr char findingsChanged[] = "world_monster_research_change";
constexpr char cityFell[] = "world.city.fell";
constexpr char goHome[] = "world.go.home";
constexpr char nearestPlaceFound[] = "msg.get.nearest.point.end";
constexpr char fakeCampTalks[] = "msg_world_popdialog";  // Integer: its place
}
