namespace Engine;

/// <summary>
/// The order of a frame, all of it in <see cref="RunSteps"/>, and the places where the layers above the core hang in
/// their steps.
/// </summary>
public static class Frame
{
    /// <summary>Before anything else.</summary>
    public static readonly FramePlace Beginning = new();

    /// <summary>What the window has reported becomes the UI's pointer and key events.</summary>
    public static readonly FramePlace UIInput = new();

    /// <summary>Once for every fixed step of game time, after the components' fixed updates.</summary>
    public static readonly FramePlace Physics = new();

    public static readonly FramePlace Tweens = new();

    /// <summary>Animation controllers, playables and timelines set this frame's poses.</summary>
    public static readonly FramePlace Animation = new();

    /// <summary>Changed UI elements get their rectangles.</summary>
    public static readonly FramePlace UILayout = new();

    /// <summary>Changed UI elements get their meshes and materials.</summary>
    public static readonly FramePlace UIMeshes = new();

    /// <summary>The active pipeline draws every enabled camera.</summary>
    public static readonly FramePlace Rendering = new();

    /// <summary>The finished picture goes to the window.</summary>
    public static readonly FramePlace Present = new();

    /// <summary>After everything else.</summary>
    public static readonly FramePlace Ending = new();

    /// <summary>Runs one frame, which lasts as long as the last one took.</summary>
    public static void Run()
    {
        Time.BeginFrame();
        RunSteps();
    }

    /// <summary>Runs one frame of exactly this length: for tools and tests that want the same picture every time.</summary>
    public static void Run(double seconds)
    {
        Time.BeginFrame(seconds);
        RunSteps();
    }

    /// <summary>Stops the clocks of the game and tells the components that the program is paused, or goes on.</summary>
    public static void Pause(bool paused)
    {
        Time.Pause(paused);
        Components.ApplicationPause(paused);
    }

    /// <summary>
    /// The end of the program: the components hear of it while everything is still there, then all objects are destroyed.
    /// </summary>
    public static void End()
    {
        Components.ApplicationQuit();
        SceneManager.UnloadAll();
        Destruction.Run();
        MainThread.RunPosted();
    }

    static void RunSteps()
    {
        Beginning.Run();
        MainThread.RunPosted();
        UIInput.Run();

        while (Time.NextFixedStep())
        {
            Components.FixedUpdate();
            Physics.Run();
            Routines.Resume(WaitKind.FixedStep);
        }

        Components.Update();
        Routines.Resume(WaitKind.Frame);
        Tweens.Run();
        Animation.Run();

        // Components that move cameras, then the camera manager, then what follows a camera: see UpdateOrderAttribute.
        Components.LateUpdate();

        // What a script has put in the place of something is not drawn beside it.
        Destruction.Run();
        UILayout.Run();
        UIMeshes.Run();
        Rendering.Run();
        Routines.Resume(WaitKind.EndOfFrame);
        Present.Run();
        Destruction.Run();
        Ending.Run();
    }
}
