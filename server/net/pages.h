#pragma once
// Web pages that are rules: each runs as a turn.
#include <map>
#include <optional>
#include <string>

namespace server {

using PageQuery = std::map<std::string, std::string>;             // with the fields of a form
enum PageReaders { kEverybody, kThisMachineOnly, kLordHimself };  // the last: the lord of its "uid", who plays from the same address
struct PageRow {
    const char* path;  // one "*" stands for any name, or at the end for all that follows; the query has it as "*"
    std::optional<std::string> (*answer)(const PageQuery& query);  // nothing: forbidden, and all is taken back
    PageReaders readers = kEverybody;
    size_t longest = 64 << 10;  // of a request to it, in bytes
};
void addPage(const PageRow& row);  // where a feature adds its rules

std::string valueOf(const PageQuery& query, const char* name);  // "": it has none
std::string escapedForPage(std::string text);
std::string pageOf(const std::string& title, const std::string& body);  // both as HTML

}  // namespace server
