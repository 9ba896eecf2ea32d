/*
 * Checks how a window passes SDL events on to Screen and Input. The tests put made-up events into
 * SDL's queue with Push, and window.PollEvents then reads them and updates the state that the
 * assertions query. SDL counts y downward from the top, while Input counts it upward from the
 * bottom, so expected positions are flipped. Each test has its own offscreen window of 640 by 480.
 */
using Engine;
using Engine.Platform;
using EngineTests.Devices;
using SDL;
using static SDL.SDL3;

namespace EngineTests.Platform;

public sealed class WindowTests : IDisposable
{
    readonly Window window = new("test", 640, 480, offscreen: true);

    public void Dispose()
    {
        // Input is static, so a key or button that a test leaves pressed would still be down in
        // the next one.
        InputTests.ReleaseAll();
        window.Dispose();
    }

    /// <summary>
    /// SDL copies the event into its queue, so the address of the parameter has to be valid only
    /// during the call.
    /// </summary>
    static unsafe void Push(SDL_Event e) => SDL_PushEvent(&e);

    [Fact]
    public void ScreenFollowsWindow()
    {
        Screen.Attach(window);
        Assert.Equal((640, 480), (Screen.width, Screen.height));
        Resolution display = Screen.currentResolution;
        string sizes = "";
        // Sizes are appended rather than assigned, so a repeated notification would show as a
        // second "800x600 ".
        Screen.SizeChanged += () => sizes += $"{Screen.width}x{Screen.height} ";
        Screen.SetResolution(800, 600, fullScreen: false);
        window.PollEvents();
        Assert.Equal("800x600 ", sizes);
        // This is the resolution of the display, so resizing the window must not change it.
        Assert.Equal(display, Screen.currentResolution);
        Assert.Throws<ArgumentOutOfRangeException>("height", static () => Screen.SetResolution(800, 0, fullScreen: false));
        Assert.False(Screen.fullScreen);
    }

    /// <summary>Some desktops ignore the minimum size of a window.</summary>
    [Fact]
    public unsafe void TinyWindowShowsPartOfMinimumSizeImage()
    {
        // The limit is lowered first, since SDL would otherwise not make the window as small as
        // the next line asks.
        SDL_SetWindowMinimumSize(window.Handle, 1, 1);
        SDL_SetWindowSize(window.Handle, 1, 30);
        window.PollEvents();
        // The image keeps at least 320 by 180. The window shows 30 of its 180 rows, which leaves
        // 150 hidden.
        Assert.Equal((320, 180, 150), (window.Width, window.Height, window.HiddenHeight));
    }

    [Fact]
    public void MouseStaysAtSamePointWhenWindowGrows()
    {
        Screen.Attach(window);
        Push(
            new()
            {
                motion = new()
                {
                    type = SDL_EventType.SDL_EVENT_MOUSE_MOTION,
                    x = 30,
                    y = 79,
                },
            }
        );
        window.PollEvents();
        Screen.SetResolution(800, 600, fullScreen: false);
        window.PollEvents();
        // The mouse stays 79 rows below the top while the height grows from 480 to 600. Its
        // flipped y thus changes from 480 - 1 - 79 = 400 to 600 - 1 - 79 = 520, although no new
        // mouse event arrives.
        Assert.Equal(new Vector3(30, 520, 0), Input.mousePosition);
    }

