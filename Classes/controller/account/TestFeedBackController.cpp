#include "TestFeedBackController.h"
#include "Ext/CCCommonUtils.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "engine/base/convert.h"
#include "records/account/notices.h"
#include "records/core/gameHooks.h"
#include "records/fillRecord.h"

static CCSafeObject<TestFeedBackController> s_instance;

TestFeedBackController* TestFeedBackController::shared() {
    if (!s_instance) s_instance = CCSafeObject<TestFeedBackController>::adopt(new TestFeedBackController);
    return s_instance;
}
void TestFeedBackController::purge() { s_instance = nullptr; }

TestFeedBackController::TestFeedBackController() {
    auto* bus = CCSafeNotificationCenter::getInstance();
    bus->addObserver(this, &TestFeedBackController::dataChange, notice::feedbackChanged);
    bus->addObserver(this, &TestFeedBackController::parseTestData, "TESTFEEDBACK_CMDBACK");
}

CommandBase* TestFeedBackController::initFeedBack() { return (new TestFeedBackCommand)->sendAndRelease(); }

void TestFeedBackController::parseTestData(Ref* object) {
    CCSafeNotificationCenter::getInstance()->removeObserver(this, "TESTFEEDBACK_CMDBACK");  // a second list would undo edits
    const Dictionary& params = *CCCommonUtils::castDict(object);
    m_version = params.getString("version");
    m_name = params.getString("name");
    m_serverId = params.getString("serverId");
    m_endTime = params.getDouble("endTime") / 1000;
    eachDictionary(params.getArray("suggestion"), [this](const Dictionary& topic) {
        Dictionary* entry = Dictionary::create();
        for (const char* key : {"index", "content", "suggestion"}) entry->set(key, topic.getString(key));
        entry->set("fixFlag", "0");
        m_hasAtLeastOne |= !topic.getString("suggestion").empty();
        m_entries->addObject(entry);
    });
    m_hasInit = true;
    postNotification(notice::feedbackOpened);
}

void TestFeedBackController::dataChange(Ref* object) {
    const Dictionary& edit = *CCCommonUtils::castDict(object);
    for (size_t i = 0; i < m_entries->count(); ++i) {
        Dictionary& entry = *m_entries->getDictionary(i);
        if (entry.getInt("index") != edit.getInt("index", -1)) continue;
        entry.set("suggestion", edit.getString("suggestion"));
        entry.set("fixFlag", "1");
        m_hasAtLeastOne = true;
        return;
    }
}

void TestFeedBackController::sendCmd() {
    bool sent = false;
    eachDictionary(m_entries, [&](Dictionary& entry) {
        if (entry.getInt("fixFlag") != 1) return;
        entry.set("fixFlag", "0");
        auto* save =
            new TestFeedBackSaveCommand(m_version, entry.getInt("index"), entry.getString("suggestion"), m_name, toInt(m_serverId));
        save->setFailCallback(CallFunc::create([unsaved = CCSafeObject<Dictionary>(&entry)] { unsaved->set("fixFlag", "1"); }));
        save->sendAndRelease();
        sent = true;
    });
    if (!sent) return;
    m_hasAtLeastOne = true;
    gameHooks().showFeedbackIcon();
}

// --- requests

void TestFeedBackCommand::onReply(const Dictionary& params) {
    postNotification("TESTFEEDBACK_CMDBACK", autoreleased(new Dictionary(params)));
}

TestFeedBackSaveCommand::TestFeedBackSaveCommand(const std::string& version, int index, const std::string& suggestion,
                                                 const std::string& name, int serverId)
    : CommandBase("suggestion.save") {
    putParam("version", version);
    putParam("index", index);
    putParam("suggestion", suggestion);
    putParam("name", name);
    putParam("serverId", serverId);
    m_errors = Errors::hint;
}

void TestFeedBackSaveCommand::onReply(const Dictionary&) { CCCommonUtils::flyHint("", "", lang("105082"), 2); }
