using Engine;
using Engine.Events;
using Engine.Platform;
using Engine.Rendering;
using Engine.UI;
using EngineTests;
using EngineTests.UI;

namespace UITests;

public sealed class ControlTests : UITest
{
    [Fact]
    public void AButtonShowsItsStateAndIsClicked()
    {
        Image image = Add<Image>(0f, 0f, 80f, 40f);
        Button button = image.sceneObject.AddComponent<Button>();
        button.colors = new()
        {
            highlighted = Color.yellow,
            pressed = Color.red,
            disabled = Color.gray with { a = 0f },
            selected = Color.green,
        };
        int clicks = 0;
        button.onClick.AddListener(() => clicks++);
        Person.Point(128f, 96f);
        Shows(ControlState.Highlighted, Color.yellow);
        button.sceneObject.SetActive(false);
        button.sceneObject.SetActive(true);
        Shows(ControlState.Highlighted, Color.yellow);
        Person.Press();
        Shows(ControlState.Pressed, Color.red);
        Person.LetGo();
        Assert.Equal(1, clicks);
        Person.Point(10f, 10f);
        Shows(ControlState.Selected, Color.green);
        // The key is held, which does not repeat the click.
        Person.Do(() => InputEvents.Key(KeyCode.Return, true));
        Person.Do(() => InputEvents.Key(KeyCode.Return, true));
        Person.Type(KeyCode.Return);
        Assert.Equal(2, clicks);
        Person.Click(128f, 96f, button: 1);
        Assert.Equal(2, clicks);

        // Color changes fade and do not rebuild the mesh.
        int meshes = image.MeshVersion;
        CanvasGroup group = canvas.sceneObject.AddComponent<CanvasGroup>();
        group.interactable = false;
        Person.Wait(3);
        Assert.InRange(image.Shade.a, 0.1f, 0.9f);
        Shows(ControlState.Disabled, button.colors.disabled);
        Assert.Equal(meshes, image.MeshVersion);
        Person.Click(128f, 96f);
        Assert.Equal(2, clicks);

        void Shows(ControlState state, Color shade)
        {
            Person.Wait(12);
            Assert.Equal(state, button.state);
            Assert.Equal(shade, image.Shade);
            Color expected = shade.a == 0f ? new Color(0.12f, 0.14f, 0.2f) : shade;
            Color shown = PixelOf(DrawFrame(), 128, 96);
            Assert.True(
                MathF.Abs(expected.g - shown.g) < 0.02f && MathF.Abs(expected.r - shown.r) < 0.02f,
                $"{state} is {shown}"
            );
        }
    }

    [Fact]
    public void AControlShowsItsStateByAnElementThatComesLater()
    {
        Button button = Add<Button>(0f, 0f, 80f, 40f);
        button.interactable = false;
        Image image = button.sceneObject.AddComponent<Image>();
        Person.Wait(12);
        Assert.Equal(button.colors.disabled, image.Shade);
    }

    [Fact]
    public void AControlTakesOnTheColoursThatItIsGiven()
    {
        Button button = Add<Image>(0f, 0f, 80f, 40f).sceneObject.AddComponent<Button>();
        button.colors.normal = Color.red;
        RenderTexture seen = DrawFrame();
        Assert.Equal(Color.red, PixelOf(seen, 128, 96));
        Image other = Add<Image>(0f, 60f, 80f, 40f);
        button.targetGraphic = other;
        seen = DrawFrame();
        Assert.Equal((Color.white, Color.red), (PixelOf(seen, 128, 96), PixelOf(seen, 128, 156)));
        button.colors = new() { normal = Color.green };
        Assert.Equal(Color.green, PixelOf(DrawFrame(), 128, 156));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AControlIsNotSelectedAnyMoreWhenItsScreenIsShownAgain(bool isWhole)
    {
        Button button = Add<Button>(0f, 0f, 80f, 40f);
        int clicks = 0;
        button.onClick.AddListener(() => clicks++);
        button.Select();
        Show(false);
        Person.Type(KeyCode.Return);
        Show(true);
        Assert.Equal(ControlState.Normal, button.state);
        Person.Type(KeyCode.Return);
        Assert.Equal(0, clicks);

        void Show(bool shown)
        {
            if (isWhole)
                canvas.sceneObject.SetActive(shown);
            else
                canvas.enabled = shown;
        }
    }

    [Fact]
    public void ArrowKeysGoToTheNearestControlInTheirDirection()
    {
        Selectable middle = Add<Selectable>(0f, 0f, 20f, 20f),
            right = Add<Selectable>(50f, 5f, 20f, 20f),
            far = Add<Selectable>(90f, 0f, 20f, 20f),
            above = Add<Selectable>(10f, 40f, 20f, 20f);
        middle.transform.localRotation = Quaternion.Euler(0f, 0f, 180f);
        middle.Select();
        Person.Type(KeyCode.RightArrow);
        Assert.Equal(right.sceneObject, EventSystem.current.selected);
        right.interactable = false;
        Person.Type(KeyCode.LeftArrow, KeyCode.RightArrow);
        Assert.Equal(far.sceneObject, EventSystem.current.selected);
        middle.Select();
        Person.Type(KeyCode.UpArrow, KeyCode.UpArrow);
        Assert.Equal(above.sceneObject, EventSystem.current.selected);
    }

    [Theory]
    [InlineData(CanvasMode.Camera)]
    [InlineData(CanvasMode.World)]
    public void ControlsBeforeACameraAnswerToo(CanvasMode mode)
    {
        Camera camera = new SceneObject("Eye").AddComponent<Camera>();
        (camera.orthographic, camera.orthographicSize) = (true, Height * 0.5f);
        (canvas.worldCamera, canvas.renderMode) = (camera, mode);
        if (mode == CanvasMode.World)
        {
            canvas.transform.SetPositionAndRotation(new(0f, 0f, 10f), Quaternion.identity);
            canvas.transform.localScale = Vector3.one;
        }
        ScrollView view = Add<Image>(40f, 20f, 60f, 60f).sceneObject.AddComponent<ScrollView>();
        Image list = Add<Image>(0f, -70f, 60f, 200f, view);
        view.content = list.rectTransform;
        int clicks = 0;
        Button entry = list.sceneObject.AddComponent<Button>();
        entry.onClick.AddListener(() => clicks++);
        Person.Wait(2);
        Person.Click(168f, 116f);
        Assert.Equal(1, clicks);
        Person.Pull(168f, 100f, 168f, 130f);
        Assert.InRange(list.rectTransform.anchoredPosition.y, -50f, -38f);
        Person.LetGo();
        Assert.Equal(1, clicks);

        // The pointer does not move while the camera turns away.
        Person.Wait(60);
        Assert.Equal(ControlState.Highlighted, entry.state);
        camera.transform.rotation = Quaternion.Euler(0f, 90f, 0f);
        Person.Wait(2);
        Assert.Equal(mode == CanvasMode.Camera, entry.state == ControlState.Highlighted);
    }
}
