/*
 * Reports an advertising id that came late to the game server, and tells two advertising networks
 * of the install. displayPing and signedPing only build addresses and give an empty text without a
 * host, for which ping sends nothing. Both use the MD5 of the id in capitals.
 */
#include "conversionTracking.h"
#include "Ext/CCDevice.h"
#include "Ext/ciphers.h"
#include "Ext/serviceSettings.h"
#include "Ext/utils/textUtils.h"
#include "commands/core/smallCommands.h"
#include "engine/host/http.h"
#include "records/GlobalData.h"
#include "records/data.h"

void conversionTracking::recordGaid() {
    if (!data().gaid.empty()) return;
    // An id that isn't there yet is marked "missed". A real one becomes gaid as it is sent, so the
    // next call stops at the first line.
    if (data().lateGaid.empty() || data().lateGaid == "missed") data().lateGaid = "missed";
    else (new UserBindGaidCommand(data().gaid = data().lateGaid))->sendAndRelease();
}

std::string conversionTracking::UrlEncode(const std::string& text) {
    return CCCommonUtils::replaceString(percentEncoded(text), "%20", "+");
}

bool conversionTracking::simple_xor(const std::string& input, const std::string& key, std::string* output) {
    if (!output || input.empty() || key.empty()) return false;
    *output = input;
    // The key repeats over the input: with three letters, the fourth byte meets the first letter
    // again. Applying it twice restores the input.
    for (size_t i = 0; i < input.size(); ++i) (*output)[i] ^= key[i % key.size()];
    return true;
}

static std::string advertisingId() {
    std::string id = data().gaid;
    for (char& letter : id)
        if (letter >= 'a' && letter <= 'z') letter -= 'a' - 'A';
    return id;
}

// The network's signature goes on from the finished digest of the id, so MD5's own padding is part of what is signed.
static std::string withPadding(std::string text) {
    // Counted before anything is added, as the padding must state the length of the text alone.
    const uint64_t bits = text.size() * 8;
    text += '\x80';
    // Fills up to 8 bytes short of a full 64-byte block: 36 letters plus the mark are 37, 19 zeros
    // make 56, and the length makes 64. Its 288 bits are written lowest byte first, as 0x20, 0x01
    // and six zeros.
    text.append((120 - text.size() % 64) % 64, '\0');
    for (int i = 0; i < 8; ++i) text += char(bits >> 8 * i);
    return text;
}

std::string conversionTracking::displayPing(int utcSeconds) {
    const std::string host = service::text("displayAdHost");
    if (host.empty()) return "";
    return fmt::format("http://{}/ddm/activity/src={};cat={};type=invmedia;dc_muid={};ord={}",
                       host,
                       service::text("displayAdSource"),
                       service::text("displayAdTag"),
                       md5Hex(advertisingId()),
                       utcSeconds);
}

std::string conversionTracking::signedPing(int utcSeconds) {
    const std::string host = service::text("mobileAdHost"),
                      page = fmt::format("http://{}/conv/app/{}/conv", host, service::text("mobileAdApp"));
    const std::string query = fmt::format("muid={}&conv_time={}", md5Hex(advertisingId()), utcSeconds);
    const std::string sign =
        md5Hex(withPadding(advertisingId()) + fmt::format("{}&GET&{}", service::text("mobileAdSignKey"), UrlEncode(page + "?" + query)));
    std::string scrambled;
    // A missing key also ends here, because simple_xor refuses an empty one.
    if (host.empty() || !simple_xor(query + "&sign=" + sign, service::text("mobileAdKey"), &scrambled)) return "";
    return fmt::format("{}?v={}&conv_type=MOBILEAPP_ACTIVITE&app_type=IOS&advertiser_id={}",
                       page,
                       UrlEncode(CCDevice::base64Encode(scrambled)),
                       service::text("mobileAdAdvertiser"));
}

static void ping(const std::string& address) {
    if (address.empty()) return;
    auto* request = autoreleased(new HttpRequest());
    request->setUrl(address);
    request->setConnectTimeout(10);
    HttpClient::getInstance().send(request);
}

void conversionTracking::trackDBM() { ping(displayPing(data().getTimeStamp())); }
void conversionTracking::trackTencent() { ping(signedPing(data().getTimeStamp())); }
