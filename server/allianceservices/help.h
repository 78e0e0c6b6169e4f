#pragma once
// Help of allies with a job. A job that was asked for names its request in "help", so it is asked for once.
#include "server/handlers.h"

namespace server {

void jobHastened(const Dictionary& job, double end);  // UTC seconds
void jobEnded(const Dictionary& job);                 // nobody can help it any longer

}  // namespace server
