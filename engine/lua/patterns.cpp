/*
 * Puts its own find, match, gmatch and gsub for Lua's patterns into a state's string table. A call
 * builds a Search over the text and the pattern, tries matchAt from one start after another, and
 * pushes the captures of a hit or, in gsub, gathers the replaced text. matchRest walks the pattern
 * item by item and calls match again where it must be able to go back. The work is counted by
 * step, which calls the state's hook at intervals, so a hook must be set before a long search.
 */
#include "patterns.h"
#include <algorithm>
#include <cctype>
#include <cstring>

namespace {

constexpr int kDeepestMatch = 200, kLettersBetweenLooks = 10'000;
constexpr ptrdiff_t kOpen = -1, kPlace = -2;  // instead of a capture's size

using Letter = unsigned char;

// Errors leave it where it stands, so nothing here may wait for its destructor.
struct Search {
    lua_State* L;
    const char *text, *textEnd, *pattern, *patternEnd;
    int captured = 0, depth = 0, steps = 0;
    struct {
        const char* start;
        ptrdiff_t size;
    } captures[LUA_MAXCAPTURES] = {};

    // steps is not reset here, so many short tries from different starts add up to a look as well.
    const char* matchAt(const char* s) {  // the end of what matches there; null: nothing does
        captured = depth = 0;
        return match(s, pattern);
    }
    void pushCapture(int index, const char* s, const char* end);
    int pushCaptures(const char* s, const char* end);  // all of the match if there is none

