"""Turns PNG pictures into textures that the game loads without decoding, under the same file names.

A texture file, all numbers little-endian:

    4 bytes   "FPX1"
    uint16    width
    uint16    height
    uint8     pixels: 0 = RGBA, 8 bits each, colours multiplied by alpha, rows from top to bottom
    uint8     compression: 0 = none, 1 = one LZ4 block
    uint16    0
    uint32    size of the data
    ...       the data

All sheets together are 237 MB of pixels. As PNG they take 62 MB and 2.8 s to decode; as LZ4 blocks of the strong
compressor (level 9) the same 62 MB and 0.07 s. The quick compressor leaves 80 MB and is no faster to read.
"""
import ctypes
import struct
from pathlib import Path

import store

LEVEL = 9

lz4 = ctypes.CDLL('liblz4.so.1')


def packed(path):
    """A picture's file as a texture file's bytes."""
    import numpy as np                                      # slow to load, and mostly there is nothing to pack
    from PIL import Image
    with Image.open(path) as picture:
        pixels = np.asarray(picture.convert('RGBA')).astype(np.uint16)
    pixels[..., :3] = (pixels[..., :3] * pixels[..., 3:] + 127) // 255
    data, kind = pixels.astype(np.uint8).tobytes(), 0
    room = ctypes.create_string_buffer(lz4.LZ4_compressBound(len(data)))
    size = lz4.LZ4_compress_HC(data, room, len(data), len(room), LEVEL)
    if 0 < size < len(data):
        data, kind = room.raw[:size], 1
    height, width = pixels.shape[:2]
    return struct.pack('<4sHHBBHI', b'FPX1', width, height, 0, kind, 0, len(data)) + data


def key(path):
    return store.key(Path(__file__), path)


def keep(path):
    """Puts a picture's texture into the store."""
    store.put(key(path), packed(path))
