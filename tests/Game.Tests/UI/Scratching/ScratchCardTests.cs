/*
 * Drives a ScratchCard with simulated pointer and touch input and checks the drawn colors and the
 * reported progress. The constructor assembles a red surface, the card, its EraseProgress and a
 * manager on an inactive object, then activates it. Tests drag the pointer, usually release it,
 * and read pixels with ColorAt or the last entry of progressValues, which the OnProgress event
 * fills. Coordinates are pixels relative to the window center, and Drag leaves the pointer pressed
 * until Release. After the surface or its size changes, card.Reset has to run before the next
 * stroke.
 */
using Engine;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using EngineTests.Rendering;

namespace GameTests.Scratching;

public sealed class ScratchCardTests : UITest
{
    /// <summary>
    /// The color that ColorAt returns where the surface has been scratched away.
    /// </summary>
    static readonly Color backgroundColor = new(0.12f, 0.14f, 0.2f);

    readonly RawImage surface;
    readonly ScratchCard card;
    readonly EraseProgress progress;
    /// <summary>
    /// Holds the reported values in order of arrival; the last one is the current progress.
    /// </summary>
    readonly List<float> progressValues = [];

    public ScratchCardTests()
    {
        surface = Add<RawImage>(0f, 0f, 100f, 60f);
        // With the pivot at the lower left corner, the position (-50, -30) still centers the 100 x
        // 60 surface in the window. A card that takes the pivot for the center would scratch at a
        // shifted place.
        surface.rectTransform.pivot = Vector2.zero;
        surface.rectTransform.anchoredPosition = new(-50f, -30f);
        // The holder stays inactive until all references are set, so the components do not start
        // with missing textures, shaders or cameras.
        SceneObject holder = new("Card", active: false);
        card = holder.AddComponent<ScratchCard>();
        progress = holder.AddComponent<EraseProgress>();
        progress.Card = card;
        progress.OnProgress += progressValues.Add;
        ScratchCardManager manager = holder.AddComponent<ScratchCardManager>();
        (manager.Card, manager.Progress, manager.ImageCard) = (card, progress, surface.sceneObject);
        manager.RenderType = ScratchCardRenderType.CanvasRenderer;
        manager.ScratchSurfaceSprite = new(CreateTexture(32, Color.red), new(0f, 0f, 32f, 32f), Vector2.zero);
        // The brush is 10 pixels wide and high, so a stroke reaches 5 pixels to each side of the
        // pointer. The expected colors and progress ranges rest on this.
        manager.EraseTexture = CreateTexture(10, Color.white);
        manager.MaskShader = Shader.Find("UI/ScratchSurface");
        manager.BrushShader = Shader.Find("UI/ScratchBrush");
        manager.MaskProgressShader = Shader.Find("UI/ScratchProgress");
        manager.MaskProgressCutOffShader = Shader.Find("UI/ScratchProgressCutOff");
        manager.MainCamera = new SceneObject("Eye").AddComponent<Camera>();
        // A disabled camera draws nothing itself, but the card can still use it to convert
        // positions.
        manager.MainCamera.enabled = false;
        holder.SetActive(true);
        // Lets the activated components run for a frame before a test sends input.
        InputSimulator.Wait(1);
    }

