/*
 * Checks that name plates (UIHeadInfoComp) and health bars (BloodBarHelper) keep to the projected
 * position of a character or one of its bones, and that plates play the right animation when they
 * enter or leave view. The constructor builds a main camera, a UI camera, a figure and a plate;
 * AddInfo then ties the plate to the figure. A test changes the scene, runs frames, and compares
 * the plate with Seen, which projects with the camera as it stands after the frame, or asks State
 * which animation is current. Positions are therefore read after Frame.Run, since both the figure
 * and the camera can move during it.
 */
using Engine;
using Engine.Animation;
using Engine.UI;
using VoskEngine;
using VoskPallad;

namespace GameTests.UI;

/// <summary>Tests elements that follow characters. The main camera looks along +z from the origin.</summary>
public sealed class PlateTests : UITest
{
    /// <summary>
    /// Not readonly, because BarsFollowBones replaces the camera halfway. Seen reads the field on
    /// each call, so it has to refer to the camera that is in use.
    /// </summary>
    Camera eye;
    readonly SceneObject figure;
    readonly RectTransform plate;

    /// <summary>
    /// xUnit creates a new instance for each test case, so every case starts with this scene. The
    /// figure is off the camera's axis: at x = 1 and depth 5 it projects about 33 pixels right of
    /// the center, so a plate that is left at its initial (0, 0) fails the position checks.
    /// </summary>
    public PlateTests()
    {
        eye = NewEye();
        figure = new("figure");
        Camera screens = new SceneObject("UICamera") { tag = "UICamera" }.AddComponent<Camera>();
        screens.transform.position = new(0f, -1000f, 0f);
        screens.orthographic = true;
        canvas.renderMode = CanvasMode.Camera;
        figure.transform.position = new(1f, 0f, 5f);
        plate = Add<Image>(0f, 0f, 30f, 10f).rectTransform;
    }

    static Camera NewEye() => new SceneObject("eye") { tag = "MainCamera" }.AddComponent<Camera>();

    /// <summary>Returns the position of a point of the scene on the canvas, relative to the center of the window.</summary>
    Vector2 Seen(Vector3 point)
    {
        // Screen points start at a corner of the window, while anchoredPosition of the plate is
        // measured from the center, hence the subtraction of half the size.
        Vector3 at = eye.WorldToScreenPoint(point);
        return new(at.x - Width / 2f, at.y - Height / 2f);
    }

    /// <summary>
    /// Compares by distance, with a tolerance of 0.05 pixels for rounding. That is far below the
    /// shift of about 1.7 pixels that one step of Mover causes, so a plate that lags by a frame is
    /// noticed.
    /// </summary>
    void AssertAt(Vector2 place) =>
        Assert.True((plate.anchoredPosition - place).magnitude < 0.05f, $"{plate.anchoredPosition} is not {place}");

    /// <summary>
    /// Gives the plate an animator with three states and attaches it to the figure. The 12 is the
    /// height of the plate above the projected point in pixels, "in" and "out" are the states for
    /// showing and hiding, and the array holds the left, right, top and bottom margins. Without
    /// fog, the margins and the side of the camera decide about visibility.
    /// </summary>
    UIHeadInfoComp AddInfo(FogTextureData? fog = null)
    {
        // The states need distinct names, as State identifies them by name. "hidden" stands for a
        // plate for which neither animation has been requested.
        static State Named(string name) => new() { name = name, motion = new AnimationClip() };
        plate.sceneObject.AddComponent<Animator>().controller = new AnimatorController
        {
            layers = [new() { machine = new() { states = [Named("hidden"), Named("in"), Named("out")] } }],
        };
        UIHeadInfoComp info = figure.AddComponent<UIHeadInfoComp>();
        info.SetParam("Ada", plate, 12f, "in", "out", [20f, 10f, 30f, 5f], fog);
        return info;
    }

