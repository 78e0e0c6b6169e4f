#pragma once
#include "host.h"

// Plays in the opened window until it is closed. The exit status.
int playInWindow(Host& host);
