/*
 * Checks which window size StartGame.ChooseResolution picks for the resolutions that a display
 * supports.
 */
using Client;
using Engine;

namespace ClientTests;

public class ResolutionTests
{
    [Theory]
    [InlineData(1920, 1080, 1680, 1050)]
    [InlineData(3840, 2160, 2560, 1440)]
    [InlineData(1024, 768, 1024, 768)]
    [InlineData(0, 0, 1024, 767)]
    public void WindowResolutionFitsDisplay(int displayWidth, int displayHeight, int width, int height)
    {
        // A width of 0 stands for a display that reports no resolutions, where 1024 x 767 is
        // expected.
        Resolution[] supported = displayWidth == 0 ? [] : [new(800, 600), new(displayWidth, displayHeight)];
        Assert.Equal(new(width, height), StartGame.ChooseResolution(supported));
    }
}
