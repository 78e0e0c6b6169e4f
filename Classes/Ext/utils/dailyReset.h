#pragma once
// The server's day. What is daily in the game begins anew when it turns: tasks, signing in, prayers, offers, claims.
//
// `notice::dayTurned` (records/core/notices.h) is posted once for each turn, in any scene, or as soon as the player is back. Whoever asks
// the server now gets the new day. Records that know by `nextDailyReset` how long they hold need no notice; windows and badges that show
// the day do.

// The next turn after now, in the server's UTC seconds, or the first after another time. All that is daily asks here; nobody adds a day to
// `tomorrowTime`.
double nextDailyReset();
double nextDailyReset(double after);
