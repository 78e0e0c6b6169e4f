#pragma once
// What stands on the tiles, and the marks that it wears. All that is drawn for a tile is kept under its index and the kind of mark, so a
// mark or the whole tile is taken off at once. A large object wears its marks on its main tile.
#include "WorldGroundItem.h"
#include "records/world/WorldCityInfo.h"
#include <set>

class Sprite;
class WorldMapView;

// clang-format off
enum BatchTagType : int {
    kTilePicture = -1,  // and all else that only goes with the tile
    CityFireTag = 1, ProtectTag = 2, ResourceProtectTag = 3, CitySmokeTag = 4, NamePlateTag = 7, CollectOutTag = 16,
    MonsterAttackTag = 17, MonsterDieTag = 19, MonsterTag = 21, MissileTag = 22, ExplosionTag = 23, SecondExplosionTag = 24,
    ThirdExplosionTag = 25, BigExplosionTag = 26, FloorDustTag = 27, WarFireTag = 28, AllianceFlagTag = 31,
    AttackParticleTag = 36, TrebuchetIdleTag = 37, TrebuchetAttackTag = 38, OfficerTitleTag = 39, CastleProtectTag = 41,
    KingCityProtectTag = 47, CityBossTag = 48, AllianceAreaParticleTag = 49, AllianceTerritoryTag = 50, NationalFlagTag = 51,
    ZombieOnCityTag = 52, FacilitiesTag = 53, ScoutIconTag = 56, CampFireTag = 57, FireworkTag = 58, AnniversaryItemTag = 59,
    StinkBombTag = 60, PoisonGasTag = 61, FocusTag = 62, AntiMissileTag = 63, DebuffTag = 64, HalloweenTag = 65,
};
// clang-format on

constexpr const char* kCitySmokeName = "citySmoke";

// One tile while it is drawn: places are measured from the middle of its object.
struct TileBrush {
    WorldMapView& view;
    WorldCityInfo& tile;
    WorldGroundItem& item;
    Vec2 middle;
    int kind = kTilePicture;

    template <class T> T* put(Node* layer, T* node, Vec2 offset = {}, int z = 0) const {
        item.addToWorldMap(kind, node, layer, middle + offset, z);
        return node;
    }
    Sprite* stand(const std::string& frame, Vec2 offset = {}) const;
    Sprite* show(const std::string& frame, Vec2 offset, float scale = 1) const;  // over what stands
    Node* particles(const std::string& prefix, int count, Vec2 offset = {}) const;
    void mark(BatchTagType tag) const;
    void markUntil(BatchTagType tag, double end) const;  // and has the tile drawn anew then
    void redrawAt(double time) const;
    // A name on its plate below the object, with a level before it unless that is 0.
    void namePlate(const std::string& text, Color3B color, int level = 0, const char* plate = "name_bg.png") const;
    void levelBadge(int level, Vec2 offset) const;
    float plateHeight() const;
    float plateHalfWidth() const;
};

class MapTiles {
public:
    explicit MapTiles(WorldMapView& view) : m_view(view) {}

    void createCity(WorldCityInfo& tile, size_t look = 0);  // `look`: a sum of the object that it shows; 0: any answer draws it anew
    void releaseCity(int index);
    void releaseAll();      // to be drawn anew; what plays on a tile goes on
    void redrawAtAnswer();  // likewise, but all stay until the next answer comes
    void keepOnly(const std::function<bool(int index)>& keeps);
    bool isDrawn(int index, size_t look) const;
    void endWhatIsOver();  // each frame

    void addBatchItem(BatchTagType kind, int index);  // once for a kind and a tile
    void delBatchItem(BatchTagType kind, int index);
    std::vector<Node*> nodesOf(BatchTagType kind, int index) const;
    std::optional<TileBrush> brushFor(int index, int kind = kTilePicture);  // none: the tile isn't known
    void redrawAt(int index, double time);

    // A horde fights back, and then stands again or falls.
    void startMonsterFight(int index, Vec2 attacker);
    void refreshMonster(int index);
    void afterMonsterDead(int index);

    size_t drawnCount() const { return m_drawn.size(); }
    size_t timesDrawn() const { return m_timesDrawn; }  // for measurements

private:
    struct Drawn {
        WorldGroundItem item;
        size_t look = 0;
        double nextChange = 0;  // 0: none
        bool coversGround = false;
    };
    void showMonster(int index, BatchTagType kind, float seconds, void (MapTiles::*then)(int));

    WorldMapView& m_view;
    std::map<int, Drawn> m_drawn;
    std::set<int> m_fights;
    std::set<int> m_facingRight;  // hordes that were attacked from there
    size_t m_timesDrawn = 0;
};

std::string getSpriteName(const WorldCityInfo& tile);
std::string worldCastlePicture(int id);                      // of a record of "worldcastle"
void addSkinEffects(Sprite& city, const std::string& skin);  // what moves and shines on it
Sprite* citySprite(const PlayerTileInfo* owner);             // in his skin, if he wears one
void addUnderNode(const TileBrush& brush);                   // by the tile's type
void drawMark(const TileBrush& brush);                       // of the brush's kind
void drawMonster(const TileBrush& brush, bool flip);         // standing, attacking or dying, by the brush's kind
