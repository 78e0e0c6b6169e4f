/*
 * Runs the engine's host services in real surroundings: temporary folders on disk, web servers on
 * this machine and SDL's dummy sound driver. A case that writes files makes its own Folder, so
 * cases don't meet in the file system. Where broken input is refused, a Logged object gathers the
 * log lines, and their number is checked along with the result. The web cases share one
 * HttpClient, whose answers land in Answer objects on the stack, so waitForWeb has to run before
 * those go out of scope. The last case feeds randomly damaged input to the readers and watches the
 * peak of memory.
 */
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/base/values.h"
#include "engine/gfx/sprite_frame.h"
#include "engine/host/audio.h"
#include "engine/host/files.h"
#include "engine/host/http.h"
#include "engine/host/json.h"
#include "engine/host/plist.h"
#include "engine/host/settings.h"
#include "engine/host/threads.h"
#include "engine/host/zip.h"
#include "engine/skeleton/skeleton_data.h"
#include "tests/logged.h"
#include "tests/makeZip.h"
#include "tests/test.h"
#include "tests/webServer.h"
#include <filesystem>
#include <random>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {
// Owns a fresh directory for as long as the object lives. Keep one per case and pass it by
// reference: a copy would remove the same directory when it ends.
struct Folder {
    std::string path;
    Folder() {
        // mkdtemp writes the final name over the X's, so this has to be a writable array and not a
        // pointer to a literal.
        char name[] = "/tmp/hosttest-XXXXXX";
        path = std::string(mkdtemp(name)) + "/";
    }
    ~Folder() { FileUtils::remove(path); }
    // Plain joining, with ".." left as it stands, which the cases on roots rely on. As / binds
    // tighter than +, folder / name + "/a" first makes the path and then appends to it.
    std::string operator/(const std::string& name) const { return path + name; }
};

// A missing file gives a text of its own instead of an empty one, so a failed check tells "not
// written" from "written empty".
std::string textOf(const std::string& path) {
    auto data = FileUtils::read(path);
    return data ? std::string(data->begin(), data->end()) : "(no file)";
}
}

TEST_CASE("settings come back from the file as they were") {
    Folder folder;
    UserDefault settings;
    settings.open(folder / "settings");
    // The value holds what could upset a file of key=value lines: the equals sign, a backslash,
    // line breaks, the ~ that marks scrambled entries, and a byte that isn't valid UTF-8. The key
    // begins with ~ itself, and is used for a plain and a scrambled entry at once, which must stay
    // apart.
    std::string odd = "a=b\\n\n\r~\xF0\x9F\x98\x80\xFF", oddKey = "~k=e\\y\n";
    settings.setStringForKey(oddKey, odd);
    settings.setIntegerForKey("count", -7);
    settings.setBoolForKey("off", false);
    // 0.1 has no exact binary form. The comparison with == below holds only if enough digits are
    // written to read back the very same double.
    settings.setDoubleForKey("part", 0.1);
    settings.setScrambledForKey(oddKey, odd);
    settings.setScrambledForKey("empty", "");
    settings.setStringForKey("gone", "x");
    settings.deleteValueForKey("gone");
    settings.flush();
    // Changed after the flush, so it stays in memory: the second object still has to read -7 from
    // the file.
    settings.setStringForKey("count", "not flushed");

    UserDefault again;
    again.open(folder / "settings");
    CHECK(again.getStringForKey(oddKey) == odd);
    CHECK(again.getIntegerForKey("count") == -7);
    // The default is the opposite of what was stored, so a lost entry can't pass for a stored
    // false.
    CHECK_FALSE(again.getBoolForKey("off", true));
    CHECK(again.getDoubleForKey("part") == 0.1);
    CHECK(again.getScrambledForKey(oddKey) == odd);
    // An empty text that was stored is not the same as no entry, so the default must not step in
    // here.
    CHECK(again.getScrambledForKey("empty", "absent") == "");
    CHECK(again.getStringForKey("gone", "absent") == "absent");
    CHECK_FALSE(FileUtils::exists(folder / "settings.new"));
}

