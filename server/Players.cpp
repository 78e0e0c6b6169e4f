/*
 * Keeps the players of one folder in memory, a JSON file each, and numbers new ones. The
 * constructor reads the folder once; after that look-ups are answered from the map, and `save`
 * writes a single state back. The map owns the players, so what the methods hand out holds as long
 * as this object.
 */
#include "Players.h"
#include "server/city/city.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "stateFile.h"
#include <filesystem>
#include <random>

namespace server {

constexpr int kFirstUid = 1001;

Players::Players(const std::string& folder, int sampleLevel) : m_folder(folder), m_sampleLevel(sampleLevel) {
    FileUtils::makeFolder(folder);
    std::error_code error;
    for (const auto& file : std::filesystem::directory_iterator(folder, error)) {
        if (file.path().extension() != ".json") continue;  // a write that was cut off
        const auto bytes = FileUtils::read(file.path());
        auto player = std::make_unique<Player>();
        if (bytes) player->state = readState({reinterpret_cast<const char*>(bytes->data()), bytes->size()});
        player->uid = file.path().stem();
        // `create` gives each player a uuid, so a state without one counts as damaged. Its file
        // stays on the disk.
        player->uuid = player->section("user").getString("uuid");
        if (player->uuid.empty()) logWarn("server: {} is damaged, left out", file.path().string());
        else m_players[player->uid] = std::move(player);
    }
}

Player* Players::find(const std::string& uid) {
    const auto found = m_players.find(uid);
    return found == m_players.end() ? nullptr : found->second.get();
}

Player* Players::findDevice(const std::string& device) {
    // A player whose mark `create` took away is on no device, and an empty name must not find him.
    if (device.empty()) return nullptr;
    for (auto& [uid, player] : m_players)
        if (player->state->getString("_device") == device) return player.get();
    return nullptr;
}

std::string Players::nextUid() const {
    int uid = kFirstUid;
    // With 1001 and 1004 known it starts at 1005, and goes on to 1006 if a 1005.json lies there.
    for (auto& [known, player] : m_players) uid = std::max(uid, toInt(known) + 1);
    // A damaged file keeps its number, in case somebody can mend it.
    while (FileUtils::exists(m_folder + "/" + std::to_string(uid) + ".json")) ++uid;
    return std::to_string(uid);
}

Player& Players::create(const std::string& device, double now) {
    auto player = std::make_unique<Player>();
    player->uid = nextUid();
    std::random_device random;
    for (int i = 0; i < 4; ++i) player->uuid += fmt::format("{:08x}", random());
    // The new player isn't in the map yet, so this can't find him.
    if (Player* former = findDevice(device)) former->state->removeObjectForKey("_device");
    player->state->set("_device", device);
    start(*player, now);
    if (m_sampleLevel > 0) growCity(*player, m_sampleLevel, now);
    save(*player);
    return *(m_players[player->uid] = std::move(player));
}

void Players::save(Player& player) {
    if (!FileUtils::write(m_folder + "/" + player.uid + ".json", writeState(*player.state)))
        logError("server: player {} can't be saved", player.uid);
}

}  // namespace server
