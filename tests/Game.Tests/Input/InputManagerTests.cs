using Engine;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using VoskEngine;

namespace GameTests;

public sealed class InputManagerTests : UITest
{
    readonly List<string> events = [];

    public InputManagerTests()
    {
        Assert.Same(ResourceManager.Instance, ResourceManager.Instance);
        InputManager.AddMouseListener(
            1,
            0,
            (id, button, elements, position, point, target, phase) => events.Add($"{id} {button} {phase} {elements.Length}")
        );
        InputManager.AddTouchListener(2, (id, touches) => events.Add($"touch {id} {touches.Length}"));
        InputManager.AddKeyListener(
            3,
            (int)KeyCode.K,
            (id, key, phase, isHeld) => events.Add($"key {id} {key} {phase} {isHeld}")
        );
        InputManager.AddMouseScrollListener(4, (id, notches) => events.Add($"wheel {id} {notches}"));
    }

    public override void Dispose()
    {
        InputManager.RemoveMouseListener(1);
        InputManager.RemoveTouchListener(2);
        InputManager.RemoveKeyListener(3);
        InputManager.RemoveMouseScrollListener(4);
        base.Dispose();
    }

    [Fact]
    public void ClickReportsPressAndReleaseAtAnyFrameRate()
    {
        Add<Image>(0f, 0f, 50f, 50f);
        InputSimulator.Point(Width / 2, Height / 2);
        InputSimulator.Press();
        InputSimulator.Wait(1);
        InputManager.CheckKey();
        InputSimulator.Release();
        AssertEvents("1 0 0 1", "1 0 1 1", "1 0 1 1", "1 0 3 1");
        for (int i = 0; i < 2; i++)
            InputSimulator.Do(() => InputEvents.MouseButton(0, true), () => InputEvents.MouseButton(0, false));
        InputSimulator.Wait(4);
        AssertEvents("1 0 0 1", "1 0 3 1", "1 0 0 1", "1 0 3 1");
    }

    [Fact]
    public void ClickThatClosesPanelDoesNotReachWorld()
    {
        Button panel = Add<Image>(0f, 0f, 50f, 50f).sceneObject.AddComponent<Button>();
        panel.onClick.AddListener(() => panel.sceneObject.SetActive(false));
        InputSimulator.Click(Width / 2, Height / 2);
        AssertEvents("1 0 0 1", "1 0 3 1");
        InputSimulator.Click(Width / 2, Height / 2);
        AssertEvents("1 0 0 0", "1 0 3 0");
    }

    /// <summary>
    /// A press can close the panel under the pointer, for example an open dropdown. The release must then not affect the world,
    /// unless the pointer was dragged.
    /// </summary>
    [Fact]
    public void PressThatClosesPanelBelongsToItUntilDragged()
    {
        UITrigger panel = Add<Image>(0f, 0f, 50f, 50f).sceneObject.AddComponent<UITrigger>();
        panel.onPointerDown.AddListener(_ => panel.sceneObject.SetActive(false));
        InputSimulator.Point(Width / 2, Height / 2);
        InputSimulator.Press();
        InputSimulator.Wait(1);
        InputSimulator.Release();
        AssertEvents("1 0 0 1", "1 0 1 1", "1 0 3 1");
        panel.sceneObject.SetActive(true);
        InputSimulator.Wait(1);
        InputSimulator.Press();
        InputSimulator.Point(Width / 2 + 40, Height / 2);
        InputSimulator.Release();
        AssertEvents("1 0 0 1", "1 0 1 0", "1 0 3 0");
        InputSimulator.Click(Width / 2, Height / 2);
        AssertEvents("1 0 0 0", "1 0 3 0");
    }

    [Fact]
    public void TwoFingersAreReportedAsTouches()
    {
        InputEvents.HasTouchScreen = true;
        InputSimulator.Do(() => InputEvents.FingerDown(1, new(5f, 5f)), () => InputEvents.FingerDown(2, new(9f, 5f)));
        InputSimulator.Do(() => InputEvents.FingerUp(2));
        AssertEvents("touch 2 2", "1 0 1 0");
        InputSimulator.Do(() => InputEvents.FingerUp(1));
        InputSimulator.Wait(2);
        AssertEvents("1 0 3 0");
    }

    [Fact]
    public void KeysAndMouseWheelAreReported()
    {
        InputSimulator.Do(() => InputEvents.Key(KeyCode.K, true));
        InputSimulator.Wait(1);
        InputSimulator.Do(() => InputEvents.Key(KeyCode.K, false));
        AssertEvents("key 3 107 0 1", "key 3 107 1 1", "key 3 107 3 0");
        InputEvents.HasTouchScreen = true;
        InputSimulator.Scroll(2f);
        AssertEvents("wheel 4 2");
    }

    [Fact]
    public void KeyTapIsReportedUnlessTextInputIsActive()
    {
        InputSimulator.Type(KeyCode.K);
        InputSimulator.Wait(2);
        AssertEvents("key 3 107 0 1", "key 3 107 3 0");
        TextInput.Begin(default);
        InputSimulator.Do(() => InputEvents.Key(KeyCode.K, true));
        InputSimulator.Do(() => InputEvents.Key(KeyCode.K, false));
        TextInput.End();
        AssertEvents();
    }

    void AssertEvents(params string[] expected)
    {
        Assert.Equal(expected, events);
        events.Clear();
    }
}
