using Engine;
using Engine.Events;
using Engine.UI;
using EngineTests.Rendering;
using EngineTests.UI;

namespace UITests;

public sealed class CanvasTests : UITest
{
    [Theory]
    [InlineData(1920, 1080, 1f, 1920f, 1080f)]
    [InlineData(2400, 1080, 1f, 2400f, 1080f)]
    [InlineData(960, 720, 0.5f, 1920f, 1440f)]
    public void AScreenFitsIntoEveryWindow(int width, int height, float scale, float unitsWide, float unitsHigh)
    {
        canvas.referenceSize = new(1920f, 1080f);
        Image image = Add<Image>(-10f, 10f, 100f, 50f);
        (image.rectTransform.anchorMin, image.rectTransform.anchorMax) = (Vector2.one, Vector2.one);
        Resize(width, height);
        // At once, not with the next frame.
        Assert.Equal(new Vector2(unitsWide, unitsHigh), canvas.rectTransform.rect.size);
        Assert.Equal(scale, canvas.pixelsPerUnit);
        AssertNear(new((unitsWide - 10f) * scale, (unitsHigh + 10f) * scale, 0f), image.transform.position);
    }

    [Fact]
    public void AnOverlayFillsTheWindowWhateverMovesIt()
    {
        canvas.referenceSize = new(Width * 0.5f, Height * 0.5f);
        Add<Image>(0f, 0f, 40f, 40f);
        Assert.Equal(Color.white, ColorAt(30, 30));
        // It takes up less of the window, but the same space on the canvas.
        canvas.referenceSize = new(Width, Height);
        Assert.NotEqual(Color.white, ColorAt(30, 30));

        Transform above = new SceneObject("Above").transform;
        (above.position, above.localScale) = (new(70f, 0f, 0f), Vector3.one * 2f);
        canvas.transform.SetParent(above, worldPositionStays: false);
        for (int i = 0; i < 2; i++)
        {
            Assert.Equal(Color.white, ColorAt(-15, 15));
            Assert.NotEqual(Color.white, ColorAt(30, 0));
            above.position += Vector3.right * 20f;
        }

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
    public void APanelIsSeenWhoseFormerPartsAreStillBeingDestroyed()
    {
        Image panel = new SceneObject("Panel").AddComponent<Image>();
        Image former = Add<Image>(0f, 0f, 10f, 10f, panel);
        Engine.Object.Destroy(former.sceneObject);
        panel.rectTransform.SetParent(canvas.transform, worldPositionStays: false);
        Assert.Equal(Color.white, ColorAt(30, 30));

        // Who asks in the frame in which it leaves the screen does not hit it any more.
        panel.rectTransform.SetParent(null);
        Assert.Empty(Hits(30f, 30f));
    }

    /// <summary>At a scale at which nothing fits: every line is as thick as the others, and neighbours touch.</summary>
    [Fact]
    public void EdgesLieBetweenPixels()
    {
        canvas.referenceSize = new(Width * 1.37f, Height * 1.37f);
        for (int i = 0; i < 16; i++)
        {
            Add<Image>(-160f + i * 9.3f, 60f, 1f, 80f).color = Color.white;
            Add<Image>(-160f + i * 9.3f, -20f, 9.3f, 40f).color = i % 2 == 0 ? Color.yellow : Color.red;
            Add<Image>(60f + i * 0.31f, -100f + i * 12f, 60f, 12f).color = i % 2 == 0 ? Color.cyan : Color.blue;
        }
        Reference.Check(DrawFrame(), "PixelEdges");
    }

    [Fact]
    public void GroupsFadeAndNestedCanvasesAreSortedApart()
    {
        CanvasGroup group = Add<CanvasGroup>(-60f, 0f, 100f, 100f);
        group.alpha = 0.5f;
        Add<Image>(0f, 0f, 80f, 80f, group).color = Color.red;
        CanvasGroup inner = Add<CanvasGroup>(0f, 0f, 60f, 60f, group);
        inner.alpha = 0.5f;
        Add<Image>(0f, 20f, 60f, 20f, inner).color = Color.white;
        CanvasGroup alone = Add<CanvasGroup>(0f, 0f, 60f, 60f, group);
        alone.ignoreParentGroups = true;
        Add<Image>(0f, -20f, 60f, 20f, alone).color = Color.white;

        Canvas popup = Add<Canvas>(50f, 0f, 60f, 60f);
        Add<Image>(0f, 0f, 60f, 60f, popup).color = Color.green;
        Image over = Add<Image>(70f, 20f, 60f, 60f);
        over.color = Color.blue;
        Assert.Equal(Color.blue, ColorAt(60, 10));
        (popup.overrideSorting, popup.sortingOrder) = (true, 1);
        Assert.Equal(Color.green, ColorAt(60, 10));
        Assert.Same(popup, popup.transform.GetChild(0).sceneObject.GetComponent<Image>()!.canvas);
        Assert.Same(canvas, popup.rootCanvas);

        // A part goes with the whole, and comes back as it was.
        canvas.enabled = false;
        Assert.NotEqual(Color.green, ColorAt(60, 10));
        canvas.enabled = true;
        Assert.Equal(new Vector2(60f, 60f), popup.rectTransform.rect.size);
        Assert.Equal(Color.green, ColorAt(60, 10));

        // Without its canvas an element belongs to the next one above.
        popup.enabled = false;
        Assert.Equal(Color.blue, ColorAt(60, 10));
        Reference.Check(DrawFrame(), "Groups");
    }

    [Fact]
    public void AScreenShowsWhatHasChangedWhileOneAboveItWasOff()
    {
        Image image = Add<Image>(0f, 0f, 40f, 40f);
        Canvas above = new SceneObject("Above").AddComponent<Canvas>();
        above.enabled = false;
        DrawFrame();
        image.color = Color.red;
        canvas.transform.SetParent(above.transform);
        Assert.NotEqual(Color.red, ColorAt(0, 0));
        canvas.transform.SetParent(null);
        Assert.Equal(Color.red, ColorAt(0, 0));
        image.color = Color.blue;
        Assert.Equal(Color.blue, ColorAt(0, 0));
    }

    /// <summary>As the list of a dropdown that hangs over another screen.</summary>
    [Fact]
    public void WhatLiesOverAnotherCanvasIsAlsoHitBeforeIt()
    {
        Canvas list = Add<Canvas>(0f, 0f, 60f, 60f);
        (list.overrideSorting, list.sortingOrder) = (true, 2);
        Image entry = Add<Image>(0f, 0f, 60f, 60f, list);
        Canvas other = new SceneObject("Other").AddComponent<Canvas>();
        (other.referenceSize, other.sortingOrder) = (Vector2.zero, 1);
        Image behind = Add<Image>(0f, 0f, 60f, 60f, other);
        behind.color = Color.blue;
        Assert.Equal(Color.white, ColorAt(0, 0));
        Assert.Equal([entry, behind], Hits(0f, 0f));
        list.sortingOrder = 0;
        Assert.Equal(Color.blue, ColorAt(0, 0));
        Assert.Equal([behind, entry], Hits(0f, 0f));
    }

    [Fact]
    public void EqualEntriesOfAListAreDrawnTogether()
    {
        for (int i = 0; i < 40; i++)
        {
            Image entry = Add<Image>(i % 8 * 30f - 110f, i / 8 * 30f - 60f, 28f, 28f);
            Add<RawImage>(0f, 0f, 20f, 20f, entry).texture = Texture2D.grayTexture;
            Add<RawImage>(5f, 0f, 10f, 10f, entry).texture = Texture2D.blackTexture;
        }
        DrawFrame();
        Assert.Equal(3, canvas.Drawn.Batches.Count);

        // One that lies over its neighbour is drawn after all of that.
        canvas.transform.GetChild(10).localPosition += new Vector3(20f, 0f, 0f);
        DrawFrame();
        Assert.True(canvas.Drawn.Batches.Count > 3);
        Assert.NotEqual(Color.black, ColorAt(-25, -30));
    }

    [Fact]
    public void AScreenThatStandsStillTakesNoMemoryAndIsNotMadeAnew()
    {
        Counted counted = Add<Counted>(0f, 0f, 50f, 50f);
        Add<Image>(60f, 0f, 50f, 50f);
        for (int i = 0; i < 3; i++)
            DrawFrame();
        long before = GC.GetAllocatedBytesForCurrentThread();
        DrawFrame();
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);
        Assert.Equal(1, counted.Meshes);

        // To move it is no reason either.
        counted.rectTransform.anchoredPosition = new(-50f, 0f);
        Assert.Equal(Color.white, ColorAt(-60, 10));
        Assert.Equal(1, counted.Meshes);
        counted.rectTransform.anchoredPosition = new(-50f, 40f);
        Add<Image>(60f, 0f, 50f, 50f);
        Assert.Equal(Color.white, ColorAt(-60, 50));
        counted.rectTransform.anchoredPosition = new(-50f, 0f);
        counted.color = Color.red;
        Assert.Equal(Color.red, ColorAt(-60, 10));
        Assert.Equal(2, counted.Meshes);

        // Another number of pixels is one: texts are made for it.
        canvas.referenceSize = new(Width * 2f, Height * 2f);
        DrawFrame();
        Assert.Equal(3, counted.Meshes);
    }

