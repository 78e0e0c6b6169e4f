#pragma once
// A request whose answer and undoing are told where it is made, beside what it changed:
//
//     auto request = Request::make("build.move");
//     request->putParam("pos1", 3);
//     request->answered = [](const Dictionary& params) { FunBuildController::getInstance()->EndMoveBuild(params); };
//     request->refused = [] { ... };   // or never answered
//     request->send();
#include "CommandBase.h"

class Request : public CommandBase {
public:
    using CommandBase::CommandBase;
    static CCSafeObject<Request> make(const std::string& name) { return CCSafeObject<Request>::adopt(new Request(name)); }

    std::function<void(const Dictionary& params)> answered;
    std::function<void()> refused;

    Request* withSpinner() { return m_spinner = true, this; }
    Request* withHint() { return m_errors = Errors::hint, this; }  // how a refusal is told; else a dialog
    Request* silently() { return m_errors = Errors::none, this; }

    void onReply(const Dictionary& params) override {
        if (answered) answered(params);
    }
    void undo() override {
        if (refused) refused();
    }
};
