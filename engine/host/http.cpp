/*
 * Carries web requests out with libcurl on one background thread and brings the answers back to
 * the main thread. send copies what a transfer needs into a Work and queues it; the Runner's loop
 * starts it, drives up to eight at once through one multi handle, and posts it back to finish,
 * which builds the response, calls the callback and frees the Work. The queue is shared under a
 * mutex, while m_round and m_pending belong to the main thread. After cancelAll replaces the
 * round, Works of the old one end without a callback.
 */
#include "http.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include "engine/host/threads.h"
#include <condition_variable>
#include <curl/curl.h>
#include <deque>

static constexpr int kSilence = 30;  // seconds without a byte
static constexpr size_t kAtOnce = 8;

// One request on its way. While it travels only the transfer thread touches it, and it never touches the counted objects: they
// are released on the main thread, since their targets are nodes.
struct HttpClient::Work {
    CCSafeObject<HttpRequest> request;
    // Expires once cancelAll gives the client a new round, so the transfer thread can tell a
    // cancelled request without asking the client.
    std::weak_ptr<int> round;
    std::string url, body, path;
    std::vector<std::string> headers;
    HttpRequest::Type type = HttpRequest::Type::get;
    HttpRequest::Options options;
    int connectTimeout = 0;
    std::function<void(size_t, size_t)> onProgress;

    CURL* handle = nullptr;
    curl_slist* headerList = nullptr;
    curl_mime* form = nullptr;
    FILE* file = nullptr;
    char curlError[CURL_ERROR_SIZE] = {};
    std::vector<char> data;
    size_t got = 0;  // with the headers
    long status = 0;
    bool succeeded = false;
    std::string answerHeaders, error;

    // Whoever takes less than has come ends the transfer.
    bool isTooMuch(size_t size) { return (got += size) > options.most; }
    // Returning another number than size makes curl fail the transfer; a short fwrite, as on a
    // full disk, does the same. With acceptPacked the bytes counted are the unpacked ones.
    static size_t onData(char* bytes, size_t, size_t size, void* self) {
        auto* work = static_cast<Work*>(self);
        if (work->isTooMuch(size)) return 0;
        if (work->file) return std::fwrite(bytes, 1, size, work->file);
        work->data.insert(work->data.end(), bytes, bytes + size);
        return size;
    }
    static size_t onHeader(char* bytes, size_t, size_t size, void* self) {
        auto* work = static_cast<Work*>(self);
        if (work->isTooMuch(size)) return 0;
        work->answerHeaders.append(bytes, size);
        return size;
    }
    // A return other than 0 aborts the transfer, which is how a cancelled request ends in flight.
    // total is 0 while the length isn't known.
    static int onStep(void* self, curl_off_t total, curl_off_t got, curl_off_t, curl_off_t) {
        auto* work = static_cast<Work*>(self);
        if (work->round.expired()) return 1;
        if (work->onProgress && got > 0) work->onProgress(size_t(got), size_t(total));
        return 0;
    }

    curl_mime* makeForm() {
        form = curl_mime_init(handle);
        curl_mimepart* part = curl_mime_addpart(form);
        curl_mime_name(part, "file");
        curl_mime_filedata(part, options.uploadFile.c_str());
        if (body.empty()) return form;
        part = curl_mime_addpart(form);
        curl_mime_name(part, "data");
        curl_mime_data(part, body.data(), body.size());
        return form;
    }

    // On false the transfer never starts and end must not follow: the Work goes back with its
    // error and status 0. The upload file is looked for first, so a missing one leaves no empty
    // temporary file.
    bool begin() {
        if (!options.uploadFile.empty() && !FileUtils::exists(options.uploadFile)) {
            error = "can't read " + options.uploadFile;
            return false;
        }
        if (!path.empty() && !(file = std::fopen((path + ".new").c_str(), "wb"))) {
            error = "can't write " + path;
            return false;
        }
        handle = curl_easy_init();
        // curl_easy_setopt is variadic, so a number must already have the type it reads: long, or
        // curl_off_t for the LARGE options. Hence the casts below.
        auto set = [this](CURLoption option, auto value) { curl_easy_setopt(handle, option, value); };
        set(CURLOPT_URL, url.c_str());
        set(CURLOPT_PROXY, "");  // as the stream to the server, whatever http_proxy says
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        set(CURLOPT_FOLLOWLOCATION, 1L);
        set(CURLOPT_MAXREDIRS, 5L);
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_CONNECTTIMEOUT, long(connectTimeout));
        set(CURLOPT_LOW_SPEED_LIMIT, 1L);
        set(CURLOPT_LOW_SPEED_TIME, long(kSilence));
        set(CURLOPT_ERRORBUFFER, curlError);
        set(CURLOPT_WRITEFUNCTION, onData);
        set(CURLOPT_WRITEDATA, this);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, onStep);
        set(CURLOPT_XFERINFODATA, this);
        set(CURLOPT_PRIVATE, this);
        set(CURLOPT_HEADERFUNCTION, onHeader);
        set(CURLOPT_HEADERDATA, this);
        set(CURLOPT_TIMEOUT, long(options.timeout));
        set(CURLOPT_FORBID_REUSE, long(!options.keepConnection));
        if (options.onlyIPv4) set(CURLOPT_IPRESOLVE, long(CURL_IPRESOLVE_V4));
        if (options.acceptPacked) set(CURLOPT_ACCEPT_ENCODING, "");
        using enum HttpRequest::Type;
        if (type == put || type == remove) set(CURLOPT_CUSTOMREQUEST, type == put ? "PUT" : "DELETE");
        // curl doesn't copy what POSTFIELDS points to, so body must stay untouched in the Work
        // until end. The size is told separately, which lets a body with zero bytes in it go out
        // whole.
        if (type == post && !options.uploadFile.empty()) {
            set(CURLOPT_MIMEPOST, makeForm());
        } else if (type == post || type == put) {
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
            set(CURLOPT_POSTFIELDS, body.data());
        }
        // A header with a line break in it would become two on the wire, so it is left out.
        for (auto& header : headers)
            if (header.find_first_of("\r\n") == header.npos) headerList = curl_slist_append(headerList, header.c_str());
        set(CURLOPT_HTTPHEADER, headerList);
        return true;
    }

    // The size check comes first because curl itself would report only a failed write for an
    // answer that was cut off.
    void end(CURLcode result) {
        curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
        succeeded = result == CURLE_OK && status >= 200 && status < 300;
        if (got > options.most) error = "more than " + std::to_string(options.most) + " bytes";
        else if (result != CURLE_OK) error = *curlError ? curlError : curl_easy_strerror(result);
        else if (!succeeded) error = "status " + std::to_string(status);
        // The handle still points to the header list and the form, so it goes before them.
        curl_easy_cleanup(handle);
        curl_slist_free_all(headerList);
        curl_mime_free(form);
        if (!file) return;
        std::string temporary = path + ".new";
        // fclose writes out what is still buffered, so a full disk may show only here. The body of
        // a 404 also lands in the temporary file and is removed with it, never renamed to path.
        bool written = std::fclose(file) == 0;
        if (succeeded && !(written && std::rename(temporary.c_str(), path.c_str()) == 0)) {
            succeeded = false;
            error = "can't write " + path;
        }
        if (!succeeded) std::remove(temporary.c_str());
    }
};

