/*
 * Draws masked UI elements and checks that only the parts inside the mask's rectangle, image or
 * letter stay visible, and that raycasts obey the same limits. Each test builds a small hierarchy,
 * partly with AddImage and AddDisc, and renders it with DrawFrame. It then compares the frame with
 * a reference image, reads pixels or queries Hits. Many children are larger than their mask, so
 * that the mask alone decides the visible outline. After a change to the hierarchy, another
 * DrawFrame must run before the result is checked.
 */
using Engine;
using Engine.UI;
using EngineTests.Rendering;
using EngineTests.UI;

namespace UITests;

public sealed class MaskTests : UITest
{
    [Fact]
    public void RectMasksMatchReferenceImage()
    {
        // Nested masks: only their intersection is visible.
        RectMask outer = Add<RectMask>(-64f, 40f, 100f, 80f);
        AddImage(outer, new(0.2f, 0.3f, 0.5f));
        // Relative to the centre of the outer mask, this one spans -15 to 75 across and -5 to 45
        // upwards. The outer mask ends at 50 and 40, so both masks cut the image.
        RectMask inner = Add<RectMask>(30f, 20f, 90f, 50f, outer);
        AddImage(inner, new(0.8f, 0.5f, 0.2f));

        // A rotated mask that contains a rotated image.
        RectMask rotated = Add<RectMask>(70f, 40f, 70f, 70f);
        rotated.transform.localRotation = Quaternion.Euler(0f, 0f, 30f);
        AddImage(rotated, new(0.3f, 0.6f, 0.3f));
        AddDisc(rotated, -20f, 30f, 60f, Color.white);
        // This disc belongs to the outer mask only. Its left edge at -65 and lower edge at -55 lie
        // beyond the mask's -50 and -40, so two sides are cut.
        AddDisc(outer, -40f, -30f, 50f, Color.yellow);

        // One element is not maskable and completely visible.
        RectMask window = Add<RectMask>(0f, -60f, 200f, 30f);
        AddImage(window, new(0.4f, 0.2f, 0.4f));
        // The discs reach up to 30 but the window ends at 15, so their tops are cut. Only the
        // middle disc, at x = 0, keeps its top.
        for (int i = 0; i < 5; i++)
            AddDisc(window, -100f + i * 50f, 10f, 40f, Color.cyan).maskable = i != 2;
        Reference.Check(DrawFrame(), "RectMasks");
    }

    [Fact]
    public void ImageMasksMatchReferenceImage()
    {
        Image shape = AddDisc(canvas, -60f, 20f, 120f, new(0.25f, 0.3f, 0.45f));
        shape.sceneObject.AddComponent<Mask>();
        AddImage(shape, new(0.9f, 0.5f, 0.2f), height: 40f);
        Image inner = AddDisc(shape, 40f, 0f, 90f, Color.white);
        // The white disc itself is not drawn, but it still limits the strip inside it, together
        // with the first disc.
        inner.sceneObject.AddComponent<Mask>().showMaskGraphic = false;
        AddImage(inner, new(0.2f, 0.7f, 0.4f), width: 30f);

        // Another mask of the same level next to the first, and an element of the first mask that extends into it.
        Image other = AddDisc(canvas, 70f, 20f, 100f, new(0.45f, 0.3f, 0.25f));
        other.sceneObject.AddComponent<Mask>();
        AddImage(other, new(0.9f, 0.8f, 0.3f), height: 20f);
        // This bar is a sibling of the masks and comes after them, so it must appear at full
        // width.
        Add<Image>(0f, -80f, 250f, 10f).color = Color.white;
        Reference.Check(DrawFrame(), "Masks");
    }

    [Fact]
    public void LabelMasksByShapeOfText()
    {
        Label shape = Add<Label>(0f, 0f, 120f, 120f);
        (shape.text, shape.fontSize, shape.alignment) = ("O", 100f, Alignment.MiddleCenter);
        shape.sceneObject.AddComponent<Mask>().showMaskGraphic = false;
        AddImage(shape, Color.red);
        // The middle pixel row crosses the letter at its hole. Blended edge pixels are not exactly
        // red and count as background, so four changes between red and other colors give five
        // sections.
        Color[] row = PixelsOf(DrawFrame())[(Height / 2 * Width)..((Height / 2 + 1) * Width)];
        // From left to right: background, letter, hole, letter, background.
        Assert.Equal(5, 1 + row.Zip(row.Skip(1)).Count(pair => pair.First == Color.red != (pair.Second == Color.red)));
    }