    string State()
    {
        // A requested animation starts in the next frame.
        Frame.Run(0.01);
        Frame.Run(0.01);
        AnimatorStateInfo now = plate.GetComponent<Animator>()!.GetCurrentState(0);
        // Single throws if the animator is in none of the three states, so an unexpected state
        // fails the test instead of returning a wrong name.
        return ((string[])["hidden", "in", "out"]).Single(name => now.IsName(name));
    }

    /// <summary>For example, the container leaves a margin free, or a player has reduced its size.</summary>
    [Fact]
    public void ThePlatesCanHaveALayerOfTheirOwn()
    {
        // The layer is neither centered nor unscaled, so anchoredPosition of the plate is no
        // longer a distance from the window center in pixels. The test therefore compares screen
        // points of both cameras instead of calling AssertAt.
        RectTransform layer = Add<EmptyRaycast>(30f, 10f, 180f, 160f).rectTransform;
        layer.localScale = new(0.8f, 0.8f, 1f);
        plate.SetParent(layer, worldPositionStays: false);
        // Without the height offset, the plate has to coincide with the projected figure.
        AddInfo().UIHeadInfoPosOffeset = 0f;
        Frame.Run(0.016);
        Vector3 seen = canvas.worldCamera!.WorldToScreenPoint(plate.position) - eye.WorldToScreenPoint(figure.transform.position);
        Assert.True(new Vector2(seen.x, seen.y).magnitude < 0.05f, $"{seen}");
    }

    [Fact]
    public void ANamePlateIsOverTheHeadInEveryFrame()
    {
        AddInfo();
        // The head marker is added later, together with the model.
        Frame.Run(0.016);
        // As long as there is no "ui_head" below the figure, the plate uses the position of the
        // figure itself.
        AssertAt(Seen(figure.transform.position) + new Vector2(0f, 12f));
        SceneObject head = new("ui_head");
        head.transform.SetParent(figure.transform, false);
        head.transform.localPosition = new(0f, 0.5f, 0f);
        // The camera moves by 0.05 units late in each frame, about 1.7 pixels at this distance.
        // The plate passes only if it is placed after this movement.
        Mover mover = eye.sceneObject.AddComponent<Mover>();
        for (int i = 0; i < 5; i++)
        {
            figure.transform.position += new Vector3(0.013f, 0.004f, 0.02f);
            Frame.Run(0.016);
            AssertAt(Seen(head.transform.position) + new Vector2(0f, 12f));
        }
        // Makes sure that the camera really moved once per frame; otherwise the loop would not
        // test the order of updates.
        Assert.Equal(5, mover.Steps);

        SceneObject horse = new("horse");
        // The figure now takes its position from the horse, which itself moves in LateUpdate. The
        // plate has to be placed after both steps, or it shows where the rider was before.
        figure.AddComponent<PositionBindHelper>().SetBindData(horse.transform, (int)BindType.Position);
        horse.AddComponent<Mover>();
        horse.transform.position = new(0f, 0f, 6f);
        Frame.Run(0.016);
        AssertAt(Seen(head.transform.position) + new Vector2(0f, 12f));

        // The copy of the figure includes its UIHeadInfoComp, but the plate must stay with the
        // first figure and not jump to the copy.
        Engine.Object.Instantiate(figure).transform.position = new(0f, 0f, 5f);
        Frame.Run(0.016);
        AssertAt(Seen(head.transform.position) + new Vector2(0f, 12f));
    }

