/*
 * Takes a download through steps that pass one shared job between workers and the main thread. A
 * worker first looks for a usable archive, bundled or already in place; failing that, the main
 * thread sends a request and a worker checks what came. `install` unpacks a good archive, and
 * success and failure alike end in `finish`, which deletes the archive and reports on the main
 * thread. The bundled folder and the script switch are shared by all jobs and have to be set
 * before the first one.
 */
#include "download.h"
#include "engine/base/log.h"
#include "engine/host/http.h"
#include "engine/host/threads.h"
#include "engine/host/zip.h"
#include <filesystem>
#include <fmt/format.h>
#include <openssl/evp.h>

using Outcome = Download::Outcome;
using Job = std::shared_ptr<Download>;

static constexpr int kConnectLimit = 10;  // seconds

// Read in pieces; "" when it can't be.
static std::string md5OfFile(const std::string& path) {
    std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> sum(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    if (!file || !EVP_DigestInit(sum.get(), EVP_md5())) return "";
    unsigned char block[8192];
    while (const size_t got = std::fread(block, 1, sizeof block, file.get())) EVP_DigestUpdate(sum.get(), block, got);
    unsigned size = 0;
    // The block is used again for the digest: 16 bytes, written as 32 digits.
    EVP_DigestFinal(sum.get(), block, &size);
    // A read error ends the loop just as the end of the file does; without this test the sum of a
    // part would be returned.
    return std::ferror(file.get()) ? "" : fmt::format("{:02x}", fmt::join(block, block + size, ""));
}

// 50 of 200 gives 25. More than the total counts as 100.
int percentOf(size_t got, size_t total) { return total ? int(std::min(got, total) * 100 / total) : 0; }

bool isPlainName(std::string_view name) {
    const auto isPlain = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || c == '-';
    };
    // With neither "." nor "/" let through, a name can't lead to another folder.
    return !name.empty() && std::ranges::all_of(name, isPlain);
}

// --- on a worker

static std::string& archivesAtHand() {
    static std::string folder;
    return folder;
}
void takeArchivesFrom(const std::string& folder) { archivesAtHand() = folder; }

static bool foreignScripts = true;
void takeForeignScripts(bool taken) { foreignScripts = taken; }
bool takesForeignScripts() { return foreignScripts; }

static bool isWhole(const Download& job) {
    if (job.unchecked) return FileUtils::exists(job.archive);
    // An unreadable file gives "", which would equal an empty `md5`; so a job without one fails
    // here.
    return !job.md5.empty() && md5OfFile(job.archive) == job.md5;
}

// Copies it to where a fetched one would lie.
static bool takeAtHand(const Download& job) {
    const size_t path = job.url.find('/', job.url.find("//") + 2);
    if (archivesAtHand().empty() || job.unchecked || path == job.url.npos || job.url.find("..") != job.url.npos) return false;
    std::error_code error;
    return std::filesystem::copy_file(
               archivesAtHand() + job.url.substr(path), job.archive, std::filesystem::copy_options::overwrite_existing, error) &&
           isWhole(job);
}

static bool unpack(const Download& job, bool isAtHand) {
    const std::string stage = job.archive + ".files/";
    // Clears what an interrupted run may have left.
    FileUtils::remove(stage);
    std::vector<std::string> names;
    bool good = unzip(job.archive, [&](const ZipEntry& entry) {
        // Returning "" leaves an entry out. Bundled archives may bring scripts even when foreign
        // ones are refused.
        if (!isAtHand && !foreignScripts && entry.name.ends_with(".lua")) return std::string();
        if (job.takes && !job.takes(entry.name)) return std::string();
        names.push_back(entry.name);
        return stage + entry.name;
    });
    // Only once everything is unpacked does the old folder go, so a damaged archive costs nothing
    // that was installed. A folder that doesn't exist counts as removed.
    if (good && !job.replaces.empty()) good = FileUtils::remove(job.replaces);
    std::ranges::sort(names);
    // A name listed twice would fail at its second move, as the file has already left the stage.
    names.erase(std::unique(names.begin(), names.end()), names.end());
    for (const std::string& name : names) {
        const std::string target = job.folder + name;
        // For "ui/a.png" this makes "ui/" below the target and then moves the file; an entry
        // ending in "/" is only made. `rename` needs both places on one file system.
        good = good && FileUtils::makeFolder(target.substr(0, target.rfind('/') + 1)) &&
               (name.ends_with('/') || std::rename((stage + name).c_str(), target.c_str()) == 0);
    }
    FileUtils::remove(stage);
    return good;
}

