#pragma once

// May the month card be pushed at the player now? Servers with an odd number do so for all of a day's first run, the others in its second.
bool showMonthCard();