TEST_CASE("a settings file that is cut anywhere counts as none") {
    Folder folder;
    UserDefault settings;
    settings.open(folder / "settings");
    // The word "end" is once a value and once a key, so some of the cuts leave a file whose last
    // text is that word. Even such a file must count as none.
    settings.setStringForKey("account", "end");
    settings.setStringForKey("end", "1001");
    settings.flush();
    const std::string whole = FileUtils::getInstance().getString(folder / "settings");
    // Runs up to and including the full size: length 0 is an empty file, and the last round is the
    // whole one, where alone the value is expected. The same object is opened again in each round,
    // so open also has to drop what it held before.
    for (size_t length = 0; length <= whole.size(); ++length) {
        FileUtils::write(folder / "settings", whole.substr(0, length));
        settings.open(folder / "settings");
        CHECK(settings.getStringForKey("account") == (length == whole.size() ? "end" : ""));
    }
    // A file with this first line is read although nothing follows its last entry, unlike the ones
    // that flush writes, which are refused when their end is missing.
    FileUtils::write(folder / "settings", std::string("settings 1\naccount=old\n"));
    settings.open(folder / "settings");
    CHECK(settings.getStringForKey("account") == "old");
}

TEST_CASE("a scrambled text can't be read, changed or moved to another key by hand") {
    Folder folder;
    UserDefault settings;
    settings.open(folder / "settings");
    settings.setScrambledForKey("level", "secret");
    settings.setScrambledForKey("name", "other");
    settings.flush();
    std::string file = textOf(folder / "settings");
    CHECK(file.find("secret") == file.npos);

    size_t level = file.find("~level="), name = file.find("~name=");
    // The cutting below takes what lies between the two marks as the level's entry, so it needs
    // this order in the file.
    REQUIRE(level < name);
    // Puts the level's scrambled text under the name's key. The 7 is the length of "~level=", and
    // the piece taken ends just before "~name=", so it brings its line break along.
    std::string moved = file.substr(0, level) + "~name=" + file.substr(level + 7, name - level - 7);
    std::string changed = file;
    // name - 1 is the line break before "~name=", so name - 2 is the last character of the level's
    // value. Choosing between 0 and 1 makes sure that it really changes.
    changed[name - 2] = changed[name - 2] == '0' ? '1' : '0';
    for (auto& [text, key] : {std::pair(moved, "name"), std::pair(changed, "level")}) {
        FileUtils::write(folder / "settings", text);
        Logged log;
        settings.open(folder / "settings");
        CHECK(settings.getScrambledForKey(key, "absent") == "absent");
        CHECK(log.take().size() == 1);
    }
}

TEST_CASE("JSON reads and writes in order, with defaults") {
    // Of two equal keys the first wins, both in its value and in its place, which is why z is 1
    // and is written once below.
    Value value = Value::parse(R"( {"z":1,"a":[1.5,null,true,{"deep":"x"}],"z":2,"big":4294967296,"t":"12abc","":"none"} )");
    CHECK(value["z"].asInt() == 1);
    CHECK(value.keyAt(0) == "z");
    CHECK(value.keyAt(1) == "a");
    CHECK(value["a"][0].asDouble() == 1.5);
    CHECK(value["a"].size() == 4);
    CHECK(value["a"][3]["deep"].asString() == "x");
    // A missing index or key gives a null value that can be asked further, so the chain needs no
    // checks on its way and ends at the default.
    CHECK(value["a"][9]["nothing"]["at all"].asInt(5) == 5);
    // 4294967296 is 2 to the power of 32. Cut down to 32 bits it would be 0; asInt gives the
    // largest int instead, and asLong the full number.
    CHECK(value["big"].asInt() == 2147483647);
    CHECK(value["big"].asLong() == 4294967296);
    // A text is read as a number as far as its digits go.
    CHECK(value["t"].asInt() == 12);
    CHECK(value.toJson() == R"({"z":1,"a":[1.5,null,true,{"deep":"x"}],"big":4294967296,"t":"12abc","":"none"})");

    Value copy = value;  // shares until changed
    copy.set("z", "new");
    CHECK(value["z"].asInt() == 1);
    CHECK(copy["z"].asString() == "new");
    Value many = Value::map();
    for (int i = 0; i < 40; ++i) many.set("k" + std::to_string(i), i);
    // Setting a key that is there replaces its value and adds no entry, so the size stays at 40.
    many.set("k3", -1);
    CHECK(many.size() == 40);
    CHECK(many["k3"].asInt() == -1);
    CHECK(many["k39"].asInt() == 39);
}