    [Fact]
    public void PointersHitWhatIsInFront()
    {
        Image back = Add<Image>(0f, 0f, 200f, 150f);
        RectMask window = Add<RectMask>(0f, 0f, 100f, 50f, back);
        Image item = Add<Image>(0f, 20f, 80f, 60f, window);
        Image turned = Add<Image>(60f, -50f, 40f, 40f, back);
        turned.transform.localRotation = Quaternion.Euler(0f, 0f, 45f);
        DrawFrame();
        Assert.Equal([item, back], At(0, 10));
        // Beyond the window, and in the corner of what stands on its tip.
        Assert.Equal([back], At(0, 40));
        Assert.Equal([turned, back], At(60, -25));
        Assert.Equal([back], At(78, -32));

        item.raycastTarget = false;
        back.sceneObject.AddComponent<CanvasGroup>().blocksRaycasts = false;
        CanvasGroup own = turned.sceneObject.AddComponent<CanvasGroup>();
        DrawFrame();
        Assert.Empty(At(60, -50));
        own.ignoreParentGroups = true;
        DrawFrame();
        Assert.Equal([turned], At(60, -50));

        static List<Graphic> At(int x, int y)
        {
            var found = new List<Graphic>();
            Engine.UI.Canvas.Raycast(new(x + Width / 2, y + Height / 2), found);
            return found;
        }
    }

