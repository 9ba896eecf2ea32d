"""Pictures that scripts paint."""

from Engine import Color, Texture2D


def paint(size, brightness, opacity=lambda x, y: 1):
    """A square picture from functions of places between -1 and 1."""
    places = [(2 * (i + 0.5) / size) - 1 for i in range(size)]
    picture = Texture2D(size, size)
    picture.SetPixels([Color(*[brightness(x, y)] * 3, opacity(x, y)) for y in places for x in places])
    picture.Apply()
    return picture
