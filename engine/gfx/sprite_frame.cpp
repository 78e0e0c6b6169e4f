/*
 * Reads sheet lists into plain Sheet values and turns these into named frames. readSheet() and
 * parseSheet() touch neither of the cache's tables; addSpriteFrames() then enters the frames page
 * by page, each page with its own texture. One table leads from a name to its frame, the other
 * from a file to the names it brought, so that a file's frames can be removed together. Both are
 * used under the mutex.
 */
#include "sprite_frame.h"
#include "engine/base/convert.h"
#include "engine/base/find.h"
#include "engine/base/log.h"
#include "engine/base/values.h"
#include "engine/host/files.h"
#include "engine/host/plist.h"
#include "engine/host/threads.h"

SpriteFrame* SpriteFrame::createWithTexture(Texture* texture, Rect rect, bool rotated, Vec2 offset, Size originalSize) {
    auto* frame = autoreleased(new SpriteFrame());
    frame->m_texture = texture;
    frame->m_rect = rect;
    frame->m_rotated = rotated;
    frame->m_offset = offset;
    // Without a full size the frame counts as uncut: its full size is that of the rect.
    frame->m_originalSize = originalSize == Size() ? rect.size : originalSize;
    return frame;
}

SpriteFrameCache& SpriteFrameCache::getInstance() {
    static SpriteFrameCache* cache = new SpriteFrameCache;
    return *cache;
}

// "{{1,2},{3,4}}" -> 1 2 3 4
static std::array<float, 4> numbersIn(std::string_view text) {
    // Numbers that the text lacks stay 0: "{5,6}" gives 5 6 0 0, and an empty text four zeros.
    std::array<float, 4> numbers{};
    size_t count = 0;
    while (count < 4 && !text.empty()) {
        size_t start = text.find_first_of("-.0123456789");
        if (start == text.npos) break;
        text.remove_prefix(start);
        numbers[count++] = float(toDouble(text));
        size_t end = text.find_first_not_of("-.0123456789");
        // `end` is npos when the text stops with a number; min() then cuts off all that is left
        // and the loop ends.
        text.remove_prefix(std::min(end, text.size()));
    }
    return numbers;
}

static std::shared_ptr<Sheet> parsePage(std::string_view content, const std::string& file, bool isFirstPage) {
    Dictionary* root = dictionaryFromPlist(content, file.c_str());
    Dictionary* frames = root ? root->getDictionary("frames") : nullptr;
    if (!frames) {
        if (root) logWarn("no sheet in {}", file);  // else the reader has told
        return nullptr;
    }
    auto sheet = std::make_shared<Sheet>();
    if (Dictionary* metadata = root->getDictionary("metadata")) {
        sheet->texture = metadata->getString("textureFileName");
        if (sheet->texture.empty()) sheet->texture = metadata->getString("realTextureFileName");
        // Just the first page may name others, so pages that name each other can't send this round
        // in circles.
        Array* further = isFirstPage ? metadata->getArray("furtherPages") : nullptr;
        for (size_t i = 0; further && i < further->count(); ++i) {
            // Pages are looked for in the folder of the sheet: "a/b.plist" with "c.plist" gives
            // "a/c.plist". Without a slash, npos + 1 wraps to 0 and the folder is empty.
            const std::string path = file.substr(0, file.rfind('/') + 1) + further->getString(i);
            // A page that can't be read is left out; the rest of the sheet still counts.
            if (auto page = parsePage(FileUtils::getInstance().getString(path), path, false))
                sheet->furtherPages.push_back(std::move(*page));
        }
    }
    for (auto& [key, value] : *frames) {
        auto* row = dynamic_cast<Dictionary*>(value);
        if (!row) continue;
        auto rect = numbersIn(row->getString("frame")), offset = numbersIn(row->getString("offset")),
             size = numbersIn(row->getString("sourceSize"));
        sheet->frames.push_back({std::string(key.view()),
                                 {rect[0], rect[1], rect[2], rect[3]},
                                 row->getBool("rotated"),
                                 {offset[0], offset[1]},
                                 {size[0], size[1]}});
    }
    return sheet;
}

std::shared_ptr<Sheet> SpriteFrameCache::parseSheet(std::string_view content, const std::string& file) {
    return parsePage(content, file, true);
}

