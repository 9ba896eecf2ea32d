/*
 * Checks how buttons and other controls turn pointer, keyboard and camera changes into states,
 * colors, clicks and selection. Input goes through `InputSimulator`, whose window coordinates
 * start at the lower left corner, so an element at (0, 0) on the canvas is at (128, 96). Colors
 * fade over several frames, so state checks first wait for the fade to end. Clicks are counted by
 * listeners, and the count carries over between the steps of a test.
 */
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
    public void ButtonShowsStateColorsAndReceivesClicks()
    {
        Image image = Add<Image>(0f, 0f, 80f, 40f);
        Button button = image.sceneObject.AddComponent<Button>();
        // Each state has a different color, so that a pixel alone tells which state is shown. The
        // disabled color is fully transparent and lets the background through.
        button.colors = new()
        {
            highlighted = Color.yellow,
            pressed = Color.red,
            disabled = Color.gray with { a = 0f },
            selected = Color.green,
        };
        int clicks = 0;
        button.onClick.AddListener(() => clicks++);
        InputSimulator.Point(128f, 96f);
        AssertState(ControlState.Highlighted, Color.yellow);
        // The pointer stays where it is, so the button must find out that it is highlighted
        // without a new pointer movement.
        button.sceneObject.SetActive(false);
        button.sceneObject.SetActive(true);
        AssertState(ControlState.Highlighted, Color.yellow);
        InputSimulator.Press();
        AssertState(ControlState.Pressed, Color.red);
        InputSimulator.Release();
        Assert.Equal(1, clicks);
        InputSimulator.Point(10f, 10f);
        // The press has also selected the button, which becomes visible once the pointer leaves
        // it.
        AssertState(ControlState.Selected, Color.green);
        // The key is held, which does not repeat the click.
        InputSimulator.Do(() => InputEvents.Key(KeyCode.Return, true));
        InputSimulator.Do(() => InputEvents.Key(KeyCode.Return, true));
        InputSimulator.Type(KeyCode.Return);
        Assert.Equal(2, clicks);
        // Button 1 is not the primary button and must not trigger a click.
        InputSimulator.Click(128f, 96f, button: 1);
        Assert.Equal(2, clicks);

        // Color changes fade and do not rebuild the mesh.
        int meshVersion = image.MeshVersion;
        CanvasGroup group = canvas.sceneObject.AddComponent<CanvasGroup>();
        // A group on the canvas object disables the controls below it, without a change to the
        // button itself.
        group.interactable = false;
        InputSimulator.Wait(3);
        // After 3 frames the alpha is on its way from 1 to 0. A value at either end would mean
        // that the color jumped or did not change.
        Assert.InRange(image.Tint.a, 0.1f, 0.9f);
        AssertState(ControlState.Disabled, button.colors.disabled);
        Assert.Equal(meshVersion, image.MeshVersion);
        InputSimulator.Click(128f, 96f);
        Assert.Equal(2, clicks);

        void AssertState(ControlState state, Color shade)
        {
            // Must exceed the duration of the fade, because the tint is compared exactly.
            InputSimulator.Wait(12);
            Assert.Equal(state, button.state);
            Assert.Equal(shade, image.Tint);
            // An alpha of 0 shows the background color instead of the tint. Red and green are
            // enough to tell the states apart.
            Color expected = shade.a == 0f ? new Color(0.12f, 0.14f, 0.2f) : shade;
            Color actual = PixelOf(DrawFrame(), 128, 96);
            Assert.True(
                MathF.Abs(expected.g - actual.g) < 0.02f && MathF.Abs(expected.r - actual.r) < 0.02f,
                $"{state} is {actual}"
            );
        }
    }

    [Fact]
    public void ControlColorsGraphicAddedLater()
    {
        Button button = Add<Button>(0f, 0f, 80f, 40f);
        button.interactable = false;
        // The button has no graphic when it is disabled, so it has to apply its current state
        // color when one appears.
        Image image = button.sceneObject.AddComponent<Image>();
        InputSimulator.Wait(12);
        Assert.Equal(button.colors.disabled, image.Tint);
    }

    [Fact]
    public void ControlAppliesChangedColors()
    {
        Button button = Add<Image>(0f, 0f, 80f, 40f).sceneObject.AddComponent<Button>();
        // Changes the existing color object in place, so no setter of the button runs. The next
        // frame must show the color anyway, without a fade.
        button.colors.normal = Color.red;
        RenderTexture frame = DrawFrame();
        Assert.Equal(Color.red, PixelOf(frame, 128, 96));
        Image other = Add<Image>(0f, 60f, 80f, 40f);
        button.targetGraphic = other;
        frame = DrawFrame();
        // The previous target gets its own white back, and the new one at y = 96 + 60 = 156 takes
        // over the state color.
        Assert.Equal((Color.white, Color.red), (PixelOf(frame, 128, 96), PixelOf(frame, 128, 156)));
        button.colors = new() { normal = Color.green };
        Assert.Equal(Color.green, PixelOf(DrawFrame(), 128, 156));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void HidingScreenDeselectsControl(bool deactivatesObject)
    {
        Button button = Add<Button>(0f, 0f, 80f, 40f);
        int clicks = 0;
        button.onClick.AddListener(() => clicks++);
        button.Select();
        SetVisible(false);
        // The key is pressed while the button is hidden and again after it is back. Neither may
        // click, since hiding the screen has ended the selection for good.
        InputSimulator.Type(KeyCode.Return);
        SetVisible(true);
        Assert.Equal(ControlState.Normal, button.state);
        InputSimulator.Type(KeyCode.Return);
        Assert.Equal(0, clicks);

        void SetVisible(bool isVisible)
        {
            // Both ways of hiding a screen must have the same effect on the selection.
            if (deactivatesObject)
                canvas.sceneObject.SetActive(isVisible);
            else
                canvas.enabled = isVisible;
        }
    }

    [Fact]
    public void ArrowKeysSelectNearestControlInDirection()
    {
        Selectable center = Add<Selectable>(0f, 0f, 20f, 20f),
            right = Add<Selectable>(50f, 5f, 20f, 20f),
            farRight = Add<Selectable>(90f, 0f, 20f, 20f),
            above = Add<Selectable>(10f, 40f, 20f, 20f);
        // Directions refer to the screen, so a control that is turned upside down still goes right
        // for the right arrow.
        center.transform.localRotation = Quaternion.Euler(0f, 0f, 180f);
        center.Select();
        InputSimulator.Type(KeyCode.RightArrow);
        Assert.Equal(right.sceneObject, EventSystem.current.selected);
        right.interactable = false;
        InputSimulator.Type(KeyCode.LeftArrow, KeyCode.RightArrow);
        Assert.Equal(farRight.sceneObject, EventSystem.current.selected);
        center.Select();
        // There is nothing above the upper control, so the second key press keeps the selection.
        InputSimulator.Type(KeyCode.UpArrow, KeyCode.UpArrow);
        Assert.Equal(above.sceneObject, EventSystem.current.selected);
    }

    [Theory]
    [InlineData(CanvasMode.Camera)]
    [InlineData(CanvasMode.World)]
    public void ControlsOnCameraCanvasReceiveInput(CanvasMode mode)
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
        // The list is 200 high and the view 60: an offset of -70 puts its upper edge at -70 + 100
        // = 30, the upper edge of the view.
        Image list = Add<Image>(0f, -70f, 60f, 200f, view);
        view.content = list.rectTransform;
        int clicks = 0;
        Button entry = list.sceneObject.AddComponent<Button>();
        entry.onClick.AddListener(() => clicks++);
        InputSimulator.Wait(2);
        InputSimulator.Click(168f, 116f);
        Assert.Equal(1, clicks);
        InputSimulator.Drag(168f, 100f, 168f, 130f);
        // Moving up by 30 pixels takes the list from -70 to about -40. The range leaves room for
        // the distance that passes before a drag begins. The release afterwards ends the drag and
        // does not count as a click.
        Assert.InRange(list.rectTransform.anchoredPosition.y, -50f, -38f);
        InputSimulator.Release();
        Assert.Equal(1, clicks);

        // The pointer does not move while the camera turns away.
        InputSimulator.Wait(60);
        Assert.Equal(ControlState.Highlighted, entry.state);
        camera.transform.rotation = Quaternion.Euler(0f, 90f, 0f);
        InputSimulator.Wait(2);
        // A camera canvas turns with its camera and stays below the pointer, while a world canvas
        // is left behind. The hovered element must be updated although the pointer is still.
        Assert.Equal(mode == CanvasMode.Camera, entry.state == ControlState.Highlighted);
    }
}
