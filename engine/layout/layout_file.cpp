/*
 * Turns the text of a layout into flat lists of items, timelines and tracks, and keeps the results
 * by path and language. The text is read line by line: an item finds its parent by its depth and
 * the chain of items above it, while a track joins the last timeline and names an item from
 * earlier in the text. So items come before the tracks that move them, and a timeline before its
 * tracks. Damage is marked and passed over. Results are shared and constant, and a lock guards the
 * store that holds them.
 */
#include "layout_file.h"
#include "engine/base/convert.h"
#include "engine/base/log.h"
#include "engine/host/files.h"
#include <mutex>

namespace {
constexpr float kFarthest = 1e5f;  // of any number in a file; what is beyond is damage
constexpr size_t kMostItems = 20000;

// The clamp keeps later sums and casts to int in range: "1e9" is read as 100000.
float number(std::string_view text) { return float(std::clamp(toDouble(text), double(-kFarthest), double(kFarthest))); }

// "1,2" or "1", which counts for both.
Vec2 pair(std::string_view text) {
    // Without a comma, `comma` is npos and substr takes the whole text: "2" gives {2, 2}, "1,2"
    // gives {1, 2}.
    size_t comma = text.find(',');
    float first = number(text.substr(0, comma));
    return {first, comma == text.npos ? first : number(text.substr(comma + 1))};
}

LayoutLength length(std::string_view text) {
    // The search starts at the second character, so a leading sign stays with the base: "-10+0.5"
    // gives base -10 and growth 0.5. The growth takes its sign along. A sign after an e belongs to
    // an exponent, so "1e-3" is one number.
    size_t sign = text.find_first_of("+-", 1);
    if (sign == text.npos || text[sign - 1] == 'e') return {number(text), 0};
    return {number(text.substr(0, sign)), number(text.substr(sign))};
}

Color3B colour(std::string_view text) {
    // The bool counts as 0 or 1 and so skips one leading #. Unless exactly three bytes come out,
    // the default colour is used and no index runs past the end.
    auto bytes = fromHex(text.substr(text.starts_with('#')));
    return bytes.size() == 3 ? Color3B{bytes[0], bytes[1], bytes[2]} : Color3B();
}

// For words of the form name=value; `read` gets what follows the first equals sign. The lambdas
// capture nothing, so they turn into plain function pointers and the table can be constexpr.
struct KeyWord {
    std::string_view name;
    void (*read)(LayoutItem& item, std::string_view value);
};
constexpr KeyWord keyWords[] = {
    {"scale", [](LayoutItem& item, std::string_view value) { item.scale = pair(value); }},
    {"turn", [](LayoutItem& item, std::string_view value) { item.turn = number(value); }},
    {"skew", [](LayoutItem& item, std::string_view value) { item.skew = pair(value); }},
    {"color", [](LayoutItem& item, std::string_view value) { item.color = colour(value); }},
    {"offcolor", [](LayoutItem& item, std::string_view value) { item.offColor = colour(value); }},
    {"opacity", [](LayoutItem& item, std::string_view value) { item.opacity = std::clamp(number(value), 0.f, 255.f); }},
    {"z", [](LayoutItem& item, std::string_view value) { item.z = toInt(value); }},
    {"globalz", [](LayoutItem& item, std::string_view value) { item.globalZ = number(value); }},
    {"tag", [](LayoutItem& item, std::string_view value) { item.tag = toInt(value); }},
    {"blend", [](LayoutItem& item, std::string_view value) { item.blend = value; }},
    {"slice",
     [](LayoutItem& item, std::string_view value) {
         // A short list is filled up with empty words and a long one is cut, so the four indexes
         // below exist.
         auto sides = splitText(value, ",");
         sides.resize(4);
         item.slice = {number(sides[0]), number(sides[1]), number(sides[2]), number(sides[3])};
     }},
    {"down", [](LayoutItem& item, std::string_view value) { item.down = value; }},
    {"disabled", [](LayoutItem& item, std::string_view value) { item.disabled = value; }},
    {"reach", [](LayoutItem& item, std::string_view value) { item.reach = number(value); }},
    {"font", [](LayoutItem& item, std::string_view value) { item.font = std::clamp(number(value), 0.f, 300.f); }},
    {"face", [](LayoutItem& item, std::string_view value) { item.face = value; }},
    {"border", [](LayoutItem& item, std::string_view value) { item.border = std::clamp(number(value), 0.f, 30.f); }},
    {"max", [](LayoutItem& item, std::string_view value) { item.max = number(value); }},
};

struct FlagWord {
    std::string_view name;
    LayoutItem::Flag flag;
};
constexpr FlagWord flagWords[] = {
    {"hidden", LayoutItem::hidden},
    {"clip", LayoutItem::clip},
    {"gray", LayoutItem::gray},
    {"flipx", LayoutItem::flipX},
    {"flipy", LayoutItem::flipY},
    {"swallow", LayoutItem::swallow},
    {"left", LayoutItem::left},
    {"right", LayoutItem::right},
    {"top", LayoutItem::top},
    {"bottom", LayoutItem::bottom},
};

// readTrack casts a position in this list to Motion, so a change here needs the same change in the
// enum.
constexpr std::string_view motions[] = {"move", "scale", "turn", "fade", "color", "show", "frame", "call"};  // in the order of Motion

// The words of a line; a space within quotes belongs to its word.
void split(std::string_view line, std::vector<std::string_view>& words) {
    // The words are views into `line`, so the text must outlive them.
    words.clear();
    for (size_t at = 0; at < line.size();) {
        if (line[at] == ' ' || line[at] == '\t' || line[at] == '\r') {
            ++at;
            continue;
        }
        size_t end = at;
        // A quote anywhere in a word switches the state: `"Stop now" left` gives two words, the
        // first with its quotes still on. An unclosed quote runs to the end of the line.
        for (bool quoted = false; end < line.size() && (quoted || (line[end] != ' ' && line[end] != '\t' && line[end] != '\r')); ++end)
            if (line[end] == '"') quoted = !quoted;
        words.push_back(line.substr(at, end - at));
        at = end;
    }
}

std::string withoutQuotes(std::string_view word) {
    if (word.size() >= 2 && word.front() == '"' && word.back() == '"') word = word.substr(1, word.size() - 2);
    return std::string(word);
}

class Parser {
public:
    Parser(std::string_view text, const std::string& name, const std::string& language) : m_file(std::make_shared<LayoutFile>()) {
        m_file->name = name;
        std::vector<std::string_view> words;
        // The line number is counted in the loop's head, so lines skipped by `continue` count too.
        // The last line needs no line break.
        for (size_t at = 0; at < text.size(); ++m_line) {
            size_t end = std::min(text.find('\n', at), text.size());
            split(text.substr(at, end - at), words);
            at = end + 1;
            if (words.empty()) continue;
            std::span<const std::string_view> rest = words;
            // "en" or "zh": this line is for that language.
            if (rest[0].size() == 2 && rest[0][0] >= 'a') {
                // A depth such as "12" also has two characters, but digits sort below 'a'. For
                // "en", the line `en 2 label ...` is read as `2 label ...`; for another language
                // it is left out, so places in the list can differ between languages.
                if (rest[0] != language) continue;
                rest = rest.subspan(1);
            }
            // A language word may stand alone on its line; the code below needs a first word.
            if (rest.empty()) continue;
            if (rest[0] == "timeline") readTimeline(rest.subspan(1));
            else if (rest[0] == "track") readTrack(rest.subspan(1));
            else readItem(rest);
        }
        if (m_file->items.empty()) complain("no nodes");
    }

