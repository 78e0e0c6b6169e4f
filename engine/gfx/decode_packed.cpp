// Pictures that are stored as the graphics card takes them, packed as a whole.
#include "decoders.h"
#include <lz4.h>
#include <zlib.h>

namespace {
// Numbers at fixed places. Whoever reads has checked the size of the head.
uint32_t littleEndian(const uint8_t* at, int bytes) {
    // Goes from the last byte to the first: 00 02 gives 2, then 2 x 256 + 0 = 512.
    uint32_t value = 0;
    while (bytes--) value = value << 8 | at[bytes];
    return value;
}
// The first byte weighs most: 02 00 gives 512.
uint32_t bigEndian(const uint8_t* at, int bytes) {
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i) value = value << 8 | at[i];
    return value;
}
}

// Reads just the first 8 bytes, so the size is known without unpacking. The result has no bytes,
// and null stands for a file that is missing, too short or of another kind.
Picture packedSize(const std::string& path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    uint8_t head[8];
    if (!file || std::fread(head, 1, sizeof head, file.get()) != sizeof head || std::memcmp(head, "FPX1", 4) != 0) return nullptr;
    auto pixels = std::make_shared<Pixels>();
    pixels->width = int(littleEndian(&head[4], 2));
    pixels->height = int(littleEndian(&head[6], 2));
    return pixels->width > 0 && pixels->height > 0 ? pixels : nullptr;
}

Picture decodePacked(PictureData data) {
    constexpr size_t head = 16;
    if (data.size() < head) return nullptr;
    uint32_t width = littleEndian(&data[4], 2), height = littleEndian(&data[6], 2), size = littleEndian(&data[12], 4);
    uint8_t kind = data[8], compression = data[9];
    // The stored size must match the rest of the data exactly, so a file cut short or with
    // something after its end is refused.
    if (kind != 0 || compression > 1 || size != data.size() - head) return nullptr;
    Picture pixels = roomFor(width, height);
    if (!pixels) return nullptr;
    auto* out = reinterpret_cast<char*>(pixels->bytes.data());
    // LZ4 is told how much room there is and cannot write past it. It must fill the picture
    // exactly; an error gives a negative number and fails the same comparison.
    int bytes = int(pixels->bytes.size());
    if (compression == 1)
        return LZ4_decompress_safe(reinterpret_cast<const char*>(&data[head]), out, int(size), bytes) == bytes ? pixels : nullptr;
    // Stored without compression, so the data must be as long as the picture itself.
    if (size != pixels->bytes.size()) return nullptr;
    std::memcpy(out, &data[head], size);
    return pixels;
}

// "PKM ", version, kind, size in whole blocks, size of the picture; then the blocks.
Picture decodeEtc1(PictureData data) {
    constexpr size_t head = 16;
    if (data.size() < head || bigEndian(&data[6], 2) != 0) return nullptr;
    // Takes the size of the picture rather than the one rounded up to blocks, so the filling at
    // the edges is not shown.
    Picture pixels = roomFor(bigEndian(&data[12], 2), bigEndian(&data[14], 2), Pixels::etc1);
    // Data after the blocks is allowed, missing data is not.
    if (!pixels || data.size() - head < pixels->bytes.size()) return nullptr;
    std::memcpy(pixels->bytes.data(), &data[head], pixels->bytes.size());
    return pixels;
}

