"""What the player's machine can do."""

from Engine import DeviceInfo


def is_drawn_by_processor():
    """There is no graphics card."""
    return "llvmpipe" in DeviceInfo.get_graphicsDeviceName()
