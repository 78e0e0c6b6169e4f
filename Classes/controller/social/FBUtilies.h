#pragma once
// The social network's kit in the app's Java part.
#include <string>

namespace FBUtilies {
void fbLike();
void fbPublishFeedDialog(const std::string& name, const std::string& caption, const std::string& description, const std::string& link,
                         const std::string& picture, int flag, const std::string& ref);
}
