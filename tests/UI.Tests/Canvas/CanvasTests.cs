/*
 * Checks how a canvas scales, sorts, batches and redraws its elements, and which elements a
 * raycast finds on it. Each test adds elements to the inherited `canvas`, changes its settings or
 * hierarchy, then reads pixels, hit lists, batch counts or mesh counts. Points are mostly given
 * relative to the window center, so an element added at (0, 0) is sampled around (0, 0). A test
 * often changes several things in sequence, so later assertions depend on the state left by
 * earlier steps.
 */
using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests.Rendering;
using EngineTests.UI;

namespace UITests;

public sealed class CanvasTests : UITest
{
    /// <summary>
    /// The expected scale is the smaller ratio of window to reference size, and the canvas then
    /// grows along the other axis. For 960 x 720 the ratios are 0.5 and 0.67, so the scale is 0.5
    /// and the canvas measures 960 / 0.5 = 1920 by 720 / 0.5 = 1440.
    /// </summary>
    [Theory]
    [InlineData(1920, 1080, 1f, 1920f, 1080f)]
    [InlineData(2400, 1080, 1f, 2400f, 1080f)]
    [InlineData(960, 720, 0.5f, 1920f, 1440f)]
    public void CanvasScalesToWindowSize(int width, int height, float scale, float expectedWidth, float expectedHeight)
    {
        canvas.referenceSize = new(1920f, 1080f);
        // Anchored to the top right corner, so its position depends on the canvas size as well as
        // on the scale. In the third case it is at ((1920 - 10) * 0.5, (1440 + 10) * 0.5) = (955,
        // 725).
        Image image = Add<Image>(-10f, 10f, 100f, 50f);
        (image.rectTransform.anchorMin, image.rectTransform.anchorMax) = (Vector2.one, Vector2.one);
        Resize(width, height);
        // The size changes immediately, not in the next frame.
        Assert.Equal(new Vector2(expectedWidth, expectedHeight), canvas.rectTransform.rect.size);
        Assert.Equal(scale, canvas.pixelsPerUnit);
        AssertNear(new((expectedWidth - 10f) * scale, (expectedHeight + 10f) * scale, 0f), image.transform.position);
    }

    [Fact]
    public void OverlayFillsWindowBelowAnyParent()
    {
        // Half the window size gives a scale of 2, so the 40 unit image reaches 40 pixels from the
        // center and covers (30, 30). At scale 1 it reaches only 20 pixels.
        canvas.referenceSize = new(Width * 0.5f, Height * 0.5f);
        Add<Image>(0f, 0f, 40f, 40f);
        Assert.Equal(Color.white, ColorAt(30, 30));
        // The element is smaller in the window, but has the same size on the canvas.
        canvas.referenceSize = new(Width, Height);
        Assert.NotEqual(Color.white, ColorAt(30, 30));

        // A parent with an offset and a scale of 2 must not influence an overlay canvas: the image
        // still ends 20 pixels from the center, which includes (-15, 15) but not (30, 0).
        Transform parent = new SceneObject("Above").transform;
        (parent.position, parent.localScale) = (new(70f, 0f, 0f), Vector3.one * 2f);
        canvas.transform.SetParent(parent, worldPositionStays: false);
        for (int i = 0; i < 2; i++)
        {
            Assert.Equal(Color.white, ColorAt(-15, 15));
            Assert.NotEqual(Color.white, ColorAt(30, 0));
            // Moves the parent after the first check, so the second pass covers a parent that
            // moves while the canvas is already attached.
            parent.position += Vector3.right * 20f;
        }

        // Size and position written by other code are overridden, both when the canvas is enabled
        // again and, for the second write, by the next frame.
        canvas.rectTransform.sizeDelta = new(10f, 10f);
        canvas.enabled = false;
        canvas.transform.localPosition = new(5f, 50f, 0f);
        canvas.enabled = true;
        Assert.Equal(Color.white, ColorAt(-15, 15));
        canvas.rectTransform.sizeDelta = new(10f, 10f);
        DrawFrame();
        Assert.Equal(new Vector2(Width, Height), canvas.rectTransform.rect.size);
    }

    [Fact]
    public void PanelWithChildBeingDestroyedIsDrawn()
    {
        // The panel is built outside of the canvas, so that it arrives there with a child whose
        // destruction has been requested in the same frame. The point (30, 30) is outside of the
        // 10 unit child, so white can only come from the panel.
        Image panel = new SceneObject("Panel").AddComponent<Image>();
        Image removedImage = Add<Image>(0f, 0f, 10f, 10f, panel);
        Engine.Object.Destroy(removedImage.sceneObject);
        panel.rectTransform.SetParent(canvas.transform, worldPositionStays: false);
        Assert.Equal(Color.white, ColorAt(30, 30));

        // A raycast in the same frame no longer hits the removed panel.
        panel.rectTransform.SetParent(null);
        Assert.Empty(Hits(30f, 30f));
    }

