/*
 * Checks the sequence of subpixel jitter offsets, whose index the tested method advances through
 * its ref parameter.
 */
using Engine;
using NimbraRenderer;

namespace PipelineTests.AntiAliasing;

public class JitterTests
{
    [Fact]
    public void JitterOffsetsRepeatAfterEightFrames()
    {
        int index = 0;
        // These are Halton numbers in bases 2 and 3, minus 0.5. The second is (1/4 - 1/2, 2/3 -
        // 1/2), and the ninth equals the first.
        Vector2[] expected =
        [
            new(0f, -1f / 6f),
            new(-0.25f, 1f / 6f),
            new(0.25f, -7f / 18f),
            new(-0.375f, -1f / 18f),
            new(0.125f, 5f / 18f),
            new(-0.125f, -5f / 18f),
            new(0.375f, 1f / 18f),
            new(-0.4375f, 7f / 18f),
            new(0f, -1f / 6f),
        ];
        foreach (Vector2 expectedOffset in expected)
        {
            Vector2 offset = JitterUtils.GenerateRandomOffset(ref index);
            Assert.Equal(expectedOffset.x, offset.x, 1e-6f);
            Assert.Equal(expectedOffset.y, offset.y, 1e-6f);
        }
    }
}