struct HttpClient::Runner {
    CURLM* multi = nullptr;
    std::mutex mutex;
    std::deque<Work*> waiting;
    size_t running = 0;

    Runner() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        multi = curl_multi_init();
        std::thread([this] { run(); }).detach();  // ends with the process
    }

    void add(Work* work) {
        std::lock_guard lock(mutex);
        waiting.push_back(work);
        curl_multi_wakeup(multi);
    }

    static void handBack(Work* work) {
        runOnMainThread([work] { HttpClient::getInstance().finish(work); });
    }

    Work* next() {
        std::lock_guard lock(mutex);
        if (waiting.empty() || running == kAtOnce) return nullptr;
        Work* work = waiting.front();
        waiting.pop_front();
        return work;
    }

    void run() {
        for (;;) {
            while (Work* work = next()) {
                if (work->round.expired() || !work->begin()) {
                    handBack(work);
                } else {
                    curl_multi_add_handle(multi, work->handle);
                    ++running;
                }
            }
            int active = 0;
            curl_multi_perform(multi, &active);
            int left = 0;
            bool ended = false;
            while (CURLMsg* message = curl_multi_info_read(multi, &left)) {
                if (message->msg != CURLMSG_DONE) continue;
                // The message is gone once its handle leaves the multi handle, so both values are
                // taken out before.
                CURLcode result = message->data.result;
                CURL* handle = message->easy_handle;
                Work* work = nullptr;
                curl_easy_getinfo(handle, CURLINFO_PRIVATE, &work);
                curl_multi_remove_handle(multi, handle);
                --running;
                ended = true;
                work->end(result);
                handBack(work);
            }
            // After an end the loop goes round at once, since a place is free for the next in the
            // queue. Otherwise it sleeps until a socket stirs, add or cancelAll wakes it, or the
            // time is over.
            if (!ended) curl_multi_poll(multi, nullptr, 0, running ? 500 : 60000, nullptr);
        }
    }
};

HttpClient& HttpClient::getInstance() {
    static HttpClient* client = new HttpClient;
    return *client;
}

HttpClient::Runner& HttpClient::runner() {
    static Runner* runner = new Runner;
    return *runner;
}

void HttpClient::send(HttpRequest* request) {
    assert(isMainThread());
    // The transfer works from these copies, so later changes to the request don't reach it. The
    // callback isn't copied: finish reads it from the request.
    auto* work = new Work{request, m_round};
    work->url = request->getUrl();
    work->type = request->getRequestType();
    work->options = request->options;
    work->body = request->getRequestData();
    work->headers = request->getHeaders();
    work->path = request->getFile();
    work->connectTimeout = request->getConnectTimeout();
    work->onProgress = request->onProgress;
    ++m_pending;
    runner().add(work);
}

// Takes ownership, so the Work lets go of the request here on the main thread, cancelled or not.
// The count drops before the callback, which sees pending() without its own request.
void HttpClient::finish(Work* done) {
    std::unique_ptr<Work> work(done);
    --m_pending;
    if (work->round.expired()) return;
    auto response = CCSafeObject<HttpResponse>::adopt(new HttpResponse(work->request));
    response->succeeded = work->succeeded;
    response->status = work->status;
    response->data = std::move(work->data);
    response->headers = std::move(work->answerHeaders);
    response->error = std::move(work->error);
    if (auto& callback = work->request->getCallback()) callback(this, response);
}

void HttpClient::cancelAll() {
    assert(isMainThread());
    // The client was the only owner of the old round, so the weak_ptrs to it expire at once. Their
    // Works count as pending until finish has had them.
    m_round = std::make_shared<int>(0);
    if (m_pending) curl_multi_wakeup(runner().multi);
}

std::string percentEncoded(std::string_view value) {
    std::string text;
    // unsigned, or bytes above 127 would turn negative. strchr also finds the end of its string,
    // so a zero byte is looked up as a space, which isn't listed: "a b" becomes "a%20b", and a
    // zero byte "%00".
    for (unsigned char c : value) {
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || std::strchr("-._~", c ? c : ' ')) text += char(c);
        else text += fmt::format("%{:02X}", c);
    }
    return text;
}
