/*
 * Keeps two stores of keys and texts in memory, plain and scrambled, and saves both in one file.
 * open replaces them with what the file holds; after that the getters read memory only, the
 * setters raise m_changed, and flush writes the whole file if it is raised. Numbers are kept as
 * text and converted at each read. Scrambled texts stay enciphered in memory and are deciphered at
 * each read, so setScrambleKey has to come before they are read or set. m_mutex is held
 * throughout, also while the file is read or written.
 */
#include "settings.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include <openssl/evp.h>

// The file: a line a setting, "key=value"; those of the scrambled store begin with "~". "\", line ends and the key's "=" are escaped.
// A last line tells a whole file from a cut one. Files of the first version have none.
static constexpr std::string_view kHead = "settings 2\n", kFoot = "end\n", kFirstHead = "settings 1\n";

// Leaves no raw line end in either part and no "=" or "~" in a key, so a line's first "=" is the
// separator and a "~" at its start is the mark. The key ~a=b with the value c=d becomes
// \ta\eb=c=d.
static void appendEscaped(std::string& text, std::string_view part, bool key) {
    for (char c : part) {
        if (c == '\\') text += "\\\\";
        else if (c == '\n') text += "\\n";
        else if (c == '\r') text += "\\r";
        else if (key && c == '=') text += "\\e";
        else if (key && c == '~') text += "\\t";
        else text += c;
    }
}

// Goes from left to right, a pair at a time, so \\n is a backslash and an n, not a line end. An
// unknown pair gives its second letter, which also serves the doubled backslash; a single one at
// the very end stays.
static std::string unescaped(std::string_view part) {
    std::string text;
    text.reserve(part.size());
    for (size_t i = 0; i < part.size(); ++i) {
        if (part[i] != '\\' || i + 1 == part.size()) {
            text += part[i];
            continue;
        }
        switch (const char c = part[++i]) {
            case 'n': text += '\n'; break;
            case 'r': text += '\r'; break;
            case 'e': text += '='; break;
            case 't': text += '~'; break;
            default: text += c;
        }
    }
    return text;
}

// The scrambled store. A text is stored as "1", the nonce, the seal and the enciphered text, all but the mark in hex. The setting's
// name is sealed with it, so that a text can't be moved to another key; the nonce follows from name and text, so nothing random is
// needed and the same text gives the same line.
static constexpr int kNonce = 12, kSeal = 16;
using Digest = std::array<uint8_t, 32>;

// Each part follows its size, so that parts can't run together: "ab", "c" and "a", "bc" give
// different digests. The cipher key is made here too, so any change makes the stored texts
// unreadable.
static Digest digestOf(std::initializer_list<std::string_view> parts) {
    Digest digest{};
    std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    EVP_DigestInit_ex(context.get(), EVP_sha256(), nullptr);
    for (std::string_view part : parts) {
        uint64_t size = part.size();
        EVP_DigestUpdate(context.get(), &size, sizeof size);
        EVP_DigestUpdate(context.get(), part.data(), part.size());
    }
    EVP_DigestFinal_ex(context.get(), digest.data(), nullptr);
    return digest;
}

static const uint8_t* bytesOf(std::string_view text) { return reinterpret_cast<const uint8_t*>(text.data()); }
using Cipher = std::unique_ptr<EVP_CIPHER_CTX, void (*)(EVP_CIPHER_CTX*)>;

