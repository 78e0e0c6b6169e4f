#include "CommandBase.h"
#include "Ext/CCAsyncTask.h"
#include "Ext/CCSafeNotificationCenter.h"
#include "Ext/GUI/PopupViewController.h"
#include "Ext/GUI/WindowKit.h"
#include "Ext/GUI/YesNoDialog.h"
#include "Ext/tell.h"
#include "Ext/utils/textUtils.h"
#include "Ext/utils/uiUtils.h"
#include "commands/init/InitCommand.h"
#include "controller/core/GameController.h"
#include "controller/core/SceneController.h"
#include "controller/net/NetController.h"
#include "records/GlobalData.h"

CommandBase::CommandBase(const std::string& name, CheckType check, Dictionary* checkDict)
    : m_command(name), m_data(Dictionary::create()), m_checkDict(checkDict), m_checkType(check) {
    putParam("cmdBaseTime", std::to_string(GlobalData::shared()->getWorldTime()));
}

CommandBase* CommandBase::create(const std::string& name, bool removeSpinner) { return new CommandImpl(name, removeSpinner); }

CommandBase* CommandBase::withSpinner() {
    m_spinner = true;
    return this;
}

CommandBase* CommandBase::withHint() {
    m_errors = Errors::hint;
    return this;
}

CommandBase* CommandBase::silently() {
    m_errors = Errors::none;
    return this;
}

CommandBase* CommandBase::onReply(Answer change) {
    m_change = std::move(change);
    return this;
}

CommandBase* CommandBase::undo(std::function<void()> undoing) {
    m_undoing = std::move(undoing);
    return this;
}

CommandBase* CommandBase::then(Answer answer) {
    m_answers.push_back(std::move(answer));
    return this;
}

CommandBase* CommandBase::orElse(std::function<void()> failure) {
    m_failures.push_back(std::move(failure));
    return this;
}

CommandBase* CommandBase::busy(Node* over) {
    m_busy = std::make_shared<Busy>();
    m_busy->show(over);
    // Once the window has heard the answer, something else may stand in its place.
    return then([button = WeakObject<Node>(over)](const Dictionary&) {
        callLater([button] {
            if (!button || !button->isRunning()) popups().restUnderFinger();  // the next row
            else if (!button->hasVisibleParents()) popups().waitForPause();   // another button
        });
    });
}

CommandBase* CommandBase::fills(ListBase& list) {
    m_busy = list.waitForRows([outdated = m_outdated] { *outdated = true; });
    return askAgain();
}

CommandBase* CommandBase::askAgain() {
    m_asksAgain = true;
    return this;
}

CommandBase* CommandBase::then(Node* window, Answer answer) {
    return then(live(window, [outdated = m_outdated, answer = std::move(answer)](const Dictionary& params) {
        if (!*outdated) answer(params);
    }));
}

CommandBase* CommandBase::then(Node* window, std::function<void()> answer) {
    return then(window, [answer = std::move(answer)](const Dictionary&) { answer(); });
}

CommandBase* CommandBase::orElse(Node* window, std::function<void()> failure) {
    return orElse(live(window, [outdated = m_outdated, failure = std::move(failure)] {
        if (!*outdated) failure();
    }));
}

void CommandBase::send() {
    if (m_spinner) {
        game().showWaitInterface();
        m_spinnerShown = true;
    }
    net().send(this);
}

CommandBase* CommandBase::sendAndRelease() {
    autorelease();
    send();
    return this;
}

void CommandBase::cancel() {
    m_cancelled = true;
    m_success = m_fail = nullptr;
    m_answers.clear();
    m_failures.clear();
    endSpinner();
}

void CommandBase::setCallback(CallFunc* callback) {
    m_success = callback;
    m_fail = callback;
}

static void run(CCSafeObject<CallFunc>& callback, Ref* result) {
    // It may send the same request again.
    CCSafeObject<CallFunc> once = std::exchange(callback, nullptr);
    if (!once) return;
    once->setObject(result);
    once->execute();
}

void CommandBase::callSuccess(Ref* result) {
    m_busy = nullptr;
    run(m_success, result);
    if (m_answers.empty()) return;
    auto* outcome = dynamic_cast<NetResult*>(result);
    CCSafeObject<Dictionary> params = dynamic_cast<Dictionary*>(outcome ? outcome->getData() : result);
    if (!params) params = Dictionary::create();
    for (auto& answer : std::exchange(m_answers, {})) answer(*params);
}

void CommandBase::callFail(Ref* result) {
    if (m_cancelled) return;
    endSpinner();
    // A refusal has brought its own words. The loading screen has its own dialogs.
    auto* failure = dynamic_cast<NetResult*>(result);
    const bool isLost = failure && failure->getErrorCode() == NetResult::kNoReply;
    if (isLost && m_errors != Errors::none && sceneSwitch().currentSceneId != kLoadingScene) toast("E100048");
    if (m_undoing) m_undoing();
    undo();
    run(m_fail, result);
    for (auto& failure : std::exchange(m_failures, {})) failure();
    // It may have been done, with only its answer lost. After a lost connection the login tells everything.
    if (!isLost || !GlobalData::shared()->loggedIn) return;
    CommandBase* all = (new InitCommand)->silently();
    all->setCheckType(kOncePerName);  // several answers may be lost at once
    all->sendAndRelease();
}

void CommandBase::endSpinner() {
    m_busy = nullptr;
    if (std::exchange(m_spinnerShown, false)) game().removeWaitInterface();
}

bool CommandBase::onHandleRecieve(Dictionary* reply) {
    if (!reply) return true;
    if (reply->getString("cmd") != m_command) return false;
    m_received = true;
    return m_cancelled || handleRecieve(reply);
}

bool CommandBase::handleRecieve(Dictionary* reply) {
    endSpinner();
    CCSafeObject<Dictionary> params = reply->getDictionary("params");
    if (!params) params = Dictionary::create();
    if (const std::string error = params->getString("errorCode"); !error.empty()) {
        constexpr const char* kTooLittleGold = "E100001";
        const std::string text = hasText(error) ? lang(error) : error;
        if (m_errors != Errors::none && error == kTooLittleGold) YesNoDialog::gotoPayTips();
        else if (m_errors == Errors::hint) toastText(text);
        else if (m_errors == Errors::dialog) tellText(text);
        callFail(NetResult::createWithFail(params));
        return true;
    }
    if (m_change) m_change(*params);
    onReply(*params);
    callSuccess(NetResult::createWithSuccess(params));
    if (!m_notification.empty()) postNotification(m_notification);
    return true;
}

bool CommandImpl::handleRecieve(Dictionary* reply) {
    if (m_removeSpinner) game().removeWaitInterface();
    Dictionary* params = reply->getDictionary("params");
    std::string error = reply->getString("errorCode");
    if (error.empty() && params) error = params->getString("errorCode");
    if (error.empty()) {
        callSuccess(NetResult::createWithSuccess(reply));
    } else {
        toast(error);
        callFail(NetResult::create(NetResult::kRefused, String::create(error)));
    }
    return true;
}

bool SimpleCommand::handleRecieve(Dictionary* reply) {
    m_receivedData = reply->getDictionary("params");
    return !m_receivedData || CommandBase::handleRecieve(reply);
}
