/*
 * Plays combat camera shots from loading to the return of the normal view. CameraCinemachineMode
 * parses a shot from a string and asks CombatCameraHelper for a group of rig cameras, and the
 * helper shows one of them through its brain. Loading plants a pending load in helper.opDict
 * before the shot asks for it, and Load.Finish completes it at a moment the test chooses, so that
 * late, failed and replaced loads can be reproduced. Results are read from Seen after enough
 * frames for blends to finish.
 */
using Ambrix.AssetBundles;
using Engine;
using Engine.CameraRig;
using Interpreter.Binding;
using Interpreter.Runtime;
using Tests.Scripts;
using VoskEngine;
using VoskPallad;
using Object = Engine.Object;

namespace GameTests.Cameras;

public sealed class FightTests : CameraTest
{
    readonly CombatCameraHelper helper;
    readonly SceneObject caster;
    /// <summary>
    /// Counts the callbacks of loaded groups. Callbacks that must not run add 100, so a wrong call
    /// cannot be mistaken for a right one.
    /// </summary>
    int ready;

    public FightTests()
    {
        helper = camera.sceneObject.AddComponent<CombatCameraHelper>();
        caster = new("caster");
    }

    [Fact]
    public void AShotBlendsInFollowsAndEndsWithTheDefaultCamera()
    {
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 90f, default);
        Load group = Loading("duel");
        caster.transform.position = new(5f, 0f, 0f);
        var mode = new CameraCinemachineMode(camera);
        // The fields are separated by bars: the first is the group, the second the camera in it,
        // the third the camera to continue from, the seventh the follow mode, and a 1 in the ninth
        // asks for an adjustment to the targets.
        mode.UpdateArgs("duel|near|||1||1|0|0", default, [player], caster);
        manager.AddMode(mode);
        Frames(1.0);
        AssertNear(new(0f, 10f, -10f), Seen.position); // the group is still loading
        group.Finish(Group());
        // The camera exists only once the group has finished loading, so its lens cannot be set
        // earlier.
        helper.GetVirtualCam("near")!.lens.fieldOfView = 30f;
        Frames(1.0);
        Assert.Equal(30f, Seen.lens.fieldOfView);
        // The camera is attached to a pivot at the caster, which has the rotation of the battlefield.
        AssertNear(new(5f + -3f, 2f, 0f), Seen.position);
        caster.transform.position = new(5f, 0f, 4f);
        Frame.Run(0.01);
        // Turned by 90 degrees, the rig's place (0, 2, -3) becomes (-3, 2, 0). Added to the caster
        // at (5, 0, 4), it gives (2, 2, 4).
        AssertNear(new(2f, 2f, 4f), Seen.position);

        helper.Shake(Vector3.up);
        Frame.Run(0.01);
        AssertNear(new(2f, 3f, 4f), Seen.position);
        helper.Shake(default);

