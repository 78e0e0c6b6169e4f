#pragma once
// Web requests that go one after another, for uploads. Only status 200 is a success; without an answer the status is -1.
// It belongs to the main thread; the transfers run on the engine's, which keeps connections open between them.
#include "engine/host/http.h"
#include <deque>

class HFHttpRequest : public HttpRequest {
public:
    // A POST then sends a form: the file as "file", and the body, if there is one, as "data".
    void setUploadFile(const std::string& path) { options.uploadFile = path; }

    // --- for features to come; nobody uses these yet
    const std::string& getUploadFile() const { return options.uploadFile; }
};
using HFHttpResponse = HttpResponse;

class HFHttpClient : public Ref {
public:
    static HFHttpClient* getInstance();

    void send(HttpRequest* request);
    size_t getRequestQueueSize() const { return m_requests.size(); }  // not answered yet

    // --- for features to come; nobody uses these yet
    static void destroyInstance();  // what waits isn't sent, and nobody is answered any more
    bool getUsePersistConnection() const { return m_persistent; }
    void setUsePersistConnection(bool keep) { m_persistent = keep; }

private:
    void sendFirst();
    void dispatchResponse(HttpClient* client, const HttpResponse& answer);
    std::deque<CCSafeObject<HttpRequest>> m_requests;  // the first one is on its way
    bool m_persistent = true;
};
