/*
 * Feeds raw events to InputEvents and checks what Input reports for them in each frame. The state
 * is static, so it is reset before and after each test. Events count towards the current frame
 * until BeginFrame starts the next one. DescribeTouches and DescribeButton turn the state into
 * short strings, so that one comparison covers phase, position and movement together.
 */
using Engine;
using Engine.Platform;

namespace EngineTests.Devices;

public sealed class InputTests : IDisposable
{
    public InputTests()
    {
        // The mirrored touches depend on this size: the center of the screen is (500, 250).
        Screen.SetSize(1000, 500);
        ReleaseAll();
    }

    public void Dispose() => ReleaseAll();

    /// <summary>Releases all fingers, buttons and keys, and runs enough frames that no event remains.</summary>
    internal static void ReleaseAll()
    {
        for (int code = 0; code < 512; code++)
        {
            InputEvents.FingerUp(code);
            InputEvents.MouseButton(code, false);
            InputEvents.Key((KeyCode)code, false);
        }
        // One frame is not enough, since a finger that goes down and up within a frame reports its
        // end only in the next one, and the ended touch disappears a frame later.
        for (int i = 0; i < 3; i++)
            InputEvents.BeginFrame();
        // Some tests turn this off to simulate touches with the mouse.
        InputEvents.HasTouchScreen = true;
    }

    /// <summary>
    /// Formats each touch as id:phase(x,y;dx,dy) in whole pixels, for example "0:Moved(15,21;3,1)".
    /// </summary>
    static string DescribeTouches() =>
        string.Join(
            " ",
            Input.touches.Select(t =>
                $"{t.fingerId}:{t.phase}({t.position.x:0},{t.position.y:0};{t.deltaPosition.x:0},{t.deltaPosition.y:0})"
            )
        );

    /// <summary>
    /// "down " and "held " end with a space but "up" does not, so the expected strings contain
    /// trailing spaces.
    /// </summary>
    static string DescribeButton(int button = 0) =>
        (Input.GetMouseButtonDown(button) ? "down " : "")
        + (Input.GetMouseButton(button) ? "held " : "")
        + (Input.GetMouseButtonUp(button) ? "up" : "");

