/*
 * Tests the journey of a PlotMoveMode: out to a target, optionally with the middle hidden by a
 * black screen, and back to the player. AddPlotMode creates the mode and hands it to the manager,
 * after which the tests run frames and signal the end of the black screen or of the whole mode.
 * Positions follow from subtracting lookDirection from the point looked at, for example (0, 0, 50)
 * gives (0, 5, 45).
 */
using Engine;
using Engine.Tweens;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class PlotMoveModeTests : CameraTest
{
    static readonly Vector3 lookDirection = new(0f, -5f, 5f);

    /// <summary>
    /// The camera starts where the first angle and offset of AddPlotMode put it, so adding the mode
    /// does not change the view.
    /// </summary>
    public PlotMoveModeTests() => camera.transform.SetPositionAndRotation(-lookDirection, Quaternion.Euler(45f, 0f, 0f));

    [Fact]
    public void CameraSkipsHiddenPartOfMoveAndReturns()
    {
        PlotMoveMode mode = AddPlotMode(fadesToBlack: true);
        RunFrames(0.6);
        AssertNear(-lookDirection + new Vector3(20f, 0f, 0f), CurrentView.position); // a fifth of the distance
        RunFrames(0.5);
        // Time alone does not move the camera on; it stays at x = 20 until SetLeaveBlacking, and
        // the next frame shows it at x = 80.
        AssertNear(-lookDirection + new Vector3(20f, 0f, 0f), CurrentView.position);
        mode.SetLeaveBlacking();
        Frame.Run(0.01);
        AssertNear(-lookDirection + new Vector3(80f, 0f, 0f), CurrentView.position);
        RunFrames(0.6);
        AssertNear(new(100f, 5f, -5f), CurrentView.position);
        AssertNear(new(100f, 0f, 0f), mode.GetCameraLastLookAtPos());

        player.transform.position = new(0f, 0f, 1f);
        mode.SetModeFinish(returnNeedBlack: true, null);
        RunFrames(0.5);
        // After a return behind a black screen the mode is idle but not removed, so it can still
        // accept another target.
        Assert.Equal((CameraModeState.Null, player.transform.position), (mode.modeState, mode.GetCameraLastLookAtPos()));
        // A target that is added while the camera returns starts from the view of the player.
        mode.AddMoveTarget(new(0f, 0f, 50f), default, lookDirection, 1f, Ease.Linear, false, null, null, null);
        mode.ResetPlotCamera();
        Frame.Run(0.01);
        AssertNear(new(0f, 5f, -4f), CurrentView.position);
        RunFrames(1.1);
        AssertNear(new(0f, 5f, 45f), CurrentView.position);
        mode.SetModeFinish(returnNeedBlack: false, null);
        RunFrames(1.2);
        Assert.Null(manager.runCameraMode);
        AssertNear(new(0f, 5f, -4f), CurrentView.position);
    }

    [Fact]
    public void BlackScreenEndingEarlyDoesNotDelayMove()
    {
        PlotMoveMode mode = AddPlotMode(fadesToBlack: true);
        RunFrames(0.2);
        // The signal comes at about the moment the hidden part begins. The mode must remember it,
        // or the camera would stay at x = 20.
        mode.SetLeaveBlacking();
        RunFrames(0.7);
        AssertNear(new(100f, 5f, -5f), CurrentView.position);
    }

    [Fact]
    public void CameraReturnsToLastPositionOfDestroyedPlayer()
    {
        player.transform.position = new(3f, 0f, 0f);
        PlotMoveMode mode = AddPlotMode(fadesToBlack: false);
        RunFrames(0.5);
        // Destroyed before the return begins, so the position can no longer be read from the
        // player.
        Engine.Object.DestroyImmediate(player);
        mode.SetModeFinish(returnNeedBlack: false, null);
        RunFrames(2.5);
        Assert.Null(manager.runCameraMode);
        AssertNear(new(3f, 5f, -5f), CurrentView.position);
    }

    PlotMoveMode AddPlotMode(bool fadesToBlack)
    {
        var target = new Vector3(100f, 0f, 0f);
        var mode = new PlotMoveMode(
            player,
            target,
            [new(45f, 0f, 0f), new(45f, 90f, 0f)],
            [lookDirection, lookDirection],
            1f,
            Ease.Linear,
            fadesToBlack,
            null,
            null
        );
        manager.AddMode(mode);
        return mode;
    }
}
