#pragma once
// A request without a class of its own, with the answer and its undoing told where it is made, beside what it changed:
//
//     Request::make("build.move")
//         ->with("pos1", 3)
//         ->onReply([](const Dictionary& params) { buildings().EndMoveBuild(params); })
//         ->undo([] { ... })  // refused, or never answered
//         ->sendAndRelease();
#include "CommandBase.h"

class Request : public CommandBase {
public:
    using CommandBase::CommandBase;
    [[nodiscard]] static CommandBase* make(const std::string& name) { return new Request(name); }
};
