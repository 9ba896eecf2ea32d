/*
 * Tests how the camera manager runs a stack of modes and a separate set of post modes, which are
 * kept by name. RecordingMode writes each call it receives from the manager to the shared list
 * calls, and AssertCalls compares that list with the expected order and empties it. Other tests
 * use real modes and check the camera pose, either after a frame or during rendering through
 * Frame.Rendering. The sequences matter: a mode that is added stops the one below it, which
 * resumes when the upper one is released.
 */
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class CameraManagerTests : CameraTest
{
    readonly List<string> calls = [];

    [Fact]
    public void TopModeRunsAndNextResumesWhenItEnds()
    {
        var (first, second) = (new RecordingMode(this, "first"), new RecordingMode(this, "second"));
        manager.AddMode(first);
        manager.AddMode(second);
        Frame.Run(0.01);
        Assert.True(manager.IsRunningMode("second"));
        AssertCalls("first Enter", "first Stop", "second Enter", "second Update");
        manager.ChangeModeState(CameraModeState.BeforeExit);
        Frame.Run(0.01); // the mode takes a frame to exit
        // The state is only set here, so the pose given to the virtual camera on the next line is
        // still in time to be handed to the first mode.
        manager.ChangeModeState(CameraModeState.Exit, execute: false);
        second.modeVirtualCamera!.transform.position = Vector3.one;
        Frame.Run(0.01);
        // The first mode gets no Update in the frame in which it resumes, and the second gets none
        // once it is told to exit.
        AssertCalls("second BeforeExit", "second Exit", "second Release", "first Resume");
        // The resumed mode continues from the last pose of the ended mode.
        Assert.Equal((Vector3.one, Vector3.one), (CurrentView.position, first.modeVirtualCamera!.transform.position));

        // A new instance is needed because the earlier one has been released. AddMode enters it at
        // once, without waiting for a frame.
        manager.AddMode(second = new(this, "second"));
        second.modeVirtualCamera!.transform.position = default;
        // Without the exit step the mode is released directly and its pose is discarded: its
        // virtual camera is at zero, but the view stays at one.
        manager.PopMode(executeExit: false);
        AssertCalls("first Stop", "second Enter", "second Release", "first Resume");
        AssertNear(Vector3.one, CurrentView.position);
        manager.PopMode();
        // The stack is already empty, so this second call must do nothing; only the exit and
        // release of the first mode are recorded.
        manager.PopMode();
        AssertCalls("first Exit", "first Release");
    }

    [Fact]
    public void ModeAddedWhileAnotherEndsRemains()
    {
        var first = new RecordingMode(this, "first");
        var second = new RecordingMode(this, "second");
        // The new mode arrives between Exit and Release of the old one and is then on top of the
        // stack. The manager must remove the mode that ended, not whichever is on top.
        first.onExit = () => manager.AddMode(second);
        manager.AddMode(first);
        manager.ChangeModeState(CameraModeState.Exit);
        Assert.Equal([second], manager.cameraModeStack);
        AssertCalls("first Enter", "first Exit", "first Stop", "second Enter", "first Release");
        Frame.Run(0.01);
        AssertCalls("second Update");
    }

    [Fact]
    public void ModeEndedWhileSuspendedDoesNotMoveCamera()
    {
        BaseCameraMode suspendedMode = modeFactories["SetPosition"](this);
        manager.AddMode(suspendedMode);
        manager.AddMode(new CameraSetPositionMode(Vector3.one, default, maintain: true));
        // Ends the lower mode while the upper one is running. When the upper one is popped, the
        // lower one must be dropped instead of resumed, which leaves no running mode and the
        // camera at the upper pose.
        suspendedMode.modeState = CameraModeState.Exit;
        manager.PopMode();
        Frame.Run(0.01);
        Assert.Null(manager.runCameraMode);
        AssertNear(Vector3.one, CurrentView.position);
    }

    [Fact]
    public void ModeWithoutPoseDoesNotMoveCamera()
    {
        manager.AddMode(new CameraPythonMode());
        // Moves the camera directly. As the mode supplies no pose, the virtual camera of the
        // manager must follow the camera and not pull it back.
        camera.transform.position = Vector3.one;
        Frame.Run(0.01);
        AssertNear(Vector3.one, CurrentView.position);
        AssertNear(Vector3.one, manager.virtualCamera.position);
    }

    /// <summary>
    /// A cut-in may restore the camera just before its script ends the mode that gave it control of the camera.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void CameraKeepsPositionSetDuringHangUpMode(bool hasNextMode)
    {
        manager.AddMode(new CameraHangUpMode());
        Frame.Run(0.01);
        camera.transform.position = Vector3.one;
        if (hasNextMode)
            manager.AddMode(modeFactories["Move"](this));
        else
            manager.PopMode();
        // No frame runs after the switch, so this checks that AddMode or PopMode itself leaves the
        // camera in place.
        AssertNear(Vector3.one, CurrentView.position);
    }

    /// <summary>The offset of a shake is visible in the frame but never accumulates, whatever moves the camera.</summary>
    [Theory]
    [InlineData("none")]
    [InlineData("HangUp")]
    [InlineData("SetPosition")]
    public void ShakeOffsetIsRenderedButNotAccumulated(string modeName)
    {
        if (modeName != "none")
            manager.AddMode(modeFactories[modeName](this));
        Vector3 basePosition = CurrentView.position;
        manager.AddPostMode(new CameraShakeMode() { modeName = "Shake", cameraOffset = Vector3.up });
        Vector3 renderedPosition = default;
        // Called while the frame is rendered, when the offset is applied. The view read after
        // Frame.Run must be free of it again.
        void RecordPosition() => renderedPosition = CurrentView.position;
        Frame.Rendering.Add(RecordPosition);
        for (int i = 0; i < 5; i++)
        {
            Frame.Run(0.01);
            AssertNear(basePosition + Vector3.up, renderedPosition);
            AssertNear(basePosition, CurrentView.position);
            // This mode sets the camera pose itself, so a move from outside would not last and the
            // base position stays the same.
            if (modeName == "SetPosition")
                continue;
            // Each move shifts the base by one unit to the right: the fifth frame renders at 4 to
            // the right and 1 up. A height of 5 would mean that the offsets add up.
            camera.transform.Translate(Vector3.right, Space.World);
            basePosition += Vector3.right;
        }
        Frame.Rendering.Remove(RecordPosition);
        manager.PopPostMode("Shake");
        Frame.Run(0.01);
        AssertNear(basePosition, CurrentView.position);
    }

    [Fact]
    public void ShakeAddedWhileSuspendedFollowsCameraLater()
    {
        manager.hangUpPostMode = true;
        var shake = new CameraShakeMode() { modeName = "Shake" };
        manager.AddPostMode(shake);
        manager.hangUpPostMode = false;
        Frame.Run(0.01);
        // The camera moves only after the shake has run a frame, so the shake must keep tracking
        // it rather than hold the pose it began with.
        camera.transform.position = Vector3.one;
        Frame.Run(0.01);
        AssertNear(Vector3.one, shake.modeVirtualCamera!.transform.position);
    }

    /// <summary>The main camera may be kept while scenes are loaded and unloaded.</summary>
    [Fact]
    public void ModesContinueInNextSceneUntilCameraIsDestroyed()
    {
        // Takes the camera and the player out of the active scene, so the loop below, which
        // destroys the root objects of that scene, does not reach them.
        Engine.Object.DontDestroyOnLoad(camera);
        Engine.Object.DontDestroyOnLoad(player);
        manager.AddMode(modeFactories["Altar"](this));
        manager.AddPostMode(new CameraShakeMode() { modeName = "Shake", cameraOffset = Vector3.up });
        RunFrames(0.2);
        foreach (SceneObject rootObject in SceneManager.activeScene.GetRootObjects())
            Engine.Object.Destroy(rootObject);
        Vector3 renderedPosition = default;
        void RecordPosition() => renderedPosition = CurrentView.position;
        Frame.Rendering.Add(RecordPosition);
        RunFrames(1.0);
        Frame.Rendering.Remove(RecordPosition);
        // One of the 9 units is the shake offset, so both the mode and the post mode must still be
        // working after the scene is emptied.
        AssertNear(Vector3.up * 9f, renderedPosition);
        Engine.Object.DestroyImmediate(camera.sceneObject);
        // A frame without elapsed time lets the manager notice that the camera is gone before the
        // check for leftover objects.
        Frame.Run(0.0);
        AssertModeObjectsAreDestroyed();
    }

    [Fact]
    public void PostModesExitOnceAndMayAddOthers()
    {
        var (first, second) = (new RecordingMode(this, "first"), new RecordingMode(this, "second"));
        manager.AddPostMode(first);
        manager.AddPostMode(new RecordingMode(this, "first")); // ignored, because the name is in use
        // Adds a post mode while another is exiting, so the collection of post modes changes
        // during the manager's own work on it.
        first.onExit = () => manager.AddPostMode(second);
        manager.ChangePostModeState("first", CameraModeState.Exit);
        // No post mode has this name; the call must pass without an effect.
        manager.ChangePostModeState("none", CameraModeState.Exit);
        Frame.Run(0.01);
        Assert.Equal([second], manager.postProcessingModeDict.Values);
        Assert.Equal(1, calls.Count(step => step == "first Release"));
        manager.hangUpPostMode = true;
        // Drops the steps recorded so far, so the empty AssertCalls below proves that suspended
        // post modes receive no calls.
        calls.Clear();
        Frame.Run(0.01);
        AssertCalls();
    }

    /// <summary>
    /// Emptying the list makes each check cover only the steps since the previous one. Without
    /// arguments it demands that nothing was called.
    /// </summary>
    void AssertCalls(params string[] expected)
    {
        Assert.Equal(expected, calls);
        calls.Clear();
    }

    /// <summary>Records the methods that the manager calls.</summary>
    sealed class RecordingMode : BaseCameraMode
    {
        readonly CameraManagerTests test;
        /// <summary>
        /// Runs once, after the base Exit, and lets a test change the manager in the middle of an
        /// exit.
        /// </summary>
        internal Action? onExit;

        internal RecordingMode(CameraManagerTests test, string name) => (this.test, modeName) = (test, name);

        public override void Enter(VirtualCamera live) => Record("Enter", () => base.Enter(live));

        public override void Update(VirtualCamera live) => Record("Update", () => base.Update(live));

        public override void BeforeExit(VirtualCamera live) => Record("BeforeExit", () => base.BeforeExit(live));

        public override void Stop(VirtualCamera live) => Record("Stop", () => base.Stop(live));

        public override void Resume(VirtualCamera live) => Record("Resume", () => base.Resume(live));

        public override void Release() => Record("Release", base.Release);

        public override void Exit(VirtualCamera live)
        {
            Record("Exit", () => base.Exit(live));
            onExit?.Invoke();
            onExit = null;
        }

        /// <summary>
        /// Writes the entry before it runs the base method, so steps triggered from inside that
        /// method appear after it in the list.
        /// </summary>
        void Record(string step, Action run)
        {
            test.calls.Add($"{modeName} {step}");
            run();
        }
    }
}
