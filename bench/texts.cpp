// Texts and configuration beside other people's tables: above 1 is slower than they are.
#include "Ext/CCCommonUtils.h"
#include "Ext/LocalController.h"
#include "Ext/LocalTextController.h"
#include "engine/base/contiguous_hash.h"
#include "measure.h"
#include "records/GlobalData.h"
#include "records/core/EffectState.h"
#include <algorithm>
#include <cstdio>
#include <pugixml.hpp>
#include <random>
#include <tsl/ordered_map.h>
#include <unordered_map>

// Races the project's own containers and parsers against well-known ones on the same generated
// data, then times lookups of bonuses as a share of a frame. Each race hands two closures to
// compare and prints the ratio of their times. The sums of what was found go into this volatile,
// so the compiler can't leave out lookups whose results nobody needs.
static volatile size_t sink;

// Prints own time divided by the other's, then the own time itself: 2 ms against 4 ms comes out as
// 0.50 (2.00 ms).
template <class Ours, class Theirs> static void race(const char* name, Ours ours, Theirs theirs) {
    const auto [own, other] = compare(ours, theirs);
    printf("%-44s %.2f  (%.2f ms)\n", name, own / other, own);
}

int main() {
    std::vector<std::string> keys;
    for (int i = 0; i < 100000; ++i) keys.push_back(std::to_string(4100000 + i * 7));
    std::vector<std::string> shuffled = keys;
    // The seed is fixed, so runs of one build look the keys up in the same order. That order
    // differs from the one they were put in.
    std::shuffle(shuffled.begin(), shuffled.end(), std::mt19937(1));

    using Ours = contiguous_hash<chash_map_config_t<std::string, std::string, true>>;
    auto insert = [&](auto& map) {
        for (auto& key : keys) map[key] = key;
    };
    // Uses the iterator without asking whether the key was found, so the map must have been
    // through insert first.
    auto find = [&](auto& map) {
        size_t sum = 0;
        for (auto& key : shuffled) sum += map.find(key)->second.size();
        sink = sum;
    };
    auto walk = [&](auto& map) {
        size_t sum = 0;
        for (auto& [key, text] : map) sum += text.size();
        sink = sum;
    };
    // The argument gives the rival's type and is the empty table that gets filled here. Both
    // filled tables serve for finding and walking, while the race of putting in starts from a new,
    // empty map each round and so counts its growth and its end.
    auto table = [&]<class Theirs>(Theirs theirs, const std::string& name) {
        Ours ours;
        insert(ours);
        insert(theirs);
        race(("100,000 texts put in, " + name).c_str(),
             [&] {
                 Ours map;
                 insert(map);
             },
             [&] {
                 Theirs map;
                 insert(map);
             });
        race("    found", [&] { find(ours); }, [&] { find(theirs); });
        // A std::unordered_map is walked in an order of its own, not in that of insertion.
        race("    walked in order", [&] { walk(ours); }, [&] { walk(theirs); });
    };
    table(tsl::ordered_map<std::string, std::string>(), "tsl::ordered_map");
    table(std::unordered_map<std::string, std::string>(), "std::unordered_map");

    std::string lines;
    for (int i = 0; i < 20000; ++i) lines += keys[i] + "=Reach level {0} to open the " + keys[i] + "\n";
    race(
        "a text file of 20,000 lines, tsl::ordered_map",
        [&] { CCSafeObject<CCINIParser>::adopt(new CCINIParser())->parse(lines); },
        [&] {
            // This copy counts towards the rival's time.
            std::string copy = lines;
            tsl::ordered_map<std::string, std::string> map;
            // Each line must end in a newline. After a last line without one, end would be npos,
            // end + 1 would wrap to 0 and the loop would start over.
            for (size_t at = 0; at < copy.size();) {
                size_t end = copy.find('\n', at), equals = copy.find('=', at);
                // In the first line at is 0 and equals is 7, so the key is the seven digits; the
                // text starts at 8 and stops short of the newline.
                map[copy.substr(at, equals - at)] = copy.substr(equals + 1, end - equals - 1);
                at = end + 1;
            }
        });

    std::string xml = "<Database>";
    std::vector<std::string> ids;
    // The size decides, not a count: at 93 bytes a record, 5 MB hold about 56,000.
    for (int i = 0; xml.size() < 5 << 20; ++i) {
        // Every 500th record starts a group. The first has none to close before it, and the last
        // is closed after the loop.
        if (i % 500 == 0) xml += std::string(i ? "</Group>" : "") + "<Group id=\"g" + std::to_string(i) + "\">\n";
        ids.push_back(std::to_string(200000 + i));
        xml += "<Item id=\"" + ids.back() + "\" name=\"500" + ids.back() + "\" icon=\"icon_" + ids.back() +
               "\" type=\"4\" para=\"10;20;30\" price=\"250\"/>\n";
    }
    xml += "</Group></Database>";
    std::shuffle(ids.begin(), ids.end(), std::mt19937(1));

    struct Index {  // what one would write around pugixml
        pugi::xml_document document;
        // The keys are views into the document's own memory, so the map is good only as long as
        // the document. Declared after it, the map is destroyed first.
        std::unordered_map<std::string_view, pugi::xml_node> records;
        explicit Index(const std::string& text) {
            document.load_buffer(text.data(), text.size());
            for (auto group : document.first_child())
                for (auto item : group) records[item.attribute("id").value()] = item;
        }
    };
    auto load = [&] {
        auto parser = CCSafeObject<CCRapidXMLParser>::adopt(new CCRapidXMLParser());
        parser->parse(xml);
        return parser;
    };
    race("5 MB of configuration loaded, pugixml", [&] { load(); }, [&] { Index index(xml); });
    auto ours = load();
    Index theirs(xml);
    race(
        "100,000 attributes looked up, pugixml",
        [&] {
            size_t sum = 0;
            // There are fewer ids than lookups, so the modulo goes round them again.
            for (int i = 0; i < 100000; ++i) sum += ours->getProperty(ids[i % ids.size()], "price").size();
            sink = sum;
        },
        [&] {
            size_t sum = 0;
            // No check for end(): every id was written into the text that the index was built
            // from.
            for (int i = 0; i < 100000; ++i)
                sum += std::string(theirs.records.find(ids[i % ids.size()])->second.attribute("price").value()).size();
            sink = sum;
        });
    printf("%zu records\n", ours->count());

    // Windows ask for bonuses each second.
    GlobalData* data = GlobalData::shared();
    data->setWorldTime(1600000000, 8);
    for (int effect = 0; effect < 400; ++effect) {
        effectState().effectMap[effect] = effectState().vipEffectMap[effect] = effect;
        effectState().statusEffectMap[effect] = {{5, effect, effect}, {5, effect, effect + 1}};
        effectState().stateEndTimeMap[effect] = -1;
    }
    double sum = 0;
    const double frames = framesOf(100, [&] {
        // Asks for effects 0 to 499 where only 0 to 399 were filled in, so a fifth of the
        // questions are about effects that these maps lack.
        for (int i = 0; i < 1000; ++i) sum += CCCommonUtils::getEffectValueByNum(i % 500);
    });
    sink = size_t(sum);
    printf("1,000 bonuses take %.3f frames of 25 ms\n", frames);
}