std::shared_ptr<Sheet> SpriteFrameCache::readSheet(const std::string& file) {
    auto data = FileUtils::getInstance().getData(file);
    if (!data) {
        logWarn("no sheet {}", file);
        return nullptr;
    }
    auto sheet = parseSheet(asText(*data), file);
    AutoreleasePool& pool = AutoreleasePool::current();
    // The sheet holds plain strings and numbers, so it outlives the parsed dictionaries. The main
    // thread's pool is left alone, as it may hold objects that callers further up still use.
    if (!isMainThread()) pool.drain();
    return sheet;
}

std::string SpriteFrameCache::picturePath(const std::string& file, const Sheet& sheet) {
    // "a/b.plist" without a texture name leads to "a/b.png".
    if (sheet.texture.empty()) return file.substr(0, file.rfind('.')) + ".png";
    return FileUtils::getInstance().fullPathFromRelativeFile(sheet.texture, file);
}

void SpriteFrameCache::addSpriteFramesWithFile(const std::string& file) {
    if (isSpriteFramesWithFileLoaded(file)) return;
    auto sheet = readSheet(file);
    if (!sheet) return;
    // Without the first picture nothing is entered, the file doesn't count as loaded, and a later
    // call tries again.
    if (const auto texture = TextureCache::getInstance().addImage(picturePath(file, *sheet))) addSpriteFrames(file, *sheet, texture);
}

void SpriteFrameCache::addSpriteFrames(const std::string& file, const Sheet& sheet, Texture* texture) {
    addPage(file, sheet, texture);
    // Further pages are entered under the first sheet's file, so removing that file takes their
    // frames along.
    for (const Sheet& page : sheet.furtherPages) addPage(file, page, TextureCache::getInstance().addImage(picturePath(file, page)));
}

void SpriteFrameCache::addPage(const std::string& file, const Sheet& page, Texture* texture) {
    std::lock_guard lock(m_mutex);
    // Makes the entry even if no frame passes the check below, and with it the file counts as
    // loaded.
    auto& names = m_files[file];
    // A missing texture counts as size 0, so frames of any extent are refused below.
    Size whole = texture ? texture->getContentSize() : Size();
    for (const SheetFrame& row : page.frames) {
        // A frame beyond its texture would show what lies beside it in memory.
        Size taken = row.rotated ? Size(row.rect.size.height, row.rect.size.width) : row.rect.size;
        // A turned frame takes up its rect with the sides swapped. One of 30 x 10 at 50,0 reaches
        // 60,30 and fits a picture of 64 x 64; not turned it would reach 80,10 and be left out.
        if (!Rect({}, whole).containsPoint(row.rect.origin) || !Rect({}, whole).containsPoint(row.rect.origin + taken)) {
            logWarn("{}: {} lies outside the picture", file, row.name);
            continue;
        }
        auto* frame = SpriteFrame::createWithTexture(texture, row.rect, row.rotated, row.offset, row.originalSize);
        frame->setName(row.name);
        // A name that is already taken leads to the new frame from now on.
        m_frames[row.name] = frame;
        names.push_back(row.name);
    }
}

void SpriteFrameCache::addSpriteFrame(SpriteFrame* frame, const std::string& name) {
    std::lock_guard lock(m_mutex);
    // Stands in no file's list, so removeSpriteFramesFromFile() passes it by, unless a file has
    // brought the same name.
    m_frames[name] = frame;
}

bool SpriteFrameCache::isSpriteFramesWithFileLoaded(const std::string& file) {
    std::lock_guard lock(m_mutex);
    return m_files.count(file) > 0;
}

void SpriteFrameCache::removeSpriteFramesFromFile(const std::string& file) {
    std::lock_guard lock(m_mutex);
    auto found = m_files.find(file);
    if (found == m_files.end()) return;
    for (auto& name : found->second) m_frames.erase(name);
    // Comes last, because the loop above reads the names out of this entry. Once it is gone the
    // file can be loaded again.
    m_files.erase(found);
}

void SpriteFrameCache::removeSpriteFrames() {
    std::lock_guard lock(m_mutex);
    m_frames.clear();
    m_files.clear();
}

SpriteFrame* SpriteFrameCache::getSpriteFrameByName(const std::string& name) {
    std::lock_guard lock(m_mutex);
    // The lock ends with the call. The pointer is good as long as the cache or someone else holds
    // the frame, so a caller that keeps it needs a reference of its own.
    return objectIn(m_frames, name);
}
