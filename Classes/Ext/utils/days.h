#pragma once
// Days of the clock that client, server and tests share. Each begins at midnight; times are seconds, of any one zone.

inline int dayOf(double time) { return int(time / 86400); }
inline double startOfDay(double time) { return dayOf(time) * 86400.; }
inline double nextDay(double time) { return startOfDay(time) + 86400; }  // its beginning
inline int weekdayOf(double time) { return (dayOf(time) + 3) % 7; }      // 0: Monday; the clock began on a Thursday
inline double startOfWeek(double time) { return startOfDay(time) - weekdayOf(time) * 86400.; }
