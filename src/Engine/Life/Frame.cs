namespace Engine;

/// <summary>
/// Runs the frames of the program. <see cref="RunSteps"/> defines the order of the steps. The higher layers add their own steps
/// to the stages.
/// </summary>
public static class Frame
{
    /// <summary>Runs before all other steps.</summary>
    public static readonly FrameStage Beginning = new();

    /// <summary>Converts input events to the pointer and key events of the UI.</summary>
    public static readonly FrameStage UIInput = new();

    /// <summary>Runs once for each fixed step of game time, after the components' fixed updates.</summary>
    public static readonly FrameStage Physics = new();

    public static readonly FrameStage Tweens = new();

    /// <summary>Sets the poses of this frame from animation controllers, playables and timelines.</summary>
    public static readonly FrameStage Animation = new();

    /// <summary>Calculates the rectangles of changed UI elements.</summary>
    public static readonly FrameStage UILayout = new();

    /// <summary>Updates the meshes and materials of changed UI elements.</summary>
    public static readonly FrameStage UIMeshes = new();

    /// <summary>Draws all enabled cameras with the active pipeline, then the UI overlay.</summary>
    public static readonly FrameStage Rendering = new();

    /// <summary>Shows the finished frame in the window.</summary>
    public static readonly FrameStage Present = new();

    /// <summary>Runs after all other steps.</summary>
    public static readonly FrameStage Ending = new();

    /// <summary>Runs one frame. The clocks advance by the time since the previous frame.</summary>
    public static void Run()
    {
        Time.BeginFrame();
        RunSteps();
    }

    /// <summary>Runs one frame with a fixed delta time, for tools and tests that need reproducible frames.</summary>
    public static void Run(double seconds)
    {
        Time.BeginFrame(seconds);
        RunSteps();
    }

    /// <summary>Pauses or resumes the clocks of the game and notifies the components.</summary>
    public static void Pause(bool isPaused)
    {
        Time.Pause(isPaused);
        ComponentCallbacks.ApplicationPause(isPaused);
    }

    /// <summary>Ends the program: notifies the components while all objects still exist, then destroys all objects.</summary>
    public static void End()
    {
        ComponentCallbacks.ApplicationQuit();
        SceneManager.UnloadAll();
        DestructionQueue.Run();
        MainThread.RunPosted();
    }

    static void RunSteps()
    {
        Beginning.Run();
        MainThread.RunPosted();
        UIInput.Run();

        while (Time.TryAdvanceFixedStep())
        {
            ComponentCallbacks.FixedUpdate();
            Physics.Run();
            Routines.Resume(ResumePoint.FixedStep);
        }

        ComponentCallbacks.Update();
        Routines.Resume(ResumePoint.Frame);
        Tweens.Run();
        Animation.Run();

        // UpdateOrderAttribute defines the order: first components that move cameras, then the camera manager, then components
        // that follow a camera.
        ComponentCallbacks.LateUpdate();

        // Remove destroyed objects before drawing, so that a script can replace an object without both being visible.
        DestructionQueue.Run();
        UILayout.Run();
        UIMeshes.Run();
        Rendering.Run();
        Routines.Resume(ResumePoint.EndOfFrame);
        Present.Run();
        DestructionQueue.Run();
        Ending.Run();
    }
}