        Object.DestroyImmediate(caster);
        Frames(0.1);
        // Without its caster the shot holds the last place until another camera is activated.
        AssertNear(new(2f, 2f, 4f), Seen.position);
        helper.SetActiveVirtualCamera("defaultCamera", null);
        Frames(1.0);
        AssertNear(new(0f, 10f, -10f), Seen.position);
        Assert.Equal(60f, Seen.lens.fieldOfView);
        manager.PopMode();
        Assert.False(helper.enableCinemachine);
        helper.Reset();
    }

    [Fact]
    public void OnlyTheLatestGroupCounts()
    {
        Load first = Loading("first"),
            second = Loading("second");
        helper.LoadVirtualCameraGroup("first", caster, () => ready += 100);
        helper.LoadVirtualCameraGroup("second", player, () => ready++);
        helper.LoadVirtualCameraGroup("second", player, () => ready++); // waits for the same load
        Assert.Equal(0, ready);
        second.Finish(Group());
        // Both callbacks waiting for the second group have run, one for each request, although
        // there was one load.
        Assert.Equal((2, "near"), (ready, helper.virtualCameras.Keys.First()));
        SceneObject shown = helper.virtualCameraGroup!;
        first.Finish(null);
        // The failure of the outdated load must neither call back nor take away the group that is
        // shown.
        Assert.Equal((2, shown, 1), (ready, helper.virtualCameraGroup, helper.opDict.Count));
        helper.Reset();
        // The group is checked a frame after Reset, so a destruction that is delayed to the end of
        // the frame counts too.
        Frame.Run(0.01);
        Assert.False(shown.Exists());
    }

    [Fact]
    public void AGroupThatCouldNotBeLoadedCanBeAskedForAgain()
    {
        Load broken = Loading("duel");
        helper.LoadVirtualCameraGroup("duel", caster, () => ready += 100);
        broken.Finish(null);
        // This replaces the failed entry under the same path, so the next request waits for a new
        // load.
        Load whole = Loading("duel");
        helper.LoadVirtualCameraGroup("duel", caster, () => ready++);
        Assert.Equal(0, ready);
        whole.Finish(Group());
        Assert.Equal(1, ready);

        // The camera also returns from the previous shot if the next group is missing.
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 0f, default);
        manager.AddMode(new CameraCinemachineMode(camera));
        helper.SetActiveVirtualCamera("near", caster);
        Load missing = Loading("missing");
        helper.LoadVirtualCameraGroup("missing", player, null);
        missing.Finish(null);
        // The player asked for the missing group, so the reset comes from the player even though
        // the camera shown still follows the caster.
        helper.ResetCinemaCamera(player);
        Frames(1.0);
        AssertNear(new(0f, 10f, -10f), Seen.position);
    }

    [Fact]
    public void AGroupThatComesAfterTheEndLeavesTheCameraAlone()
    {
        Load group = Loading("duel");
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, [player], caster);
        manager.AddMode(mode);
        // The mode ends while its load is pending. The position set next must survive, so the late
        // group may not activate its camera.
        manager.ClearMode();
        camera.transform.position = new(1f, 2f, 3f);
        group.Finish(Group());
        Frames(1.0);
        AssertNear(new(1f, 2f, 3f), Seen.position);
    }

    /// <summary>A caster may fall or be interrupted, and nothing else would end the shot.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AShotThatEndsBeforeItsGroupIsThereDoesNotBegin(bool hasDefaultCamera)
    {
        Vector3 place = hasDefaultCamera ? new(0f, 10f, -10f) : Seen.position;
        if (hasDefaultCamera)
            helper.CreateDefaultCamera(place, Quaternion.identity, 0f, default);
        Load group = Loading("duel");
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, [player], caster);
        manager.AddMode(mode);
        // The reset arrives before the group and has to cancel the waiting shot, otherwise Finish
        // would start it.
        helper.ResetCinemaCamera(caster);
        group.Finish(Group());
        Frames(1.0);
        AssertNear(place, Seen.position);
        if (!hasDefaultCamera)
            return;
        // The cancelled shot can still be started on purpose: the group is loaded by now, so the
        // camera goes to the rig's place relative to the caster at the origin.
        mode.LoadAndSetActiveCam();
        Frames(1.0);
        AssertNear(new(0f, 2f, -3f), Seen.position);

        // This shot would have replaced another one.
        Load next = Loading("next");
        mode.UpdateArgs("next|near|||1||1|0|0", default, [caster], player);
        mode.LoadAndSetActiveCam();
        // The near camera of the first shot is still shown while the next group loads. The reset
        // must cancel the pending shot and also leave the current one.
        helper.ResetCinemaCamera(player);
        next.Finish(Group());
        Frames(1.0);
        AssertNear(new(0f, 10f, -10f), Seen.position);
    }

    [Fact]
    public void ARigThatWasSwitchedOffDuringAShotComesBackWithTheDefaultCamera()
    {
        // The first three numbers are the position of the default camera.
        UIManager.SetDefaultCamera(0f, 10f, -10f, 0f, 0f, 0f, 0f, 0f, 0f, 0f);
        UIManager.SetCombatCameraEnable(true);
        Load group = Loading("duel");
        helper.LoadVirtualCameraGroup("duel", caster, () => helper.SetActiveVirtualCamera("near", caster));
        group.Finish(Group());
        Frames(1.0);
        AssertNear(new(0f, 2f, -3f), Seen.position);
        UIManager.SetCombatCameraEnable(false);
        UIManager.SetCombatCameraEnable(true);
        Frames(1.0);
        AssertNear(new(0f, 10f, -10f), Seen.position);

        // The default camera keeps its settings, whatever happened when the rig was disabled.
        helper.GetVirtualCam("near")!.lens.fieldOfView = 30f;
        helper.Shake(Vector3.up);
        helper.SetActiveVirtualCamera("near", caster);
        Frames(1.0);
        // The shake ends and the default camera is chosen while the rig is off. Neither the offset
        // of (0, 1, 0) nor the field of view of 30 may remain in the default camera when the rig
        // returns.
        UIManager.SetCombatCameraEnable(false);
        helper.Shake(default);
        helper.SetActiveVirtualCamera("defaultCamera", null);
        UIManager.SetCombatCameraEnable(true);
        Frames(1.0);
        Assert.Equal((new Vector3(0f, 10f, -10f), 60f), (Seen.position, Seen.lens.fieldOfView));
    }

    /// <summary>The mode that controls the camera afterwards sets only its position.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void AFightThatEndsDuringAShotGivesTheLensBack(bool isFollowed)
    {
        if (isFollowed)
            manager.AddMode(new CameraSandBoxMoveMode(player, default, new(0f, -7f, 6f)));
        // The load is complete before the mode asks for it, so the camera can be fetched right
        // after AddMode without running frames.
        Loading("duel").Finish(Group());
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        manager.AddMode(mode);
        helper.GetVirtualCam("near")!.lens.fieldOfView = 30f;
        Frames(1.0);
        Assert.Equal(30f, Seen.lens.fieldOfView);
        // PopMode returns to the mode below, while ClearMode leaves none. The lens must be
        // restored either way, since no rig camera sets it any more.
        if (isFollowed)
            manager.PopMode();
        else
            manager.ClearMode();
        Frames(0.1);
        Assert.Equal(60f, Seen.lens.fieldOfView);
    }

    /// <summary>The next shot was to continue from a camera that is no longer shown.</summary>
    [Theory]
    [InlineData("duel")]
    [InlineData("other")]
    public void AShotThatComesTooLateEndsTheMode(string path)
    {
        var follow = new CameraSandBoxMoveMode(player, default, new(0f, -7f, 6f));
        manager.AddMode(follow);
        Loading("duel").Finish(Group());
        Loading("other").Finish(Group());
        var mode = new CameraCinemachineMode(camera);
        // The mode is added without a shot here, so each shot has to be started by
        // LoadAndSetActiveCam. In other tests UpdateArgs comes first and AddMode starts the shot.
        manager.AddMode(mode);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        mode.LoadAndSetActiveCam();
        // Group creates only a camera called near, so far is not the camera being shown, whether
        // the path is the same or another one.
        mode.UpdateArgs($"{path}|near|far||1||1|0|0", default, null, player);
        mode.LoadAndSetActiveCam();
        Frames(0.1);
        // The mode has removed itself, leaving the one below it.
        Assert.Equal([follow], manager.cameraModeStack);
        Assert.False(helper.enableCinemachine);
    }

    /// <summary>The mode ends once and restores the field of view from before the first shot.</summary>
    [Fact]
    public void AModeCanBeAddedAgainForItsNextShot()
    {
        var follow = new CameraSandBoxMoveMode(player, default, new(0f, -7f, 6f));
        manager.AddMode(follow);
        Loading("duel").Finish(Group());
        var mode = new CameraCinemachineMode(camera);
        for (int shot = 0; shot < 2; shot++)
        {
            mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
            // The mode is still running at the second pass. If it were stacked twice, one PopMode
            // would not reach follow, and if it saved the lens again, 50 would be restored instead
            // of 60.
            manager.AddMode(mode);
            helper.GetVirtualCam("near")!.lens.fieldOfView = 50f;
            Frames(1.0);
        }
        Assert.Equal(50f, Seen.lens.fieldOfView);
        manager.PopMode();
        Frames(0.1);
        Assert.Equal((60f, follow), (Seen.lens.fieldOfView, manager.runCameraMode));
    }

    /// <summary>Scripts then show the characters that they had hidden for the shot.</summary>
    [Fact]
    public void ScriptsHearOfTheEndOfAShotWhateverHadThePicture() =>
        Python.Run(() =>
        {
            // The claim is made inside the callback, so it applies to the thread on which
            // Python.Run executes this body.
            MainThread.Claim();
            using PyObject game = VAzaviz.MakeModule(
                "game_manager",
                "calls = []\ndef DistachGlobalEvent(name, *arguments):\n    calls.append(name)"
            );
            helper.CreateDefaultCamera(default, Quaternion.identity, 0f, default);
            // A cut takes no time, so in the first half only the mode on top can delay the event.
            helper.cinemachineBrain!.defaultBlend = new(RigBlendStyle.Cut, 0f);
            Loading("duel").Finish(Group());
            var mode = new CameraCinemachineMode(camera);
            mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
            manager.AddMode(mode);
            Frames(0.1);
            // Another mode now has the picture. The end of the shot is reported only after it is
            // popped and the shot's mode runs again.
            manager.AddMode(new CameraHangUpMode());
            helper.ResetCinemaCamera(caster);
            Frames(0.1);
            Assert.DoesNotContain("CinemachineEnd", game.Get("calls").ToString());
            manager.PopMode();
            Frames(0.1);
            Assert.Contains("CinemachineEnd", game.Get("calls").ToString());

            // The event is also delayed while the camera returns, and sent when a screen hides the main camera.
            Python.Execute("import game_manager\ngame_manager.calls.clear()");
            // A blend of 100 s is far from finished after the 0.1 s below, which keeps the event
            // waiting.
            helper.cinemachineBrain!.defaultBlend = new(RigBlendStyle.EaseIn, 100f);
            helper.SetActiveVirtualCamera("near", caster);
            Frames(2.0);
            helper.ResetCinemaCamera(caster);
            Frames(0.1);
            Assert.DoesNotContain("CinemachineEnd", game.Get("calls").ToString());
            // No frame runs before the next check, so switching the camera off must send the event
            // immediately.
            camera.sceneObject.SetActive(false);
            Assert.Contains("CinemachineEnd", game.Get("calls").ToString());
            // The stub module would otherwise stay in the interpreter for later imports.
            Python.Execute("import sys\ndel sys.modules['game_manager']");
        });

    /// <summary>A screen may hide the main camera during a fight. Nothing else would end the shot later.</summary>
    [Fact]
    public void AShotEndsWithItsFighterAlsoWhileNobodySeesIt()
    {
        // In the first test, a caster without this component is destroyed and the view stays where
        // it was. Here the destruction ends the shot.
        caster.AddComponent<MixAnimationMecanim>();
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 0f, default);
        helper.cinemachineBrain!.defaultBlend = new(RigBlendStyle.Cut, 0f);
        Loading("duel").Finish(Group());
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        manager.AddMode(mode);
        Frames(0.1);
        AssertNear(new(0f, 2f, -3f), Seen.position);
        camera.sceneObject.SetActive(false);
        // The caster must disappear while the camera object is inactive, as this is the case in
        // which no frame of the rig could notice it.
        Object.DestroyImmediate(caster);
        camera.sceneObject.SetActive(true);
        Frames(0.1);
        AssertNear(new(0f, 10f, -10f), Seen.position);
    }

    /// <summary>A scene may be closed during a fight. A remaining rig camera would control the view in the next scene.</summary>
    [Fact]
    public void AFightEndsWithTheMainCamera()
    {
        helper.CreateDefaultCamera(default, Quaternion.identity, 0f, default);
        Load group = Loading("duel");
        helper.LoadVirtualCameraGroup("duel", caster, null);
        SceneObject template = Group();
        group.Finish(template);
        Object.DestroyImmediate(template);
        // One is the default camera and the other belongs to the helper's own copy of the group,
        // which outlives the destroyed template.
        Assert.Equal(2, SceneObject.FindComponents<RigCamera>().Length);
        Object.DestroyImmediate(camera.sceneObject);
        Frame.Run(0.01);
        Assert.Empty(SceneObject.FindComponents<RigCamera>());
        Assert.Empty(helper.opDict);
    }

    [Fact]
    public void AFightStaysWithAMainCameraThatOutlivesItsScene()
    {
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 0f, default);
        Loading("duel").Finish(Group());
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        manager.AddMode(mode);
        // Only the main camera is marked to survive, so the group and the default camera have to
        // be kept along with it.
        Object.DontDestroyOnLoad(camera);
        SceneManager.UnloadSceneAsync(SceneManager.activeScene);
        Frames(0.1);
        Assert.True(helper.virtualCameraGroup.Exists());
        helper.ResetCinemaCamera(caster);
        Frames(1.0);
        AssertNear(new(0f, 10f, -10f), Seen.position);
    }

    [Fact]
    public void AShotThatWaitedForAnotherHasTheRigAgain()
    {
        manager.AddMode(new CameraCinemachineMode(camera));
        manager.AddMode(new CameraCinemachineMode(camera));
        // When the upper mode leaves, it must not switch off the rig that the lower one needs
        // again.
        manager.PopMode();
        Assert.Equal((true, RigUpdateMode.Manual), (helper.enableCinemachine, helper.cinemachineBrain!.updateMode));
    }

    /// <summary>Scripts release the rig of a fight with or without ending its camera mode.</summary>
    [Fact]
    public void TheNextFightIsSeenThroughAModeThatStillRuns()
    {
        for (int fight = 1; fight < 3; fight++)
        {
            // The x position differs in each round (1, then 2), so a view left over from the first
            // fight would not pass in the second.
            UIManager.SetDefaultCamera(fight, 2f, 3f, 0f, 0f, 0f, 0f, 0f, 0f, 0f);
            UIManager.SetCombatCameraEnable(true);
            Frames(1.0);
            AssertNear(new(fight, 2f, 3f), Seen.position);
            UIManager.ClearResourceOnExitCombat();
            Frames(0.1);
        }
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void AShakeIsSeenHoweverTheCameraFollows(int followMode)
    {
        Load group = Loading("duel");
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs($"duel|near|||1||{followMode}|0|0", default, [player], caster);
        manager.AddMode(mode);
        // This shake comes before there is a group to move. The later one replaces it: the result
        // is (0, 3, -3), without an offset to the right.
        helper.Shake(Vector3.right);
        group.Finish(Group());
        helper.Shake(Vector3.up);
        Frames(1.0);
        AssertNear(new(0f, 3f, -3f), Seen.position);
        helper.CreateDefaultCamera(default, Quaternion.identity, 0f, default);
        helper.SetActiveVirtualCamera("defaultCamera", null);
        // The shake ends while the default camera is shown, and the group must still go back, or
        // the next shot from near would be 1 too high.
        helper.Shake(default);
        AssertNear(default, helper.virtualCameraGroup!.transform.position);
        helper.SetActiveVirtualCamera("near", caster);
        Frames(1.0);
        AssertNear(new(0f, 2f, -3f), Seen.position);
    }

    [Fact]
    public void AfterAShakeTheGroupIsWhereItWas()
    {
        Vector3 place = new(20f, 0f, 5f);
        SceneObject duel = Group();
        duel.transform.position = place;
        Loading("duel").Finish(duel);
        helper.LoadVirtualCameraGroup("duel", caster, null);
        helper.SetActiveVirtualCamera("near", caster);
        foreach (Vector3 offset in (Vector3[])[Vector3.up, default])
        {
            helper.Shake(offset);
            // The offset is added to the place where the group was loaded, giving (20, 1, 5) and
            // then (20, 0, 5). Resetting to the origin would fail.
            AssertNear(place + offset, helper.virtualCameraGroup!.transform.position);
        }
    }

    /// <summary>The same camera may follow each fighter in a different way.</summary>
    [Fact]
    public void ACameraThatHasFollowedSomebodyStandsInItsPlaceForTheNext()
    {
        Loading("duel").Finish(Group());
        var mode = new CameraCinemachineMode(camera);
        manager.AddMode(mode);
        caster.transform.position = new(5f, 0f, 0f);
        // Two shots follow the caster at x = 5 in mode 0, then one follows the player at the
        // origin in mode 1. A displacement kept from the caster would shift the last view.
        foreach (int followMode in (int[])[0, 0, 1])
        {
            mode.UpdateArgs($"duel|near|||1||{followMode}|0|0", default, null, followMode == 0 ? caster : player);
            mode.LoadAndSetActiveCam();
            Frames(1.0);
        }
        AssertNear(new(0f, 2f, -3f), Seen.position);
    }

    /// <summary>The camera moves back until all targets are in view, even if its group is loaded later.</summary>
    [Fact]
    public void TheFirstShotOfAGroupIsAdjustedToo()
    {
        Load group = Loading("duel");
        var mode = new CameraCinemachineMode(camera);
        player.transform.position = new(0f, 0f, 9f);
        mode.UpdateArgs("duel|near|||1||1|0|1", default, [player], caster);
        manager.AddMode(mode);
        Frames(0.1);
        group.Finish(Group());
        Frames(1.0);
        // Unadjusted, the camera would stand at z = -3, so a value below -3.3 shows that it has
        // moved back.
        Assert.True(Seen.position.z < -3.3f, $"{Seen.position}");
    }

    /// <summary>Adds a pending load to the helper. The test completes it instead of the asset system.</summary>
    Load Loading(string path)
    {
        // The helper finds this handle under the path and waits for it, so Loading must be called
        // before the path is requested. Calling it again for a path replaces the entry.
        var load = new Load(path);
        helper.opDict[path] = load.Handle;
        return load;
    }

    public override void Dispose()
    {
        // A test may have claimed the main thread from inside Python.Run, so the thread that
        // cleans up claims it before the base class destroys anything.
        MainThread.Claim();
        base.Dispose();
    }

    /// <summary>
    /// Builds the asset a load delivers: a root with one child. The child's name, near, is the key
    /// under which the helper lists the camera, and its place (0, 2, -3) is the basis of the
    /// positions expected in the tests.
    /// </summary>
    static SceneObject Group()
    {
        var group = new SceneObject("group");
        RigCamera rig = new SceneObject("near").AddComponent<RigCamera>();
        rig.transform.SetParent(group.transform);
        rig.transform.position = new(0f, 2f, -3f);
        rig.sceneObject.AddComponent<RigBody>();
        return group;
    }

    /// <summary>
    /// A load that completes only when the test says so. Update does nothing, so running frames
    /// never finishes it.
    /// </summary>
    sealed class Load(string path) : AssetProviderBase(path, typeof(SceneObject))
    {
        internal void Finish(Object? asset)
        {
            // The asset is set before the state changes, because finishing informs the waiting
            // callbacks, which need the asset. A null asset means that the load failed.
            AssetObject = asset;
            Finish(asset is null ? EAssetStates.Fail : EAssetStates.Success);
        }

        public override void Update() { }

        public override void ReGroupRef() { }
    }
}
