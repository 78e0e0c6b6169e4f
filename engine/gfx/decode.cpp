/*
 * Turns picture files held in memory into Pixels and back, and makes smaller copies. The first
 * bytes of a file choose its decoder, and roomFor() checks the size and allocates before the
 * pixels are unpacked. PNG colours are multiplied by alpha after reading, JPEG has no alpha to
 * multiply by, and encodePng() divides again before it writes. A failed decoder gives null, not a
 * half-filled picture.
 */
#include "decoders.h"
#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <jpeglib.h>
#include <png.h>

Picture roomFor(uint32_t width, uint32_t height, Pixels::Kind kind) {
    constexpr uint32_t kLongestSide = 4096;
    // Sizes come straight from files, so they are limited before memory is taken. The largest RGBA
    // picture needs 4096 x 4096 x 4 bytes, 64 MiB, which also fits the int that decodePacked()
    // hands to LZ4.
    if (width == 0 || height == 0 || width > kLongestSide || height > kLongestSide) return nullptr;
    auto pixels = std::make_shared<Pixels>();
    pixels->width = int(width);
    pixels->height = int(height);
    pixels->kind = kind;
    pixels->bytes.resize(kind == Pixels::etc1 ? etc1Size(width, height) : size_t(width) * height * (kind == Pixels::alpha ? 1 : 4));
    return pixels;
}

// Expects four bytes a pixel. Adding 127 rounds to the nearest value: 200 at alpha 128 gives 25727
// / 255, which is 100.
void premultiply(Pixels& pixels) {
    for (size_t i = 0; i < pixels.bytes.size(); i += 4)
        for (int c = 0; c < 3; ++c) pixels.bytes[i + c] = uint8_t((pixels.bytes[i + c] * pixels.bytes[i + 3] + 127) / 255);
}

Picture decodePng(PictureData data) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, data.data(), data.size())) return nullptr;
    // Asks libpng for RGBA whatever the file holds, so the size from roomFor() fits.
    image.format = PNG_FORMAT_RGBA;
    Picture pixels = roomFor(image.width, image.height);
    if (!pixels) {
        // Reading has begun but will not be finished, so libpng's memory must be freed by hand.
        // png_image_finish_read() does that itself, also when it fails.
        png_image_free(&image);
        return nullptr;
    }
    if (!png_image_finish_read(&image, nullptr, pixels->bytes.data(), 0, nullptr)) return nullptr;
    premultiply(*pixels);
    return pixels;
}

// `pixels` belongs to the caller: a jump back from an error would lose track of it here.
static bool readJpeg(PictureData data, Picture& pixels) {
    struct Errors : jpeg_error_mgr {
        std::jmp_buf back;
    } errors;
    jpeg_decompress_struct reader;
    reader.err = jpeg_std_error(&errors);
    // libjpeg does not expect this function to return, so it jumps back to the setjmp() below.
    errors.error_exit = [](j_common_ptr info) { std::longjmp(static_cast<Errors*>(info->err)->back, 1); };
    errors.output_message = [](j_common_ptr) {};
    // Reached a second time, with a value other than 0, after an error in a later call. Pixels may
    // be half filled by then; decodeJpeg() drops them on false.
    if (setjmp(errors.back)) {
        jpeg_destroy_decompress(&reader);
        return false;
    }
    jpeg_create_decompress(&reader);
    jpeg_mem_src(&reader, data.data(), data.size());
    jpeg_read_header(&reader, true);
    // Must be set between reading the header and starting. The fourth byte is filled with 255, so
    // there is nothing to premultiply.
    reader.out_color_space = JCS_EXT_RGBA;
    pixels = roomFor(reader.image_width, reader.image_height);
    if (pixels) {
        jpeg_start_decompress(&reader);
        // A call may deliver no more than one row here, and output_scanline tells which comes
        // next.
        while (reader.output_scanline < reader.output_height) {
            JSAMPROW row = &pixels->bytes[size_t(reader.output_scanline) * pixels->width * 4];
            jpeg_read_scanlines(&reader, &row, 1);
        }
        jpeg_finish_decompress(&reader);
    }
    jpeg_destroy_decompress(&reader);
    return pixels != nullptr;
}

