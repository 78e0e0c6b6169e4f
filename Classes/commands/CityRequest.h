#pragma once
// A request whose answer and undoing are told where it is made, beside what it changed:
//
//     auto request = CityRequest::make("build.move");
//     request->putParam("pos1", 3);
//     request->answered = [](const Dictionary& params) { FunBuildController::getInstance()->EndMoveBuild(params); };
//     request->refused = [] { ... };   // or never answered
//     request->send();
#include "CommandBase.h"

class CityRequest : public CommandBase {
public:
    using CommandBase::CommandBase;
    static CCSafeObject<CityRequest> make(const std::string& name) { return CCSafeObject<CityRequest>::adopt(new CityRequest(name)); }

    std::function<void(const Dictionary& params)> answered;
    std::function<void()> refused;

    CityRequest* withSpinner() { return m_spinner = true, this; }
    CityRequest* withHint() { return m_errors = Errors::hint, this; }    // how a refusal is told; else a dialog
    CityRequest* silently() { return m_errors = Errors::none, this; }

    void onReply(const Dictionary& params) override { if (answered) answered(params); }
    void undo() override { if (refused) refused(); }
};