    /// <summary>A card that stands before the canvas, and one that has turned its right side to the player.</summary>
    [Fact]
    public void WhatACameraShowsIsHitWhereItIsSeen()
    {
        Camera camera = new SceneObject("Eye").AddComponent<Camera>();
        (canvas.worldCamera, canvas.renderMode) = (camera, CanvasMode.Camera);
        Image near = Add<Image>(50f, 50f, 20f, 20f),
            turned = Add<Image>(0f, -20f, 100f, 60f);
        near.transform.localPosition += new Vector3(0f, 0f, -60f);
        turned.transform.localRotation = Quaternion.Euler(0f, 50f, 0f);
        DrawFrame();
        Assert.Equal(near, HitAt(near, new(9f, 9f, 0f)));
        Assert.Equal(turned, HitAt(turned, new(49f, 0f, 0f)));
        Assert.Null(HitAt(turned, new(51f, 0f, 0f)));

        camera.cullingMask = 2;
        Assert.Null(HitAt(turned, Vector3.zero));
        camera.cullingMask = -1;
        camera.enabled = false;
        Assert.Null(HitAt(turned, Vector3.zero));

        Graphic? HitAt(Graphic element, Vector3 place)
        {
            Vector3 at = camera.WorldToScreenPoint(element.transform.TransformPoint(place));
            return EventSystem.current.RaycastAll(new(at.x, at.y)).FirstOrDefault().element;
        }
    }

    [Fact]
    public void AnElementWithAFaultyMeshLeavesTheOthersAlone()
    {
        Add<Faulty>(0f, 0f, 50f, 50f);
        Add<Image>(60f, 0f, 50f, 50f);
        Assert.Equal(Color.white, ColorAt(60, 0));
        Assert.Contains("uses vertex 7, but has only", TakeProblem());
    }

    sealed class Faulty : Graphic
    {
        protected override void OnPopulateMesh(MeshBuilder vh)
        {
            base.OnPopulateMesh(vh);
            vh.AddTriangle(0, 1, 7);
        }
    }

    sealed class Counted : Graphic
    {
        public int Meshes { get; private set; }

        protected override void OnPopulateMesh(MeshBuilder vh)
        {
            Meshes++;
            base.OnPopulateMesh(vh);
        }
    }
}
