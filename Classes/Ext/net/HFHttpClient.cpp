/*
 * Sends queued requests one at a time. `send` starts a request only when the queue was empty;
 * after that each answer starts the next one through `dispatchResponse`. The front of the queue is
 * therefore the request under way, and it stays there until its answer comes.
 */
#include "HFHttpClient.h"
#include "engine/base/weak.h"

constexpr int kConnectSeconds = 30, kTransferSeconds = 60;

static HFHttpClient* instance;

HFHttpClient* HFHttpClient::getInstance() { return instance ? instance : instance = new HFHttpClient; }

void HFHttpClient::destroyInstance() {
    if (instance) std::exchange(instance, nullptr)->release();
}

void HFHttpClient::send(HttpRequest* request) {
    if (!request) return;
    m_requests.emplace_back(request);
    if (m_requests.size() == 1) sendFirst();
}

// A copy travels, so that the answer comes here first.
void HFHttpClient::sendFirst() {
    auto copy = CCSafeObject<HttpRequest>::adopt(new HttpRequest(*m_requests.front()));
    copy->setConnectTimeout(kConnectSeconds);
    copy->options.timeout = kTransferSeconds;
    copy->options.onlyIPv4 = true;
    // Read at each start, so a change doesn't touch the request under way.
    copy->options.keepConnection = m_persistent;
    copy->options.acceptPacked = copy->getRequestType() == HttpRequest::Type::post && copy->options.uploadFile.empty();
    copy->setResponseCallback([self = WeakObject<HFHttpClient>(this)](HttpClient* client, HttpResponse* answer) {
        if (self) self->dispatchResponse(client, *answer);
    });
    HttpClient::getInstance().send(copy);
}

void HFHttpClient::dispatchResponse(HttpClient* client, const HttpResponse& answer) {
    const CCSafeObject<HttpRequest> request = m_requests.front();
    m_requests.pop_front();
    // Must come before the callback: a callback that calls `send` on an emptied queue starts that
    // request itself, and a later `sendFirst` would send it twice.
    if (!m_requests.empty()) sendFirst();

    auto response = CCSafeObject<HttpResponse>::adopt(new HttpResponse(request));
    response->succeeded = answer.succeeded && answer.status == 200;
    // A 204 fails with the error "status 204"; a 0 becomes -1 and keeps the transfer's own error.
    response->status = answer.status ? answer.status : -1;
    response->data = answer.data;
    response->headers = answer.headers;
    response->error = answer.succeeded && !response->succeeded ? fmt::format("status {}", answer.status) : answer.error;
    if (auto& callback = request->getCallback()) callback(client, response);
}
