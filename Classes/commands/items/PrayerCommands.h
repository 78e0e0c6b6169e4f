#pragma once
// The wishing well's requests. They keep GlobalData's `sacrificeInfo` current.
#include "commands/CommandBase.h"
#include "records/city/notices.h"

class SacrificeGetCommand : public CommandBase {
public:
    SacrificeGetCommand() : CommandBase("user.pray.info") { m_notification = notice::wishesCame; }
    void onReply(const Dictionary& params) override;
};

// Posts "user.pray" with {"hint": the multiplier, "resource", "num"}.
class SacrificeBuyCommand : public CommandBase {
public:
    SacrificeBuyCommand(int resource, int gold, int num);
    void onReply(const Dictionary& params) override;
};

class SacrificeLikeCommand : public CommandBase {
public:
    SacrificeLikeCommand() : CommandBase("user.pray.like") { m_errors = Errors::none; }
};

class SacrificeShareCommand : public CommandBase {
public:
    SacrificeShareCommand() : CommandBase("user.pray.share") { m_errors = Errors::none; }
};