    // Null instead of an empty list, so whoever holds a file can count on a root at place 0.
    std::shared_ptr<const LayoutFile> finished() const { return m_file->items.empty() ? nullptr : m_file; }

private:
    void complain(std::string_view what, std::string_view word = {}) {
        if (!m_file->damaged) logWarn("{}:{}: {} {}", m_file->name, m_line, what, word);
        m_file->damaged = true;  // a damaged file gets one line
    }

    void readItem(std::span<const std::string_view> words) {
        auto& items = m_file->items;
        int depth = toInt(words[0]);
        // Nine words are fixed: depth, kind, name, x, y, width, height and the two anchors. A
        // first word that doesn't begin with a digit is refused before its number is used.
        if (words.size() < 9 || depth < 0 || words[0][0] < '0' || words[0][0] > '9') return complain("cannot be understood:", words[0]);
        if (items.size() >= kMostItems) return complain("too many nodes");
        // The root stands alone; what is damaged hangs below the last that makes sense.
        depth = items.empty() ? 0 : std::clamp(depth, 1, int(m_parents.size()));
        // Cuts the chain back to the ancestors of this item, so its last entry is the parent.
        // Depths 0, 1, 2, 1 give the parents -1, 0, 1, 0; a depth of 5 right after a 1 counts as
        // 2. Once there is an item the chain holds at least the root, which the clamp above needs
        // for its bounds.
        m_parents.resize(depth);
        LayoutItem item;
        item.parent = depth ? m_parents.back() : -1;
        item.kind = words[1];
        if (words[2] != "-") item.name = words[2];
        item.x = length(words[3]);
        item.y = length(words[4]);
        item.width = length(words[5]);
        item.height = length(words[6]);
        item.anchor = {number(words[7]), number(words[8])};
        for (std::string_view word : words.subspan(9)) readWord(item, word);
        m_parents.push_back(int(items.size()));
        items.push_back(std::move(item));
    }

