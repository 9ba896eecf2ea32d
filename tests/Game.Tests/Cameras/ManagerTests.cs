/*
 * Checks in which order the camera manager calls its stacked modes and its named post modes, and
 * where the view ends up afterwards. A test adds modes to the manager it inherits, advances time
 * with Frame.Run, and then compares the recorded calls or the camera position. The recording is
 * done by Noted modes, which write their name and step into the shared steps list and then pass
 * the call on to BaseCameraMode. AssertSteps compares the whole list and empties it, so the next
 * assertion covers only later calls.
 */
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class ManagerTests : CameraTest
{
    /// <summary>
    /// Holds the calls to all Noted modes of one test in the order they were made. xUnit creates a
    /// new instance of the class for each test, so the list starts empty.
    /// </summary>
    readonly List<string> steps = [];

    [Fact]
    public void TheTopModeRunsAndTheOneBelowGoesOnWhenItEnds()
    {
        var (first, second) = (new Noted(this, "first"), new Noted(this, "second"));
        manager.AddMode(first);
        manager.AddMode(second);
        Frame.Run(0.01);
        Assert.True(manager.IsRunningMode("second"));
        // Both modes are added before the first frame, so the first one is entered and stopped
        // without ever getting an Update.
        AssertSteps("first Enter", "first Stop", "second Enter", "second Update");
        manager.ChangeModeState(CameraModeState.BeforeExit);
        Frame.Run(0.01); // the mode takes a frame to exit
        manager.ChangeModeState(CameraModeState.Exit, execute: false);
        // The pose is written after the state change but before the frame that hands over, so it
        // is the last pose of the ending mode and must reach the first mode.
        second.modeVirtualCamera!.transform.position = Vector3.one;
        Frame.Run(0.01);
        AssertSteps("second BeforeExit", "second Exit", "second Release", "first Resume");
        // The resumed mode continues from the last pose of the ended mode.
        Assert.Equal((Vector3.one, Vector3.one), (Seen.position, first.modeVirtualCamera!.transform.position));

        manager.AddMode(second = new(this, "second"));
        // No frame runs between adding and popping this mode, so its pose at the origin is never
        // shown and the view must stay at (1, 1, 1).
        second.modeVirtualCamera!.transform.position = default;
        manager.PopMode(executeExit: false);
        // With executeExit: false the mode is released without an Exit step, and the one below
        // still resumes.
        AssertSteps("first Stop", "second Enter", "second Release", "first Resume");
        AssertNear(Vector3.one, Seen.position);
        manager.PopMode();
        // The stack is already empty here; the single Exit and Release expected below show that
        // this extra call does nothing.
        manager.PopMode();
        AssertSteps("first Exit", "first Release");
    }

    [Fact]
    public void AModeThatBeginsWhileAnotherEndsStays()
    {
        var first = new Noted(this, "first");
        var second = new Noted(this, "second");
        // Adds the second mode from inside the Exit of the first, which is still on the stack at
        // that moment. This is why the first mode also gets a Stop, and why the manager must then
        // remove that mode and not simply the top one.
        first.atExit = () => manager.AddMode(second);
        manager.AddMode(first);
        manager.ChangeModeState(CameraModeState.Exit);
        Assert.Equal([second], manager.cameraModeStack);
        AssertSteps("first Enter", "first Exit", "first Stop", "second Enter", "first Release");
        Frame.Run(0.01);
        AssertSteps("second Update");
    }

    [Fact]
    public void AModeThatIsEndedWhileItWaitsDoesNotShowItsFormerView()
    {
        BaseCameraMode waiting = modes["SetPosition"](this);
        manager.AddMode(waiting);
        manager.AddMode(new CameraSetPositionMode(Vector3.one, default, maintain: true));
        // The state is set on the covered mode directly, not through the manager, so the mode is
        // already ending when the pop uncovers it. One frame later no mode may be left, and the
        // view must still be that of the popped mode.
        waiting.modeState = CameraModeState.Exit;
        manager.PopMode();
        Frame.Run(0.01);
        Assert.Null(manager.runCameraMode);
        AssertNear(Vector3.one, Seen.position);
    }

    [Fact]
    public void AModeWithoutAPoseLeavesTheCameraToOthers()
    {
        manager.AddMode(new CameraPythonMode());
        camera.transform.position = Vector3.one;
        Frame.Run(0.01);
        AssertNear(Vector3.one, Seen.position);
        // The manager must also adopt the outside position in its own virtual camera, not merely
        // leave the real camera alone.
        AssertNear(Vector3.one, manager.virtualCamera.position);
    }

    /// <summary>
    /// A cut-in may restore the camera just before its script ends the mode that gave it control of the camera.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ACameraThatWasLeftToOthersStaysWhereTheyPutItLast(bool isFollowed)
    {
        manager.AddMode(new CameraHangUpMode());
        Frame.Run(0.01);
        // No frame follows this write, so a pose remembered from the last frame would be out of
        // date. The manager has to read the camera itself when the next mode is added or this one
        // is popped.
        camera.transform.position = Vector3.one;
        if (isFollowed)
            manager.AddMode(modes["Move"](this));
        else
            manager.PopMode();
        AssertNear(Vector3.one, Seen.position);
    }

    /// <summary>The offset of a shake is visible in the frame but never accumulates, whatever moves the camera.</summary>
    [Theory]
    [InlineData("none")]
    [InlineData("HangUp")]
    [InlineData("SetPosition")]
    public void AShakeIsSeenButNeverStays(string leader)
    {
        if (leader != "none")
            manager.AddMode(modes[leader](this));
        // The expected position without the shake; the loop moves it along with the camera.
        Vector3 place = Seen.position;
        manager.AddPostMode(new CameraShakeMode() { modeName = "Shake", cameraOffset = Vector3.up });
        Vector3 seen = default;
        // Runs during rendering, when the offset is applied. Reading Seen after Frame.Run gives
        // the position with the offset taken off again, so both values are needed.
        void Note() => seen = Seen.position;
        Frame.Rendering.Add(Note);
        for (int i = 0; i < 5; i++)
        {
            Frame.Run(0.01);
            // If the offset stayed in the camera, the second round would see it two units above
            // place instead of one.
            AssertNear(place + Vector3.up, seen);
            AssertNear(place, Seen.position);
            // In this case the test does not move the camera, so place stays the same in all five
            // rounds.
            if (leader == "SetPosition")
                continue;
            camera.transform.Translate(Vector3.right, Space.World);
            place += Vector3.right;
        }
        Frame.Rendering.Remove(Note);
        manager.PopPostMode("Shake");
        Frame.Run(0.01);
        AssertNear(place, Seen.position);
    }

    [Fact]
    public void AShakeThatWasAddedWhilePostModesWereHungUpFollowsTheCamera()
    {
        manager.hangUpPostMode = true;
        var shake = new CameraShakeMode() { modeName = "Shake" };
        manager.AddPostMode(shake);
        // The shake was added while post modes were suspended, so its virtual camera must catch up
        // now and then follow the move made after the next frame.
        manager.hangUpPostMode = false;
        Frame.Run(0.01);
        camera.transform.position = Vector3.one;
        Frame.Run(0.01);
        AssertNear(Vector3.one, shake.modeVirtualCamera!.transform.position);
    }

    /// <summary>The main camera may be kept while scenes are loaded and unloaded.</summary>
    [Fact]
    public void ModesGoOnInTheNextSceneAndEndWithTheCamera()
    {
        // The camera and the player leave the active scene here, so the loop below, which imitates
        // unloading by destroying the root objects, does not reach them.
        Engine.Object.DontDestroyOnLoad(camera);
        Engine.Object.DontDestroyOnLoad(player);
        manager.AddMode(modes["Altar"](this));
        manager.AddPostMode(new CameraShakeMode() { modeName = "Shake", cameraOffset = Vector3.up });
        Frames(0.2);
        foreach (SceneObject o in SceneManager.activeScene.GetRootObjects())
            Engine.Object.Destroy(o);
        Vector3 seen = default;
        void Note() => seen = Seen.position;
        Frame.Rendering.Add(Note);
        Frames(1.0);
        Frame.Rendering.Remove(Note);
        // The height of 9 includes the shake offset of 1, so the altar mode itself must have
        // brought the camera to 8.
        AssertNear(Vector3.up * 9f, seen);
        Engine.Object.DestroyImmediate(camera.sceneObject);
        // The modes are cleaned up in a frame, and one without elapsed time must be enough.
        Frame.Run(0.0);
        AssertNothingIsLeft();
    }

    [Fact]
    public void PostModesEndOnceAndCanComeAndGoWhileTheyRun()
    {
        var (first, second) = (new Noted(this, "first"), new Noted(this, "second"));
        manager.AddPostMode(first);
        manager.AddPostMode(new Noted(this, "first")); // ignored, because the name is in use
        // The dictionary of post modes gains an entry while the manager is still ending another
        // one; the new mode must survive that.
        first.atExit = () => manager.AddPostMode(second);
        manager.ChangePostModeState("first", CameraModeState.Exit);
        // An unknown name must be ignored without an exception.
        manager.ChangePostModeState("none", CameraModeState.Exit);
        Frame.Run(0.01);
        Assert.Equal([second], manager.postProcessingModeDict.Values);
        Assert.Equal(1, steps.Count(step => step == "first Release"));
        manager.hangUpPostMode = true;
        // Drops the steps so far, so that the empty AssertSteps below proves that a suspended post
        // mode gets no calls.
        steps.Clear();
        Frame.Run(0.01);
        AssertSteps();
    }

    void AssertSteps(params string[] expected)
    {
        Assert.Equal(expected, steps);
        steps.Clear();
    }

    /// <summary>Records the methods that the manager calls.</summary>
    sealed class Noted : BaseCameraMode
    {
        readonly ManagerTests test;
        /// <summary>
        /// Runs once, after the recorded Exit has finished, so whatever it causes is listed after
        /// "Exit".
        /// </summary>
        internal Action? atExit;

        internal Noted(ManagerTests test, string name) => (this.test, modeName) = (test, name);

        public override void Enter(VirtualCamera live) => Note("Enter", () => base.Enter(live));

        public override void Update(VirtualCamera live) => Note("Update", () => base.Update(live));

        public override void BeforeExit(VirtualCamera live) => Note("BeforeExit", () => base.BeforeExit(live));

        public override void Stop(VirtualCamera live) => Note("Stop", () => base.Stop(live));

        public override void Resume(VirtualCamera live) => Note("Resume", () => base.Resume(live));

        public override void Release() => Note("Release", base.Release);

        public override void Exit(VirtualCamera live)
        {
            Note("Exit", () => base.Exit(live));
            atExit?.Invoke();
            atExit = null;
        }

        void Note(string step, Action run)
        {
            // The step is noted before the base method runs, so calls that the base method
            // triggers come later in the list.
            test.steps.Add($"{modeName} {step}");
            run();
        }
    }
}
