/*
 * Checks how Image and RawImage draw sprites and textures. Two tests compare a whole frame with a
 * stored reference image, so a change of layout, sprite or colors there changes the expected
 * picture. The others read single pixels to check a destroyed texture and the edges of a repeating
 * one.
 */
using Engine;
using Engine.UI;
using EngineTests.Rendering;
using EngineTests.UI;

namespace UITests;

public sealed class ImageTests : UITest
{
    [Fact]
    public void ImageTypesMatchReferenceImage()
    {
        Sprite sprite = CreateBorderedSprite();
        Add<Image>(-84f, 50f, 60f, 60f).sprite = sprite;
        (ImageType type, bool center, Vector2 position, Vector2 size)[] cases =
        [
            (ImageType.Sliced, true, new(0f, 50f), new(80f, 60f)),
            (ImageType.Sliced, false, new(86f, 50f), new(60f, 60f)),
            (ImageType.Tiled, true, new(-60f, -30f), new(110f, 70f)),
            // The image is smaller than the borders of the sprite.
            (ImageType.Sliced, true, new(20f, -30f), new(10f, 40f)),
        ];
        foreach (var (type, center, position, size) in cases)
        {
            Image image = Add<Image>(position.x, position.y, size.x, size.y);
            (image.sprite, image.type, image.fillCenter) = (sprite, type, center);
        }
        // The sprite is square and the element is 80 by 40, so the sprite may only fill 40 by 40
        // of it.
        Image aspectImage = Add<Image>(80f, -30f, 80f, 40f);
        (aspectImage.sprite, aspectImage.preserveAspect) = (sprite, true);
        Reference.Check(DrawFrame(), "ImageTypes");
    }

    [Fact]
    public void FilledImagesMatchReferenceImage()
    {
        (FillMethod method, int origin, float amount, bool clockwise)[] cases =
        [
            (FillMethod.Horizontal, 0, 0.25f, true),
            (FillMethod.Horizontal, 1, 0.25f, true),
            (FillMethod.Vertical, 0, 0.6f, true),
            (FillMethod.Vertical, 1, 0.6f, true),
            (FillMethod.Radial, 2, 0.1f, true),
            (FillMethod.Radial, 2, 0.4f, true),
            (FillMethod.Radial, 0, 0.7f, false),
            (FillMethod.Radial, 1, 0.95f, true),
        ];
        for (int i = 0; i < cases.Length; i++)
        {
            // Places four images in a row. The integer division comes first: i = 5 gives x = -90 +
            // 60 = -30 and y = 40 - 70 = -30.
            Image image = Add<Image>(-90f + i % 4 * 60f, 40f - i / 4 * 70f, 50f, 60f);
            (image.sprite, image.type) = (CreateBorderedSprite(), ImageType.Filled);
            (image.fillMethod, image.fillOrigin, image.fillAmount, image.fillClockwise) = cases[i];
        }
        Reference.Check(DrawFrame(), "ImageFills");
    }

    [Fact]
    public void ImageWithDestroyedTextureIsInvisible()
    {
        var texture = new Texture2D(4, 4, GraphicsFormat.R8G8B8A8_SRGB);
        // The background is read before any element covers the center.
        Color backgroundColor = PixelOf(DrawFrame(), Width / 2, Height / 2);
        Image image = Add<Image>(0f, 0f, 80f, 80f);
        image.sprite = new(texture, new(0f, 0f, 4f, 4f), Vector2.zero);
        Add<RawImage>(0f, 0f, 80f, 80f).texture = texture;
        // Draws once with the texture intact, so that the elements have already used it when it is
        // destroyed.
        DrawFrame();
        Engine.Object.Destroy(texture);
        // The first pass checks the existing elements, the second checks them after the canvas has
        // updated them. The added image is too far right to cover the center.
        for (int i = 0; i < 2; i++)
        {
            Assert.Equal(backgroundColor, PixelOf(DrawFrame(), Width / 2, Height / 2));
            // Adding an element updates all elements of the canvas.
            Add<Image>(100f, 0f, 10f, 10f);
        }
    }

    /// <summary>Textures that are loaded from files repeat by default.</summary>
    [Fact]
    public void RepeatingTextureDoesNotWrapAtImageEdges()
    {
        var texture = new Texture2D(1, 2, GraphicsFormat.R8G8B8A8_SRGB);
        texture.SetPixel(0, 0, Color.blue);
        texture.SetPixel(0, 1, Color.red);
        texture.Apply();
        Add<Image>(-60f, 0f, 40f, 80f).sprite = new(texture, new(0f, 0f, 1f, 2f), Vector2.zero);
        RawImage rawImage = Add<RawImage>(0f, 0f, 40f, 80f);
        rawImage.texture = texture;
        RenderTexture frame = DrawFrame();
        foreach (int x in (int[])[Width / 2 - 60, Width / 2])
        {
            // The element spans 40 pixels to either side of the center, so these rows are close to
            // its edges. With repetition and linear filtering, the colors of both ends would mix
            // here.
            Assert.Equal(Color.blue, PixelOf(frame, x, Height / 2 - 39));
            Assert.Equal(Color.red, PixelOf(frame, x, Height / 2 + 38));
        }
        // The element shows the texture twice, so the texture repeats there.
        rawImage.uvRect = new(0f, 0f, 1f, 2f);
        // Now blending with the other end is wanted, so the same pixel is no longer pure blue.
        Assert.NotEqual(Color.blue, PixelOf(DrawFrame(), Width / 2, Height / 2 - 39));
    }

    /// <summary>
    /// Creates a sprite of 24 by 24 pixels in the center of a texture, with a border of 8 pixels. The surrounding pixels are
    /// bright, so that bleeding is visible.
    /// </summary>
    static Sprite CreateBorderedSprite()
    {
        var texture = new Texture2D(32, 32, GraphicsFormat.R8G8B8A8_SRGB) { filterMode = FilterMode.Point };
        for (int y = 0; y < 32; y++)
        for (int x = 0; x < 32; x++)
        {
            // Distance from the edge of the sprite, negative outside it: x = 4 gives 0 and x = 3
            // gives -1 in the middle rows.
            int edge = Math.Min(Math.Min(x, 31 - x), Math.Min(y, 31 - y)) - 4;
            // The sprite covers 4 to 27, so its borders of 8 pixels end before 12 and start again
            // at 20.
            bool isCorner = (x < 12 || x >= 20) && (y < 12 || y >= 20);
            texture.SetPixel(
                x,
                y,
                edge < 0 ? Color.magenta
                    : edge < 2 ? Color.white
                    : isCorner ? new(0.9f, 0.6f, 0.2f)
                    : edge < 8 ? ((x + y) % 4 < 2 ? new(0.3f, 0.5f, 0.8f) : new(0.2f, 0.35f, 0.6f))
                    : new(0.15f, 0.4f + x * 0.02f, 0.2f + y * 0.02f)
            );
        }
        texture.Apply();
        return new(texture, new(4f, 4f, 24f, 24f), new(0.5f, 0.5f), border: new(8f, 8f, 8f, 8f));
    }
}