    void readWord(LayoutItem& item, std::string_view word) {
        // The first character decides before any search for '=' or '.', so a quoted text may
        // contain both. The mark stays on the text, to tell a key from literal words.
        if (word[0] == '#') item.text = word;
        else if (word[0] == '"') item.text = word;
        else if (word[0] == '>') item.handler = word.substr(1);
        else if (size_t equals = word.find('='); equals != word.npos) {
            // Comes before the test for a dot, so `down=a.png` sets the pressed picture and not
            // the frame.
            for (const KeyWord& row : keyWords)
                if (row.name == word.substr(0, equals)) return row.read(item, word.substr(equals + 1));
            complain("unknown word", word);
        } else if (word.find('.') != word.npos) item.frame = word;
        else {
            for (const FlagWord& row : flagWords)
                if (row.name == word) {
                    item.flags |= row.flag;
                    return;
                }
            complain("unknown word", word);
        }
    }

    void readTimeline(std::span<const std::string_view> words) {
        if (words.empty()) return complain("a timeline without a name");
        LayoutTimeline timeline;
        timeline.name = withoutQuotes(words[0]);
        for (std::string_view word : words.subspan(1))
            if (word == "auto") timeline.automatic = true;
            else if (word == "loop") timeline.loop = true;
            else timeline.seconds = std::max(0.f, number(word));
        m_file->timelines.push_back(std::move(timeline));
    }

    void readTrack(std::span<const std::string_view> words) {
        if (m_file->timelines.empty() || words.size() < 3) return complain("a track that belongs nowhere");
        // The first item of that name is taken if several share it. Items without a name can't be
        // meant, since a word is never empty.
        auto item = std::find_if(m_file->items.begin(), m_file->items.end(), [&](auto& i) { return i.name == words[0]; });
        auto motion = std::find(std::begin(motions), std::end(motions), words[1]);
        if (item == m_file->items.end()) return complain("no member", words[0]);
        if (motion == std::end(motions)) return complain("unknown motion", words[1]);
        // Keeps the item's place and not a pointer, which would break when the list grows.
        LayoutTrack track{int(item - m_file->items.begin()), LayoutTrack::Motion(motion - motions), {}};
        for (std::string_view word : words.subspan(2)) {
            size_t colon = word.find(':');
            if (colon != word.npos) {
                // Splits at the first colon; later ones stay in the value.
                LayoutTrack::Key key{number(word.substr(0, colon))};
                // Keeps the keys in order of time: a key at 0.2 after one at 0.5 is moved to 0.5.
                if (!track.keys.empty()) key.time = std::max(key.time, track.keys.back().time);
                readValue(track.motion, word.substr(colon + 1), key);
                track.keys.push_back(std::move(key));
            } else if (track.keys.empty()) complain("a curve without a start", word);
            else if (word == "step") track.keys.back().step = true;
            else if (const Curve* curve = curveByName(word)) track.keys.back().curve = *curve;
            else complain("unknown curve", word);
        }
        // A track without keys is dropped, so whoever plays one may read its first key.
        if (!track.keys.empty()) m_file->timelines.back().tracks.push_back(std::move(track));
    }

    static void readValue(LayoutTrack::Motion motion, std::string_view text, LayoutTrack::Key& key) {
        const bool named = motion == LayoutTrack::frame || motion == LayoutTrack::call;
        // Names and visibility have nothing between two values, so they jump even when no "step"
        // is written.
        if (named || motion == LayoutTrack::show) key.step = true;
        if (named) {
            key.name = text;
        } else if (motion == LayoutTrack::color) {
            Color3B c = colour(text);
            key.value = {float(c.r), float(c.g), float(c.b)};
        } else {
            // A single number fills both places, so "2" scales evenly.
            Vec2 values = pair(text);
            key.value = {values.x, values.y, 0};
        }
    }

    std::shared_ptr<LayoutFile> m_file;
    std::vector<int> m_parents;  // from the root to the last item
    int m_line = 1;
};

struct Files {
    std::mutex mutex;
    std::map<std::pair<std::string, std::string>, std::shared_ptr<const LayoutFile>> byPath;  // and language
};
Files& files() {
    // Not deleted, so that layouts can still be asked for while statics are destroyed at exit.
    static Files* all = new Files;
    return *all;
}
}

std::shared_ptr<const LayoutFile> LayoutFile::parse(std::string_view text, const std::string& name, const std::string& language) {
    return Parser(text, name, language).finished();
}

std::shared_ptr<const LayoutFile> LayoutFile::load(const std::string& path, const std::string& language) {
    std::string full = FileUtils::getInstance().fullPathForFilename(path);
    // Held during reading and parsing too: a second thread that wants the same file waits and then
    // finds it done.
    std::lock_guard lock(files().mutex);
    // The entry is made first, with null in it. If reading or parsing fails the null stays, so a
    // missing file is looked for and logged once, until forgetAll.
    auto [found, isNew] = files().byPath.try_emplace({full.empty() ? path : full, language});
    if (!isNew) return found->second;
    if (auto bytes = full.empty() ? Result<Bytes>(Failure{"no file"}) : FileUtils::read(full))
        found->second = parse(asText(*bytes), path, language);
    else logWarn("no layout {}", path);
    return found->second;
}

void LayoutFile::forgetAll() {
    // Files that are still held elsewhere live on through their shared pointers; the next load
    // reads anew.
    std::lock_guard lock(files().mutex);
    files().byPath.clear();
}