    /// <summary>
    /// Left: 128 - 20 = 108 pixels, so x = -3.1 (103) is inside and -3.4 (113) outside. Right: 128
    /// - 10 = 118, between 3.4 (113) and 3.7 (123). Vertically the offset of 12 counts too: at the
    /// top 96 - 30 = 66 lies between 50 + 12 and 60 + 12, and at the bottom -(96 - 5) = -91 lies
    /// between -100 + 12 and -106 + 12.
    /// </summary>
    [Theory]
    [InlineData(1f, 0f, 5f, "in")]
    // The projection of a point behind the camera is within the window.
    [InlineData(1f, 0f, -5f, "out")]
    // The margins are relative to half of the window, which is 128 x 96 pixels. At this distance, one unit is 166 / 5 pixels.
    [InlineData(-3.1f, 0f, 5f, "in")]
    [InlineData(-3.4f, 0f, 5f, "out")]
    [InlineData(3.4f, 0f, 5f, "in")]
    [InlineData(3.7f, 0f, 5f, "out")]
    [InlineData(0f, 1.5f, 5f, "in")]
    [InlineData(0f, 1.8f, 5f, "out")]
    [InlineData(0f, -3f, 5f, "in")]
    [InlineData(0f, -3.2f, 5f, "out")]
    public void ANamePlateIsShownWithinTheMarginsBeforeTheCamera(float x, float y, float z, string state)
    {
        AddInfo();
        figure.transform.position = new(x, y, z);
        Assert.Equal(state, State());
    }

    [Fact]
    public void FogHidesNames()
    {
        var fog = new FogTextureData();
        // Both arrays have one entry for each cell of the 16 x 16 grid.
        fog.InitFogData(60, -8f, -8f, 16f, 16f, 16, 16, 0.6f, [.. Enumerable.Repeat((byte)60, 256)], new byte[256]);
        UIHeadInfoComp info = AddInfo(fog);
        // The figure is within the margins and in front of the camera, so the fog alone accounts
        // for "out".
        Assert.Equal("out", State());
        fog.OpenFogByPosition(figure.transform.position, 3f);
        Assert.Equal("in", State());
        // Disabling the component hides the plate with the same animation, and enabling it has to
        // evaluate the visibility again, although the figure has not moved.
        info.enabled = false;
        Assert.Equal("out", State());
        info.enabled = true;
        Assert.Equal("in", State());
    }

    [Fact]
    public void NamesComeBackWithTheirScreen()
    {
        AddInfo();
        Assert.Equal("in", State());
        // No frame runs between the two calls, so the component cannot rely on an update to notice
        // that the screen was gone.
        canvas.sceneObject.SetActive(false);
        canvas.sceneObject.SetActive(true);
        Assert.Equal("in", State());

        // A name plate that has left the view in the meantime disappears without an animation.
        canvas.sceneObject.SetActive(false);
        Frame.Run(0.01);
        figure.transform.position = new(1f, 0f, -5f);
        canvas.sceneObject.SetActive(true);
        Assert.Equal("out", State());
        // A normalizedTime of 1 or more means that the clip is at its end, so the plate is not
        // seen fading out at a place it has left.
        Assert.True(plate.GetComponent<Animator>()!.GetCurrentState(0).normalizedTime >= 1f);
    }

    /// <summary>Both are set up after the rider has mounted.</summary>
    [Fact]
    public void AHorseAndItsRiderHavePlatesOfTheirOwn()
    {
        SceneObject rider = new("rider");
        rider.transform.SetParent(figure.transform, worldPositionStays: false);
        rider.AddComponent<UIHeadInfoComp>();
        rider.AddComponent<BloodBarHelper>();
        BloodBarHelper bars = figure.AddComponent<BloodBarHelper>();
        // The rider comes first, so a head marker may already exist below the figure when the
        // figure itself is set up. The figure must not take the rider's marker for its own.
        foreach (SceneObject one in (SceneObject[])[rider, figure])
        {
            one.AddComponent<Animator>();
            one.AddComponent<BoxCollider>();
            one.SetGameObjectScaleAndUIHead(Vector3.one, 0f);
        }
        AddInfo().UIHeadInfoPosOffeset = 0f;
        // Raises the rider by one unit, so that its marker and that of the figure are at different
        // heights and a mix-up shows.
        rider.transform.localPosition = Vector3.up;
        Vector3 head = figure.transform.position + Vector3.up;
        Frame.Run(0.016);
        AssertAt(Seen(head));
        Assert.Equal(head, bars.GetBone("ui_head")!.position);
    }