    /// <summary>The stroke has the width of the brush and no gaps, at any speed of the pointer.</summary>
    [Fact]
    public void SurfaceIsRemovedAlongPointerPath()
    {
        Assert.Equal(Color.red, ColorAt(0, 0));
        Drag(-30f, -10f, -30f, 15f);
        // Moves slowly, half a pixel at a time, after which the next call jumps 35 pixels at once.
        // Both must leave a continuous stroke.
        for (float x = -30f; x <= 30f; x += 0.5f)
            InputSimulator.Point(Width / 2 + x, Height / 2 + 15f);
        InputSimulator.Point(Width / 2 + 30, Height / 2 - 20);
        InputSimulator.Release();
        // The first list lies within 5 pixels of the path, including (30, 0) in the middle of the
        // jump. The points of the second list are at least 7 pixels away from it.
        foreach (var (x, y) in ((int, int)[])[(-30, -10), (-30, 3), (-27, 12), (0, 15), (0, 18), (28, 15), (30, 0), (30, -18)])
            Assert.Equal(backgroundColor, ColorAt(x, y));
        foreach (var (x, y) in ((int, int)[])[(-38, 0), (-22, 0), (0, 22), (0, 8), (38, 0), (0, -20)])
            Assert.Equal(Color.red, ColorAt(x, y));
        // The values must not decrease while the surface is being erased. The strokes cover 350 +
        // 700 + 450 pixels minus two shared corners of 100, so the last value is about 1300 / 6000
        // = 0.22.
        Assert.Equal(progressValues.Order(), progressValues);
        // Three strokes with a width of 10 pixels.
        Assert.InRange(progressValues[^1], 0.2f, 0.25f);
        Assert.False(card.IsScratching);
        Reference.Check(DrawFrame(), "Scratched");

        card.Mode = ScratchCard.ScratchMode.Restore;
        Drag(0f, 15f, 0f, 15f);
        InputSimulator.Release();
        // Restoring repaints just the area under the brush; 15 pixels to the left, the stroke
        // remains.
        Assert.Equal((Color.red, backgroundColor), (ColorAt(0, 15), ColorAt(-15, 15)));
    }

    [Fact]
    public void TouchReleasedWhileCardIsInactiveStopsScratching()
    {
        InputEvents.HasTouchScreen = true;
        InputSimulator.Do(() => InputEvents.FingerDown(1, new(Width / 2, Height / 2)));
        InputSimulator.Wait(1);
        Assert.True(card.IsScratching);
        // The finger is lifted while the card is inactive, so the card gets no chance to handle
        // the release at that moment.
        card.sceneObject.SetActive(false);
        InputSimulator.Do(() => InputEvents.FingerUp(1));
        card.Clear();
        card.sceneObject.SetActive(true);
        InputSimulator.Wait(2);
        // If the card still regarded the finger as pressed, it would scratch the center again
        // after Clear, and the pixel would not be red.
        Assert.Equal((false, Color.red), (card.IsScratching, ColorAt(0, 0)));
    }

    /// <summary>The card may receive pointer events or not, and an invisible element above it may receive them.</summary>
    [Theory]
    [InlineData(true, "panel", false)]
    [InlineData(false, "panel", false)]
    [InlineData(false, "panel without raycast target", true)]
    [InlineData(true, "transparent panel", true)]
    [InlineData(false, "panel behind", true)]
    public void VisibleElementAboveCardPreventsScratching(bool isRaycastTarget, string panelCase, bool isScratched)
    {
        surface.raycastTarget = isRaycastTarget;
        // The panel is larger than the surface on all sides, so the drag starts on the panel at x
        // = -80, outside the surface, whose left edge is at -50.
        Image panel = Add<Image>(0f, 0f, 200f, 100f);
        panel.color = panelCase == "transparent panel" ? Color.clear : Color.white;
        panel.raycastTarget = panelCase != "panel without raycast target";
        if (panelCase == "panel behind")
            panel.transform.siblingIndex = 0;
        InputSimulator.Wait(1);
        Drag(-80f, 0f, 20f, 0f);
        InputSimulator.Release();
        // The panel would cover the pixel that is checked, so it is hidden before reading the
        // color.
        panel.sceneObject.SetActive(false);
        Assert.Equal(isScratched ? backgroundColor : Color.red, ColorAt(0, 0));
    }

