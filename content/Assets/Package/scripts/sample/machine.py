"""Information about the player's computer."""

from Engine import DeviceInfo


def is_software_rendered():
    """Returns whether the client renders without a graphics card."""
    return "llvmpipe" in DeviceInfo.get_graphicsDeviceName()
