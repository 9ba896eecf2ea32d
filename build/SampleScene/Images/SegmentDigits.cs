using Engine;
using static SampleScene.Images.VectorDrawing;

namespace SampleScene.Images;

/// <summary>Draws the digits 0 to 9 side by side, as on a seven-segment display. Debug views of grids use them.</summary>
static class SegmentDigits
{
    const int Size = 32;

    /// <summary>The segments: top, upper left, upper right, center, lower left, lower right, bottom.</summary>
    static readonly string[] segmentPaths =
    [
        "M11 6 H21",
        "M10 7 V15",
        "M22 7 V15",
        "M11 16 H21",
        "M10 17 V25",
        "M22 17 V25",
        "M11 26 H21",
    ];

    /// <summary>The segments of each digit. The lowest bit is the first segment.</summary>
    static readonly int[] digitSegments = [0x77, 0x24, 0x5D, 0x6D, 0x2E, 0x6B, 0x7B, 0x25, 0x7F, 0x6F];

    internal static Texture2D Sheet =>
        CreateTexture(
            "digits",
            digitSegments.Length * Size,
            Size,
            hasMipmaps: false,
            canvas =>
            {
                for (int digit = 0; digit < digitSegments.Length; digit++)
                    Draw(
                        canvas,
                        digit * Size,
                        0f,
                        1f,
                        segmentPaths
                            .Where((_, bar) => (digitSegments[digit] >> bar & 1) != 0)
                            .Select(bar => new Stroke(bar, 0xFFFFFFFF, 3f))
                    );
            }
        );
}