    [Fact]
    public void BarsFollowBones()
    {
        BloodBarHelper helper = figure.AddComponent<BloodBarHelper>();
        SceneObject lost = Add<Image>(0f, 0f, 5f, 5f).sceneObject;
        // Two elements share one bone, and this one is destroyed later while still registered. The
        // other has to keep following.
        helper.AddFollow("hand", lost);
        helper.AddFollow("hand", plate.sceneObject);
        Frame.Run(0.01);
        AssertAt(default);
        // The bone does not exist yet, so the plate stays where it was. The helper has to look
        // again in later frames, as the hand is added next.
        Assert.Null(helper.GetBone("hand"));
        SceneObject hand = new("hand");
        hand.transform.SetParent(figure.transform, false);
        hand.transform.localPosition = new(0.3f, 0.2f, 0f);
        Engine.Object.Destroy(lost);
        Frame.Run(0.01);
        AssertAt(Seen(hand.transform.position));
        // Another scene has another camera.
        Engine.Object.Destroy(eye.sceneObject);
        eye = NewEye();
        // Shifts the projection by 0.5 * 166 / 5 = 16.6 pixels, so a helper that keeps using the
        // destroyed camera or its last position fails.
        eye.transform.position = new(0.5f, 0f, 0f);
        Frame.Run(0.01);
        AssertAt(Seen(hand.transform.position));
        // A point behind the camera is outside of the screen.
        figure.transform.position = new(0f, 0f, -5f);
        Frame.Run(0.01);
        Assert.True(plate.anchoredPosition.magnitude > 1000f);
        helper.RemoveFollow("hand", plate.sceneObject);
        // After RemoveFollow, a position set from outside has to survive the next frame.
        plate.anchoredPosition = new(7f, 7f);
        Frame.Run(0.01);
        AssertAt(new(7f, 7f));
    }

    /// <summary>For example, a character transforms or mounts a horse, and its previous model is kept.</summary>
    [Fact]
    public void TheyFollowTheModelThatIsShown()
    {
        SceneObject[] models = [new("man"), new("bear")];
        foreach (SceneObject model in models)
        {
            model.transform.SetParent(figure.transform, worldPositionStays: false);
            SceneObject head = new("ui_head");
            head.transform.SetParent(model.transform, worldPositionStays: false);
            // The name lengths give different heights, 0.3 for "man" and 0.4 for "bear". The
            // difference is about 3.3 pixels, enough to tell which head is followed.
            head.transform.localPosition = new(0f, model.name.Length * 0.1f, 0f);
        }
        BloodBarHelper bar = figure.AddComponent<BloodBarHelper>();
        RectTransform health = Add<Image>(0f, 0f, 5f, 5f).rectTransform;
        bar.AddFollow("ui_head", health.sceneObject);
        AddInfo();
        foreach (SceneObject shown in models)
        {
            foreach (SceneObject model in models)
                model.SetActive(model == shown);
            Frame.Run(0.016);
            Vector2 head = Seen(shown.transform.GetChild(0).position);
            AssertAt(head + new Vector2(0f, 12f));
            // The bar follows the same marker but has no height offset.
            Assert.Equal(head.y, health.anchoredPosition.y, 0.05f);
        }
    }

    /// <summary>Moves its object late in the frame, like the modes of the camera manager.</summary>
    [UpdateOrder(UpdateOrderAttribute.CameraManager)]
    sealed class Mover : Component
    {
        /// <summary>
        /// Lets a test check that LateUpdate ran as often as expected.
        /// </summary>
        internal int Steps { get; private set; }

        public override void LateUpdate()
        {
            Steps++;
            transform.position += new Vector3(0.05f, 0f, 0f);
        }
    }
}