static std::string scrambled(const std::string& secret, const std::string& key, const std::string& text) {
    Digest cipherKey = digestOf({secret}), nonce = digestOf({secret, key, text});
    // Bytes 0 to 11 are the nonce, 12 to 27 the seal, and the text starts at 28. A text of 5 bytes
    // takes 33, so with the mark 67 characters are stored.
    std::vector<uint8_t> out(kNonce + kSeal + text.size());
    std::copy_n(nonce.begin(), kNonce, out.begin());
    Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int size = 0;
    // No nonce length is set, so kNonce has to equal the cipher's default of 12 bytes.
    EVP_EncryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, cipherKey.data(), out.data());
    // Without an output buffer the name is only sealed, not enciphered. It has to go in before the
    // text.
    EVP_EncryptUpdate(cipher.get(), nullptr, &size, bytesOf(key), int(key.size()));
    if (!text.empty()) EVP_EncryptUpdate(cipher.get(), out.data() + kNonce + kSeal, &size, bytesOf(text), int(text.size()));
    uint8_t rest[16];
    EVP_EncryptFinal_ex(cipher.get(), rest, &size);
    // The seal can be fetched only after the final step.
    EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_GET_TAG, kSeal, out.data() + kNonce);
    return "1" + toHex(out.data(), out.size());
}

// Gives nothing when the mark is another one, when there are fewer than 28 bytes, or when the seal
// doesn't fit the secret, the name and the text.
static std::optional<std::string> unscrambled(const std::string& secret, const std::string& key, std::string_view stored) {
    if (stored.empty() || stored[0] != '1') return {};
    std::vector<uint8_t> in = fromHex(stored.substr(1));
    if (in.size() < kNonce + kSeal) return {};
    Digest cipherKey = digestOf({secret});
    std::string text(in.size() - kNonce - kSeal, 0);
    Cipher cipher(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free);
    int size = 0;
    EVP_DecryptInit_ex(cipher.get(), EVP_aes_256_gcm(), nullptr, cipherKey.data(), in.data());
    EVP_DecryptUpdate(cipher.get(), nullptr, &size, bytesOf(key), int(key.size()));
    if (!text.empty())
        EVP_DecryptUpdate(cipher.get(), reinterpret_cast<uint8_t*>(text.data()), &size, in.data() + kNonce + kSeal, int(text.size()));
    // Has to be set before the final step, which compares it. Until that succeeds the deciphered
    // text is unproven and must not be returned.
    EVP_CIPHER_CTX_ctrl(cipher.get(), EVP_CTRL_GCM_SET_TAG, kSeal, in.data() + kNonce);
    uint8_t rest[16];
    if (EVP_DecryptFinal_ex(cipher.get(), rest, &size) != 1) return {};
    return text;
}

UserDefault& UserDefault::getInstance() {
    static UserDefault* settings = new UserDefault;
    return *settings;
}

// Both stores are emptied first, so a missing or damaged file leaves no settings, and changes that
// weren't flushed are dropped.
void UserDefault::open(const std::string& file) {
    std::lock_guard lock(m_mutex);
    m_file = file;
    m_values.clear();
    m_scrambled.clear();
    m_changed = false;
    if (!FileUtils::exists(file)) return;
    auto data = FileUtils::read(file);
    // A file that can't be read counts as an empty text, which has neither head and is reported as
    // damaged.
    std::string_view text = data ? asText(*data) : std::string_view();
    // Half an account is worse than none: with none, the server is asked who plays on this device.
    if (text.starts_with(kHead) && text.ends_with("\n" + std::string(kFoot))) {
        // The line end before the foot belongs to the line above and stays. A file of only head
        // and foot is whole and holds no settings.
        text.remove_suffix(kFoot.size());
    } else if (!text.starts_with(kFirstHead) || !text.ends_with('\n')) {
        logWarn("{}: damaged, starting with no settings", file);
        return;
    }
    int damaged = 0;
    // Right for both heads, as each has 11 bytes; one of another length would need its own cut.
    text.remove_prefix(kHead.size());
    for (std::string_view line : splitText(text, "\n")) {
        size_t equals = line.find('=');
        if (equals == line.npos) {
            damaged += !line.empty();
            continue;
        }
        // Counts as 0 or 1 below: in "~ab=c" equals is 3, so the key is the 2 letters from place
        // 1. Of two lines with the same key the later one stays.
        bool hidden = line[0] == '~';
        (hidden ? m_scrambled : m_values)[unescaped(line.substr(hidden, equals - hidden))] = unescaped(line.substr(equals + 1));
    }
    if (damaged) logWarn("{}: {} damaged settings left out", file, damaged);
}