TEST_CASE("damaged or too deep JSON gives nothing and one line") {
    auto nested = [](int levels) { return std::string(levels, '[') + std::string(levels, ']'); };
    // 1000 levels are the deepest that is accepted, and 1001 below the first that is refused.
    CHECK(Value::parse(nested(1000)).size() == 1);
    // 200000 levels would exhaust the stack of a reader that calls itself for each level and
    // checks the depth too late. The text with the zero byte needs its length of 5, as a plain
    // literal would end at "{}" and be valid. 1e999 is beyond the range of a double.
    for (std::string text :
         {nested(1001), nested(200000), std::string("{\"a\":1"), std::string("{} x"), std::string("{}\0{}", 5), std::string("[1e999]")}) {
        Logged log;
        CHECK(Value::parse(text).isNull());
        CHECK(log.take().size() == 1);
    }
}

TEST_CASE("an archive is unpacked in order") {
    Folder folder;
    std::string large(100000, 'x');
    // The archive has an entry for sub/ but none for sub/deeper/, so unzip must make missing
    // folders by itself.
    makeZip(folder / "a.zip", {{"one.txt", "1"}, {"sub/", ""}, {"sub/deeper/two.txt", large}, {"left out", "no"}});
    std::vector<std::string> seen;
    CHECK(unzip(folder / "a.zip", [&](const ZipEntry& entry) {
        seen.push_back(entry.name);
        // The callback names the file to write. An empty path leaves this entry out without ending
        // the run or turning its result to false.
        return entry.name == "left out" ? "" : folder / "out/" + entry.name;
    }));
    CHECK(seen == std::vector<std::string>{"one.txt", "sub/", "sub/deeper/two.txt", "left out"});
    CHECK(textOf(folder / "out/one.txt") == "1");
    CHECK(textOf(folder / "out/sub/deeper/two.txt") == large);
    CHECK_FALSE(FileUtils::exists(folder / "out/left out"));
}

TEST_CASE("one entry that leads out of its folder refuses the whole archive") {
    // "a/../../x" enters one folder and leaves two. "a\..\x" would end up inside, yet it is
    // refused as well: a step up counts by its presence, with backslashes too.
    for (const char* name : {"../x", "a/../../x", "/etc/x", "a\\..\\x", "C:/x", ".."}) {
        INFO(name);
        Folder folder;
        // The harmless entry stands first. That the callback isn't asked even for this one shows
        // that the names are checked before the first entry is unpacked.
        makeZip(folder / "a.zip", {{"good", "1"}, {name, "2"}});
        Logged log;
        int asked = 0;
        CHECK_FALSE(unzip(folder / "a.zip", [&](const ZipEntry&) {
            ++asked;
            return folder / "out/x";
        }));
        CHECK(asked == 0);
        CHECK(log.take().size() == 1);
    }
}

TEST_CASE("no name leads out of the game's folders") {
    const Folder folder;
    // The file exists in each of the three folders, so a refusal below can't come from a missing
    // file.
    for (const char* name : {"game", "home", "elsewhere"}) {
        FileUtils::makeFolder(folder / name);
        FileUtils::write(folder / name + "/a", "");
    }
    FileUtils files;
    files.setRoots(folder / "game", folder / "home");
    files.setSearchPaths({"", folder / "home"});
    // A path may contain ".." as long as it ends in one of the roots, as the last of these does by
    // going from game to home.
    for (const std::string& name : {std::string("a"), folder / "game/a", folder / "game/../home/a"}) CHECK(files.isFileExist(name));
    // What counts is where a path ends, not how it begins: the second starts inside game and
    // leaves it. The third is relative, and one step up from either root leads to the existing
    // file.
    for (const std::string& name : {folder / "elsewhere/a", folder / "game/../elsewhere/a", std::string("../elsewhere/a")}) {
        INFO(name);
        CHECK_FALSE(files.isFileExist(name));
    }
}

