#pragma once
// Web requests. They run on workers; the answer comes on the main thread, unless the target is gone by then.
#include "engine/base/ref.h"
#include "engine/base/safe_object.h"
#include <functional>
#include <memory>
#include <string>
#include <vector>

class HttpRequest : public Ref {
public:
    enum class Type { get, post, put, remove };
    void setUrl(std::string url) { m_url = std::move(url); }
    const std::string& getUrl() const { return m_url; }
    void setRequestType(Type type) { m_type = type; }
    Type getRequestType() const { return m_type; }
    void setRequestData(std::string body) { m_body = std::move(body); }
    const std::string& getRequestData() const { return m_body; }
    void setHeaders(std::vector<std::string> headers) { m_headers = std::move(headers); }
    const std::vector<std::string>& getHeaders() const { return m_headers; }
    void setTag(std::string tag) { m_tag = std::move(tag); }
    const std::string& getTag() const { return m_tag; }
    void setUserData(Ref* data) { m_userData = data; }
    void setConnectTimeout(int seconds) { m_connectTimeout = seconds; }  // of this request alone
    int getConnectTimeout() const { return m_connectTimeout; }
    void setFile(std::string path) { m_file = std::move(path); }  // the body goes there instead of into memory
    const std::string& getFile() const { return m_file; }
    std::function<void(size_t got, size_t total)> onProgress;  // on the worker
    struct Options {
        std::string uploadFile;  // a POST sends a form: this as "file", the body as "data"
        int timeout = 0;         // seconds for the whole transfer; 0: as long as bytes come
        size_t most = 64 << 20;  // bytes of the answer; a longer one is a failure
        bool onlyIPv4 = false, acceptPacked = false, keepConnection = true;
    } options;

    using Callback = std::function<void(HttpClient*, HttpResponse*)>;
    void setResponseCallback(Callback callback) { m_callback = std::move(callback); }
    template <class T> void setResponseCallback(T* target, void (T::*method)(HttpClient*, HttpResponse*)) {  // retains the target
        m_callback = [target = CCSafeObject<T>(target), method](HttpClient* client, HttpResponse* response) {
            (target->*method)(client, response);
        };
    }
    const Callback& getCallback() const { return m_callback; }

    // --- for features to come; nobody uses these yet
    Ref* getUserData() const { return m_userData; }

private:
    std::string m_url, m_body, m_tag, m_file;
    Type m_type = Type::get;
    std::vector<std::string> m_headers;
    CCSafeObject<Ref> m_userData;
    int m_connectTimeout = 30;
    Callback m_callback;
};

class HttpResponse : public Ref {
public:
    explicit HttpResponse(HttpRequest* request) : m_request(request) {}
    HttpRequest* getHttpRequest() const { return m_request; }
    bool isSucceed() const { return succeeded; }     // a status from 200 to 299
    long getResponseCode() const { return status; }  // 0: no answer
    std::string getText() const { return {data.begin(), data.end()}; }
    const std::string& getErrorBuffer() const { return error; }
    bool succeeded = false;
    long status = 0;
    std::vector<char> data;
    std::string headers, error;

private:
    CCSafeObject<HttpRequest> m_request;
};

class HttpClient {
public:
    static HttpClient& getInstance();
    void send(HttpRequest* request);
    void cancelAll();                             // no answers any more
    size_t pending() const { return m_pending; }  // requests without an answer yet; main thread

private:
    struct Work;
    struct Runner;  // the thread that all transfers share
    static Runner& runner();
    void finish(Work* work);
    std::shared_ptr<int> m_round = std::make_shared<int>(0);  // a new one makes the transfers of the old one end
    size_t m_pending = 0;
};

std::string percentEncoded(std::string_view value);  // of a single query value
