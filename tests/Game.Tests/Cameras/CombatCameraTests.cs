/*
 * Tests camera shots in a fight, where CombatCameraHelper loads groups of rig cameras and
 * activates one of them, and CameraCinemachineMode makes the requests while it runs in the
 * manager. AddPendingLoad puts a load into helper.opDict before the group is requested, so the
 * test decides when the group arrives and whether it fails. CreateGroup supplies a group with one
 * camera, "near", at (0, 2, -3). A typical test sets the shot with UpdateArgs, adds the mode,
 * completes the load, runs frames and compares CurrentView with a position derived from that
 * camera.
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

public sealed class CombatCameraTests : CameraTest
{
    readonly CombatCameraHelper helper;
    readonly SceneObject caster;
    /// <summary>
    /// Counts callbacks of group requests. A callback that must not run adds 100, so a wrong call
    /// cannot be mistaken for an expected one.
    /// </summary>
    int loadedCount;

    public CombatCameraTests()
    {
        // The helper is added here, so tests can prepare loads and a default camera before a mode
        // exists.
        helper = camera.sceneObject.AddComponent<CombatCameraHelper>();
        caster = new("caster");
    }

    [Fact]
    public void ShotBlendsInFollowsAndReturnsToDefaultCamera()
    {
        // The battlefield is turned by 90 degrees, which turns the offset (0, 2, -3) of the near
        // camera into (-3, 2, 0). With the caster at x = 5, the shot is taken from (2, 2, 0).
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 90f, default);
        PendingLoad group = AddPendingLoad("duel");
        caster.transform.position = new(5f, 0f, 0f);
        var mode = new CameraCinemachineMode(camera);
        // The first field is the path of the group and the second the camera in it. The seventh is
        // the follow mode; with 1, the camera moves along with the caster.
        mode.UpdateArgs("duel|near|||1||1|0|0", default, [player], caster);
        manager.AddMode(mode);
        RunFrames(1.0);
        AssertNear(new(0f, 10f, -10f), CurrentView.position); // the group is still loading
        group.Complete(CreateGroup());
        // The lens can be changed only now, because the camera does not exist in the helper before
        // the load completes.
        helper.GetVirtualCam("near")!.lens.fieldOfView = 30f;
        RunFrames(1.0);
        Assert.Equal(30f, CurrentView.lens.fieldOfView);
        // The camera is attached to a pivot at the caster, which has the rotation of the battlefield.
        AssertNear(new(5f + -3f, 2f, 0f), CurrentView.position);
        caster.transform.position = new(5f, 0f, 4f);
        Frame.Run(0.01);
        AssertNear(new(2f, 2f, 4f), CurrentView.position);

        // The shake is added to the position of the shot, so y rises from 2 to 3 and falls back
        // when the offset is cleared.
        helper.Shake(Vector3.up);
        Frame.Run(0.01);
        AssertNear(new(2f, 3f, 4f), CurrentView.position);
        helper.Shake(default);

        // Without its caster, the shot stays at the last position until another camera is
        // activated.
        Object.DestroyImmediate(caster);
        RunFrames(0.1);
        AssertNear(new(2f, 2f, 4f), CurrentView.position);
        helper.SetActiveVirtualCamera("defaultCamera", null);
        RunFrames(1.0);
        AssertNear(new(0f, 10f, -10f), CurrentView.position);
        Assert.Equal(60f, CurrentView.lens.fieldOfView);
        manager.PopMode();
        Assert.False(helper.enableCinemachine);
        helper.Reset();
    }

    [Fact]
    public void OnlyLatestRequestedGroupIsUsed()
    {
        PendingLoad first = AddPendingLoad("first"),
            second = AddPendingLoad("second");
        helper.LoadVirtualCameraGroup("first", caster, () => loadedCount += 100);
        helper.LoadVirtualCameraGroup("second", player, () => loadedCount++);
        // Two requests wait for one load, and both callbacks must run when it completes, hence the
        // count of 2 below.
        helper.LoadVirtualCameraGroup("second", player, () => loadedCount++); // waits for the same load
        Assert.Equal(0, loadedCount);
        second.Complete(CreateGroup());
        Assert.Equal((2, "near"), (loadedCount, helper.virtualCameras.Keys.First()));
        SceneObject currentGroup = helper.virtualCameraGroup!;
        // The outdated load ends last, and with a failure. It must not run its callback or replace
        // the current group, and its entry must disappear, which leaves one in opDict.
        first.Complete(null);
        Assert.Equal((2, currentGroup, 1), (loadedCount, helper.virtualCameraGroup, helper.opDict.Count));
        helper.Reset();
        // The group is destroyed at the end of a frame, so it may still exist right after Reset.
        Frame.Run(0.01);
        Assert.False(currentGroup.Exists());
    }

    [Fact]
    public void FailedGroupCanBeRequestedAgain()
    {
        PendingLoad failedLoad = AddPendingLoad("duel");
        helper.LoadVirtualCameraGroup("duel", caster, () => loadedCount += 100);
        // The failure must not leave the path marked as loading or loaded, or the second request
        // would never get a group. The count stays 0 until the second load completes.
        failedLoad.Complete(null);
        PendingLoad successfulLoad = AddPendingLoad("duel");
        helper.LoadVirtualCameraGroup("duel", caster, () => loadedCount++);
        Assert.Equal(0, loadedCount);
        successfulLoad.Complete(CreateGroup());
        Assert.Equal(1, loadedCount);

        // The camera also returns from the previous shot if the next group is missing.
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 0f, default);
        manager.AddMode(new CameraCinemachineMode(camera));
        helper.SetActiveVirtualCamera("near", caster);
        PendingLoad missingLoad = AddPendingLoad("missing");
        helper.LoadVirtualCameraGroup("missing", player, null);
        missingLoad.Complete(null);
        // The reset names the player, for whom the missing group was requested, and not the caster
        // of the shot that is still shown.
        helper.ResetCinemaCamera(player);
        RunFrames(1.0);
        AssertNear(new(0f, 10f, -10f), CurrentView.position);
    }

    [Fact]
    public void GroupLoadedAfterModeEndsDoesNotMoveCamera()
    {
        PendingLoad group = AddPendingLoad("duel");
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, [player], caster);
        manager.AddMode(mode);
        // The mode ends while its group is still loading. The position set by hand below must then
        // survive a full second after the load completes.
        manager.ClearMode();
        camera.transform.position = new(1f, 2f, 3f);
        group.Complete(CreateGroup());
        RunFrames(1.0);
        AssertNear(new(1f, 2f, 3f), CurrentView.position);
    }

    /// <summary>
    /// A shot must not start if it was ended before its cameras were loaded, for example because the caster fell. Nothing would
    /// end the shot later.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void ShotEndedBeforeGroupLoadsDoesNotStart(bool hasDefaultCamera)
    {
        // Without a default camera there is nothing to return to, so the view must stay exactly
        // where it was.
        Vector3 expectedPosition = hasDefaultCamera ? new(0f, 10f, -10f) : CurrentView.position;
        if (hasDefaultCamera)
            helper.CreateDefaultCamera(expectedPosition, Quaternion.identity, 0f, default);
        PendingLoad group = AddPendingLoad("duel");
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, [player], caster);
        manager.AddMode(mode);
        // The reset comes before the load completes. It must be remembered, because the load would
        // otherwise start the shot when it arrives.
        helper.ResetCinemaCamera(caster);
        group.Complete(CreateGroup());
        RunFrames(1.0);
        AssertNear(expectedPosition, CurrentView.position);
        if (!hasDefaultCamera)
            return;
        // The cancellation applies to that one request only. The same arguments start the shot
        // now, and the group is already loaded.
        mode.LoadAndSetActiveCam();
        RunFrames(1.0);
        AssertNear(new(0f, 2f, -3f), CurrentView.position);

        // This shot would have replaced another one.
        PendingLoad next = AddPendingLoad("next");
        // The roles are swapped: the player is now the caster, so the reset must name the player
        // to cancel this shot. The view then returns to the default camera and not to the earlier
        // shot.
        mode.UpdateArgs("next|near|||1||1|0|0", default, [caster], player);
        mode.LoadAndSetActiveCam();
        helper.ResetCinemaCamera(player);
        next.Complete(CreateGroup());
        RunFrames(1.0);
        AssertNear(new(0f, 10f, -10f), CurrentView.position);
    }

    [Fact]
    public void ReenabledRigShowsDefaultCamera()
    {
        // The first three numbers are the position of the default camera, as the assertions below
        // expect. The static UIManager calls act on the same helper that the test uses.
        UIManager.SetDefaultCamera(0f, 10f, -10f, 0f, 0f, 0f, 0f, 0f, 0f, 0f);
        UIManager.SetCombatCameraEnable(true);
        PendingLoad group = AddPendingLoad("duel");
        helper.LoadVirtualCameraGroup("duel", caster, () => helper.SetActiveVirtualCamera("near", caster));
        group.Complete(CreateGroup());
        RunFrames(1.0);
        AssertNear(new(0f, 2f, -3f), CurrentView.position);
        // No frame runs between the two calls, so the shot must be dropped by the switch itself
        // and not by time that passes while the rig is off.
        UIManager.SetCombatCameraEnable(false);
        UIManager.SetCombatCameraEnable(true);
        RunFrames(1.0);
        AssertNear(new(0f, 10f, -10f), CurrentView.position);

        // The default camera keeps its settings, whatever happened when the rig was disabled.
        helper.GetVirtualCam("near")!.lens.fieldOfView = 30f;
        helper.Shake(Vector3.up);
        helper.SetActiveVirtualCamera("near", caster);
        RunFrames(1.0);
        // The rig is switched off while a shaken shot with a field of view of 30 is shown. The
        // shake is cleared and the default camera is activated before it is on again, so none of
        // these values may end up in the default camera.
        UIManager.SetCombatCameraEnable(false);
        helper.Shake(default);
        helper.SetActiveVirtualCamera("defaultCamera", null);
        UIManager.SetCombatCameraEnable(true);
        RunFrames(1.0);
        Assert.Equal((new Vector3(0f, 10f, -10f), 60f), (CurrentView.position, CurrentView.lens.fieldOfView));
    }

    /// <summary>
    /// The field of view must be restored when the mode ends, because the next mode may set only the position of the camera.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void FieldOfViewIsRestoredWhenModeEndsDuringShot(bool hasFollowMode)
    {
        // With a follow mode below, the shot ends by a return to that mode. Without one, the
        // manager is cleared and no mode is left to set the view.
        if (hasFollowMode)
            manager.AddMode(new CameraSandBoxMoveMode(player, default, new(0f, -7f, 6f)));
        // The load is complete before the mode asks for it, so the group is there right after
        // AddMode and its camera can be changed at once.
        AddPendingLoad("duel").Complete(CreateGroup());
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        manager.AddMode(mode);
        helper.GetVirtualCam("near")!.lens.fieldOfView = 30f;
        RunFrames(1.0);
        Assert.Equal(30f, CurrentView.lens.fieldOfView);
        if (hasFollowMode)
            manager.PopMode();
        else
            manager.ClearMode();
        // A tenth of a second is much less than the blends elsewhere get, so the field of view
        // must be restored at once.
        RunFrames(0.1);
        Assert.Equal(60f, CurrentView.lens.fieldOfView);
    }

    /// <summary>The next shot should continue from the camera of the previous shot, but that camera is no longer shown.</summary>
    [Theory]
    [InlineData("duel")]
    [InlineData("other")]
    public void ModeEndsIfPreviousShotIsNoLongerShown(string path)
    {
        var follow = new CameraSandBoxMoveMode(player, default, new(0f, -7f, 6f));
        manager.AddMode(follow);
        AddPendingLoad("duel").Complete(CreateGroup());
        AddPendingLoad("other").Complete(CreateGroup());
        var mode = new CameraCinemachineMode(camera);
        manager.AddMode(mode);
        // The mode is already running when it gets these arguments, so the shot is started by an
        // explicit call. In other tests AddMode does this.
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        mode.LoadAndSetActiveCam();
        // The third field names the camera to continue from. CreateGroup has no camera "far", so
        // the shot cannot continue, whether the path keeps the group or replaces it. The mode must
        // then remove itself and leave only the follow mode on the stack.
        mode.UpdateArgs($"{path}|near|far||1||1|0|0", default, null, player);
        mode.LoadAndSetActiveCam();
        RunFrames(0.1);
        Assert.Equal([follow], manager.cameraModeStack);
        Assert.False(helper.enableCinemachine);
    }

    /// <summary>
    /// The same camera mode can be added again for the next shot. It ends only once, and restores the field of view from before
    /// the first shot.
    /// </summary>
    [Fact]
    public void ModeCanBeAddedAgainForNextShot()
    {
        var follow = new CameraSandBoxMoveMode(player, default, new(0f, -7f, 6f));
        manager.AddMode(follow);
        AddPendingLoad("duel").Complete(CreateGroup());
        var mode = new CameraCinemachineMode(camera);
        for (int shot = 0; shot < 2; shot++)
        {
            mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
            manager.AddMode(mode);
            // The second pass starts while 50 is shown. If the mode saved the field of view again,
            // it would later restore 50 instead of 60.
            helper.GetVirtualCam("near")!.lens.fieldOfView = 50f;
            RunFrames(1.0);
        }
        Assert.Equal(50f, CurrentView.lens.fieldOfView);
        // One pop must be enough to reach the follow mode, so the second AddMode must not have put
        // the mode on the stack twice.
        manager.PopMode();
        RunFrames(0.1);
        Assert.Equal((60f, follow), (CurrentView.lens.fieldOfView, manager.runCameraMode));
    }

    /// <summary>
    /// Scripts must be notified when a shot has ended, because they then show the characters that they had hidden for it.
    /// </summary>
    [Fact]
    public void ScriptsReceiveShotEndEventWhenCameraIsFree() =>
        Python.Run(() =>
        {
            // The delegate may run on another thread than the constructor, and the engine must
            // accept calls from this one. The module created next stands in for the game's scripts
            // and records the names of the events that it receives.
            MainThread.Claim();
            using PyObject game = VAzaviz.CreateModule(
                "game_manager",
                "calls = []\ndef DistachGlobalEvent(name, *arguments):\n    calls.append(name)"
            );
            helper.CreateDefaultCamera(default, Quaternion.identity, 0f, default);
            // With a cut the camera returns at once, so only the mode added on top can delay the
            // event.
            helper.cinemachineBrain!.defaultBlend = new(RigBlendStyle.Cut, 0f);
            AddPendingLoad("duel").Complete(CreateGroup());
            var mode = new CameraCinemachineMode(camera);
            mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
            manager.AddMode(mode);
            RunFrames(0.1);
            // This mode covers the shot, so the camera is not free when the shot ends. The event
            // must wait until the mode is popped.
            manager.AddMode(new CameraHangUpMode());
            helper.ResetCinemaCamera(caster);
            RunFrames(0.1);
            Assert.DoesNotContain("CinemachineEnd", game.Get("calls").ToString());
            manager.PopMode();
            RunFrames(0.1);
            Assert.Contains("CinemachineEnd", game.Get("calls").ToString());

            // The event is also delayed while the camera returns, and sent when a screen hides the main camera.
            Python.Execute("import game_manager\ngame_manager.calls.clear()");
            // A blend of 100 seconds keeps the camera on its way back for the rest of the test.
            // The event must then come from the deactivation itself, as no frame runs before the
            // last check.
            helper.cinemachineBrain!.defaultBlend = new(RigBlendStyle.EaseIn, 100f);
            helper.SetActiveVirtualCamera("near", caster);
            RunFrames(2.0);
            helper.ResetCinemaCamera(caster);
            RunFrames(0.1);
            Assert.DoesNotContain("CinemachineEnd", game.Get("calls").ToString());
            camera.sceneObject.SetActive(false);
            Assert.Contains("CinemachineEnd", game.Get("calls").ToString());
            // The module is removed so that later tests do not import this one.
            Python.Execute("import sys\ndel sys.modules['game_manager']");
        });

    /// <summary>
    /// A shot must end when its caster is destroyed, even if a screen hides the main camera at that time. Nothing would end the
    /// shot later.
    /// </summary>
    [Fact]
    public void ShotEndsWithCasterWhileCameraIsInactive()
    {
        // With this component, the destruction of the caster must end the shot. The caster in
        // ShotBlendsInFollowsAndReturnsToDefaultCamera has none, and there the camera stays where
        // it is.
        caster.AddComponent<MixAnimationMecanim>();
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 0f, default);
        // The cut makes the return visible within the 0.1 seconds that run after the camera is
        // active again.
        helper.cinemachineBrain!.defaultBlend = new(RigBlendStyle.Cut, 0f);
        AddPendingLoad("duel").Complete(CreateGroup());
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        manager.AddMode(mode);
        RunFrames(0.1);
        AssertNear(new(0f, 2f, -3f), CurrentView.position);
        camera.sceneObject.SetActive(false);
        // The caster disappears between deactivation and activation, when no frame runs for the
        // camera.
        Object.DestroyImmediate(caster);
        camera.sceneObject.SetActive(true);
        RunFrames(0.1);
        AssertNear(new(0f, 10f, -10f), CurrentView.position);
    }

    /// <summary>A scene may be closed during a fight. A remaining rig camera would control the view in the next scene.</summary>
    [Fact]
    public void RigCamerasAreDestroyedWithMainCamera()
    {
        helper.CreateDefaultCamera(default, Quaternion.identity, 0f, default);
        PendingLoad group = AddPendingLoad("duel");
        helper.LoadVirtualCameraGroup("duel", caster, null);
        SceneObject template = CreateGroup();
        group.Complete(template);
        // The helper works with its own copy of the group. The template is destroyed so that the
        // search finds just two cameras, the default one and the copy.
        Object.DestroyImmediate(template);
        Assert.Equal(2, SceneObject.FindComponents<RigCamera>().Length);
        Object.DestroyImmediate(camera.sceneObject);
        // The frame carries out destructions that were only requested when the main camera went
        // away.
        Frame.Run(0.01);
        Assert.Empty(SceneObject.FindComponents<RigCamera>());
        Assert.Empty(helper.opDict);
    }

    [Fact]
    public void ShotContinuesIfMainCameraSurvivesScene()
    {
        helper.CreateDefaultCamera(new(0f, 10f, -10f), Quaternion.identity, 0f, default);
        AddPendingLoad("duel").Complete(CreateGroup());
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs("duel|near|||1||1|0|0", default, null, caster);
        manager.AddMode(mode);
        // The camera is kept when its scene is unloaded, so the group must be kept as well. The
        // shot must also still end normally afterwards.
        Object.DontDestroyOnLoad(camera);
        SceneManager.UnloadSceneAsync(SceneManager.activeScene);
        RunFrames(0.1);
        Assert.True(helper.virtualCameraGroup.Exists());
        helper.ResetCinemaCamera(caster);
        RunFrames(1.0);
        AssertNear(new(0f, 10f, -10f), CurrentView.position);
    }

    [Fact]
    public void ResumedShotControlsRigAgain()
    {
        manager.AddMode(new CameraCinemachineMode(camera));
        manager.AddMode(new CameraCinemachineMode(camera));
        // The end of the upper mode switches the rig off, so the mode below must switch it on
        // again and restore manual updates when it resumes.
        manager.PopMode();
        Assert.Equal((true, RigUpdateMode.Manual), (helper.enableCinemachine, helper.cinemachineBrain!.updateMode));
    }

    /// <summary>
    /// Scripts may release the cameras of a fight without ending the camera mode. The mode must then show the next fight.
    /// </summary>
    [Fact]
    public void RunningModeShowsNextFight()
    {
        for (int fight = 1; fight < 3; fight++)
        {
            // The number of the fight is also the x position, so a view left over from the first
            // fight fails the check in the second.
            UIManager.SetDefaultCamera(fight, 2f, 3f, 0f, 0f, 0f, 0f, 0f, 0f, 0f);
            UIManager.SetCombatCameraEnable(true);
            RunFrames(1.0);
            AssertNear(new(fight, 2f, 3f), CurrentView.position);
            // This releases the cameras but leaves the mode running. The next pass must work
            // without a new mode being added.
            UIManager.ClearResourceOnExitCombat();
            RunFrames(0.1);
        }
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void ShakeIsVisibleInAllFollowModes(int followMode)
    {
        PendingLoad group = AddPendingLoad("duel");
        var mode = new CameraCinemachineMode(camera);
        mode.UpdateArgs($"duel|near|||1||{followMode}|0|0", default, [player], caster);
        manager.AddMode(mode);
        // The first offset is set before the group exists and the second replaces it before a
        // frame runs. Only the second may be visible: (0, 2, -3) plus up gives (0, 3, -3).
        helper.Shake(Vector3.right);
        group.Complete(CreateGroup());
        helper.Shake(Vector3.up);
        RunFrames(1.0);
        AssertNear(new(0f, 3f, -3f), CurrentView.position);
        helper.CreateDefaultCamera(default, Quaternion.identity, 0f, default);
        helper.SetActiveVirtualCamera("defaultCamera", null);
        // The shake is cleared while another camera is active. The group must still return to its
        // origin, or the next shot from it would be off by the old offset.
        helper.Shake(default);
        AssertNear(default, helper.virtualCameraGroup!.transform.position);
        helper.SetActiveVirtualCamera("near", caster);
        RunFrames(1.0);
        AssertNear(new(0f, 2f, -3f), CurrentView.position);
    }

    [Fact]
    public void GroupReturnsToPositionAfterShake()
    {
        // The group is away from the origin, so the test fails if the shake sets the position
        // instead of adding to it. The expected positions are (20, 1, 5) and then (20, 0, 5).
        Vector3 groupPosition = new(20f, 0f, 5f);
        SceneObject duel = CreateGroup();
        duel.transform.position = groupPosition;
        AddPendingLoad("duel").Complete(duel);
        helper.LoadVirtualCameraGroup("duel", caster, null);
        helper.SetActiveVirtualCamera("near", caster);
        foreach (Vector3 offset in (Vector3[])[Vector3.up, default])
        {
            helper.Shake(offset);
            AssertNear(groupPosition + offset, helper.virtualCameraGroup!.transform.position);
        }
    }

    /// <summary>Tests a camera that is used several times, with different follow modes.</summary>
    [Fact]
    public void CameraReturnsToItsPositionForNextFollowMode()
    {
        AddPendingLoad("duel").Complete(CreateGroup());
        var mode = new CameraCinemachineMode(camera);
        manager.AddMode(mode);
        caster.transform.position = new(5f, 0f, 0f);
        // Follow mode 0 is used twice with the caster at x = 5, then mode 1 with the player at the
        // origin. If the camera did not return to its own position between shots, the earlier
        // placement would remain in the last view.
        foreach (int followMode in (int[])[0, 0, 1])
        {
            mode.UpdateArgs($"duel|near|||1||{followMode}|0|0", default, null, followMode == 0 ? caster : player);
            mode.LoadAndSetActiveCam();
            RunFrames(1.0);
        }
        AssertNear(new(0f, 2f, -3f), CurrentView.position);
    }

    /// <summary>The camera moves back until all targets are in view, even if its group is loaded later.</summary>
    [Fact]
    public void FirstShotOfGroupIsAdjustedToShowTargets()
    {
        PendingLoad group = AddPendingLoad("duel");
        var mode = new CameraCinemachineMode(camera);
        // The target stands 9 units in front of the caster. The camera would be at z = -3 without
        // an adjustment, so a value below -3.3 shows that it moved back.
        player.transform.position = new(0f, 0f, 9f);
        // The last field is 1 here and 0 in the other tests; it asks for the adjustment to the
        // targets.
        mode.UpdateArgs("duel|near|||1||1|0|1", default, [player], caster);
        manager.AddMode(mode);
        RunFrames(0.1);
        group.Complete(CreateGroup());
        RunFrames(1.0);
        Assert.True(CurrentView.position.z < -3.3f, $"{CurrentView.position}");
    }

    /// <summary>Adds a pending load to the helper. The test completes it instead of the asset system.</summary>
    PendingLoad AddPendingLoad(string path)
    {
        var load = new PendingLoad(path);
        // The helper finds this entry when the path is requested and waits for it. An earlier
        // entry for the same path is replaced, which lets a test retry after a failure.
        helper.opDict[path] = load.Handle;
        return load;
    }

    public override void Dispose()
    {
        // A test may have claimed the main thread for the thread that ran its Python code. The
        // cleanup uses the engine, so the current thread must claim it first.
        MainThread.Claim();
        base.Dispose();
    }

    static SceneObject CreateGroup()
    {
        var group = new SceneObject("group");
        // The name is the one used in the shot arguments and in GetVirtualCam. The group is at the
        // origin, so the position set below is also the offset within the group.
        RigCamera rig = new SceneObject("near").AddComponent<RigCamera>();
        rig.transform.SetParent(group.transform);
        rig.transform.position = new(0f, 2f, -3f);
        rig.sceneObject.AddComponent<RigBody>();
        return group;
    }

    sealed class PendingLoad(string path) : AssetProviderBase(path, typeof(SceneObject))
    {
        internal void Complete(Object? asset)
        {
            // The asset is stored before Finish, because the callbacks that Finish triggers read
            // it. A null asset makes the load fail.
            AssetObject = asset;
            Finish(asset is null ? EAssetStates.Fail : EAssetStates.Success);
        }

        /// <summary>
        /// Updates do nothing, so the load stays pending until the test calls Complete.
        /// </summary>
        public override void Update() { }

        public override void ReGroupRef() { }
    }
}