TEST_CASE("an archive whose entries would fill the disk together isn't unpacked") {
    Folder folder;
    // The four bytes of the number as they lie in memory. They match the sizes in a zip, which are
    // stored lowest byte first, on machines with that same order.
    const auto size = [](uint32_t bytes) { return std::string(reinterpret_cast<const char*>(&bytes), sizeof bytes); };
    constexpr uint32_t kTold = 4'000'000'000;
    ZipFiles files;
    // Makes one entry more than fit. With 10 GB of room, 10 / 4 gives 2, so i runs from 0 to 2 and
    // three entries claim 12 GB, although one alone would fit.
    for (uint64_t i = 0; i <= roomIn(folder.path) / kTold; ++i) files.emplace_back(std::to_string(i), std::string(12345, 'x'));
    makeZip(folder / "a.zip", files);
    // The entries really hold 12345 bytes. Overwriting that number wherever it is stored makes
    // them claim 4 GB while the test file stays small.
    FileUtils::write(folder / "a.zip", replaceAll(textOf(folder / "a.zip"), size(12345), size(kTold)));
    Logged log;
    CHECK_FALSE(unzip(folder / "a.zip", [&](const ZipEntry& entry) { return folder / "out/" + entry.name; }));
    CHECK_FALSE(FileUtils::exists(folder / "out"));
}

TEST_CASE("a zero byte in a name doesn't lead to what stands before it") {
    Folder folder;
    FileUtils::write(folder / "secret", "x");
    // As a C string this ends at the zero byte and names the secret file, which exists. The zero
    // is added as a string of length 1, since a literal would stop there.
    const std::string cut = folder / "secret" + std::string(1, '\0') + "/../allowed";
    CHECK_FALSE(FileUtils::exists(cut));
    CHECK_FALSE(FileUtils::read(cut));
}

TEST_CASE("compressed bytes: both kinds, cut off, and too many") {
    std::string text(300000, 'a');
    text += "end";
    Bytes packed = deflateBytes(text.data(), text.size());
    auto back = inflateBytes(packed.data(), packed.size());
    REQUIRE(back);
    CHECK(std::string(back->begin(), back->end()) == text);
    const unsigned char gzip[] = {0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 2, 3, 0xcb, 0xc8, 4, 0, 0xac, 0x2a, 0x93, 0xd8, 2, 0, 0, 0};  // "hi"
    auto hi = inflateBytes(gzip, sizeof gzip);
    REQUIRE(hi);
    CHECK(std::string(hi->begin(), hi->end()) == "hi");
    // The limit is the largest size still accepted: 300003 bytes pass with a limit of 300003 and
    // fail with 300002.
    CHECK(inflateBytes(packed.data(), packed.size(), text.size()));
    CHECK_FALSE(inflateBytes(packed.data(), packed.size(), text.size() - 1));
    // A stream that stops early gives nothing at all, not the part that could be unpacked.
    CHECK_FALSE(inflateBytes(packed.data(), packed.size() - 5));
    CHECK_FALSE(inflateBytes("", 0));
}

