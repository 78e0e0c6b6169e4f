#pragma once
// All players of this server, a file each: PLAYERS/1001.json.
#include "handlers.h"
#include <map>
#include <memory>

namespace server {

class Players {
public:
    explicit Players(const std::string& folder, int sampleLevel = 0);
    Player* find(const std::string& uid);
    Player* findDevice(const std::string& device);  // who last played there; null: nobody
    Player& create(const std::string& device, double now);
    std::string nextUid() const;  // the one that `create` gives
    void save(Player& player);

private:
    std::string m_folder;
    int m_sampleLevel;
    std::map<std::string, std::unique_ptr<Player>> m_players;
};

}  // namespace server