    [Fact]
    public void WindowEventsReachInput()
    {
        // SDL_Event is a union, so the type is set within the member that holds the data.
        Push(
            new()
            {
                motion = new()
                {
                    type = SDL_EventType.SDL_EVENT_MOUSE_MOTION,
                    x = 30,
                    y = 479,
                    xrel = 5,
                    yrel = 10,
                },
            }
        );
        Push(
            new()
            {
                button = new()
                {
                    type = SDL_EventType.SDL_EVENT_MOUSE_BUTTON_DOWN,
                    button = 3,
                    down = true,
                    x = 30,
                    y = 479,
                },
            }
        );
        Push(
            new()
            {
                wheel = new()
                {
                    type = SDL_EventType.SDL_EVENT_MOUSE_WHEEL,
                    y = 2,
                    mouse_x = 30,
                    mouse_y = 479,
                },
            }
        );
        Push(
            new()
            {
                key = new()
                {
                    type = SDL_EventType.SDL_EVENT_KEY_DOWN,
                    key = SDL_Keycode.SDLK_F5,
                    down = true,
                },
            }
        );
        window.PollEvents();
        // Row 479 is the lowest of 480 rows, which gives 480 - 1 - 479 = 0.
        Assert.Equal(new Vector3(30, 0, 0), Input.mousePosition);
        // Movement and wheel steps are multiplied by 0.1, and vertical movement changes its sign:
        // 5 gives 0.5, 10 gives -1 and 2 gives 0.2.
        Assert.Equal((0.5f, -1f, 0.2f), (Input.GetAxis("Mouse X"), Input.GetAxis("Mouse Y"), Input.GetAxis("Mouse ScrollWheel")));
        // SDL numbers the right button 3, while Input numbers it 1.
        Assert.True(Input.GetMouseButtonDown(1));
        Assert.True(Input.GetKeyDown(KeyCode.F5));

        Push(
            new()
            {
                tfinger = new()
                {
                    type = SDL_EventType.SDL_EVENT_FINGER_DOWN,
                    x = 0.5f,
                    y = 0.25f,
                },
            }
        );
        window.PollEvents();
        // SDL gives finger positions as fractions of the window: 0.5 * 640 = 320 and 0.25 * 480 =
        // 120, flipped to 480 - 1 - 120 = 359. The last touch is read, so earlier ones would not
        // matter.
        Assert.Equal(new Vector2(320, 359), Input.GetTouch(Input.touchCount - 1).position);
        Assert.True(Input.touchSupported);
        // No release was pushed, so after the second poll the key is held but no longer newly
        // pressed.
        Assert.False(Input.GetKeyDown(KeyCode.F5));
        Assert.True(Input.GetKey(KeyCode.F5));

        // The finger does not change the position of the mouse.
        Push(
            new()
            {
                button = new()
                {
                    type = SDL_EventType.SDL_EVENT_MOUSE_BUTTON_UP,
                    button = 3,
                    x = 30,
                    y = 479,
                },
            }
        );
        window.PollEvents();
        Assert.Equal(new Vector3(30, 0, 0), Input.mousePosition);
    }

    [Theory]
    [InlineData(SDL_Keycode.SDLK_I, KeyCode.I)]
    [InlineData((SDL_Keycode)'ı', KeyCode.I)] // on Turkish keyboards
    [InlineData(SDL_Keycode.SDLK_F12, KeyCode.F12)]
    [InlineData(SDL_Keycode.SDLK_KP_9, KeyCode.Keypad9)]
    public void KeyCodesMatchKeyLabels(SDL_Keycode key, KeyCode code)
    {
        // The event has no scancode, so the result depends only on the key's label.
        Push(
            new()
            {
                key = new()
                {
                    type = SDL_EventType.SDL_EVENT_KEY_DOWN,
                    key = key,
                    down = true,
                },
            }
        );
        window.PollEvents();
        Assert.True(Input.GetKeyDown(code));
    }

    /// <summary>
    /// The keyboard layout changes from English to French while the W key is pressed. In the French layout, this key is Z.
    /// </summary>
    [Fact]
    public void KeyIsReleasedAfterLayoutChange()
    {
        PushKey(SDL_Keycode.SDLK_W, down: true);
        window.PollEvents();
        Assert.True(Input.GetKey(KeyCode.W));
        // Begins a new input frame, so that the release is not mixed with the press.
        InputEvents.BeginFrame();
        PushKey(SDL_Keycode.SDLK_Z, down: false);
        window.PollEvents();
        // The release names Z, yet W must be released. Only the scancode, equal in both events,
        // links them. Matching by label would leave W pressed.
        Assert.True(Input.GetKeyUp(KeyCode.W));
        Assert.False(Input.GetKey(KeyCode.W));

        static void PushKey(SDL_Keycode key, bool down) =>
            Push(
                new()
                {
                    key = new()
                    {
                        type = down ? SDL_EventType.SDL_EVENT_KEY_DOWN : SDL_EventType.SDL_EVENT_KEY_UP,
                        scancode = SDL_Scancode.SDL_SCANCODE_W,
                        key = key,
                        down = down,
                    },
                }
            );
    }

    [Fact]
    public void WindowReportsMinimizingAndCloseRequest()
    {
        bool closeRequested = false;
        window.CloseRequested += () => closeRequested = true;
        Push(new() { window = new() { type = SDL_EventType.SDL_EVENT_WINDOW_MINIMIZED } });
        window.PollEvents();
        Assert.True(window.IsMinimized);
        Push(new() { window = new() { type = SDL_EventType.SDL_EVENT_WINDOW_RESTORED } });
        // A quit event only raises CloseRequested. The window stays open, and its owner decides
        // what follows.
        Push(new() { quit = new() { type = SDL_EventType.SDL_EVENT_QUIT } });
        window.PollEvents();
        Assert.False(window.IsMinimized);
        Assert.True(closeRequested);
    }
}