    [Fact]
    public void CopyIsScratchedSeparately()
    {
        RawImage copiedSurface = Engine.Object.Instantiate(surface.sceneObject, canvas.transform).GetComponent<RawImage>()!;
        // Puts the copy above the first surface, where it covers y = 32 to 92 with its center at
        // 62. The two do not overlap.
        copiedSurface.rectTransform.anchoredPosition = new(-50f, 32f);
        ScratchCard copy = Engine.Object.Instantiate(card.sceneObject).GetComponent<ScratchCard>()!;
        // The copied card has to be pointed to the copied surface, so that strokes are measured
        // against its position.
        copy.Surface = copiedSurface.transform;
        InputSimulator.Wait(1);
        Drag(0f, 0f, 0f, 0f);
        InputSimulator.Release();
        Assert.Equal((backgroundColor, Color.red), (ColorAt(0, 0), ColorAt(0, 62)));
        // The mode of the copy must not affect the first card: the next drag still erases at (20,
        // 0).
        copy.Mode = ScratchCard.ScratchMode.Restore;
        Drag(20f, 0f, 20f, 0f);
        InputSimulator.Release();
        copy.FillInstantly();
        // Filling the copy erases all of it, while the first surface keeps its color away from the
        // strokes.
        Assert.Equal((backgroundColor, Color.red, backgroundColor), (ColorAt(20, 0), ColorAt(-20, 0), ColorAt(0, 62)));

        // A hidden card cannot be scratched.
        surface.sceneObject.SetActive(false);
        // The surface is inactive but the card component is not, so the card itself has to ignore
        // this stroke.
        Drag(-20f, 0f, -20f, 0f);
        InputSimulator.Release();
        surface.sceneObject.SetActive(true);
        Assert.Equal(Color.red, ColorAt(-20, 0));
    }

    [Fact]
    public void CompletionIsReportedOnce()
    {
        var completionValues = new List<float>();
        progress.OnCompleted += completionValues.Add;
        card.FillInstantly();
        Assert.Equal(backgroundColor, ColorAt(0, 0));
        // Scratches where nothing is left, which must not report the completion a second time.
        Drag(0f, 0f, 5f, 0f);
        InputSimulator.Wait(3);
        Assert.Equal([1f], completionValues);
        // The pointer is still pressed at (5, 0), so the card now repaints one brush area: 100 of
        // 6000 pixels, which lowers the progress to about 0.98.
        card.Mode = ScratchCard.ScratchMode.Restore;
        InputSimulator.Wait(2);
        Assert.InRange(progress.GetProgress(), 0.9f, 0.999f);
        card.ClearInstantly();
        InputSimulator.Wait(1);
        InputSimulator.Release();
        // When restoring, the completion is reached at 0 instead of 1, and it is reported with
        // that value.
        Assert.Equal([1f, 0f], completionValues);

        RenderTexture previousTexture = card.RenderTexture!;
        // Reset has to create a render texture of the new size and destroy the previous one, which
        // would otherwise stay in memory.
        surface.rectTransform.sizeDelta = new(37f, 61f);
        card.Reset();
        card.FillInstantly();
        progress.ResetProgress();
        progress.UpdateProgress();
        Assert.Equal((37, 61, false), (card.RenderTexture!.width, card.RenderTexture.height, previousTexture.Exists()));
        Assert.Equal(1f, progress.GetProgress());

        // A new copy may already be scratched.
        progress.Card = Engine.Object.Instantiate(card.sceneObject).GetComponent<ScratchCard>()!;
        // The progress has to be measured from the texture of the newly assigned card, without any
        // stroke to trigger it.
        progress.Card.FillInstantly();
        InputSimulator.Wait(1);
        progress.ResetProgress();
        progress.UpdateProgress();
        Assert.Equal(1f, progress.GetProgress());
    }

