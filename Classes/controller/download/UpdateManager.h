#pragma once
// Keeps configuration and texts current without a new app: fetches the package of the version that the login names. The readers of
// both look in the writable folder first. Results come on the main thread, never from within a call; nothing is tried again.
#include "engine/base/ref.h"
#include <string>

class UpdateManagerDelegateProtocol;

class UpdateManager : public Ref {
public:
    enum class UMErrorCode { createFile, network, noNewVersion, uncompress, running };

    void setDelegate(UpdateManagerDelegateProtocol* delegate) { m_delegate = delegate; }
    std::string getVersion() const;  // installed
    std::string getServerUrl() const;

    bool checkUpdate();
    void update();

    // --- for features to come; nobody uses these yet
    void setConnectionTimeout(unsigned seconds) { m_connectionTimeout = seconds; }  // only kept: all downloads have the same limits
    unsigned getConnectionTimeout() const { return m_connectionTimeout; }
    void deleteVersion();
    void updateJenkins();  // for developers: the version is the build server's latest

private:
    void start();
    void getVersionBack(const std::string& number);
    void sendErrorMessage(UMErrorCode code);

    std::string m_version;
    bool m_running = false;
    unsigned m_connectionTimeout = 0;
    UpdateManagerDelegateProtocol* m_delegate = nullptr;
};

class UpdateManagerDelegateProtocol {
public:
    virtual ~UpdateManagerDelegateProtocol() = default;
    virtual void onError(UpdateManager::UMErrorCode) {}
    virtual void onProgress(int /*percent*/) {}
    virtual void onSuccess() {}
};
