#pragma once
// What customer support learns of a player who asks about a contest: his tags, and where he plays.
#include "engine/host/json.h"

Value configForAnswers();       // for the page of answers
Value configForConversation();  // with the way to his record, for the staff
