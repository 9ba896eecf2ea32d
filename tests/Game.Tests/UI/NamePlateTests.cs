using Engine;
using Engine.Animation;
using Engine.UI;
using VoskEngine;
using VoskPallad;

namespace GameTests.UI;

/// <summary>Tests elements that follow characters. The main camera looks along +z from the origin.</summary>
public sealed class NamePlateTests : UITest
{
    Camera mainCamera;
    readonly SceneObject character;
    readonly RectTransform plate;

    public NamePlateTests()
    {
        mainCamera = CreateMainCamera();
        character = new("figure");
        Camera screens = new SceneObject("UICamera") { tag = "UICamera" }.AddComponent<Camera>();
        screens.transform.position = new(0f, -1000f, 0f);
        screens.orthographic = true;
        canvas.renderMode = CanvasMode.Camera;
        character.transform.position = new(1f, 0f, 5f);
        plate = Add<Image>(0f, 0f, 30f, 10f).rectTransform;
    }

    static Camera CreateMainCamera() => new SceneObject("eye") { tag = "MainCamera" }.AddComponent<Camera>();

    /// <summary>Returns the position of a point of the scene on the canvas, relative to the center of the window.</summary>
    Vector2 ProjectToCanvas(Vector3 point)
    {
        Vector3 screenPoint = mainCamera.WorldToScreenPoint(point);
        return new(screenPoint.x - Width / 2f, screenPoint.y - Height / 2f);
    }

    void AssertPlatePosition(Vector2 expected) =>
        Assert.True((plate.anchoredPosition - expected).magnitude < 0.05f, $"{plate.anchoredPosition} is not {expected}");

    UIHeadInfoComp AddInfo(FogTextureData? fog = null)
    {
        static State CreateState(string name) => new() { name = name, motion = new AnimationClip() };
        plate.sceneObject.AddComponent<Animator>().controller = new AnimatorController
        {
            layers = [new() { machine = new() { states = [CreateState("hidden"), CreateState("in"), CreateState("out")] } }],
        };
        UIHeadInfoComp info = character.AddComponent<UIHeadInfoComp>();
        info.SetParam("Ada", plate, 12f, "in", "out", [20f, 10f, 30f, 5f], fog);
        return info;
    }

    string RunAndGetState()
    {
        // A requested animation starts in the next frame.
        Frame.Run(0.01);
        Frame.Run(0.01);
        AnimatorStateInfo currentState = plate.GetComponent<Animator>()!.GetCurrentState(0);
        return ((string[])["hidden", "in", "out"]).Single(name => currentState.IsName(name));
    }

    /// <summary>
    /// Name plates can be in a separate container with another position and scale, for example because it leaves a margin free or
    /// a player has reduced its size.
    /// </summary>
    [Fact]
    public void NamePlateCanBeInSeparateContainer()
    {
        RectTransform layer = Add<EmptyRaycast>(30f, 10f, 180f, 160f).rectTransform;
        layer.localScale = new(0.8f, 0.8f, 1f);
        plate.SetParent(layer, worldPositionStays: false);
        AddInfo().UIHeadInfoPosOffeset = 0f;
        Frame.Run(0.016);
        Vector3 offset =
            canvas.worldCamera!.WorldToScreenPoint(plate.position) - mainCamera.WorldToScreenPoint(character.transform.position);
        Assert.True(new Vector2(offset.x, offset.y).magnitude < 0.05f, $"{offset}");
    }

    [Fact]
    public void NamePlateStaysAboveHeadInEveryFrame()
    {
        AddInfo();
        // The head marker is added later, together with the model.
        Frame.Run(0.016);
        AssertPlatePosition(ProjectToCanvas(character.transform.position) + new Vector2(0f, 12f));
        SceneObject head = new("ui_head");
        head.transform.SetParent(character.transform, false);
        head.transform.localPosition = new(0f, 0.5f, 0f);
        Mover mover = mainCamera.sceneObject.AddComponent<Mover>();
        for (int i = 0; i < 5; i++)
        {
            character.transform.position += new Vector3(0.013f, 0.004f, 0.02f);
            Frame.Run(0.016);
            AssertPlatePosition(ProjectToCanvas(head.transform.position) + new Vector2(0f, 12f));
        }
        Assert.Equal(5, mover.Steps);

        SceneObject horse = new("horse");
        character.AddComponent<PositionBindHelper>().SetBindData(horse.transform, (int)BindType.Position);
        horse.AddComponent<Mover>();
        horse.transform.position = new(0f, 0f, 6f);
        Frame.Run(0.016);
        AssertPlatePosition(ProjectToCanvas(head.transform.position) + new Vector2(0f, 12f));

        Engine.Object.Instantiate(character).transform.position = new(0f, 0f, 5f);
        Frame.Run(0.016);
        AssertPlatePosition(ProjectToCanvas(head.transform.position) + new Vector2(0f, 12f));
    }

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
    public void NamePlateIsShownWithinMarginsInFrontOfCamera(float x, float y, float z, string state)
    {
        AddInfo();
        character.transform.position = new(x, y, z);
        Assert.Equal(state, RunAndGetState());
    }

