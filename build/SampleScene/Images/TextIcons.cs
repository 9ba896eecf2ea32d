/*
 * Builds one square texture that holds sixteen icons. Each icon is a list of strokes in a drawing
 * space of 32 x 32 units, where later strokes cover earlier ones. CreateSheet scales each list
 * into its own cell through Draw, and CreateTexture turns the canvas into a texture with mipmaps.
 * The result is not cached, so every call draws the sheet again.
 */
using Engine;
using static SampleScene.Images.VectorDrawing;

namespace SampleScene.Images;

/// <summary>Draws the icons for text on a sheet with 4 x 4 icons. The first icon is at the lower left.</summary>
static class TextIcons
{
    /// <summary>
    /// Also the number of rows, because the sheet is square: 4 cells of 128 pixels make 512 in both
    /// directions.
    /// </summary>
    const int Columns = 4;

    /// <summary>The number of pixels per unit. Drawings are 32 units wide.</summary>
    const float Scale = 4f;
    const int Size = (int)(32 * Scale);

    const uint Yellow = 0xFFFFD34D;

    /// <summary>
    /// Has to be declared before the icons, because static fields are initialized in textual order
    /// and the icons copy these strokes.
    /// </summary>
    static readonly Stroke[] eyeStrokes =
    [
        new(GetCirclePath(12f, 13f, 1.7f), OutlineColor),
        new(GetCirclePath(20f, 13f, 1.7f), OutlineColor),
    ];

    /// <summary>
    /// The position in this array determines the cell, so inserting or reordering icons moves the
    /// others on the sheet. All 16 cells are taken. A further icon would get row 4 and thus y =
    /// -128, outside the canvas.
    /// </summary>
    static readonly Stroke[][] icons =
    [
        [.. FaceStrokes, .. eyeStrokes, new("M10.5 18.5 Q16 25 21.5 18.5", OutlineColor, 1.8f)],
        [
            .. FaceStrokes,
            new("M9.3 14 Q12 10 14.6 14 M17.4 14 Q20 10 22.7 14", OutlineColor, 1.8f),
            .. CreateOutlined("M9.5 17.5 H22.5 Q22 25 16 25 Q10 25 9.5 17.5 Z", 0xFFB8383D),
        ],
        [.. FaceStrokes, .. eyeStrokes, new("M11 22.5 Q16 17 21 22.5", OutlineColor, 1.8f)],
        [.. FaceStrokes, .. eyeStrokes, .. CreateOutlined("M16 18 C19.5 18 19.5 25 16 25 C12.5 25 12.5 18 16 18 Z", 0xFFB8383D)],
        CreateOutlined("M16 28 C4 20 3 9 10 7.5 C14 7 16 11 16 11 C16 11 18 7 22 7.5 C29 9 28 20 16 28 Z", 0xFFE8455A),
        CreateOutlined(StarPath, 0xFFFFC531),
        [
            new(
                "M16 3 V6 M16 26 V29 M3 16 H6 M26 16 H29 M6.8 6.8 L9 9 M23 23 L25.2 25.2 M25.2 6.8 L23 9 M9 23 L6.8 25.2",
                OutlineColor,
                4f
            ),
            new(
                "M16 3 V6 M16 26 V29 M3 16 H6 M26 16 H29 M6.8 6.8 L9 9 M23 23 L25.2 25.2 M25.2 6.8 L23 9 M9 23 L6.8 25.2",
                0xFFFFB02E,
                2f
            ),
            .. CreateOutlined(GetCirclePath(16f, 16f, 7f), 0xFFFFC531),
        ],
        CreateOutlined("M19 4 A12.5 12.5 0 1 0 28 20 A10.5 10.5 0 0 1 19 4 Z", 0xFFC9D6F2),
        [
            .. CreateOutlined(
                "M16 3 C18 9 25 12 24.5 20 C24 25.5 20 28.5 16 28.5 C12 28.5 7.5 25 7.5 20 C7.5 16 10.5 15 11 11 C13 12 13.8 13.5 14 15 C16 12 16.5 7 16 3 Z",
                0xFFF4722B
            ),
            new(
                "M16 17 C17.5 19.5 20 20.5 19.8 23.5 C19.5 26 17.5 27 16 27 C14.3 27 12.3 25.8 12.3 23.5 C12.3 21 15.3 20 16 17 Z",
                Yellow
            ),
        ],
        [
            .. CreateOutlined("M16 3.5 C19 10 24.5 15 24.5 20 A8.5 8.5 0 0 1 7.5 20 C7.5 15 13 10 16 3.5 Z", 0xFF4DA6E8),
            new("M11.5 20 Q12 24 15 24.8", 0xFFD8EEFC, 1.8f),
        ],
        [
            .. CreateOutlined("M7 25 C3 12 14 5 28 5 C29 18 20 29 7 25 Z", 0xFF5DB24A),
            new("M4 28.5 C10 20 16 14 22 10", OutlineColor, 1.6f),
        ],
        [
            .. CreateOutlined(GetCirclePath(16f, 16f, 12f), 0xFFF2B632),
            new(GetCirclePath(16f, 16f, 8f), 0xFFB9791A, 1.6f),
            new("M16 12 V20", 0xFFB9791A, 2.4f),
        ],
        [
            new("M14 16 H28 M23 16 V20.5 M27.5 16 V20", OutlineColor, 5f),
            new(GetCirclePath(9.5f, 16f, 5f), OutlineColor, 5f),
            new("M14 16 H28 M23 16 V20.5 M27.5 16 V20", 0xFFE0A840, 2.4f),
            new(GetCirclePath(9.5f, 16f, 5f), 0xFFE0A840, 2.4f),
        ],
        [
            .. CreateOutlined(GetCirclePath(16f, 25.5f, 2.6f), 0xFFB9791A),
            .. CreateOutlined(
                "M16 4 C22 4 23.5 10 23.5 16 C23.5 20 25.5 22 27 24 H5 C6.5 22 8.5 20 8.5 16 C8.5 10 10 4 16 4 Z",
                0xFFF2B632
            ),
        ],
        [
            new("M8 4 V29", OutlineColor, 3f),
            .. CreateOutlined("M8.5 5 C14 2.5 18 8 26 5 V17 C18 20 14 14.5 8.5 17 Z", 0xFFD84A3A),
        ],
        [
            .. CreateOutlined("M3.5 16 C8 8 17 7.5 22 14.5 L28.5 9.5 V22.5 L22 17.5 C17 24.5 8 24 3.5 16 Z", 0xFF6FB7C9),
            new(GetCirclePath(9.5f, 14.5f, 1.4f), OutlineColor),
        ],
    ];

    /// <summary>
    /// As a property, this is evaluated on each use and does not depend on the order of the static
    /// fields.
    /// </summary>
    static Stroke[] FaceStrokes => CreateOutlined(GetCirclePath(16f, 16f, 13f), Yellow);

    public static Texture2D CreateSheet() =>
        CreateTexture(
            "icons",
            Columns * Size,
            Columns * Size,
            hasMipmaps: true,
            canvas =>
            {
                // The canvas counts rows from the top, but the first icon belongs at the bottom,
                // so the row is inverted. Icon 5, for example, is in column 1 and row 1, and is
                // drawn at x = 128 and y = (4 - 1 - 1) * 128 = 256, the second row from the
                // bottom.
                for (int i = 0; i < icons.Length; i++)
                    Draw(canvas, i % Columns * Size, (Columns - 1 - i / Columns) * Size, Scale, icons[i]);
            }
        );
}