    /// <summary>
    /// Tests a scale at which no size is a whole number of pixels: all lines have the same thickness, and adjacent elements
    /// touch.
    /// </summary>
    [Fact]
    public void ElementEdgesAreAlignedToPixels()
    {
        // The scale is 1 / 1.37, about 0.73: a line of 1 unit would be 0.73 pixels thick and a
        // cell of 9.3 units 6.79 pixels wide.
        canvas.referenceSize = new(Width * 1.37f, Height * 1.37f);
        for (int i = 0; i < 16; i++)
        {
            Add<Image>(-160f + i * 9.3f, 60f, 1f, 80f).color = Color.white;
            // Width and step are both 9.3, so neighbors share an edge exactly. A gap or an overlap
            // after rounding shows up between the alternating colors.
            Add<Image>(-160f + i * 9.3f, -20f, 9.3f, 40f).color = i % 2 == 0 ? Color.yellow : Color.red;
            // Rows touch vertically in the same way, while the shift of 0.31 units, about 0.23
            // pixels, gives each row a different fraction at its left and right edges.
            Add<Image>(60f + i * 0.31f, -100f + i * 12f, 60f, 12f).color = i % 2 == 0 ? Color.cyan : Color.blue;
        }
        Reference.Check(DrawFrame(), "PixelEdges");
    }

    [Fact]
    public void GroupAlphaAndNestedCanvasSortingApply()
    {
        // Alphas of nested groups multiply: the red image gets 0.5 and the stripe in the inner
        // group 0.5 * 0.5 = 0.25. The stripe in the independent group stays opaque. These values
        // are covered by the image comparison at the end, not by single assertions.
        CanvasGroup group = Add<CanvasGroup>(-60f, 0f, 100f, 100f);
        group.alpha = 0.5f;
        Add<Image>(0f, 0f, 80f, 80f, group).color = Color.red;
        CanvasGroup inner = Add<CanvasGroup>(0f, 0f, 60f, 60f, group);
        inner.alpha = 0.5f;
        Add<Image>(0f, 20f, 60f, 20f, inner).color = Color.white;
        CanvasGroup independentGroup = Add<CanvasGroup>(0f, 0f, 60f, 60f, group);
        independentGroup.ignoreParentGroups = true;
        Add<Image>(0f, -20f, 60f, 20f, independentGroup).color = Color.white;

        Canvas popup = Add<Canvas>(50f, 0f, 60f, 60f);
        Add<Image>(0f, 0f, 60f, 60f, popup).color = Color.green;
        // Overlaps the popup between x = 40 and 80, which includes the sampled point (60, 10). As
        // the later sibling it is in front until the popup sorts itself.
        Image coveringImage = Add<Image>(70f, 20f, 60f, 60f);
        coveringImage.color = Color.blue;
        Assert.Equal(Color.blue, ColorAt(60, 10));
        (popup.overrideSorting, popup.sortingOrder) = (true, 1);
        Assert.Equal(Color.green, ColorAt(60, 10));
        // An element belongs to the nearest canvas above it, while `rootCanvas` skips nested ones.
        Assert.Same(popup, popup.transform.GetChild(0).sceneObject.GetComponent<Image>()!.canvas);
        Assert.Same(canvas, popup.rootCanvas);

        // A nested canvas is disabled and enabled together with its parent.
        canvas.enabled = false;
        Assert.NotEqual(Color.green, ColorAt(60, 10));
        canvas.enabled = true;
        // Unlike the outer canvas, a nested one is not resized to the window when it is enabled.
        Assert.Equal(new Vector2(60f, 60f), popup.rectTransform.rect.size);
        Assert.Equal(Color.green, ColorAt(60, 10));

        // If its canvas is disabled, an element belongs to the next canvas above.
        popup.enabled = false;
        // Without its own canvas the green image loses the sorting order 1 and falls back to
        // hierarchy order, behind the blue sibling.
        Assert.Equal(Color.blue, ColorAt(60, 10));
        Reference.Check(DrawFrame(), "Groups");
    }

    [Fact]
    public void ChangesBelowDisabledCanvasAreShownLater()
    {
        Image image = Add<Image>(0f, 0f, 40f, 40f);
        Canvas parentCanvas = new SceneObject("Above").AddComponent<Canvas>();
        parentCanvas.enabled = false;
        // Draws once so that the image has already been built. The following color change is then
        // still pending when the canvas moves below the disabled one, and it must not get lost
        // there.
        DrawFrame();
        image.color = Color.red;
        canvas.transform.SetParent(parentCanvas.transform);
        Assert.NotEqual(Color.red, ColorAt(0, 0));
        canvas.transform.SetParent(null);
        Assert.Equal(Color.red, ColorAt(0, 0));
        // A second change shows that the canvas keeps updating after its return, not just that it
        // was rebuilt once.
        image.color = Color.blue;
        Assert.Equal(Color.blue, ColorAt(0, 0));
    }

