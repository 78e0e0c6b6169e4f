#pragma once
// Asks the server for the tiles around the camera and keeps the table of tiles by its answers. A worker turns their text into objects;
// all else happens on the main thread. Tiles that have changed are drawn a few a frame, the nearest first; those far behind are forgotten.
#include "engine/base/geometry.h"
#include "engine/base/values.h"
#include "engine/host/json.h"
#include <optional>
#include <set>

class WorldMapView;

class MapStreaming {
public:
    explicit MapStreaming(WorldMapView& view) : m_view(view) {}

    void request(Vec2 tile, int type, int serverId);  // type 0: what the answer lacks there is gone
    void updataBoderMap(Vec2 tile, int serverId);     // of a neighbour; it waits while another answer does
    // What has been told asks again, once for all that comes while an answer is awaited or drawn. Arguments as of `updateDynamicMap`.
    void followNews(Vec2 tile, int type);
    void askForNews();  // each frame
    int requestCount() const { return m_requests; }
    void followGround();  // after it was laid out anew
    void drawPending();   // each frame
    void forgetAll();     // another kingdom: what is on its way is of no use

    void forgetLook(int index) { m_looks.erase(index); }  // its record was changed by other news than an answer

    // While something plays on a tile, answers and new art leave it alone.
    void hold(int index) { m_held.insert(index); }
    bool isHeld(int index) const { return m_held.contains(index); }
    void letGo(int index) { m_held.erase(index); }

private:
    struct News {
        Vec2 tile{-1, -1};
        int type = -1;
        bool operator==(const News&) const = default;
    };
    struct Objects {
        Value list;
        std::vector<size_t> looks;  // a sum of each one's text
    };
    struct Answer {
        CCSafeObject<Dictionary> params;
        std::shared_ptr<Objects> objects;  // null while a worker reads them
    };
    void callBackMapInfo(const Dictionary& params);
    void fail();
    void addCityInMainThread(const Dictionary& params, const Objects& objects);
    void takeObject(const Value& object, size_t look, int serverId, std::set<int>& told);
    void openWhatWasAwaited();

    WorldMapView& m_view;
    int m_stamp = 0, m_requests = 0, m_lastAnswer = 0;
    std::map<int, Answer> m_answers;
    bool m_isDrawing = false;
    std::optional<News> m_news;                                // not asked for yet
    double m_nextNews = 0;                                     // by `gameClock::now`
    std::shared_ptr<bool> m_alive = std::make_shared<bool>();  // answers go to the kingdom and the map that asked
    std::map<int, size_t> m_looks;                             // as last told, by tile
    std::set<int> m_pending, m_held;
};
