#include "loadingRecords.h"
#include "Ext/CCDevice.h"
#include "Ext/DebugHelper.h"
#include "Ext/serviceSettings.h"
#include "commands/core/smallCommands.h"
#include "engine/host/http.h"
#include "engine/host/settings.h"
#include "records/GlobalData.h"
#include "records/data.h"

using service::Query;

static void post(const std::string& page) {
    if (page.empty()) return;
    auto* request = autoreleased(new HttpRequest);
    request->setUrl(page);
    request->setRequestType(HttpRequest::Type::post);
    request->setConnectTimeout(1);
    HttpClient::getInstance().send(request);
}

static void record(const Query& more) {
    const GlobalData& data = *GlobalData::shared();
    Query query{
        {"deviceid", CCDevice::getDeviceUid()},
        {"guid", UserDefault::getInstance().getStringForKey("game_uid")},
        {"parseid", data.parseRegisterId},
        {"gaid", data.gaid},
        {"country", data.fromCountry},
        {"pf", data.publishRegion},
        {"version", data.versionName},
    };
    query.insert(query.end(), more.begin(), more.end());
    post(service::page("statisticsHost", "statisticsPort", "/gameservice/opengame.php", query));
}

static std::string zone() { return UserDefault::getInstance().getStringForKey("account_zone", "0"); }

void CCCommonUtils::recordStepForLoading(const std::string& step) {
    static bool ended = false;
    if (ended) return;
    ended = step == "11";
    const std::string server = zone();
    record({{"index", step},
            {"act", "loadinglost"},
            {"serverid", server.size() > 3 ? server.substr(3) : server},
            {"key", UserDefault::getInstance().getStringForKey("loading_key_record")}});
}

void CCCommonUtils::recordStepForLoading(const std::string& step, int seconds, const std::string& act) {
    record({{"index", step}, {"costtime", std::to_string(seconds)}, {"act", act}, {"serverid", zone()}});
}

void CCCommonUtils::recordStepByHttp(const std::string& index, const std::string& act) {
    const int server = player().currentServerId;
    record({{"index", index}, {"act", act}, {"serverid", server ? std::to_string(server) : ""}});
}

void CCCommonUtils::recordPushNotify(const std::string& id, const std::string& text) {
    post(service::page("feedbackHost", "feedbackPort", "/messagefeedback.do", {{"id", id}, {"text", text}}));
}

namespace {
class GuideRecordCommand : public QuietCommand {
public:
    GuideRecordCommand(const std::string& step, int type) : QuietCommand("stat.tt") {
        putParam("id", step);
        if (type != -1) putParam("type", type);
    }
};
}

void CCCommonUtils::recordStep(const std::string& step, int type) {
    if (!step.empty()) (new GuideRecordCommand(step, type))->sendAndRelease();
}

void recordLoginStep(const std::string& step) {
    const GlobalData& data = *GlobalData::shared();
    CCCommonUtils::recordStepForLoading(step, step == "0" ? 0 : data.getWorldTime() - data.loginSendTime, "loading");
}

void recordLoadingCommand(const char* name) {
    g_durloading_commandlist += name;
    printDebugKeyValue("LOADINGCOMMAND", g_durloading_commandlist);
}
