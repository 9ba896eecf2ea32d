"""Textures that scripts draw."""

from Engine import Color, Texture2D


def paint(size, brightness, opacity=lambda x, y: 1):
    """Creates a grayscale square texture from functions of x and y, which range from -1 to 1."""
    coordinates = [(2 * (i + 0.5) / size) - 1 for i in range(size)]
    texture = Texture2D(size, size)
    texture.SetPixels([Color(*[brightness(x, y)] * 3, opacity(x, y)) for y in coordinates for x in coordinates])
    texture.Apply()
    return texture
