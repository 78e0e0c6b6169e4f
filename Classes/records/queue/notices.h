#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char queueAdded[] = "msg_queue_add";                // one got a job
constexpr char queueRemoved[] = "msg_queue_remove";           // one changed or lost its job; Integer: its id, or nothing
constexpr char queueTimeChanged[] = "msg_queue_time_update";  // a speed-up, or an ally's help, moved its end
constexpr char queueRented[] = "msg_queue_rent";
constexpr char speedUpDone[] = "msg_jiasu";  // a speed-up was answered, or not even sent: show what is true
constexpr char helicopterChanged[] = "msg_queue_helicopter_update";
constexpr char dayChanged[] = "msg_day_change";
constexpr char queueListUnfolded[] = "SortQueuePosition";
constexpr char queueLessonShown[] = "build_guide_queue_info";
}