Picture decodeJpeg(PictureData data) {
    Picture pixels;
    return readJpeg(data, pixels) ? pixels : nullptr;
}

// Goes by content, not by file name. Data that is empty or shorter than a mark does not match it,
// and without a match the result is null.
Picture decodePicture(const void* data, size_t size) {
    static constexpr struct {
        std::string_view firstBytes;
        Picture (*decode)(PictureData);
    } kinds[] = {
        {"FPX1", decodePacked},
        {"\x89PNG", decodePng},
        {"\xFF\xD8\xFF", decodeJpeg},
        {"PKM ", decodeEtc1},
        {"CCZ!", decodeCompressedPvr},
    };
    std::string_view content(static_cast<const char*>(data), size);
    for (auto& kind : kinds)
        if (content.starts_with(kind.firstBytes)) return kind.decode({static_cast<const uint8_t*>(data), size});
    return nullptr;
}

bool encodePng(const Pixels& pixels, std::vector<uint8_t>& out) {
    if (pixels.kind == Pixels::etc1) return encodePng(*withoutEtc1(pixels), out);
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(pixels.width);
    image.height = png_uint_32(pixels.height);
    // A picture of alpha alone is written as grey levels.
    image.format = pixels.kind == Pixels::alpha ? PNG_FORMAT_GRAY : PNG_FORMAT_RGBA;
    // Files hold colours that are not multiplied.
    auto straight = pixels.bytes;
    if (pixels.kind == Pixels::rgba)
        for (size_t i = 0; i < straight.size(); i += 4)
            if (int alpha = straight[i + 3]; alpha > 0 && alpha < 255)
                for (int c = 0; c < 3; ++c) straight[i + c] = uint8_t(std::min(255, (straight[i + c] * 255 + alpha / 2) / alpha));
    // An upper bound for the file; the call below puts the true length into size, and the vector
    // is cut to it.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    out.resize(size);
    if (!png_image_write_to_memory(&image, out.data(), &size, 0, straight.data(), 0, nullptr)) return false;
    out.resize(size);
    return true;
}

// Never enlarges, as shrink is at most 1, and keeps at least one pixel each way for very narrow
// pictures.
Picture scaledDown(const Pixels& from, int maxWidth, int maxHeight) {
    if (from.kind == Pixels::etc1) return scaledDown(*withoutEtc1(from), maxWidth, maxHeight);
    double shrink = std::min({1.0, double(maxWidth) / from.width, double(maxHeight) / from.height});
    auto to = std::make_shared<Pixels>();
    to->kind = from.kind;
    to->width = std::max(1, int(std::lround(from.width * shrink)));
    to->height = std::max(1, int(std::lround(from.height * shrink)));
    int parts = from.kind == Pixels::alpha ? 1 : 4;
    to->bytes.resize(size_t(to->width) * to->height * parts);
    // Each new pixel is the mean of those that it covers.
    for (int y = 0; y < to->height; ++y) {
        // Ranges follow one another without gap or overlap: 5 rows made into 2 give rows 0 to 1
        // and 2 to 4.
        int top = int(int64_t(y) * from.height / to->height), low = std::max(top + 1, int(int64_t(y + 1) * from.height / to->height));
        for (int x = 0; x < to->width; ++x) {
            int left = int(int64_t(x) * from.width / to->width), right = std::max(left + 1, int(int64_t(x + 1) * from.width / to->width));
            // Half the count is added before dividing so that the mean is rounded, not cut off.
            uint64_t sum[4]{}, count = uint64_t(low - top) * (right - left);
            for (int row = top; row < low; ++row)
                for (int column = left; column < right; ++column)
                    for (int c = 0; c < parts; ++c) sum[c] += from.bytes[(size_t(row) * from.width + column) * parts + c];
            for (int c = 0; c < parts; ++c) to->bytes[(size_t(y) * to->width + x) * parts + c] = uint8_t((sum[c] + count / 2) / count);
        }
    }
    return to;
}