// --- the steps

static void finish(const Job& job, Outcome outcome) {
    FileUtils::remove(job->archive);
    runOnMainThread([job, outcome] {
        // Before `onDone`, so that lookups made there see the new files and not paths remembered
        // from before.
        if (outcome == Outcome::done) FileUtils::getInstance().purgeCachedEntries();
        // What the callbacks hold is let go here, whichever thread is the last to know the job.
        job->onProgress = nullptr;
        job->onChecked = nullptr;
        // Emptied before the call, so it can't run twice.
        if (auto done = std::exchange(job->onDone, nullptr)) done(outcome);
    });
}

static void install(const Job& job, bool isAtHand = false) {
    runOnMainThread([job] {
        if (job->onChecked) job->onChecked();
    });
    finish(job, unpack(*job, isAtHand) ? Outcome::done : Outcome::unpack);
}

static void onFetched(const Job& job, const HttpResponse& response) {
    if (!response.isSucceed()) {
        // The start of the error text is the only thing that tells a local write failure from a
        // broken transfer.
        logWarn("download of {}: {}", job->url, response.getErrorBuffer());
        return finish(job, response.getErrorBuffer().starts_with("can't write") ? Outcome::cantWrite : Outcome::transfer);
    }
    // The sum of a large archive takes too long for the main thread.
    runOnWorker([job] {
        if (isWhole(*job)) return install(job);
        logWarn("download of {}: wrong MD5", job->url);
        finish(job, Outcome::checksum);
    });
}

static void fetch(const Job& job, uint64_t room) {
    struct Pending {  // a request that is cancelled never answers: it fails when it goes
        Job job;
        ~Pending() {
            if (job) finish(job, Outcome::transfer);
        }
    };
    // Shared, as the callback may be copied; the job fails when the last copy goes without an
    // answer.
    auto pending = std::make_shared<Pending>();
    pending->job = job;
    auto request = CCSafeObject<HttpRequest>::adopt(new HttpRequest);
    request->setUrl(job->url);
    request->setFile(job->archive);
    request->setConnectTimeout(kConnectLimit);
    request->options.most = room;
    if (job->onProgress)
        request->onProgress = [job, told = -1](size_t got, size_t total) mutable {
            // Reports each new percent, or without a total each further 64 KiB: 200,000 bytes are
            // step 3. As `told` starts at -1, the first call gets through.
            const int step = total ? percentOf(got, total) : int(got >> 16);
            if (told != step) {
                told = step;
                runOnMainThread([job, got, total] {
                    // Asked again, because `finish` may have emptied it since this was queued.
                    if (job->onProgress) job->onProgress(got, total);
                });
            }
        };
    request->setResponseCallback(
        [pending](HttpClient*, HttpResponse* response) { onFetched(std::exchange(pending->job, nullptr), *response); });
    HttpClient::getInstance().send(request);
}

void download(Download wanted) {
    runOnWorker([job = std::make_shared<Download>(std::move(wanted))] {
        const bool isAtHand = takeAtHand(*job);
        // An unchecked archive already in place counts only if `fetched` vouches for it; otherwise
        // it may be half a file. One with an MD5 is checked.
        if (isAtHand || ((job->fetched || !job->unchecked) && isWhole(*job))) install(job, isAtHand);
        else runOnMainThread([job, room = roomIn(job->folder)] { fetch(job, room); });
    });
}