    void step(size_t letters = 1) {  // before whatever reads so many, of the text, the pattern or a replacement
        // Capped so that the sum can't overflow: steps is below 10,000 before, so it is at most
        // 19,998 or 19,999 after, however long the piece.
        steps += int(std::min<size_t>(letters, kLettersBetweenLooks));
        if (steps < kLettersBetweenLooks) return;
        steps = 0;
        lua_gethook(L)(L, nullptr);
    }

private:
    const char* match(const char* s, const char* p);
    const char* matchRest(const char* s, const char* p);
    const char* repeat(const char* s, const char* p, const char* next, ptrdiff_t least);
    const char* capture(const char* s, const char* p, ptrdiff_t size);
    const char* endCapture(const char* s, const char* p);
    const char* itemEnd(const char* p);
    const char* behindPair(const char* s, const char* p);
    const char* behindCaptured(const char* s, Letter digit);
    bool takes(const char* s, const char* p, const char* next);
};

// A capital turns the class round: for 'D' and the letter x the test is false != true, so it
// matches. What is no class stands for itself, so "%." is a point. Letter is unsigned because the
// ctype functions take no negative letters.
bool isOfClass(Letter letter, Letter type) {
    static constexpr struct {
        char type;
        int (*has)(int);
    } classes[] = {
        {'a', std::isalpha},
        {'c', std::iscntrl},
        {'d', std::isdigit},
        {'g', std::isgraph},
        {'l', std::islower},
        {'p', std::ispunct},
        {'s', std::isspace},
        {'u', std::isupper},
        {'w', std::isalnum},
        {'x', std::isxdigit},
        {'z', [](int each) { return int(each == 0); }},
    };
    for (auto& row : classes)
        if (row.type == std::tolower(type)) return (row.has(letter) != 0) != (std::isupper(type) != 0);
    return letter == type;
}

bool isInSet(Letter letter, const char* p, const char* last) {  // from its "[" to its "]"
    const bool isWanted = p[1] != '^';
    if (!isWanted) ++p;
    while (++p < last) {
        if (*p == '%') {
            if (isOfClass(letter, Letter(*++p))) return isWanted;
        } else if (p[1] == '-' && p + 2 < last) {
            // A "-" makes a range only with a letter behind it: in "[a-]" p + 2 is last, so "a"
            // and "-" are both plain letters.
            if (Letter(p[0]) <= letter && letter <= Letter(p[2])) return isWanted;
            p += 2;
        } else if (Letter(*p) == letter) {
            return isWanted;
        }
    }
    return !isWanted;
}

// Behind a letter, a class or a set.
const char* Search::itemEnd(const char* p) {
    const char first = *p++;
    if (first == '%') {
        if (p == patternEnd) luaL_error(L, "malformed pattern (ends with '%%')");
        return p + 1;
    }
    if (first != '[') return p;
    if (*p == '^') ++p;
    do {  // a "]" that comes first is a letter
        if (p == patternEnd) luaL_error(L, "malformed pattern (missing ']')");
        if (*p++ == '%' && p < patternEnd) ++p;
    } while (*p != ']');
    return p + 1;
}

// The whole item counts as work, since a set may be read to its end for one letter. The end of the
// text is checked before the item, or "." would take the 0 behind it.
bool Search::takes(const char* s, const char* p, const char* next) {
    step(size_t(next - p));
    if (s == textEnd) return false;
    if (*p == '.') return true;
    if (*p == '%') return isOfClass(Letter(*s), Letter(p[1]));
    return *p == '[' ? isInSet(Letter(*s), p, next - 1) : *p == *s;
}

const char* Search::match(const char* s, const char* p) {
    if (++depth > kDeepestMatch) luaL_error(L, "pattern too complex");
    const char* end = matchRest(s, p);
    --depth;
    return end;
}

const char* Search::matchRest(const char* s, const char* p) {
    while (s && p != patternEnd) {
        step();
        if (*p == '(') return p[1] == ')' ? capture(s, p + 2, kPlace) : capture(s, p + 1, kOpen);
        if (*p == ')') return endCapture(s, p + 1);
        if (*p == '$' && p + 1 == patternEnd) return s == textEnd ? s : nullptr;
        if (*p == '%' && p[1] == 'b') {
            s = behindPair(s, p + 2);
            p += 4;
            continue;
        }
        if (*p == '%' && std::isdigit(Letter(p[1]))) {
            s = behindCaptured(s, Letter(p[1]));
            p += 2;
            continue;
        }
        if (*p == '%' && p[1] == 'f') {
            p += 2;
            if (*p != '[') luaL_error(L, "missing '[' after '%%f' in pattern");
            const char* next = itemEnd(p);
            step(size_t(next - p));
            // The start of the text counts as having a 0 before it, and at the end *s reads the 0
            // behind it. So "%f[%a]" matches at the start of "ab" and "%f[%A]" at its end.
            const Letter before = s == text ? 0 : Letter(s[-1]);
            if (isInSet(before, p, next - 1) || !isInSet(Letter(*s), p, next - 1)) return nullptr;
            p = next;
            continue;
        }
        const char* next = itemEnd(p);
        const char sign = next == patternEnd ? 0 : *next;
        if (sign == '*' || sign == '+') return repeat(s, p, next, sign == '+');
        if (sign == '-') {
            // Tries the rest first and takes a letter only when that fails: "<.->" in "<a><b>"
            // stops at "<a>", where "<.*>" would take all of it.
            for (;; ++s) {
                if (const char* end = match(s, next + 1)) return end;
                if (!takes(s, p, next)) return nullptr;
            }
        }
        const bool isTaken = takes(s, p, next);
        if (sign == '?') {
            if (const char* end = isTaken ? match(s + 1, next + 1) : nullptr) return end;
            p = next + 1;
        } else {
            s = isTaken ? s + 1 : nullptr;
            p = next;
        }
    }
    return s;
}

// As often as it goes; then one less, until the rest matches.
const char* Search::repeat(const char* s, const char* p, const char* next, ptrdiff_t least) {
    // Signed, because with a least of 0 the second loop ends by passing to -1.
    ptrdiff_t count = 0;
    while (takes(s + count, p, next)) ++count;
    for (; count >= least; --count)
        if (const char* end = match(s + count, next + 1)) return end;
    return nullptr;
}

// The rest of the pattern is matched from inside here, so that a failure can take the capture back
// before the caller tries another way.
const char* Search::capture(const char* s, const char* p, ptrdiff_t size) {
    if (captured == LUA_MAXCAPTURES) luaL_error(L, "too many captures");
    captures[captured++] = {s, size};
    const char* end = match(s, p);
    if (!end) --captured;
    return end;
}

// The bracket closes the latest capture still open: in "((a)b)" the first ")" ends capture 2 and
// the next ends capture 1. A failed rest opens it again, because another try may come to the same
// ")" at another s.
const char* Search::endCapture(const char* s, const char* p) {
    int last = captured - 1;
    while (last >= 0 && captures[last].size != kOpen) --last;
    if (last < 0) luaL_error(L, "invalid pattern capture");
    captures[last].size = s - captures[last].start;
    const char* end = match(s, p);
    if (!end) captures[last].size = kOpen;
    return end;
}

const char* Search::behindPair(const char* s, const char* p) {
    if (patternEnd - p < 2) luaL_error(L, "unbalanced pattern");
    if (s == textEnd || *s != p[0]) return nullptr;
    // The closing letter is looked at first, so a pair of equal letters ends at the second one.
    // With "%b()" in "(a(b)c)d" open goes 1, 2, 1, 0, and the match is "(a(b)c)".
    for (int open = 1; ++s < textEnd;) {
        step();
        if (*s == p[1]) {
            if (--open == 0) return s + 1;
        } else if (*s == p[0]) {
            ++open;
        }
    }
    return nullptr;
}

const char* Search::behindCaptured(const char* s, Letter digit) {
    const int index = digit - '1';
    if (index < 0 || index >= captured || captures[index].size == kOpen) luaL_error(L, "invalid capture index");
    const auto [start, size] = captures[index];
    // kPlace is negative as well, so a position capture has no text to compare and fails here.
    if (size < 0 || textEnd - s < size) return nullptr;
    step(size_t(size));
    return std::memcmp(start, s, size_t(size)) == 0 ? s + size : nullptr;
}

// Index 0 without captures stands for the whole match, so "%1" in a replacement and the lookup in
// a table work for patterns without brackets.
void Search::pushCapture(int index, const char* s, const char* end) {
    if (index >= captured) {
        if (index > 0) luaL_error(L, "invalid capture index");
        lua_pushlstring(L, s, size_t(end - s));
    } else if (captures[index].size == kPlace) {
        lua_pushinteger(L, captures[index].start - text + 1);
    } else {
        if (captures[index].size == kOpen) luaL_error(L, "unfinished capture");
        lua_pushlstring(L, captures[index].start, size_t(captures[index].size));
    }
}

int Search::pushCaptures(const char* s, const char* end) {
    const int count = captured == 0 && s ? 1 : captured;
    luaL_checkstack(L, count, "too many captures");
    for (int i = 0; i < count; ++i) pushCapture(i, s, end);
    return count;
}

// --- what scripts call

Search searchWith(lua_State* L, int text, int pattern) {
    size_t length, patternLength;
    const char *s = luaL_checklstring(L, text, &length), *p = luaL_checklstring(L, pattern, &patternLength);
    return {.L = L, .text = s, .textEnd = s + length, .pattern = p, .patternEnd = p + patternLength};
}

bool takeAnchor(Search& search) {
    const bool is = *search.pattern == '^';
    if (is) ++search.pattern;
    return is;
}

int nothing(lua_State* L) {
    lua_pushnil(L);
    return 1;
}

template <bool isFind> int findOrMatch(lua_State* L) {
    Search search = searchWith(L, 1, 2);
    const ptrdiff_t length = search.textEnd - search.text, wanted = luaL_optinteger(L, 3, 1);
    // Positions count from 1 and negative ones from the end: in a text of 5, 1 gives offset 0 and
    // -2 gives 3. Beyond either end it is clamped.
    const char* s = search.text + std::clamp<ptrdiff_t>(wanted < 0 ? length + wanted : wanted - 1, 0, length);
    const size_t patternLength = size_t(search.patternEnd - search.pattern);
    const auto isPlain = [&] {
        return std::none_of(search.pattern, search.patternEnd, [](char c) { return c && std::strchr("^$*+?.([%-", c); });
    };
    if (isFind && (lua_toboolean(L, 4) || isPlain())) {
        const auto* found = static_cast<const char*>(memmem(s, size_t(search.textEnd - s), search.pattern, patternLength));
        if (!found) return nothing(L);
        lua_pushinteger(L, found - search.text + 1);
        lua_pushinteger(L, found - search.text + ptrdiff_t(patternLength));
        return 2;
    }
    const bool isAnchored = takeAnchor(search);
    const char* end = search.matchAt(s);
    while (!end && s < search.textEnd && !isAnchored) end = search.matchAt(++s);
    if (!end) return nothing(L);
    if (!isFind) return search.pushCaptures(s, end);
    lua_pushinteger(L, s - search.text + 1);
    lua_pushinteger(L, end - search.text);
    return search.pushCaptures(nullptr, nullptr) + 2;
}

int nextMatch(lua_State* L) {  // upvalues: the text, the pattern, where to go on
    Search search = searchWith(L, lua_upvalueindex(1), lua_upvalueindex(2));
    // No anchor is taken here, so a "^" in gmatch is a plain letter.
    for (const char* s = search.text + lua_tointeger(L, lua_upvalueindex(3)); s <= search.textEnd; ++s) {
        const char* end = search.matchAt(s);
        if (!end) continue;
        // An empty match moves the start on by one, or it would come again forever: "a*" in "ba"
        // gives an empty match at 0, then "a", then an empty one at the end, and the stored 3 is
        // past the text.
        lua_pushinteger(L, end - search.text + (end == s));
        lua_replace(L, lua_upvalueindex(3));
        return search.pushCaptures(s, end);
    }
    return 0;
}

int allMatches(lua_State* L) {
    luaL_checkstring(L, 1);
    luaL_checkstring(L, 2);
    lua_settop(L, 2);
    lua_pushinteger(L, 0);
    lua_pushcclosure(L, nextMatch, 3);
    return 1;
}

// A text's "%1" and so on are captures, and "%0" is all of the match.
void addFilled(Search& search, luaL_Buffer& result, const char* s, const char* end) {
    size_t length;
    const char* text = lua_tolstring(search.L, 3, &length);
    search.step(length);
    for (size_t i = 0; i < length; ++i) {
        const bool isMarked = text[i] == '%';
        if (isMarked) ++i;
        if (!isMarked || !std::isdigit(Letter(text[i]))) {
            luaL_addchar(&result, text[i]);
        } else if (text[i] == '0') {
            luaL_addlstring(&result, s, size_t(end - s));
        } else {
            search.pushCapture(text[i] - '1', s, end);
            luaL_addvalue(&result);
        }
    }
}

void addAnswer(Search& search, luaL_Buffer& result, const char* s, const char* end) {
    lua_State* L = search.L;
    if (lua_istable(L, 3)) {
        search.pushCapture(0, s, end);
        lua_gettable(L, 3);
    } else {
        lua_pushvalue(L, 3);
        lua_call(L, search.pushCaptures(s, end), 1);
    }
    // False and nil keep the match as it was. Whichever way is taken, one value is on top for
    // luaL_addvalue.
    if (!lua_toboolean(L, -1)) {
        lua_pop(L, 1);
        lua_pushlstring(L, s, size_t(end - s));
    } else if (!lua_isstring(L, -1)) {
        luaL_error(L, "invalid replacement value (a %s)", luaL_typename(L, -1));
    }
    luaL_addvalue(&result);
}

int replaceMatches(lua_State* L) {
    Search search = searchWith(L, 1, 2);
    const bool isText = lua_isstring(L, 3);
    if (!isText && !lua_istable(L, 3) && !lua_isfunction(L, 3)) luaL_argerror(L, 3, "string/function/table expected");
    // There can't be more matches than one at each letter and one at the end: an empty pattern in
    // "abc" gives 4.
    const ptrdiff_t most = luaL_optinteger(L, 4, search.textEnd - search.text + 1);
    const bool isAnchored = takeAnchor(search);
    ptrdiff_t count = 0;
    luaL_Buffer result;
    luaL_buffinit(L, &result);
    const char* s = search.text;
    while (count < most) {
        const char* end = search.matchAt(s);
        if (end) {
            ++count;
            (isText ? addFilled : addAnswer)(search, result, s, end);
        }
        // After an empty match one letter is copied and passed, so the loop moves on: an empty
        // pattern with "-" turns "abc" into "-a-b-c-".
        if (end && end > s) s = end;
        else if (s < search.textEnd) luaL_addchar(&result, *s++);
        else break;
        if (isAnchored) break;
    }
    luaL_addlstring(&result, s, size_t(search.textEnd - s));
    luaL_pushresult(&result);
    lua_pushinteger(L, count);
    return 2;
}

}  // namespace

// luaL_register adds to the string table that is there and overwrites just these four names, so
// the string library must be opened before; opened later, it would put its own back. The table
// stays on the stack, hence the pop.
void watchMatching(lua_State* L) {
    static constexpr luaL_Reg functions[] = {
        {"find", findOrMatch<true>},
        {"gmatch", allMatches},
        {"gsub", replaceMatches},
        {"match", findOrMatch<false>},
        {nullptr, nullptr},
    };
    luaL_register(L, "string", functions);
    lua_pop(L, 1);
}