// "CCZ!", compression (0: zlib), version, 0, full size; then the packed PVR picture, of which there are two kinds of heads. Its colours
// are premultiplied, whatever the head says.
Picture decodeCompressedPvr(PictureData data) {
    constexpr size_t head = 16, pvrHead = 52;
    if (data.size() < head || bigEndian(&data[4], 2) != 0) return nullptr;
    uLongf size = bigEndian(&data[12], 4);
    // The stated size is checked before memory is taken for it. zlib packs at most about 1000 to
    // 1, so a size of 1100 times the data or more cannot be true.
    if (size < pvrHead || size > 64 << 20 || size / 1100 > data.size()) return nullptr;
    std::vector<uint8_t> file(size);
    // uncompress() replaces size with the length it really wrote, which must be the one stated.
    if (uncompress(file.data(), &size, data.data() + head, data.size() - head) != Z_OK || size != file.size()) return nullptr;

    // Bits of red, green, blue and alpha, the first in the highest place of a little-endian number; whole bytes stand in that order.
    struct Layout {
        uint32_t oldCode;
        uint64_t newCode;
        int bits[4];
    };
    // Builds the 64-bit code of the newer head: four channel letters in the low bytes, the first
    // lowest, then the number of bits of each channel in the high bytes.
    auto code = [](const char* names, int r, int g, int b, int a) {
        uint64_t value = 0;
        for (int i = 0; i < 4; ++i) value |= uint64_t(uint8_t(names[i])) << 8 * i;
        return value | uint64_t(r) << 32 | uint64_t(g) << 40 | uint64_t(b) << 48 | uint64_t(a) << 56;
    };
    const Layout layouts[] = {
        {0x12, code("rgba", 8, 8, 8, 8), {8, 8, 8, 8}},
        {0x10, code("rgba", 4, 4, 4, 4), {4, 4, 4, 4}},
        {0x11, code("rgba", 5, 5, 5, 1), {5, 5, 5, 1}},
        {0x13, code("rgb\0", 5, 6, 5, 0), {5, 6, 5, 0}},
        {0x15, code("rgb\0", 8, 8, 8, 0), {8, 8, 8, 0}},
    };
    bool isNew = littleEndian(&file[0], 4) == 0x03525650;
    if (!isNew && std::memcmp(&file[44], "PVR!", 4) != 0) return nullptr;
    uint64_t pixelFormat = littleEndian(&file[8], 4) | uint64_t(littleEndian(&file[12], 4)) << 32;
    // Both heads name the height before the width, at different places.
    uint32_t height = littleEndian(&file[isNew ? 24 : 4], 4), width = littleEndian(&file[isNew ? 28 : 8], 4);
    // In the newer head the number at 48 tells how many extra bytes lie between head and pixels.
    // It comes from the file, so start is compared with the file's size before use.
    size_t start = pvrHead + (isNew ? littleEndian(&file[48], 4) : 0);
    constexpr uint64_t newEtc1 = 6;
    // Blocks are copied as they are and stay packed; the backend unpacks them if the card does not
    // take them.
    if (isNew && pixelFormat == newEtc1) {
        Picture pixels = roomFor(width, height, Pixels::etc1);
        if (!pixels || start > file.size() || file.size() - start < pixels->bytes.size()) return nullptr;
        std::memcpy(pixels->bytes.data(), &file[start], pixels->bytes.size());
        return pixels;
    }
    for (const Layout& layout : layouts) {
        if (isNew ? layout.newCode != pixelFormat : layout.oldCode != file[16]) continue;
        // Bytes for each pixel: 5 + 6 + 5 + 0 bits make 2.
        int unit = (layout.bits[0] + layout.bits[1] + layout.bits[2] + layout.bits[3]) / 8;
        Picture pixels = roomFor(width, height);
        // Dividing the bytes left by unit gives the pixels present. More than needed is fine,
        // since the loop ends with the picture.
        if (!pixels || start > file.size() || (file.size() - start) / unit < size_t(width) * height) return nullptr;
        const uint8_t* in = &file[start];
        for (uint8_t* out = pixels->bytes.data(); out != pixels->bytes.data() + pixels->bytes.size(); out += 4, in += unit) {
            if (unit >= 3) {
                // A layout of three bytes has no alpha and gets 255.
                for (int c = 0; c < 4; ++c) out[c] = c < unit ? in[c] : 255;
                continue;
            }
            uint32_t value = littleEndian(in, unit);
            // Takes the channels from the top of the 16 bits down. For 5, 6, 5 the shifts are 11,
            // 5 and 0.
            for (int c = 0, shift = 16; c < 4; ++c) {
                shift -= layout.bits[c];
                uint32_t most = (1u << layout.bits[c]) - 1;
                // Stretches the channel to 0 to 255: 8 of 15 becomes 136. A channel of 0 bits is a
                // missing alpha and counts as opaque.
                out[c] = most ? uint8_t((value >> shift & most) * 255 / most) : 255;
            }
        }
        return pixels;
    }
    return nullptr;
}

// A block of 4 x 4: two halves with a base colour each, and for each pixel one of four steps lighter or darker.
Picture withoutEtc1(const Pixels& blocks) {
    static constexpr int steps[8][2] = {{2, 8}, {5, 17}, {9, 29}, {13, 42}, {18, 60}, {24, 80}, {33, 106}, {47, 183}};
    auto pixels = std::make_shared<Pixels>();
    pixels->width = blocks.width;
    pixels->height = blocks.height;
    // Sets alpha to 255 for the whole picture, as the loop below writes only the three colours.
    pixels->bytes.assign(size_t(blocks.width) * blocks.height * 4, 255);
    const uint8_t* block = blocks.bytes.data();
    // Blocks cover the picture in rows, with partly used ones at the right and lower edges: a
    // width of 5 takes 2 blocks. The bytes must hold 8 for each of them.
    for (int top = 0; top < blocks.height; top += 4)
        for (int left = 0; left < blocks.width; left += 4, block += 8) {
            // close: the second colour is told by its distance from the first.
            bool isClose = block[3] & 2, isFlipped = block[3] & 1;
            int base[2][3];
            for (int c = 0; c < 3; ++c) {
                if (isClose) {
                    // Five bits for the first colour, then a distance in three bits with sign: 3
                    // stays 3, while 7 becomes 7 - 8 = -1.
                    int first = block[c] >> 3, distance = (block[c] & 7) - (block[c] & 4) * 2, second = (first + distance) & 31;
                    // Repeats the top bits below so that the range is filled: 31 becomes 248 + 7 =
                    // 255.
                    base[0][c] = first << 3 | first >> 2;
                    base[1][c] = second << 3 | second >> 2;
                } else {
                    // Four bits for each half; times 17 takes 15 to 255.
                    base[0][c] = (block[c] >> 4) * 17;
                    base[1][c] = (block[c] & 15) * 17;
                }
            }
            // Three bits choose the row of steps for each half, the topmost ones for the first.
            const int* table[2] = {steps[block[3] >> 5], steps[block[3] >> 2 & 7]};
            uint32_t high = bigEndian(block + 4, 2), low = bigEndian(block + 6, 2);
            for (int x = 0; x < 4 && left + x < blocks.width; ++x)
                for (int y = 0; y < 4 && top + y < blocks.height; ++y) {
                    // Pixels are numbered down the columns, so x counts by 4. The halves lie side
                    // by side, or one above the other if flipped.
                    int bit = x * 4 + y, half = (isFlipped ? y : x) >= 2;
                    // The low bit picks the smaller or larger step and the high bit its sign: in
                    // the first row, 1 and 1 give -8.
                    int step = table[half][low >> bit & 1];
                    if (high >> bit & 1) step = -step;
                    uint8_t* out = &pixels->bytes[(size_t(top + y) * blocks.width + left + x) * 4];
                    // Base and step together can leave the range of a byte, as 255 + 183 does, so
                    // the sum is clamped, not wrapped.
                    for (int c = 0; c < 3; ++c) out[c] = uint8_t(std::clamp(base[half][c] + step, 0, 255));
                }
        }
    return pixels;
}
