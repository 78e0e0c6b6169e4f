#pragma once
// Requests to the game server. One of its own needs a constructor that shows all that is sent, and what to do with the answer:
//
//     class QueueRentCommand : public CommandBase {
//     public:
//         QueueRentCommand(const std::string& uuid, int seconds) : CommandBase("queue.rent") {
//             putParam("qUUID", uuid);
//             putParam("rentTime", seconds);
//         }
//         void onReply(const Dictionary& params) override { queues().addQueueInfo(params); }
//         void undo() override { queues().rentFailed(); }
//     };
//     (new QueueRentCommand(uuid, 3600))->sendAndRelease();
//
// Who hears the answer. Take the first that fits:
//     onReply, undo        what changes records and controllers, wherever it is sent from: members of the class, or links of the chain
//     then, orElse         what only shows it, and lives as long as the window that sent it
//     handleRecieve        a reply that is more than its parameters, or may be meant for another request
//     setCallback          a CallFunc from elsewhere, as a script's; new code needs none
//
// Texts of errors, the spinner, time-outs, duplicates and waiting for a connection are the frame's business.
#include "NetResult.h"
#include <functional>
#include <memory>

class Busy;
class ListBase;

enum CheckType {  // while one like it waits for its reply, a request is dropped
    kSendAlways = 0,
    kOncePerName = 1,
    kOncePerParams = 2,  // the same name, and all entries of the check dictionary are among its parameters
};

class CommandBase : public Ref {
public:
    explicit CommandBase(const std::string& name, CheckType check = CheckType(0), Dictionary* checkDict = nullptr);
    static CommandBase* create(const std::string& name,
                               bool removeSpinner = false);  // a CommandImpl; belongs to the caller, as after `new`

    // What a request fills in.
    virtual void onReply(const Dictionary& params) { (void)params; }
    virtual void undo() {}  // refused, or never answered

    // For replies that are more than that. False: not for this request after all; the next one of that name is asked.
    virtual bool handleRecieve(Dictionary* reply);  // of "cmd" and "params"

    template <class T>
        requires std::is_convertible_v<T*, Ref*>
    void putParam(const std::string& key, T* value) {
        m_data->setObject(value, key);
    }
    void putParam(const std::string& key, const std::string& value) { m_data->set(key, value); }
    void putParam(const std::string& key, const char* value) { m_data->set(key, value); }
    void putParam(const std::string& key, int value) { m_data->set(key, value); }
    void putParam(const std::string& key, bool value) { m_data->set(key, value); }
    void putParam(const std::string& key, double value) { m_data->set(key, value); }

    // What the sender adds, in a chain that ends with `sendAndRelease()`:
    //     Request::make("al.rank")->with("page", 2)->fills(m_list)->then(this, [this](const Dictionary& params) { ... })->sendAndRelease();
    template <class T> CommandBase* with(const std::string& key, const T& value) {
        putParam(key, value);
        return this;
    }
    CommandBase* withSpinner();  // over the whole screen
    CommandBase* withHint();     // how a refusal is told; else a dialog
    CommandBase* silently();
    CommandBase* askAgain();        // it may be done twice: if the line goes before the answer, it is sent anew after the next login
    CommandBase* busy(Node* over);  // a spinner on this node alone, until the reply or refusal
    // The list shows a spinner and asks for no further page meanwhile. A newer request for it silences this one's `then` and `orElse`.
    // It asks again, too.
    CommandBase* fills(ListBase& list);
    using Answer = std::function<void(const Dictionary& params)>;
    // The records' share, for a request without a class of its own. It runs before all that follows here, whoever chained first.
    CommandBase* onReply(Answer change);
    CommandBase* undo(std::function<void()> undoing);
    // After `onReply` and `undo`, and only while the window (or cell) lives and isn't closing.
    CommandBase* then(Node* window, Answer answer);
    CommandBase* then(Node* window, std::function<void()> answer);
    CommandBase* orElse(Node* window, std::function<void()> failure);  // refused, or never answered
    CommandBase* atEnd(Node* window, std::function<void()> end) { return then(window, end)->orElse(window, end); }
    // Whatever has become of the window: see `holding`.
    CommandBase* then(Answer answer);
    CommandBase* orElse(std::function<void()> failure);

