#pragma once
// A request whose answer and undoing are told where it is made, beside what it changed:
//
//     auto request = Request::make("build.move");
//     request->putParam("pos1", 3);
//     request->answered = [](const Dictionary& params) { FunBuildController::getInstance()->EndMoveBuild(params); };
//     request->refused = [] { ... };   // or never answered
//     request->send();
//
// What a window wants of it is chained on (`then`, `orElse`, `busy`, `fills`), as with any request.
#include "CommandBase.h"

class Request : public CommandBase {
public:
    using CommandBase::CommandBase;
    static CCSafeObject<Request> make(const std::string& name) { return CCSafeObject<Request>::adopt(new Request(name)); }

    std::function<void(const Dictionary& params)> answered;
    std::function<void()> refused;

    void onReply(const Dictionary& params) override {
        if (answered) answered(params);
    }
    void undo() override {
        if (refused) refused();
    }
};
