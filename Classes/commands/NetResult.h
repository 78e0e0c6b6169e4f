#pragma once
// What a request's callbacks get.
#include "engine/base/values.h"

class NetResult : public Ref {
public:
    enum Error {
        kSuccess = 0,    // data: the reply's parameters
        kErrorText = 2,  // data: a text to show
        kRefused = 4,    // data: the server's error code, a text
        kNoReply = 24,   // none in time, or the connection was lost
    };
    static NetResult* create(int code, Ref* data = nullptr) { return autoreleased(new NetResult(code, data)); }
    static NetResult* createWithSuccess(Ref* data) { return create(kSuccess, data); }
    static NetResult* createWithFail(const Dictionary* params) {
        return create(kRefused, params ? String::create(params->getString("errorCode")) : nullptr);
    }

    explicit NetResult(int code = kSuccess, Ref* data = nullptr) : m_errorCode(code), m_data(data) {}
    int getErrorCode() const { return m_errorCode; }
    Ref* getData() const { return m_data; }
    void setData(Ref* data) { m_data = data; }

    // --- for features to come; nobody uses these yet
    void setErrorCode(int code) { m_errorCode = code; }

private:
    int m_errorCode;
    CCSafeObject<Ref> m_data;
};
