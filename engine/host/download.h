#pragma once
// Fetches an archive, checks it and unpacks it: the one road of script packages, art packs and configuration. The files are unpacked
// beside their folder and moved in when all are whole, so whatever fails leaves what was installed. No frame waits for any of it.
#include <functional>
#include <string>

struct Download {
    enum class Outcome { done, cantWrite, transfer, checksum, unpack };

    std::string url;
    std::string archive;   // full path; one that lies there with the right MD5 isn't fetched again. Gone at the end.
    std::string md5;       // 32 lower-case digits; looked at unless `unchecked`
    std::string folder;    // where the entries go; ends in "/"
    std::string replaces;  // full path of a folder that goes just before they move in
    bool (*takes)(std::string_view entry) = nullptr;  // other files are left out; null: all
    bool unchecked = false;
    bool fetched = false;  // an unchecked archive that lies there is known to be whole

    // All on the main thread, and never from within `download`.
    std::function<void(size_t got, size_t total)> onProgress;  // the total is 0 when the server doesn't tell
    std::function<void()> onChecked;
    std::function<void(Outcome)> onDone;  // always, once
};
void download(Download job);

// Full path of a folder with archives that came with the game, each under the path of its address: those aren't fetched. What other servers
// have sent is fetched anew: by a request that doesn't come, this one would learn where else the player has been.
void takeArchivesFrom(const std::string& folder);
// False: other archives bring no scripts. Before the first download.
void takeForeignScripts(bool taken);
bool takesForeignScripts();

int percentOf(size_t got, size_t total);  // 0 without a total

// Letters, digits, "_" and "-": a name from outside that may become part of a path or an address.
bool isPlainName(std::string_view name);