    /// <summary>
    /// The canvas that is drawn in front must receive the pointer first, for example the list of a dropdown that covers another
    /// screen.
    /// </summary>
    [Fact]
    public void RaycastOrderMatchesCanvasSorting()
    {
        // A nested canvas with its own sorting competes with other root canvases: order 2 puts it
        // in front of the other canvas with order 1, and order 0 puts it behind. Pixels and hits
        // are checked together in both cases.
        Canvas list = Add<Canvas>(0f, 0f, 60f, 60f);
        (list.overrideSorting, list.sortingOrder) = (true, 2);
        Image entry = Add<Image>(0f, 0f, 60f, 60f, list);
        Canvas otherCanvas = new SceneObject("Other").AddComponent<Canvas>();
        (otherCanvas.referenceSize, otherCanvas.sortingOrder) = (Vector2.zero, 1);
        Image otherImage = Add<Image>(0f, 0f, 60f, 60f, otherCanvas);
        otherImage.color = Color.blue;
        Assert.Equal(Color.white, ColorAt(0, 0));
        Assert.Equal([entry, otherImage], Hits(0f, 0f));
        list.sortingOrder = 0;
        Assert.Equal(Color.blue, ColorAt(0, 0));
        Assert.Equal([otherImage, entry], Hits(0f, 0f));
    }

    [Fact]
    public void EqualListEntriesShareBatches()
    {
        // Builds 8 columns and 5 rows with a step of 30. Entries are 28 wide, so they do not
        // overlap and can be reordered freely for batching.
        for (int i = 0; i < 40; i++)
        {
            Image entry = Add<Image>(i % 8 * 30f - 110f, i / 8 * 30f - 60f, 28f, 28f);
            Add<RawImage>(0f, 0f, 20f, 20f, entry).texture = Texture2D.grayTexture;
            Add<RawImage>(5f, 0f, 10f, 10f, entry).texture = Texture2D.blackTexture;
        }
        DrawFrame();
        // One batch for each kind of element, the backgrounds, the gray and the black textures,
        // instead of 120 separate draws.
        Assert.Equal(3, canvas.OwnContents.Batches.Count);

        // An entry that covers its neighbor is drawn after all parts of the neighbor.
        canvas.transform.GetChild(10).localPosition += new Vector3(20f, 0f, 0f);
        DrawFrame();
        Assert.True(canvas.OwnContents.Batches.Count > 3);
        // Entry 10 moves from x = -50 to -30 and its black square then covers (-25, -30). Entry 11
        // comes later and has its gray square there, so black would mean that the batches ignored
        // the overlap.
        Assert.NotEqual(Color.black, ColorAt(-25, -30));
    }

    [Fact]
    public void UnchangedCanvasAllocatesNothingAndKeepsMeshes()
    {
        MeshCountingGraphic graphic = Add<MeshCountingGraphic>(0f, 0f, 50f, 50f);
        Add<Image>(60f, 0f, 50f, 50f);
        // Lets one-time work such as mesh building and buffer growth happen before memory is
        // measured.
        for (int i = 0; i < 3; i++)
            DrawFrame();
        long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        DrawFrame();
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - allocatedBefore);
        Assert.Equal(1, graphic.MeshCount);

        // Movement does not rebuild the mesh.
        graphic.rectTransform.anchoredPosition = new(-50f, 0f);
        Assert.Equal(Color.white, ColorAt(-60, 10));
        Assert.Equal(1, graphic.MeshCount);
        graphic.rectTransform.anchoredPosition = new(-50f, 40f);
        // Adding an element in the same frame as a movement changes the canvas contents, and the
        // moved graphic must still appear at its new place.
        Add<Image>(60f, 0f, 50f, 50f);
        Assert.Equal(Color.white, ColorAt(-60, 50));
        graphic.rectTransform.anchoredPosition = new(-50f, 0f);
        graphic.color = Color.red;
        Assert.Equal(Color.red, ColorAt(-60, 10));
        // Only the color change has added to the count. The two movements and the added image
        // before it have not.
        Assert.Equal(2, graphic.MeshCount);

