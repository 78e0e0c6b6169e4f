#pragma once
// The topics on which the makers ask for the player's opinion, and what the player wrote about each. The window posts an edit as
// `notice::feedbackChanged` with "index" and "suggestion"; `notice::feedbackOpened` says that the topics have come.
#include "commands/CommandBase.h"

class TestFeedBackController : public Ref {
public:
    static TestFeedBackController* shared();
    static void purge();

    CommandBase* initFeedBack();  // asks for the topics; the request, for a spinner
    void sendCmd();               // saves what was edited

    Array* getEntries() const { return m_entries; }  // of "index", "content", "suggestion", and "fixFlag": "1" until it is saved
    const std::string& getName() const { return m_name; }
    void setName(const std::string& name) { m_name = name; }
    const std::string& getServerId() const { return m_serverId; }
    void setServerId(const std::string& id) { m_serverId = id; }
    bool getHasInit() const { return m_hasInit; }
    bool getHasAtLeastOne() const { return m_hasAtLeastOne; }  // the player wrote something
    double getEndTime() const { return m_endTime; }            // UTC seconds

    // --- for features to come; nobody uses these yet
    const std::string& getVersion() const { return m_version; }
    void setHasInit(bool has) { m_hasInit = has; }
    void setHasAtLeastOne(bool has) { m_hasAtLeastOne = has; }

private:
    TestFeedBackController();
    void parseTestData(Ref* params);
    void dataChange(Ref* edit);

    CCSafeObject<Array> m_entries = Array::create();
    std::string m_version, m_name, m_serverId;
    bool m_hasInit = false, m_hasAtLeastOne = false;
    double m_endTime = 0;
};
inline TestFeedBackController& feedback() { return *TestFeedBackController::shared(); }

class TestFeedBackCommand : public CommandBase {
public:
    TestFeedBackCommand() : CommandBase("suggestion.get") { askAgain(); }
    void onReply(const Dictionary& params) override;
};

class TestFeedBackSaveCommand : public CommandBase {
public:
    TestFeedBackSaveCommand(const std::string& version, int index, const std::string& suggestion, const std::string& name, int serverId);
    void onReply(const Dictionary&) override;
};

class SuggestionCommand : public CommandBase {  // on no topic
public:
    explicit SuggestionCommand(const std::string& text) : CommandBase("suggestion.make") { putParam("contents", text); }
};
