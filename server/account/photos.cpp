// Lords' own photos. One is sent to a page, counts when its owner says that it is his, and is seen by others after a look at it.
#include "Ext/ciphers.h"
#include "engine/base/convert.h"
#include "engine/gfx/texture.h"
#include "engine/host/json.h"
#include "records/account/photoVersions.h"
#include "server/net/pages.h"
#include "server/signature.h"
#include "server/store.h"
#include "server/wire.h"

namespace server {
namespace {

constexpr double kReviewTime = 60, kNextAfter = 3600;
constexpr size_t kLargestPhoto = 1 << 20;  // bytes

struct Photo {
    int number = 0;
    std::string picture;  // base64
    void fields(auto& field) {
        field("number", number);
        field("picture", picture);
    }
};
constexpr Kind<Photo> kSent{"photoSent"}, kTaken{"photoTaken"}, kShown{"photo"};  // by uid
constexpr Kind<Id> kPhotoNames{"photoName"};                                      // whose it is, by the name of its page
constexpr const char* kReviewEvent = "photo.review";

int nextNumber(const Player& player) { return photoVersions::numberOf(player.section("user").getInt("picVer")) + 1; }
std::string pageName(const Id& uid, int number) { return md5Hex(fmt::format("{}_{}", uid, number)); }

// No larger than it is shown, for it is kept as long as its lord. "": it is no picture.
std::string portraitFrom(const std::string& bytes) {
    constexpr int kWidest = 1024, kSide = 256;
    const bool isKnown = bytes.starts_with("\xff\xd8\xff") || bytes.starts_with("\x89PNG\r\n");
    const auto photo = isKnown && bytes.size() <= kLargestPhoto ? decodePicture(bytes.data(), bytes.size()) : nullptr;
    std::vector<uint8_t> portrait;
    if (!photo || std::max(photo->width, photo->height) > kWidest || !encodePng(*scaledDown(*photo, kSide, kSide), portrait)) return "";
    return std::string(portrait.begin(), portrait.end());
}

std::optional<std::string> takeUpload(const PageQuery& query) {
    const auto value = [&](const char* name) { return valueOf(query, name); };
    const std::string uid = value("uid"), number = value("pvr"), bytes = value("file");
    const Player* player = lookAt(uid);
    if (!player || number != std::to_string(nextNumber(*player))) return std::nullopt;
    std::string fault;  // is no matter for the log
    const Value order = Value::parse(value("data"), &fault);
    std::string right =
        md5Hex(fmt::format("{}data0commandNameuser/UploadPhotoparams0gameuid{}photo_seq{}", service::text("uploadSalt"), uid, number));
    for (char& digit : right) digit = char(std::toupper(digit));
    if (!isSameSecret(order["authkey"].asString(), right)) return std::nullopt;
    const std::string portrait = portraitFrom(bytes);
    if (portrait.empty()) return std::nullopt;
    edit(kSent, uid) = {toInt(number), toBase64(portrait.data(), portrait.size())};
    return R"({"status":1})";
}

Dictionary* usePhoto(Call& call) {
    Player& player = call.player;
    const double wait = player.state->getDouble("_nextPhoto") - call.now;
    if (wait > 0) return merged(refusal("105769"), wireOf("expireTime", std::ceil(wait)));
    const Photo* sent = read(kSent, player.uid);
    if (!sent || sent->number != nextNumber(player)) return refusal("4100004");
    edit(kTaken, player.uid) = *sent;
    erase(kSent, player.uid);
    const double next = std::floor(call.now + kNextAfter);
    player.state->setObject(number(next), "_nextPhoto");
    const int version = photoVersions::kWaiting + read(kTaken, player.uid)->number;
    player.section("user").set("picVer", version);
    at(call.now + kReviewTime, kReviewEvent, wireOf("uid", player.uid), kReviewEvent + player.uid);
    return wireOf({{"picVer", version}, {"nextUpdateTime", std::to_string((long long)next * 1000)}});
}

void setVersion(Player& player, int version) {
    player.section("user").set("picVer", version);
    erase(kTaken, player.uid);
    tell(player, "push.picVer.update", wireOf({{"uid", player.uid}, {"picVer", version}}));
}

void showPhoto(const Dictionary& args, double) {
    Player& player = lord(args.getString("uid"));
    const Photo* taken = read(kTaken, player.uid);
    // Who has taken a preset portrait meanwhile keeps that.
    if (!taken || player.section("user").getInt("picVer") != photoVersions::kWaiting + taken->number) return erase(kTaken, player.uid);
    // Older letters still ask for the photos of their day: they get this one.
    edit(kPhotoNames, pageName(player.uid, taken->number)) = player.uid;
    edit(kShown, player.uid) = *taken;
    setVersion(player, taken->number);
}

std::optional<std::string> photoPage(const PageQuery& query) {
    std::string name = query.at("*").substr(query.at("*").rfind('/') + 1);
    name = name.substr(0, name.find('.'));
    const Id* owner = read(kPhotoNames, name);
    const Photo* photo = owner ? read(kShown, *owner) : nullptr;
    if (!photo) return std::nullopt;
    const std::vector<uint8_t> bytes = fromBase64(photo->picture);
    return std::string(bytes.begin(), bytes.end());
}

const char* workOnPhoto(Order& order) {
    const Photo* taken = read(kTaken, order.player.uid);
    if (order.word(0) != "reject") return "reject is the only thing to do with one";
    if (!taken) return "no photo waits";
    cancel(kReviewEvent + order.player.uid);
    setVersion(order.player, photoVersions::kTurnedDown + taken->number);
    return nullptr;
}
}

void addPhotoRules(Rules& rules) {
    rules.add(HandlerRow{"user.update.picVer", usePhoto});
    rules.add(EventRow{kReviewEvent, showPhoto});
    rules.add(WordRow{"photo", "reject: the one that waits is turned down", workOnPhoto});
    rules.add(CalendarRow{[](double) { eraseAll(kSent); }});
    addPage({"/gameservice/upload_photo.php", takeUpload, kLordHimself, kLargestPhoto + PageRow{}.longest});
    addPage({"/qh/img/*", photoPage});
    addPage({"/qj/img/*", photoPage});
}

}  // namespace server