        // Another pixel size rebuilds the mesh, because glyphs are rendered for this size.
        canvas.referenceSize = new(Width * 2f, Height * 2f);
        DrawFrame();
        Assert.Equal(3, graphic.MeshCount);
    }

    [Fact]
    public void RaycastHitsVisibleElementsFrontToBack()
    {
        Image back = Add<Image>(0f, 0f, 200f, 150f);
        RectMask window = Add<RectMask>(0f, 0f, 100f, 50f, back);
        // Reaches from y = -10 to 50, but the mask ends at y = 25. The point (0, 40) is therefore
        // inside the item and still not a hit.
        Image item = Add<Image>(0f, 20f, 80f, 60f, window);
        Image rotated = Add<Image>(60f, -50f, 40f, 40f, back);
        rotated.transform.localRotation = Quaternion.Euler(0f, 0f, 45f);
        DrawFrame();
        Assert.Equal([item, back], HitsAt(0, 10));
        // Beyond the mask, and outside of the corner of the rotated element.
        Assert.Equal([back], HitsAt(0, 40));
        // Rotated by 45 degrees, the square reaches 20 * 1.41 = 28 units from its center along the
        // axes. A point 25 below the top is hit although the unrotated square ends at 20, and an
        // offset of (18, 18) is missed although the unrotated square contains it.
        Assert.Equal([rotated, back], HitsAt(60, -25));
        Assert.Equal([back], HitsAt(78, -32));

        item.raycastTarget = false;
        back.sceneObject.AddComponent<CanvasGroup>().blocksRaycasts = false;
        // The element's own group does not restore raycasts that a group above blocks. Only
        // ignoring the parent groups does.
        CanvasGroup group = rotated.sceneObject.AddComponent<CanvasGroup>();
        DrawFrame();
        Assert.Empty(HitsAt(60, -50));
        group.ignoreParentGroups = true;
        DrawFrame();
        Assert.Equal([rotated], HitsAt(60, -50));

        static List<Graphic> HitsAt(int x, int y)
        {
            var hits = new List<Graphic>();
            Engine.UI.Canvas.Raycast(new(x + Width / 2, y + Height / 2), hits);
            return hits;
        }
    }

    /// <summary>Tests an element in front of the canvas and an element that is rotated towards the camera.</summary>
    [Fact]
    public void RaycastHitsCameraCanvasWhereItIsVisible()
    {
        Camera camera = new SceneObject("Eye").AddComponent<Camera>();
        (canvas.worldCamera, canvas.renderMode) = (camera, CanvasMode.Camera);
        Image nearImage = Add<Image>(50f, 50f, 20f, 20f),
            rotatedImage = Add<Image>(0f, -20f, 100f, 60f);
        nearImage.transform.localPosition += new Vector3(0f, 0f, -60f);
        rotatedImage.transform.localRotation = Quaternion.Euler(0f, 50f, 0f);
        DrawFrame();
        // Points are given in the element's own space, just inside or outside of its edge: 9 of 10
        // units here, then 49 and 51 of 50 units. Perspective and rotation must be part of the hit
        // test for these to match.
        Assert.Equal(nearImage, HitAt(nearImage, new(9f, 9f, 0f)));
        Assert.Equal(rotatedImage, HitAt(rotatedImage, new(49f, 0f, 0f)));
        Assert.Null(HitAt(rotatedImage, new(51f, 0f, 0f)));

        // Leaves only the layer with bit 1 visible, so the camera does not draw the canvas. What
        // the camera does not show must not be hit either.
        camera.cullingMask = 2;
        Assert.Null(HitAt(rotatedImage, Vector3.zero));
        camera.cullingMask = -1;
        camera.enabled = false;
        Assert.Null(HitAt(rotatedImage, Vector3.zero));

        // Projects the point to the screen and returns the first hit there, or null if the hit
        // list is empty.
        Graphic? HitAt(Graphic element, Vector3 localPosition)
        {
            Vector3 screenPoint = camera.WorldToScreenPoint(element.transform.TransformPoint(localPosition));
            return EventSystem.current.RaycastAll(new(screenPoint.x, screenPoint.y)).FirstOrDefault().element;
        }
    }

    [Fact]
    public void InvalidMeshDoesNotAffectOtherElements()
    {
        Add<InvalidMeshGraphic>(0f, 0f, 50f, 50f);
        Add<Image>(60f, 0f, 50f, 50f);
        // The other element is drawn in the same frame as the invalid mesh, and the error is
        // reported instead of thrown.
        Assert.Equal(Color.white, ColorAt(60, 0));
        Assert.Contains("uses vertex 7, but has only", TakeProblem());
    }

    sealed class InvalidMeshGraphic : Graphic
    {
        protected override void OnPopulateMesh(MeshBuilder vh)
        {
            base.OnPopulateMesh(vh);
            // Vertices 0 and 1 come from the base mesh, which has too few vertices for index 7.
            vh.AddTriangle(0, 1, 7);
        }
    }

    sealed class MeshCountingGraphic : Graphic
    {
        /// <summary>
        /// Goes up with each mesh build, so an unchanged value proves that a frame reused the mesh.
        /// </summary>
        public int MeshCount { get; private set; }

        protected override void OnPopulateMesh(MeshBuilder vh)
        {
            MeshCount++;
            base.OnPopulateMesh(vh);
        }
    }
}
