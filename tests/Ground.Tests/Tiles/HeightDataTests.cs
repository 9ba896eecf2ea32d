/*
 * Checks that one HeightData object converts two-byte samples to heights, and keeps its texture
 * when it is filled again.
 */
using Engine;
using EngineTests.Rendering;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class HeightDataTests : DrawingTest
{
    [Fact]
    public void HeightDataCanBeReused()
    {
        HeightData heights = new(2);
        heights.UpdateData(3, 1, 0, [1, 0, 0, 1, 255, 255, 7, 2]);
        // The low byte comes first: 7, 2 gives 7 + 2 * 256 = 519.
        Assert.Equal([1, 256, 65535, 519], heights.GetHeightData());
        Texture2D texture = heights.Texture();
        Assert.Equal([1, 0, 0, 1, 255, 255, 7, 2], texture.GetRawTextureData());
        heights.UpdateData(4, 1, 0, [9, 0, 9, 0, 9, 0, 9, 0]);
        Assert.Equal([9, 9, 9, 9], heights.GetHeightData());
        Assert.Same(texture, heights.Texture());
        // Byte 6 is the low byte of the fourth sample.
        Assert.Equal(9, texture.GetRawTextureData()[6]);
        // Incomplete data is rejected, and the previous heights are kept.
        Assert.Throws<InvalidDataException>(() => heights.UpdateData(5, 1, 0, [1, 2]));
        Assert.Equal(4, heights.x);
        heights.Dispose();
        Assert.False(texture.Exists());
    }
}
