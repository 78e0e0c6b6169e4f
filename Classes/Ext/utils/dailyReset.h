#pragma once

// The server's next turn of the day after now, in its UTC seconds. All that is daily asks here; nobody adds a day to `tomorrowTime`.
double nextDailyReset();