    [Fact]
    public void SceneCardIsScratchedAtPointerPosition()
    {
        surface.sceneObject.SetActive(false);
        SpriteRenderer sprite = new SceneObject("Card").AddComponent<SpriteRenderer>();
        sprite.sprite = new(CreateTexture(32, Color.red), new(0f, 0f, 32f, 32f), new(0.5f, 0.5f));
        // The sprite has to use the material of the card, since that is where the erased area
        // becomes visible.
        sprite.sharedMaterial = card.ScratchSurface;
        card.MainCamera!.transform.position = new(0f, 0f, -1f);
        card.UICamera = new SceneObject("UI").AddComponent<Camera>();
        card.UICamera.enabled = false;
        // Keeps the UI camera far from the sprite, so a card that converts the pointer with the
        // wrong camera misses it.
        card.UICamera.transform.position = new(0f, -1000f, 0f);
        card.UICamera.cullingMask = LayerMask.GetMask("UI");
        card.Surface = sprite.transform;
        card.Reset();
        InputSimulator.Wait(1);
        Drag(0f, 0f, 0f, 0f);
        InputSimulator.Release();
        // The brush covers 10 of the 32 pixels in each direction.
        Assert.InRange(progressValues[^1], 0.08f, 0.12f);

        // The card is also scratched at its center if it is rotated and its pivot is at a corner.
        sprite.sprite = new(CreateTexture(32, Color.red), new(0f, 0f, 32f, 32f), Vector2.zero);
        sprite.transform.eulerAngles = new(0f, 75f, 0f);
        // Moves the center of the rotated sprite back to the origin, in the middle of the view.
        // The bounds depend on the sprite and the rotation, so both are set first.
        sprite.transform.position -= sprite.bounds.center;
        card.Reset();
        InputSimulator.Wait(1);
        Drag(0f, 0f, 0f, 0f);
        InputSimulator.Release();
        Assert.InRange(progressValues[^1], 0.08f, 0.12f);

        surface.sceneObject.SetActive(true);
        canvas.renderMode = CanvasMode.World;
        canvas.worldCamera = card.MainCamera;
        card.Surface = surface.transform;
        card.Reset();
        InputSimulator.Wait(1);
        // The pivot is at a corner, so (50, 30) in local coordinates is the center of the surface,
        // and the camera looks at it from a distance of 100 units. One brush area is 100 / 6000,
        // about 0.017.
        card.MainCamera.transform.position = surface.transform.TransformPoint(new(50f, 30f, -100f));
        Drag(0f, 0f, 0f, 0f);
        InputSimulator.Release();
        Assert.InRange(progressValues[^1], 0.01f, 0.03f);
    }

    /// <summary>Tests that the progress ignores transparent pixels, but not a single remaining opaque one.</summary>
    [Fact]
    public void TransparentPixelsDoNotCountAsProgress()
    {
        var texture = new Texture2D(100, 60);
        // The index runs along the rows, so i % 100 is the column: the left 50 columns are opaque
        // and the right 50 are transparent.
        texture.SetPixels([.. Enumerable.Range(0, 6000).Select(i => i % 100 < 50 ? Color.red : Color.clear)]);
        texture.Apply();
        card.Progress = new(Shader.Find("UI/ScratchProgressCutOff")!);
        card.ScratchSurface!.mainTexture = texture;
        // Widens the brush to 49 pixels, one less than the opaque half, and to 120 in height, more
        // than the surface has. This erases about 49 / 50 = 0.98 of the opaque pixels, which must
        // not be rounded up to 1.
        card.BrushScale = new(4.9f, 12f);
        card.Reset();
        InputSimulator.Wait(1);
        Drag(-25f, 0f, -25f, 0f);
        Assert.InRange(progressValues[^1], 0.97f, 0.999f);
        InputSimulator.Release();
        // Now 50 pixels wide, the brush covers the opaque half exactly, and the progress has to be
        // exactly 1 although the transparent half was not scratched.
        card.BrushScale = new(5f, 12f);
        Drag(-25f, 0f, -25f, 0f);
        Assert.Equal(1f, progressValues[^1]);
        InputSimulator.Release();
    }

    static Texture2D CreateTexture(int size, Color color)
    {
        var texture = new Texture2D(size, size);
        texture.SetPixels([.. Enumerable.Repeat(color, size * size)]);
        // Pixels set by SetPixels take effect for drawing with Apply.
        texture.Apply();
        return texture;
    }
}
