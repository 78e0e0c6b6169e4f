#include "calendar.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "server/city/city.h"
#include "server/rewards.h"
#include "server/stock.h"
#include "server/store.h"
#include "server/wire.h"
#include <chrono>
#include <cmath>

namespace server {
namespace {

constexpr double kHour = 3600, kDay = 24 * kHour, kRound = 28 * kDay, kAnnounced = 3 * kDay;
constexpr const char *kOpenEvent = "event.open", *kCloseEvent = "event.close", *kOnly = "now";
constexpr int kMonthCard = 2;

struct TimedState {
    EventRun last, next;  // `last` runs until its end
    bool isRunning = false;
    void fields(auto& field) {
        field("last", last);
        field("next", next);
        field("isRunning", isRunning);
    }
};
struct Calendar {
    bool isOn = false;
    double firstMonday = 0;
    void fields(auto& field) {
        field("isOn", isOn);
        field("firstMonday", firstMonday);
    }
};
constexpr Kind<TimedState> kTimedStates{"timedEvent"};
constexpr Kind<Calendar> kCalendars{"calendar"};

std::vector<TimedEvent>& timedEvents() {
    static std::vector<TimedEvent> all;
    return all;
}
const TimedEvent* rowOf(const Id& id) { return firstWith(timedEvents(), id, &TimedEvent::id); }

// Of an event that comes once a year, "04-01".
double dateIn(std::chrono::year year, const std::string& date) {
    const auto parts = splitText(date, "-");
    const std::chrono::year_month_day day = year / toInt(parts.front()) / toInt(parts.back());
    return double(std::chrono::sys_days(day).time_since_epoch().count()) * kDay;
}

// The first run by the calendar that begins at `time` or later, or else only ends later. Several first hours ("24|72") are several runs in
// a period.
EventRun runAfter(const Id& id, double time, bool mayHaveBegun = false) {
    const Calendar* calendar = read(kCalendars, kOnly);
    const Dictionary& record = *configRecord(id);
    const double length = record.getDouble("length") * kHour;
    const double period = record.has("period") ? record.getDouble("period") * kHour : kRound;
    EventRun first{id};
    if (!calendar || !calendar->isOn || length <= 0) return first;
    if (const std::string date = record.getString("date"); !date.empty()) {
        // One that began before New Year may still run.
        auto year =
            std::chrono::year_month_day{std::chrono::sys_days(std::chrono::days((long long)(time / kDay)))}.year() - std::chrono::years(1);
        double start = dateIn(year, date);
        while (mayHaveBegun ? start + length <= time : start < time) start = dateIn(++year, date);
        return {id, start, start + length};
    }
    const std::string firsts = record.getString("first");
    for (std::string_view hour : splitText(firsts, "|")) {
        const double start = calendar->firstMonday + toDouble(hour) * kHour;
        const double round = mayHaveBegun ? std::floor((time - start - length) / period) + 1 : std::ceil((time - start) / period);
        const EventRun run{id, start + std::max(0., round) * period, start + std::max(0., round) * period + length};
        if (first.end == 0 || run.start < first.start) first = run;
    }
    return first;
}

void announce(const EventRun& run) {
    edit(kTimedStates, run.id).next = run;
    if (run.end <= 0) return cancel("event.open." + run.id);
    at(run.start, kOpenEvent, wireOf("id", run.id), "event.open." + run.id);
}

void openEvent(const Dictionary& args, double) {
    const Id id = args.getString("id");
    const EventRun run = nextRun(id);
    const TimedEvent* row = rowOf(id);
    if (!row || run.end <= 0) return;
    endEvent(id);
    TimedState& state = edit(kTimedStates, id);
    state.last = run;
    state.isRunning = true;
    at(run.end, kCloseEvent, wireOf("id", id), "event.close." + id);
    if (row->open) row->open(run);
    announce(runAfter(id, run.end));
}

void closeEvent(const Dictionary& args, double) { endEvent(args.getString("id")); }

// --- what a lord is told

Dictionary* entryOf(const EventRun& run, Player& lord) {
    const Dictionary& record = *configRecord(run.id);
    Dictionary* entry = wireOf({{"id", run.id}, {"startTime", run.start * 1000}, {"endTime", run.end * 1000}});
    if (const std::string rewards = record.getString("rewards"); !rewards.empty())
        entry->setObject(previewOf(parseRewards(rewards)), "reward");
    if (const TimedEvent* row = rowOf(run.id); row && row->listed) row->listed(run, lord, *entry);
    return entry;
}

void listEvents(Player& lord, double now, Dictionary& init) {
    Array* list = Array::create();
    for (const TimedEvent& row : timedEvents()) {
        const EventRun* running = runningEvent(row.id);
        const EventRun run = running ? *running : nextRun(row.id);
        if (run.end > 0 && run.start < now + kAnnounced) list->addObject(entryOf(run, lord));
    }
    for (auto& [id, record] : *configGroup("activity"))
        if (static_cast<Dictionary*>(record)->getInt("type") == kMonthCard) list->addObject(wireOf("id", std::string(id.view())));
    init.setObject(list, "activity");
}

// --- the driver's words

std::string timeText(double from, double to) {
    const long long minutes = (long long)(to - from) / 60;
    return fmt::format("{}d {:02}:{:02}", minutes / 1440, minutes / 60 % 24, minutes % 60);
}

const char* showEvents(Order& order) {
    for (const TimedEvent& row : timedEvents()) {
        const EventRun next = nextRun(row.id);
        order.answer += row.id;
        if (const EventRun* run = runningEvent(row.id)) order.answer += " ends in " + timeText(order.now, run->end);
        if (next.end > 0) order.answer += " begins in " + timeText(order.now, next.start);
        order.answer += "\n";
    }
    return nullptr;
}

const char* steerEvent(Order& order) {
    const Id id = order.word(0);
    const std::string what = order.word(1);
    const TimedEvent* row = rowOf(id);
    if (!row) return "there is no such event";
    const double usual = std::max(kHour, configRecord(id)->getDouble("length") * kHour);
    if (what == "start") {
        startEvent(id, std::floor(order.now), std::floor(order.now) + order.number(2, int(usual)));
    } else if (what == "soon") {
        const double start = std::floor(order.now) + order.number(2, 60);
        announce({id, start, start + usual});
    } else if (!runningEvent(id)) {
        return "it doesn't run";
    } else if (what == "end") {
        endEvent(id);
    } else if (what == "stage") {
        return row->nextStage ? row->nextStage(*runningEvent(id)) : "it has no stages";
    } else {
        return "start, soon, end or stage?";
    }
    return nullptr;
}

const char* switchCalendar(Order& order) {
    if (order.word(0) != "on" && order.word(0) != "off") return "on or off?";
    setCalendar(order.word(0) == "on");
    return nullptr;
}

constexpr WordRow calendarWords[] = {
    {"calendar", "on|off: lets all events begin by themselves", switchCalendar},
    {"event", "ID start [SECONDS] | soon SECONDS | end | stage: clients list it after their next login", steerEvent},
    {"events", ": what runs, and what comes", showEvents},
};
constexpr EventRow calendarEvents[] = {{kOpenEvent, openEvent}, {kCloseEvent, closeEvent}};

}

void addTimedEvent(const TimedEvent& row) { timedEvents().push_back(row); }

const EventRun* runningEvent(const Id& id) {
    const TimedState* state = read(kTimedStates, id);
    return state && state->isRunning ? &state->last : nullptr;
}

EventRun nextRun(const Id& id) {
    const TimedState* state = read(kTimedStates, id);
    return state ? state->next : EventRun{id};
}

bool isOldEnoughFor(const Player& lord, const Id& id) { return highestLevel(lord, kHeadquarters) >= configRecord(id)->getInt("level"); }

void startEvent(const Id& id, double start, double end) {
    announce({id, start, end});
    if (start > turnTime()) return;
    cancel("event.open." + id);
    openEvent(*wireOf("id", id), turnTime());
}

void endEvent(const Id& id) {
    if (!runningEvent(id)) return;
    const EventRun run = *runningEvent(id);
    edit(kTimedStates, id).isRunning = false;
    cancel("event.close." + id);
    if (const TimedEvent* row = rowOf(id); row && row->close) row->close(run);
}

bool isCalendarOn() {
    const Calendar* calendar = read(kCalendars, kOnly);
    return calendar && calendar->isOn;
}

void setCalendar(bool isOn) {
    Calendar& calendar = edit(kCalendars, kOnly);
    if (!calendar.isOn && !isOn) return;
    calendar.isOn = isOn;
    if (calendar.firstMonday == 0) calendar.firstMonday = startOfWeek(turnTime());
    // When it was on already, too: the hours may have changed since.
    for (const TimedEvent& row : timedEvents()) {
        const EventRun* running = runningEvent(row.id);
        const TimedState* state = read(kTimedStates, row.id);
        // One that was cut short doesn't begin again.
        const double since = std::max({turnTime(), running ? running->end : 0, state ? state->last.end : 0});
        announce(runAfter(row.id, since, true));
    }
}

void addCalendarRules(Rules& rules) {
    rules.add(calendarEvents);
    rules.add(calendarWords);
    rules.add(InitRow{listEvents});
}

}  // namespace server