    [Fact]
    public void FogHidesNamePlates()
    {
        var fog = new FogTextureData();
        fog.InitFogData(60, -8f, -8f, 16f, 16f, 16, 16, 0.6f, [.. Enumerable.Repeat((byte)60, 256)], new byte[256]);
        UIHeadInfoComp info = AddInfo(fog);
        Assert.Equal("out", RunAndGetState());
        fog.OpenFogByPosition(character.transform.position, 3f);
        Assert.Equal("in", RunAndGetState());
        info.enabled = false;
        Assert.Equal("out", RunAndGetState());
        info.enabled = true;
        Assert.Equal("in", RunAndGetState());
    }

    [Fact]
    public void NamePlatesReappearWithTheirScreen()
    {
        AddInfo();
        Assert.Equal("in", RunAndGetState());
        canvas.sceneObject.SetActive(false);
        canvas.sceneObject.SetActive(true);
        Assert.Equal("in", RunAndGetState());

        // A name plate that has left the view in the meantime disappears without an animation.
        canvas.sceneObject.SetActive(false);
        Frame.Run(0.01);
        character.transform.position = new(1f, 0f, -5f);
        canvas.sceneObject.SetActive(true);
        Assert.Equal("out", RunAndGetState());
        Assert.True(plate.GetComponent<Animator>()!.GetCurrentState(0).normalizedTime >= 1f);
    }

    /// <summary>The name plates of a horse and its rider are set up after the rider has mounted.</summary>
    [Fact]
    public void HorseAndRiderHaveSeparateNamePlates()
    {
        SceneObject rider = new("rider");
        rider.transform.SetParent(character.transform, worldPositionStays: false);
        rider.AddComponent<UIHeadInfoComp>();
        rider.AddComponent<BloodBarHelper>();
        BloodBarHelper bars = character.AddComponent<BloodBarHelper>();
        foreach (SceneObject sceneObject in (SceneObject[])[rider, character])
        {
            sceneObject.AddComponent<Animator>();
            sceneObject.AddComponent<BoxCollider>();
            sceneObject.SetGameObjectScaleAndUIHead(Vector3.one, 0f);
        }
        AddInfo().UIHeadInfoPosOffeset = 0f;
        rider.transform.localPosition = Vector3.up;
        Vector3 head = character.transform.position + Vector3.up;
        Frame.Run(0.016);
        AssertPlatePosition(ProjectToCanvas(head));
        Assert.Equal(head, bars.GetBone("ui_head")!.position);
    }

    [Fact]
    public void HealthBarFollowsBone()
    {
        BloodBarHelper helper = character.AddComponent<BloodBarHelper>();
        SceneObject destroyedElement = Add<Image>(0f, 0f, 5f, 5f).sceneObject;
        helper.AddFollow("hand", destroyedElement);
        helper.AddFollow("hand", plate.sceneObject);
        Frame.Run(0.01);
        AssertPlatePosition(default);
        Assert.Null(helper.GetBone("hand"));
        SceneObject hand = new("hand");
        hand.transform.SetParent(character.transform, false);
        hand.transform.localPosition = new(0.3f, 0.2f, 0f);
        Engine.Object.Destroy(destroyedElement);
        Frame.Run(0.01);
        AssertPlatePosition(ProjectToCanvas(hand.transform.position));
        // Another scene has another camera.
        Engine.Object.Destroy(mainCamera.sceneObject);
        mainCamera = CreateMainCamera();
        mainCamera.transform.position = new(0.5f, 0f, 0f);
        Frame.Run(0.01);
        AssertPlatePosition(ProjectToCanvas(hand.transform.position));
        // A point behind the camera is outside of the screen.
        character.transform.position = new(0f, 0f, -5f);
        Frame.Run(0.01);
        Assert.True(plate.anchoredPosition.magnitude > 1000f);
        helper.RemoveFollow("hand", plate.sceneObject);
        plate.anchoredPosition = new(7f, 7f);
        Frame.Run(0.01);
        AssertPlatePosition(new(7f, 7f));
    }

    /// <summary>
    /// A character can have several models, of which only one is visible. For example, a character transforms or mounts a horse,
    /// and its previous model is kept.
    /// </summary>
    [Fact]
    public void NamePlateFollowsVisibleModel()
    {
        SceneObject[] models = [new("man"), new("bear")];
        foreach (SceneObject model in models)
        {
            model.transform.SetParent(character.transform, worldPositionStays: false);
            SceneObject head = new("ui_head");
            head.transform.SetParent(model.transform, worldPositionStays: false);
            head.transform.localPosition = new(0f, model.name.Length * 0.1f, 0f);
        }
        BloodBarHelper bar = character.AddComponent<BloodBarHelper>();
        RectTransform health = Add<Image>(0f, 0f, 5f, 5f).rectTransform;
        bar.AddFollow("ui_head", health.sceneObject);
        AddInfo();
        foreach (SceneObject visibleModel in models)
        {
            foreach (SceneObject model in models)
                model.SetActive(model == visibleModel);
            Frame.Run(0.016);
            Vector2 head = ProjectToCanvas(visibleModel.transform.GetChild(0).position);
            AssertPlatePosition(head + new Vector2(0f, 12f));
            Assert.Equal(head.y, health.anchoredPosition.y, 0.05f);
        }
    }

    /// <summary>Moves its object late in the frame, like the modes of the camera manager.</summary>
    [UpdateOrder(UpdateOrderAttribute.CameraManager)]
    sealed class Mover : Component
    {
        internal int Steps { get; private set; }

        public override void LateUpdate()
        {
            Steps++;
            transform.position += new Vector3(0.05f, 0f, 0f);
        }
    }
}