// The caller must hold m_mutex for as long as it uses the pointer, which leads into m_values.
const std::string* UserDefault::find(const std::string& key) const { return findIn(m_values, key); }

std::string UserDefault::getStringForKey(const std::string& key, const std::string& absent) const {
    std::lock_guard lock(m_mutex);
    auto* value = find(key);
    return value ? *value : absent;
}

int UserDefault::getIntegerForKey(const std::string& key, int absent) const {
    std::lock_guard lock(m_mutex);
    auto* value = find(key);
    return value ? toInt(*value) : absent;
}

bool UserDefault::getBoolForKey(const std::string& key, bool absent) const {
    std::lock_guard lock(m_mutex);
    auto* value = find(key);
    return value ? toBool(*value) : absent;
}

double UserDefault::getDoubleForKey(const std::string& key, double absent) const {
    std::lock_guard lock(m_mutex);
    auto* value = find(key);
    return value ? toDouble(*value) : absent;
}

void UserDefault::setStringForKey(const std::string& key, const std::string& value) {
    std::lock_guard lock(m_mutex);
    auto [entry, fresh] = m_values.try_emplace(key, value);
    // Setting the same text again saves flush a write. A new entry counts as a change even when
    // its text is empty.
    if (!fresh && entry->second == value) return;
    entry->second = value;
    m_changed = true;
}

// The format gives the shortest text that still names the same double, so 0.1 is kept as "0.1".
void UserDefault::setDoubleForKey(const std::string& key, double value) { setStringForKey(key, fmt::format("{}", value)); }

void UserDefault::deleteValueForKey(const std::string& key) {
    std::lock_guard lock(m_mutex);
    m_changed |= m_values.erase(key) > 0;
}

std::string UserDefault::getScrambledForKey(const std::string& key, const std::string& absent) const {
    std::lock_guard lock(m_mutex);
    auto entry = m_scrambled.find(key);
    if (entry == m_scrambled.end()) return absent;
    // A wrong scramble key looks like damage here: the seal doesn't fit and absent is returned.
    // The entry itself stays in the store.
    auto text = unscrambled(m_scrambleKey, key, entry->second);
    if (!text) logWarn("settings: the scrambled {} is damaged", key);
    return text.value_or(absent);
}

void UserDefault::setScrambledForKey(const std::string& key, const std::string& value) {
    std::lock_guard lock(m_mutex);
    std::string stored = scrambled(m_scrambleKey, key, value);
    std::string& place = m_scrambled[key];
    // Works because the same name, text and scramble key give the same line. A new place is empty
    // and so differs from stored, which begins with "1".
    if (place == stored) return;
    place = std::move(stored);
    m_changed = true;
}

void UserDefault::deleteScrambledForKey(const std::string& key) {
    std::lock_guard lock(m_mutex);
    m_changed |= m_scrambled.erase(key) > 0;
}

void UserDefault::setScrambleKey(std::string key) {
    std::lock_guard lock(m_mutex);
    m_scrambleKey = std::move(key);
}

void UserDefault::flush() {
    std::lock_guard lock(m_mutex);
    if (!m_changed || m_file.empty()) return;
    std::string text(kHead);
    auto add = [&](const char* mark, const std::map<std::string, std::string>& values) {
        for (auto& [key, value] : values) {
            text += mark;
            appendEscaped(text, key, true);
            text += '=';
            appendEscaped(text, value, false);
            text += '\n';
        }
    };
    add("", m_values);
    add("~", m_scrambled);
    text += kFoot;
    // After a failed write m_changed stays raised, so the next flush tries again.
    if (FileUtils::write(m_file, text)) m_changed = false;
    else logWarn("{}: settings can't be written", m_file);
}