    virtual void send();
    // Gives up the reference that `new` gave. The request lives at least to the end of the frame, so whoever gets it may chain more on.
    CommandBase* sendAndRelease();
    void cancel();  // its answer is dropped

    // Each runs at most once, with a NetResult. A callback that is a member function goes with NetController::cancelForTarget.
    void setCallback(CallFunc* callback);  // for both
    template <class T> void setCallback(T* target, void (T::*method)(Ref*)) { setCallback(CallFunc::createWithObject(target, method)); }
    void setSuccessCallback(CallFunc* callback) { m_success = callback; }
    CallFunc* getSuccessCallback() const { return m_success; }
    void setFailCallback(CallFunc* callback) { m_fail = callback; }
    CallFunc* getFailCallback() const { return m_fail; }
    void callSuccess(Ref* result);
    void callFail(Ref* result);  // also removes the spinner and undoes

    const std::string& getCommand() const { return m_command; }
    Dictionary* getData() const { return m_data; }  // what is sent
    void setData(Dictionary* data) { m_data = data; }
    CheckType getCheckType() const { return m_checkType; }
    void setCheckType(CheckType type) { m_checkType = type; }
    Dictionary* getCheckDict() const { return m_checkDict; }
    void setCheckDict(Dictionary* dict) { m_checkDict = dict; }

    // For the connection.
    bool asksAgain() const { return m_asksAgain; }
    bool onHandleRecieve(Dictionary* reply);        // true: answered
    bool getRecieve() const { return m_received; }  // a reply of its name was offered to it
    void setRecieve(bool received) { m_received = received; }
    long getTimeSended() const { return m_sentAt; }  // seconds of the game's clock; 0: not yet
    void setTimeSended(long seconds) { m_sentAt = seconds; }

    // --- for features to come; nobody uses these yet
    void setCommand(const std::string& name) { m_command = name; }

protected:
    enum class Errors { none, hint, dialog };
    Errors m_errors = Errors::dialog;  // how a refusal is shown
    bool m_spinner = false;            // stands over the screen until the answer comes
    std::string m_notification;        // posted after the reply, unless it is a refusal

private:
    void endSpinner();

    std::string m_command;
    CCSafeObject<Dictionary> m_data, m_checkDict;
    std::shared_ptr<Busy> m_busy;
    CheckType m_checkType;
    CCSafeObject<CallFunc> m_success, m_fail;
    Answer m_change;
    std::function<void()> m_undoing;
    std::vector<Answer> m_answers;
    std::vector<std::function<void()>> m_failures;
    std::shared_ptr<bool> m_outdated = std::make_shared<bool>();
    long m_sentAt = 0;
    bool m_received = false, m_cancelled = false, m_spinnerShown = false, m_asksAgain = false;
};

// Hands the whole reply, "cmd" and "params", to the success callback.
class CommandImpl : public CommandBase {
public:
    explicit CommandImpl(const std::string& name, bool removeSpinner = false) : CommandBase(name), m_removeSpinner(removeSpinner) {}
    bool handleRecieve(Dictionary* reply) override;

private:
    bool m_removeSpinner;
};

// Keeps the parameters of its reply, for requests that need nothing else.
class SimpleCommand : public CommandBase {
public:
    using CommandBase::CommandBase;
    bool handleRecieve(Dictionary* reply) override;

    // --- for features to come; nobody uses these yet
    void setNotifyKey(const std::string& name) { m_notification = name; }
    Dictionary* getRecievedData() const { return m_receivedData; }

private:
    CCSafeObject<Dictionary> m_receivedData;
};
