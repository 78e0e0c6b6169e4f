#include "network.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/gfx/texture.h"
#include "engine/host/json.h"
#include "server/account/links.h"
#include "server/net/pages.h"
#include "server/store.h"

constexpr int kFirstIdle = 70101, kIdle = 120;

static std::vector<OutsidePerson> makePeople(int firstNumber, int count, int shift) {
    constexpr const char* firsts[] = {"Nora", "Ivan", "Lena", "Omar", "Rosa", "Sven", "Tara", "Viktor", "Wanda", "Yusuf", "Greta", "Hugo"};
    constexpr const char* lasts[] = {
        "Alvarez", "Brandt", "Costa", "Dubois", "Ekman", "Fischer", "Gallo", "Horvat", "Ito", "Jansen", "Kowalski"};
    std::vector<OutsidePerson> people;
    for (int i = 0; i < count; ++i)
        people.push_back(
            {fmt::format("fb{}", firstNumber + i),
             fmt::format("{} {}", firsts[size_t(i + shift) % std::size(firsts)], lasts[size_t(i * 5 + shift) % std::size(lasts)])});
    return people;
}
const std::vector<OutsidePerson>& playingOutsiders() {
    static const auto people = makePeople(70011, 6, 0);
    return people;
}
const std::vector<OutsidePerson>& idleOutsiders() {
    static const auto people = makePeople(kFirstIdle, kIdle, 6);
    return people;
}

namespace server {

bool isOutsider(const std::string& id) {
    const int number = id.size() == 7 && id.starts_with("fb") ? toInt(id.substr(2)) : 0;
    return number > 70000 && number < kFirstIdle + kIdle;
}
Id playerOfOutsider(const std::string& id) { return isOutsider(id) ? ownerOfLink(accountKind("fb"), id) : ""; }
std::string outsideIdOf(const Player& player) { return linkedIdOf(player, accountKind("fb")); }
std::string outsideNameOf(const Player& player) { return player.section("user").getString(accountKind("fb").nameField); }

static void linkSampleLords(const std::vector<Player*>& lords, double) {
    for (size_t i = 0; i < std::min(lords.size(), playingOutsiders().size()); ++i)
        link(*lords[i], accountKind("fb"), playingOutsiders()[i].id, playingOutsiders()[i].name);
}

// --- requests to come into the game. The token proves who sends or reads them; of a lord who was linked before there were proofs, the
// first one counts that comes from where he plays.

struct OutsideRequests {
    struct Request {
        std::string fromId, fromName;
        double time = 0;
        void fields(auto& field) {
            field("fromId", fromId);
            field("fromName", fromName);
            field("time", time);
        }
    };
    std::vector<Request> list;
    void fields(auto& field) { field("list", list); }
};
constexpr Kind<OutsideRequests> kOutsideRequests{"outsideRequest"};  // by the id of who is asked

bool hasRequest(const std::string& toId, const std::string& fromId) {
    const OutsideRequests* requests = read(kOutsideRequests, toId);
    return requests && std::ranges::count(requests->list, fromId, &OutsideRequests::Request::fromId) > 0;
}

static bool isProved(const PageQuery& query) {
    const std::string id = valueOf(query, "id");
    return isOutsider(id) && provesAccount("facebook:" + id, valueOf(query, "token"), valueOf(query, "uid"));
}

static Id senderOf(const OutsideRequests::Request& request) { return playerOfOutsider(request.fromId); }

// A request ends with its sender's link, for nobody could accept it any more.
static std::optional<std::string> sendRequests(const PageQuery& query) {
    constexpr size_t kMost = 100;
    const std::string from = valueOf(query, "id"), ids = valueOf(query, "to");
    if (!isProved(query) || playerOfOutsider(from).empty()) return std::nullopt;
    for (std::string_view each : splitText(ids, ",")) {
        const std::string to(each);
        if (!isOutsider(to) || to == from || hasRequest(to, from)) continue;
        auto& list = edit(kOutsideRequests, to).list;
        std::erase_if(list, [](const auto& request) { return senderOf(request).empty(); });
        list.push_back({from, valueOf(query, "name").substr(0, 64), turnTime()});
        keepLast(kMost, list);
    }
    return "sent";
}

static std::optional<std::string> listRequests(const PageQuery& query) {
    if (!isProved(query)) return std::nullopt;
    const std::string to = valueOf(query, "id");
    Value list = Value::list();
    if (const OutsideRequests* requests = read(kOutsideRequests, to))
        for (const OutsideRequests::Request& request : requests->list) {
            const std::time_t time = std::time_t(request.time);
            char date[40];
            std::strftime(date, sizeof date, "%Y-%m-%dT%H:%M:%S+0000", std::gmtime(&time));
            Value from = Value::map(), entry = Value::map();
            from.set("id", request.fromId);
            from.set("name", request.fromName);
            entry.set("id", to + "_" + request.fromId);
            entry.set("created_time", date);
            entry.set("from", from);
            list.add(entry);
        }
    return list.toJson();
}

// --- pages

// A head and shoulders, in a colour of his own.
static std::optional<std::string> drawPicture(const PageQuery& query) {
    constexpr int kSide = 100;
    const std::string id = valueOf(query, "*");
    const size_t tone = std::hash<std::string>()(id);
    Pixels pixels;
    pixels.width = pixels.height = kSide;
    pixels.bytes.resize(size_t(kSide) * kSide * 4);
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            const auto within = [&](int cx, int cy, int rx, int ry) {
                const double dx = double(x - cx) / rx, dy = double(y - cy) / ry;
                return dx * dx + dy * dy < 1;
            };
            const int shade = within(50, 40, 20, 24) ? 230 : within(50, 100, 38, 34) ? 170 : 0;
            uint8_t* pixel = &pixels.bytes[size_t(y * kSide + x) * 4];
            for (int part = 0; part < 3; ++part) pixel[part] = uint8_t(shade ? shade : 50 + (tone >> (8 * part)) % 110);
            pixel[3] = 255;
        }
    std::vector<uint8_t> png;
    if (!encodePng(pixels, png)) return std::nullopt;
    return std::string(png.begin(), png.end());
}

static std::optional<std::string> showInvitation(const PageQuery&) {
    return pageOf("Ferrowmark",
                  "<p>A friend waits for you. This page stands in for the stores. "
                  "On the desktop, open the game by this link: social link ADDRESS.");
}

static std::optional<std::string> showOutsidePage(const PageQuery& query) {
    logInfo("outside page: {:?}", valueOf(query, "*"));
    return pageOf("Outside of the game", "<p>This page stands in for one of the game's pages elsewhere.");
}

void addNetworkRules(Rules& rules) {
    rules.add(NeighboursRow{linkSampleLords});
    addPage({"/network/send", sendRequests, kLordHimself});
    addPage({"/network/requests", listRequests, kLordHimself});
    addPage({"/*/picture", drawPicture});
    addPage({"/invitation", showInvitation});
    addPage({"/nimbdownload.html", showInvitation});
    addPage({"/outside/*", showOutsidePage});
}

}  // namespace server
