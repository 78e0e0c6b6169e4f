/*
 * Builds the packets that the client sends and sorts those that the server sends back. On the way
 * out, every builder ends in messagePacket, which puts controller, action and parameters into one
 * dictionary and has it encoded and framed. On the way in, readMessage decodes a body and picks a
 * branch by controller: system messages go by their action number, extension messages by their
 * command, with their parameters unwrapped first. Nothing is kept between calls, so the order of
 * handshake, login and requests is up to the caller.
 */
#include "messages.h"
#include "Packet.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"

namespace SNCHelper {

// The number types fix the width on the wire: an action such as 1005 wouldn't fit into a byte.
// Null parameters become an empty dictionary, so "p" is there in each message.
std::vector<uint8_t> messagePacket(int controller, int action, Dictionary* params) {
    Dictionary message;
    message.setObject(CCByte::create(uint8_t(controller)), "c");
    message.setObject(CCShort::create(int16_t(action)), "a");
    message.setObject(params ? params : Dictionary::create(), "p");
    return writePacket(writeObject(message));
}

std::vector<uint8_t> handshakePacket() {
    Dictionary* params = Dictionary::create();
    params->set("api", "1.3.6");
    // On every phone: servers know this client by it.
    params->set("cl", "IOS version: 10.3");
    return messagePacket(kSystem, kHandshake, params);
}

// The caller's parameters end up two levels deep, as "p" within the message's own "p"; when null,
// the inner key is left out.
std::vector<uint8_t> loginPacket(const std::string& user, const std::string& password, const std::string& zone, Dictionary* params) {
    Dictionary* login = Dictionary::create();
    login->set("un", user);
    login->set("zn", zone);
    login->set("pw", password);
    if (params) login->setObject(params, "p");
    return messagePacket(kSystem, kLogin, login);
}

std::vector<uint8_t> logoutPacket() { return messagePacket(kSystem, kLogout, nullptr); }

// Only the parameters are enciphered, as one byte array under "bindata", which unwrapped looks for
// first; the command stays outside. Without parameters `secret` changes nothing.
std::vector<uint8_t> requestPacket(const std::string& command, Dictionary* params, bool secret) {
    if (secret && params) {
        Dictionary* wrapped = Dictionary::create();
        wrapped->setObject(CCByteArray::create(writeSecretObject(*params)), "bindata");
        params = wrapped;
    }
    // Here "c" is the command, while in the message around it "c" is the controller; readMessage
    // relies on the same nesting.
    Dictionary* call = Dictionary::create();
    call->set("c", command);
    call->set("r", -1);
    call->setObject(params ? params : Dictionary::create(), "p");
    return messagePacket(kExtension, kExtensionCall, call);
}

// --- from the server

static ServerMessage reply(const std::string& command, Ref* params, ServerMessage::Kind kind = ServerMessage::reply) {
    Dictionary* content = Dictionary::create();
    content->set("cmd", command);
    if (params) content->setObject(params, "params");
    return {kind, content};
}

// The mere presence of "ec" means refusal; its value isn't read, and the reason comes from the
// first element of "ep".
static ServerMessage loginReply(const Dictionary& params) {
    if (!params.has("ec")) {
        Dictionary* body = params.getDictionary("p");
        if (!body) return {};  // this says neither yes nor no
        return reply("login", body);
    }
    Array* errors = params.getArray("ep");
    const std::string error = errors ? errors->getString(0) : "";
    Dictionary* body = Dictionary::create();
    // These two come while the line stays up, and leave it to the player.
    if (error == "5" || error == "6") return reply("login", body);
    // The whole text is passed on, but only the part before the first ";" decides: "4;60" stays a
    // reply, while "3" ends the connection.
    body->set("errorMessage", error);
    const bool banned = splitText(error, ";")[0] == "4";
    return reply("login", body, banned ? ServerMessage::reply : ServerMessage::ended);
}

// The first form found wins: "bindata", "cdata", then numbered pieces; anything else, null
// included, is returned as it came. `longest` applies only to the compressed forms.
CCSafeObject<Dictionary> unwrapped(Dictionary* params, size_t longest) {
    const auto bytesOf = [&](const std::string& key) { return params ? dynamic_cast<CCByteArray*>(params->objectForKey(key)) : nullptr; };
    if (auto* data = bytesOf("bindata")) return readSecretObject(data->bytes);
    if (auto* data = bytesOf("cdata")) return readSecretObject(data->bytes, Packing::zlib, {}, longest);
    // This counts pieces, not bytes: 3 means "cdata_0" to "cdata_2". They are joined before
    // inflating, since they are parts of one compressed stream.
    const int pieces = params ? params->getInt("cdata_size") : 0;
    if (pieces <= 0) return params;
    std::vector<uint8_t> joined;
    for (int i = 0; i < pieces; i++) {
        auto* piece = bytesOf("cdata_" + std::to_string(i));
        if (!piece || piece->bytes.empty()) break;
        joined.insert(joined.end(), piece->bytes.begin(), piece->bytes.end());
    }
    return readSecretObject(joined, Packing::zlib, {}, longest);
}

static ServerMessage systemMessage(int action, const Dictionary& params) {
    switch (action) {
        case kHandshake: return {ServerMessage::connected, {}};
        case kLogin: return loginReply(params);
        case kLogout: {
            Dictionary* body = Dictionary::create();
            body->set("zoneName", params.getString("zn"));
            return reply("logout", body, ServerMessage::ended);
        }
        // Here "p" is a text and not a dictionary, and "msg" is put beside "params", not inside
        // it.
        case kPublicMessage: {
            if (params.getString("t") != "0") return {};
            ServerMessage message = reply("push.chat", dynamic_cast<String*>(params.objectForKey("p")));
            message.content->setObject(dynamic_cast<String*>(params.objectForKey("m")), "msg");
            return message;
        }
        case kDropped: return {ServerMessage::dropped, {}};
        default: return {};
    }
}

// Look at the kind before the content, which is null for ignored, connected, heartbeat and
// dropped.
ServerMessage readMessage(std::span<const uint8_t> body) {
    const CCSafeObject<Dictionary> message = readObject(body);
    if (!message) {
        logWarn("a message of {} bytes that can't be read", body.size());
        return {};
    }
    Dictionary* params = message->getDictionary("p");
    if (!params) params = Dictionary::create();
    const std::string controller = message->getString("c");
    if (controller == "0") return systemMessage(message->getInt("a"), *params);
    if (controller != "1") return {};
    const std::string command = params->getString("c");
    if (command == "time.heartbeat.check") return {ServerMessage::heartbeat, {}};
    return reply(command, unwrapped(params->getDictionary("p")));
}

}  // namespace SNCHelper
