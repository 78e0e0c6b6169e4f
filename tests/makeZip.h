#pragma once
#include <minizip/zip.h>
#include <string>
#include <vector>

using ZipFiles = std::vector<std::pair<std::string, std::string>>;  // name, content

inline void makeZip(const std::string& path, const ZipFiles& files) {
    zipFile archive = zipOpen(path.c_str(), APPEND_STATUS_CREATE);
    for (auto& [name, text] : files) {
        zipOpenNewFileInZip(archive, name.c_str(), nullptr, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED, 6);
        zipWriteInFileInZip(archive, text.data(), unsigned(text.size()));
        zipCloseFileInZip(archive);
    }
    zipClose(archive, nullptr);
}