    [Fact]
    public void NestedCanvasWithOwnSortingIsMasked()
    {
        Image shape = Add<Image>(0f, 0f, 80f, 80f);
        shape.sceneObject.AddComponent<Mask>();
        Canvas sortedCanvas = Add<Canvas>(0f, 0f, 100f, 20f, shape);
        Add<Image>(0f, 0f, 100f, 20f, sortedCanvas).color = Color.red;
        foreach (short order in (short[])[0, 1])
        {
            (sortedCanvas.overrideSorting, sortedCanvas.sortingOrder) = (true, order);
            RenderTexture frame = DrawFrame();
            Assert.Equal(Color.red, PixelOf(frame, Width / 2, Height / 2));
            // The red image reaches 50 to the right of the centre and the mask ends at 40. The
            // pixel at 45 is therefore red only if masking fails.
            Assert.NotEqual(Color.red, PixelOf(frame, Width / 2 + 45, Height / 2));
        }
    }

    [Fact]
    public void ElementIgnoringFadedGroupIsMasked()
    {
        Image shape = Add<Image>(0f, 0f, 80f, 80f);
        shape.sceneObject.AddComponent<Mask>();
        // The alpha of 0 fades the shape's own graphic, yet the shape must still limit the child,
        // which ignores this group.
        shape.sceneObject.AddComponent<CanvasGroup>().alpha = 0f;
        Image visibleImage = Add<Image>(0f, 0f, 100f, 20f, shape);
        visibleImage.color = Color.red;
        visibleImage.sceneObject.AddComponent<CanvasGroup>().ignoreParentGroups = true;
        RenderTexture frame = DrawFrame();
        Assert.Equal(Color.red, PixelOf(frame, Width / 2, Height / 2));
        Assert.NotEqual(Color.red, PixelOf(frame, Width / 2 + 45, Height / 2));
    }

    [Fact]
    public void MaskWithDestroyedTextureUsesItsRect()
    {
        Image shape = AddDisc(canvas, 0f, 0f, 80f, Color.white);
        shape.sceneObject.AddComponent<Mask>();
        AddImage(shape, Color.red, height: 20f);
        DrawFrame();
        Engine.Object.Destroy(discSprite!.texture);
        DrawFrame();
        // The earlier frames started from a mask built with the live texture. Marking the shape as
        // dirty forces it to be rebuilt without one.
        shape.SetAllDirty();
        RenderTexture frame = DrawFrame();
        Assert.Equal(Color.red, PixelOf(frame, Width / 2, Height / 2));
        Assert.NotEqual(Color.red, PixelOf(frame, Width / 2 + 45, Height / 2));
    }

    [Fact]
    public void RaycastIgnoresElementsHiddenByMask()
    {
        Image shape = Add<Image>(0f, 0f, 80f, 80f);
        shape.sceneObject.AddComponent<Mask>().showMaskGraphic = false;
        Image child = Add<Image>(0f, 0f, 200f, 200f, shape);
        DrawFrame();
        Assert.Equal([child, shape], Hits(35f, 35f));
        // The turned square reaches 40 * sqrt(2), about 56.6, along the axes, so (0, 50) is now
        // inside. The point (35, 35) is 49.5 from the centre, straight towards an edge only 40
        // away, so it is outside.
        shape.rectTransform.localRotation = Quaternion.Euler(0f, 0f, 45f);
        DrawFrame();
        Assert.Equal([child, shape], Hits(0f, 50f));
        Assert.Empty(Hits(35f, 35f));
        shape.rectTransform.localRotation = Quaternion.identity;
        // The mask now ends at 20. The child still covers (35, 35) but is hidden there, so it must
        // not be hit.
        shape.rectTransform.sizeDelta = new(40f, 40f);
        DrawFrame();
        Assert.Empty(Hits(35f, 35f));
    }

    void AddImage(Component parent, Color color, float width = 300f, float height = 300f) =>
        Add<Image>(0f, 0f, width, height, parent).color = color;

    Image AddDisc(Component parent, float x, float y, float size, Color color)
    {
        Image image = Add<Image>(x, y, size, size, parent);
        (image.sprite, image.color) = (discSprite ??= CreateDiscSprite(), color);
        return image;
    }

    /// <summary>
    /// Created by the first AddDisc call and shared by the discs of one test. xUnit creates a new
    /// instance for each test, so destroying the texture does not affect other tests.
    /// </summary>
    Sprite? discSprite;

    static Sprite CreateDiscSprite()
    {
        const int Size = 64;
        var texture = new Texture2D(Size, Size);
        for (int y = 0; y < Size; y++)
        for (int x = 0; x < Size; x++)
        {
            // Measures from the centre of the pixel, which gives the disc a soft edge one pixel
            // wide. Pixel (0, 32) is about 31.5 away and gets an alpha of about 0.5, while the
            // corner at 44.5 gets 0.
            float distance = Vector2.Distance(new(x + 0.5f, y + 0.5f), new(Size / 2f, Size / 2f));
            texture.SetPixel(x, y, new(1f, 1f, 1f, Mathf.Clamp01(Size / 2f - distance)));
        }
        texture.Apply();
        return new(texture, new(0f, 0f, Size, Size), new(0.5f, 0.5f));
    }
}