namespace {
// What a request's callback received. calls grows with each answer, so a second one shows, and the
// status of -1 stays if none came.
struct Answer {
    int calls = 0;
    bool good = false;
    long status = -1;
    std::string text, error;
    bool main = false;
};

// The callback keeps a reference to the answer, which therefore has to outlive the request.
CCSafeObject<HttpRequest> request(const std::string& url, Answer& answer) {
    auto request = CCSafeObject<HttpRequest>::adopt(new HttpRequest);
    request->setUrl(url);
    request->setResponseCallback([&answer](HttpClient*, HttpResponse* response) {
        // The fields are filled by position, so this list has to follow their order in Answer. The
        // old count is read before the assignment replaces it.
        answer = {answer.calls + 1,
                  response->isSucceed(),
                  response->getResponseCode(),
                  response->getText(),
                  response->getErrorBuffer(),
                  isMainThread()};
    });
    return request;
}

// The answers are delivered by draining the main queue, so sleeping alone would wait in vain.
// Gives up after 2000 rounds of 5 ms, about ten seconds, and then fails the case instead of
// hanging.
void waitForWeb() {
    for (int i = 0; i < 2000 && HttpClient::getInstance().pending(); ++i) {
        drainMainQueue();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    CHECK(HttpClient::getInstance().pending() == 0);
}
}

TEST_CASE("web requests answer on the main thread, past any proxy") {
    // Points to a port where no proxy is expected to listen, so a request that obeyed this
    // variable would fail.
    setenv("http_proxy", "http://127.0.0.1:1", 1);
    WebServer server;
    Folder folder;
    auto& client = HttpClient::getInstance();
    Answer get, post, missing, refused, cut, file, noFile, odd, endless;
    client.send(request(server("/a?x=" + percentEncoded("a b&\xC3\xA9")), get));
    auto posted = request(server("/post"), post);
    posted->setRequestType(HttpRequest::Type::post);
    // The length is given because the body has a zero byte inside: six bytes, which with the four
    // of the blank line make the 10 compared below.
    posted->setRequestData(std::string("body\0!", 6));
    // The line break in the second header would start a header of its own on the wire, so the
    // smuggled name must not reach the server. The server answers with the request it got, which
    // is how the checks can see that.
    posted->setHeaders({"X-Mark: 1", "X-Bad: 1\r\nX-Smuggled: 2"});
    client.send(posted);
    client.send(request(server("/missing"), missing));
    client.send(request("http://127.0.0.1:1/", refused));
    client.send(request(server("/cut"), cut));
    // A scheme for local files has to fail like a bad address, and nothing of the file may appear
    // in the answer.
    client.send(request("file:///etc/passwd", odd));
    auto tooLong = request(server("/long"), endless);
    tooLong->options.most = 100;  // with the headers
    client.send(tooLong);
    auto toFile = request(server("/file"), file);
    toFile->setFile(folder / "got");
    // Atomic, as progress may be reported from another thread than the one that checks it.
    std::atomic<size_t> progress{0};
    toFile->onProgress = [&](size_t got, size_t) { progress = got; };
    client.send(toFile);
    auto toNoFile = request(server("/missing"), noFile);
    toNoFile->setFile(folder / "none");
    client.send(toNoFile);
    waitForWeb();

    CHECK(get.good);
    CHECK(get.main);
    CHECK(get.text.starts_with("GET /a?x=a%20b%26%C3%A9 "));
    CHECK(post.text.ends_with(std::string("\r\n\r\nbody\0!", 10)));
    CHECK(post.text.find("X-Mark: 1") != post.text.npos);
    CHECK(post.text.find("Smuggled") == post.text.npos);
    CHECK_FALSE(missing.good);
    CHECK(missing.status == 404);
    // Four ways to fail: nobody listens, the answer breaks off, the scheme is wrong, the answer is
    // too long. Each has to give exactly one answer, with a reason.
    for (auto* failed : {&refused, &cut, &odd, &endless}) {
        CHECK(failed->calls == 1);
        CHECK_FALSE(failed->good);
        CHECK_FALSE(failed->error.empty());
    }
    CHECK(odd.text.empty());
    CHECK(file.good);
    CHECK(textOf(folder / "got").starts_with("GET /file "));
    CHECK(progress == textOf(folder / "got").size());
    CHECK_FALSE(noFile.good);
    CHECK(std::filesystem::is_empty(folder / "got") == false);
    CHECK(std::distance(std::filesystem::directory_iterator(folder.path), {}) == 1);  // neither a page of errors nor a half file
}

TEST_CASE("a redirect leads on, also to another machine") {
    WebServer asked, other;
    Answer far;
    // The first server sends the client on to the second, under another loopback address and
    // another port, so the host changes as well.
    HttpClient::getInstance().send(request(asked(fmt::format("/to/127.0.0.2:{}/far", other.port)), far));
    waitForWeb();
    CHECK(far.text.starts_with("GET /far "));
}

TEST_CASE("cancelled web requests never answer, later ones do") {
    WebServer server;
    Answer first, second;
    HttpClient::getInstance().send(request(server("/1"), first));
    // Nothing has been drained since the request was sent, so even an answer that is already
    // waiting in the queue must be dropped. The client has to stay usable for the next request.
    HttpClient::getInstance().cancelAll();
    HttpClient::getInstance().send(request(server("/2"), second));
    waitForWeb();
    CHECK(first.calls == 0);
    CHECK(second.calls == 1);
}

TEST_CASE("sounds play, stop and may be missing or damaged") {
    // Has to be set before the audio engine opens its device; with it the case runs on machines
    // without sound.
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    Folder folder;
    // A tenth of a second of silence.
    std::string samples(17640, 0), wave = "RIFF" + std::string("\x0c\x45\0\0", 4) + "WAVEfmt ";
    // The header has zero bytes inside, hence the explicit lengths. Two of its numbers depend on
    // the size of the samples, so 17640 can't be changed alone.
    wave += std::string("\x10\0\0\0\1\0\2\0\x44\xac\0\0\x10\xb1\2\0\4\0\x10\0", 20) + "data" + std::string("\xe8\x44\0\0", 4) + samples;
    FileUtils::write(folder / "good.wav", wave);
    FileUtils::write(folder / "bad.ogg", "OggS no sound");
    auto& audio = AudioEngine::getInstance();
    // The first sound loops, so it is sure to be still playing when its file is unloaded below.
    unsigned one = audio.playEffect(folder / "good.wav", true), two = audio.playEffect(folder / "good.wav", false, 1.5f, -1, 0.5f);
    CHECK(one != 0);
    CHECK(two != 0);
    CHECK(one != two);
    audio.unloadEffect(folder / "good.wav");  // while it plays
    audio.stopEffect(one);
    audio.stopAllEffects();
    Logged log;
    // Four failed tries, but two lines in the log: a file that can't be played is reported at the
    // first try and then stays quiet.
    for (int i = 0; i < 2; ++i) {
        CHECK(audio.playEffect(folder / "none.ogg") == 0);
        CHECK(audio.playEffect(folder / "bad.ogg") == 0);
    }
    CHECK(log.take().size() == 2);
    CHECK(audio.lastEffect() == folder / "bad.ogg");

    audio.playBackgroundMusic(folder / "good.wav", true);
    CHECK(audio.isBackgroundMusicPlaying());
    audio.pauseBackgroundMusic();
    CHECK_FALSE(audio.isBackgroundMusicPlaying());
    audio.resumeBackgroundMusic();
    CHECK(audio.isBackgroundMusicPlaying());
    // Music that can't be loaded still ends the music before it.
    audio.playBackgroundMusic(folder / "none.ogg", true);
    CHECK_FALSE(audio.isBackgroundMusicPlaying());
}

TEST_CASE("the depth of XML is counted as the parser sees it") {
    auto nested = [](const std::string& tag, int levels) {
        std::string text;
        for (int i = 0; i < levels; ++i) text += tag;
        return text;
    };
    // Each piece leaves one element open, though it holds something that looks like an end: "/>"
    // inside quotes, or "</a>" in a comment, a doctype, an instruction or CDATA. Counting those
    // ends would keep the depth too low; 64 levels pass and 65 don't.
    for (const char* tag : {"<a>",
                            "<a b=\"/>\">",
                            "<a b='>' c=\"'/>\">",
                            "<a='>",
                            "<a><!DOCTYPE [</a>]>",
                            "<a><?x </a>?>",
                            "<a><!-- </a> -->",
                            "<a><![CDATA[</a>]]>"}) {
        INFO(tag);
        CHECK(isXmlDepthSafe(nested(tag, 64)));
        CHECK_FALSE(isXmlDepthSafe(nested(tag, 65)));
    }
    // 2000 elements side by side are no deeper than one, so it is the nesting that is limited, not
    // the number.
    CHECK(isXmlDepthSafe(nested("<a b='1'/><a></a>", 1000)));
}

// Changes, cuts and repeats a few bytes. The same damage in every run.
static std::string damaged(const std::string& good, std::mt19937& random) {
    std::string text = good;
    // May give the place just behind the last byte, hence the checks before a byte is replaced.
    // The + 1 also keeps the division valid when the text has become empty.
    auto place = [&] { return random() % (text.size() + 1); };
    for (int changes = 1 + random() % 4; changes-- > 0;) {
        size_t at = place(), size = std::min<size_t>(random() % 16, text.size() - at);
        switch (random() % 4) {
            case 0:
                if (at < text.size()) text[at] = char(random());
                break;
            case 1:
                // Bytes that mean something to the formats, so the damage hits their structure
                // more often than chance would. The length is needed because the first is a zero
                // byte, and it has to agree with the 12 behind the %.
                if (at < text.size()) text[at] = std::string_view("\0\xFF\x7F<>[]{}\"=\\", 12)[random() % 12];
                break;
            case 2: text.erase(at, size); break;
            case 3: text.insert(at, text.substr(at, size)); break;
        }
    }
    if (random() % 8 == 0) text.resize(place());
    return text;
}

TEST_CASE("damaged files give one line and what is left, never more") {
    Folder folder;
    std::string path = folder / "file";
    UserDefault settings;
    settings.open(path);
    settings.setStringForKey("name", "a\nb");
    settings.setScrambledForKey("uid", "1234");
    settings.flush();
    std::string goodSettings = textOf(path);
    makeZip(path, {{"one.txt", std::string(5000, 'a')}, {"sub/two.txt", "two"}});
    std::string goodZip = textOf(path);
    // Held here because the rounds below drain the autorelease pool, and they all use this one
    // texture.
    CCSafeObject<Texture> page = TextureCache::getInstance().addImage(SOURCE_DIR "/tests/files/page.png");

    struct Kind {
        const char* name;
        std::string good;
        std::function<void(const std::string&)> read;
    } kinds[] = {
        {"settings",
         goodSettings,
         [&](const std::string& text) {
             FileUtils::write(path, text);
             settings.open(path);
             (void)settings.getStringForKey("name");
         }},
        {"scrambled setting",
         goodSettings,
         [&](const std::string& text) {
             FileUtils::write(path, text);
             // This kind is about the value and not the number of lines, so it swallows them.
             setLogSink([](LogLevel, std::string_view) {});
             settings.open(path);
             std::string uid = settings.getScrambledForKey("uid");
             // Damage may lose a scrambled value, but must not turn it into another one.
             CHECK((uid.empty() || uid == "1234"));
         }},
        {"json",
         R"({"a":[1,2.5e3,{"b":"\u00e9\ud83d\ude00"}],"c":{"d":[[],{}]},"e":null})",
         [](const std::string& text) { (void)Value::parse(text).toJson(); }},
        {"plist",
         R"(<?xml version="1.0"?><!DOCTYPE plist PUBLIC "-//x" "y"><plist version="1.0"><dict><key>a</key><array><string>x&amp;</string>)"
         R"(<integer>3</integer><true/></array><key>b</key><dict><key>c</key><real>1.5</real></dict></dict></plist>)",
         [](const std::string& text) {
             dictionaryFromPlist(text, "test");
             // Without this, what the rounds create would pile up until the end and spoil the
             // measurement of memory.
             AutoreleasePool::current().drain();
         }},
        {"sheet",
         R"(<plist><dict><key>frames</key><dict><key>a.png</key><dict><key>frame</key><string>{{2,4},{30,20}}</string><key>rotated</key><true/>)"
         R"(<key>sourceSize</key><string>{32,24}</string></dict></dict></dict></plist>)",
         [&](const std::string& text) {
             setLogSink([](LogLevel, std::string_view) {});  // a line for the list, and one for the sheet
             SpriteFrameCache frames;
             if (auto sheet = SpriteFrameCache::parseSheet(text, "test")) frames.addSpriteFrames("test", *sheet, page);
             // Whatever numbers the damage leaves in the sheet, a frame that is accepted has to
             // begin within this area.
             if (SpriteFrame* frame = frames.getSpriteFrameByName("a.png"))
                 CHECK(Rect(0, 0, 100, 100).containsPoint(frame->getRect().origin));
             AutoreleasePool::current().drain();
         }},
        {"atlas",
         "arm 0 0 10 20\nred hat 50 20 10 20\n",
         [](const std::string& text) {
             // The line with the page is put in front undamaged, so the damage falls on the lines
             // of the parts.
             SkeletonAtlas::parse("page " SOURCE_DIR "/tests/files/page.png\n" + text, "test");
             AutoreleasePool::current().drain();
         }},
        {"zip",
         goodZip,
         [&](const std::string& text) {
             FileUtils::write(path, text);
             unzip(path, [&](const ZipEntry&) { return folder / "out/x"; });
         }},
    };
    // The fixed seed makes a failure repeatable. The kinds draw from this one generator in turn,
    // so a change to one kind or to the number of rounds also changes the damage that later kinds
    // get.
    std::mt19937 random(1);
    rusage before, after;
    getrusage(RUSAGE_SELF, &before);
    for (auto& kind : kinds) {
        INFO(kind.name);
        size_t most = 0;
        for (int i = 0; i < 10000; ++i) {
            Logged log;
            kind.read(damaged(kind.good, random));
            most = std::max(most, log.take().size());
        }
        CHECK(most <= 1);
    }
    getrusage(RUSAGE_SELF, &after);
#if !__has_feature(address_sanitizer)  // it keeps freed memory for a while
    // Linux counts ru_maxrss in kilobytes, so 64 << 10 means 64 MB. It is a peak that doesn't fall
    // again, so one short but huge allocation caused by a damaged size would show here, too.
    CHECK(after.ru_maxrss - before.ru_maxrss < 64 << 10);
#endif
}
