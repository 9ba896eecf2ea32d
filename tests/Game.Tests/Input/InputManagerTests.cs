using Engine;
using Engine.Platform;
using Engine.UI;
using EngineTests;
using VoskEngine;

namespace GameTests;

public sealed class InputManagerTests : UITest
{
    readonly List<string> heard = [];

    public InputManagerTests()
    {
        Assert.Same(ResourceManager.Instance, ResourceManager.Instance);
        InputManager.AddMouseListener(
            1,
            0,
            (id, button, elements, place, point, target, phase) => heard.Add($"{id} {button} {phase} {elements.Length}")
        );
        InputManager.AddTouchListener(2, (id, touches) => heard.Add($"touch {id} {touches.Length}"));
        InputManager.AddKeyListener(3, (int)KeyCode.K, (id, key, phase, held) => heard.Add($"key {id} {key} {phase} {held}"));
        InputManager.AddMouseScrollListener(4, (id, notches) => heard.Add($"wheel {id} {notches}"));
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
    public void AClickHasABeginningAndAnEndAtAnyFrameRate()
    {
        Add<Image>(0f, 0f, 50f, 50f);
        Person.Point(Width / 2, Height / 2);
        Person.Press();
        Person.Wait(1);
        InputManager.CheckKey();
        Person.LetGo();
        Heard("1 0 0 1", "1 0 1 1", "1 0 1 1", "1 0 3 1");
        for (int i = 0; i < 2; i++)
            Person.Do(() => InputEvents.MouseButton(0, true), () => InputEvents.MouseButton(0, false));
        Person.Wait(4);
        Heard("1 0 0 1", "1 0 3 1", "1 0 0 1", "1 0 3 1");
    }

    [Fact]
    public void AClickThatClosesAPanelIsNoneOnTheWorldBehindIt()
    {
        Button panel = Add<Image>(0f, 0f, 50f, 50f).sceneObject.AddComponent<Button>();
        panel.onClick.AddListener(() => panel.sceneObject.SetActive(false));
        Person.Click(Width / 2, Height / 2);
        Heard("1 0 0 1", "1 0 3 1");
        Person.Click(Width / 2, Height / 2);
        Heard("1 0 0 0", "1 0 3 0");
    }

    /// <summary>
    /// For example, a press next to an open dropdown closes it. The end of this click must not affect the world.
    /// </summary>
    [Fact]
    public void APressThatClosesAPanelBelongsToItUntilItIsDraggedAway()
    {
        UITrigger panel = Add<Image>(0f, 0f, 50f, 50f).sceneObject.AddComponent<UITrigger>();
        panel.onPointerDown.AddListener(_ => panel.sceneObject.SetActive(false));
        Person.Point(Width / 2, Height / 2);
        Person.Press();
        Person.Wait(1);
        Person.LetGo();
        Heard("1 0 0 1", "1 0 1 1", "1 0 3 1");
        panel.sceneObject.SetActive(true);
        Person.Wait(1);
        Person.Press();
        Person.Point(Width / 2 + 40, Height / 2);
        Person.LetGo();
        Heard("1 0 0 1", "1 0 1 0", "1 0 3 0");
        Person.Click(Width / 2, Height / 2);
        Heard("1 0 0 0", "1 0 3 0");
    }

    [Fact]
    public void TwoFingersGoToThoseWhoListenToTouches()
    {
        InputEvents.HasTouchScreen = true;
        Person.Do(() => InputEvents.FingerDown(1, new(5f, 5f)), () => InputEvents.FingerDown(2, new(9f, 5f)));
        Person.Do(() => InputEvents.FingerUp(2));
        Heard("touch 2 2", "1 0 1 0");
        Person.Do(() => InputEvents.FingerUp(1));
        Person.Wait(2);
        Heard("1 0 3 0");
    }

    [Fact]
    public void KeysAndTheWheelAreHeard()
    {
        Person.Do(() => InputEvents.Key(KeyCode.K, true));
        Person.Wait(1);
        Person.Do(() => InputEvents.Key(KeyCode.K, false));
        Heard("key 3 107 0 1", "key 3 107 1 1", "key 3 107 3 0");
        InputEvents.HasTouchScreen = true;
        Person.Turn(2f);
        Heard("wheel 4 2");
    }

    [Fact]
    public void AKeyThatIsTappedWithinAFrameComesUpAndTypingIsNotHeard()
    {
        Person.Type(KeyCode.K);
        Person.Wait(2);
        Heard("key 3 107 0 1", "key 3 107 3 0");
        TextInput.Begin(default);
        Person.Do(() => InputEvents.Key(KeyCode.K, true));
        Person.Do(() => InputEvents.Key(KeyCode.K, false));
        TextInput.End();
        Heard();
    }

    void Heard(params string[] expected)
    {
        Assert.Equal(expected, heard);
        heard.Clear();
    }
}