    [Fact]
    public void FingerHasOneTouchPerFrame()
    {
        InputEvents.FingerDown(3, new(10, 20));
        InputEvents.FingerMove(3, new(12, 20));
        // The device's finger 3 gets the touch id 0. A move in the frame of the first contact
        // keeps the phase Began but already counts as movement.
        Assert.Equal("0:Began(12,20;2,0)", DescribeTouches());
        InputEvents.BeginFrame();
        Assert.Equal("0:Stationary(12,20;0,0)", DescribeTouches());
        InputEvents.FingerMove(3, new(13, 20));
        InputEvents.FingerMove(3, new(15, 21));
        InputEvents.FingerDown(1, new(100, 100));
        // Both moves merge into one: from (12, 20) to (15, 21) is (3, 1). The new finger gets the
        // next id, 1.
        Assert.Equal("0:Moved(15,21;3,1) 1:Began(100,100;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        InputEvents.FingerUp(3);
        InputEvents.FingerUp(1, isCanceled: true);
        Assert.Equal("0:Ended(15,21;0,0) 1:Canceled(100,100;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        Assert.Equal("", DescribeTouches());
    }

    [Fact]
    public void TapWithinOneFrameBeginsAndEnds()
    {
        InputEvents.FingerDown(0, new(1, 1));
        InputEvents.FingerUp(0);
        InputEvents.FingerDown(0, new(2, 2));
        // A touch has one phase per frame, so the end of the tap waits for the next frame. The
        // same finger touching again gets id 1, because id 0 is still in use.
        Assert.Equal("0:Began(1,1;0,0) 1:Began(2,2;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        Assert.Equal("0:Ended(1,1;0,0) 1:Stationary(2,2;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        Assert.Equal("1:Stationary(2,2;0,0)", DescribeTouches());
    }

    [Fact]
    public void FirstFingerControlsLeftMouseButton()
    {
        InputEvents.FingerDown(0, new(50, 60));
        InputEvents.FingerDown(1, new(500, 60));
        Assert.Equal(("down held ", 50f), (DescribeButton(), Input.mousePosition.x));
        InputEvents.BeginFrame();
        InputEvents.FingerMove(1, new(400, 60));
        InputEvents.FingerMove(0, new(40, 60));
        // Only the first finger moves the pointer. Its 10 pixels to the left give -1 on the axis;
        // the second finger's 100 pixels have no effect.
        Assert.Equal(("held ", 40f, -1f), (DescribeButton(), Input.mousePosition.x, Input.GetAxis("Mouse X")));
        InputEvents.FingerUp(1);
        // Lifting the second finger must not release the button that the first one holds.
        Assert.Equal("held ", DescribeButton());
        InputEvents.FingerUp(0);
        Assert.Equal("up", DescribeButton());
    }

    [Fact]
    public void ClickWithinOneFrameIsReported()
    {
        InputEvents.MouseButton(1, true);
        InputEvents.MouseButton(1, false);
        // Unlike a touch, a button can report press, hold and release in the same frame.
        Assert.Equal("down held up", DescribeButton(1));
        InputEvents.BeginFrame();
        Assert.Equal("", DescribeButton(1));
        // A button number out of range counts as not pressed.
        Assert.False(Input.GetMouseButton(99));
    }

    [Fact]
    public void InputReleasedDuringInterruptionIsReportedAfterwards()
    {
        InputEvents.FingerDown(5, new(1, 1));
        InputEvents.MouseButton(1, true);
        InputEvents.BeginFrame();
        // The window is minimized while the finger and the button are down.
        InputEvents.ReleaseAll();
        // As no frame has run since the release, nobody could have seen it, so it has to be kept
        // for the next frame.
        InputEvents.BeginFrame(hasPreviousFrameRun: false);
        // The finger's real release arrives after the cancellation and must not turn Canceled into
        // Ended.
        InputEvents.FingerUp(5);
        InputEvents.BeginFrame(hasPreviousFrameRun: false);
        // The middle value is the left button, which the finger had been holding.
        Assert.Equal(("0:Canceled(1,1;0,0)", "up", "up"), (DescribeTouches(), DescribeButton(), DescribeButton(1)));
        // A frame has now run and could read the releases, so they disappear.
        InputEvents.BeginFrame();
        Assert.Equal(("", "", ""), (DescribeTouches(), DescribeButton(), DescribeButton(1)));
    }

    [Fact]
    public void MouseSimulatesTouchesWithoutTouchScreen()
    {
        InputEvents.HasTouchScreen = false;
        InputEvents.MouseMove(new(100, 100), default);
        // Moving the mouse without a button creates no touch.
        Assert.Equal("", DescribeTouches());
        InputEvents.MouseButton(0, true);
        Assert.Equal("0:Began(100,100;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        InputEvents.MouseMove(new(110, 100), new(10, 0));
        Assert.Equal("0:Moved(110,100;10,0)", DescribeTouches());
        InputEvents.MouseButton(0, false);
        // The movement of this frame is kept although the touch ends in it.
        Assert.Equal("0:Ended(110,100;10,0)", DescribeTouches());
        InputEvents.BeginFrame();

        InputEvents.Key(KeyCode.LeftControl, true);
        InputEvents.MouseButton(0, true);
        // With Control held, a second touch mirrors the first at the center of the screen: (1000 -
        // 110, 500 - 100) is (890, 400).
        Assert.Equal("0:Began(110,100;0,0) 1:Began(890,400;0,0)", DescribeTouches());
    }

    [Fact]
    public void MouseWheelSimulatesPinch()
    {
        InputEvents.HasTouchScreen = false;
        InputEvents.MouseMove(new(500, 250), default);
        InputEvents.MouseWheel(new(0, 1));
        Assert.Equal(0.1f, Input.GetAxis("Mouse ScrollWheel"));
        // The wheel places two touches 50 pixels to the left and right of the pointer. They begin
        // where they are and move only in the next frame, since a touch that begins has not moved
        // yet.
        Assert.Equal("0:Began(450,250;0,0) 1:Began(550,250;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        // One step moves each touch 5 pixels outwards, which widens the distance from 100 to 110.
        Assert.Equal("0:Moved(445,250;-5,0) 1:Moved(555,250;5,0)", DescribeTouches());
        InputEvents.MouseWheel(new(0, -1));
        InputEvents.BeginFrame();
        // The step back arrived while the touches were still active, so it moves the same two
        // touches inwards instead of starting a new pinch.
        Assert.Equal("0:Moved(450,250;5,0) 1:Moved(550,250;-5,0)", DescribeTouches());
        InputEvents.BeginFrame();
        // A frame without a new wheel step ends the pinch.
        Assert.Equal("0:Ended(450,250;0,0) 1:Ended(550,250;0,0)", DescribeTouches());
        InputEvents.BeginFrame();
        Assert.Equal("", DescribeTouches());
    }

    [Fact]
    public void RepeatedKeyIsPressedOnceAndTypedEachTime()
    {
        InputEvents.Key(KeyCode.A, true);
        InputEvents.Text("a");
        InputEvents.Key(KeyCode.A, true);
        InputEvents.Text("a");
        Assert.True(Input.GetKeyDown(KeyCode.A));
        Assert.Equal(-1f, Input.GetAxis("Horizontal"));
        // Keys and text are separate keystrokes in order of arrival, text with KeyCode.None. The
        // second key event is marked as repeated, but its text is typed again.
        Assert.Equal(
            [new(KeyCode.A, ""), new(KeyCode.None, "a"), new(KeyCode.A, "", isRepeated: true), new(KeyCode.None, "a")],
            Input.keystrokes
        );
        InputEvents.BeginFrame();
        InputEvents.Key(KeyCode.A, true);
        // A repetition in a later frame is not a new press, as the key has been down since the
        // frame before.
        Assert.False(Input.GetKeyDown(KeyCode.A));
        InputEvents.Key(KeyCode.A, false);
        Assert.True(Input.GetKeyUp(KeyCode.A));
        Assert.Throws<ArgumentException>(() => Input.GetAxis("Sideways"));
    }

    [Fact]
    public void TextInputHidesKeysExceptReleaseOfHeldKeys()
    {
        // A is pressed before text input begins and B only during it. The release of A must still
        // be reported, or code that saw the press would consider the key held; B stays hidden
        // entirely.
        InputEvents.Key(KeyCode.A, true);
        TextInput.Begin(default);
        InputEvents.BeginFrame();
        foreach (KeyCode key in (KeyCode[])[KeyCode.A, KeyCode.B])
        {
            InputEvents.Key(key, true);
            InputEvents.Key(key, false);
        }
        Assert.Equal((true, false), (Input.GetKeyUp(KeyCode.A), Input.GetKeyUp(KeyCode.B)));
        TextInput.End();
    }
}
