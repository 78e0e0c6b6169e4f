#pragma once
// What client and game server say to each other: {c: controller, a: action, p: parameters}, one packet a message.
#include "binaryObject.h"

namespace SNCHelper {

enum Controller { kSystem = 0, kExtension = 1 };
enum Action { kHandshake = 0, kLogin = 1, kLogout = 2, kPublicMessage = 7, kExtensionCall = 13, kDropped = 1005 };

// Whole packets.
std::vector<uint8_t> messagePacket(int controller, int action, Dictionary* params);
std::vector<uint8_t> handshakePacket();
std::vector<uint8_t> loginPacket(const std::string& user, const std::string& password, const std::string& zone, Dictionary* params);
std::vector<uint8_t> logoutPacket();
std::vector<uint8_t> requestPacket(const std::string& command, Dictionary* params, bool secret = false);

// What a message from the server means for the connection, and the reply or push that it carries: {"cmd", "params"}.
struct ServerMessage {
    enum Kind { ignored, connected, reply, heartbeat, ended, dropped };  // ended: as asked, or refused; dropped: by the server
    Kind kind = ignored;
    CCSafeObject<Dictionary> content;  // also when it ended
};
ServerMessage readMessage(std::span<const uint8_t> body);

// Parameters as they were, whatever they travelled in: enciphered, compressed, in pieces.
CCSafeObject<Dictionary> unwrapped(Dictionary* params, size_t longest = 64 << 20);

}  // namespace SNCHelper
