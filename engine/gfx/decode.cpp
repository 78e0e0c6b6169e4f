#include "texture.h"
#include <png.h>

static std::shared_ptr<Pixels> decodePng(const void* data, size_t size) {
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&image, data, size)) return nullptr;
    image.format = PNG_FORMAT_RGBA;
    auto pixels = std::make_shared<Pixels>();
    pixels->width = int(image.width);
    pixels->height = int(image.height);
    pixels->bytes.resize(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, nullptr, pixels->bytes.data(), 0, nullptr)) return nullptr;
    for (size_t i = 0; i < pixels->bytes.size(); i += 4)
        for (int c = 0; c < 3; ++c) pixels->bytes[i + c] = uint8_t((pixels->bytes[i + c] * pixels->bytes[i + 3] + 127) / 255);
    return pixels;
}

std::shared_ptr<Pixels> decodePicture(const void* data, size_t size) { return decodePng(data, size); }
