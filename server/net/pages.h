#pragma once
// Web pages that are rules: each runs as a turn.
#include <map>
#include <optional>
#include <string>

namespace server {

using PageQuery = std::map<std::string, std::string>;
struct PageRow {
    const char* path;                                              // one "*" stands for any name, which the query has as "*"
    std::optional<std::string> (*answer)(const PageQuery& query);  // nothing: forbidden, and all is taken back
};
void addPage(const PageRow& row);  // where a feature adds its rules

}  // namespace server
