/*
 * Follows a PlotMoveMode from the player to a target 100 units away and back, with and without a
 * black screen that hides the middle of the way. The constructor places the camera, Story adds the
 * mode, and the tests then advance time and compare positions. An expected camera position is the
 * point looked at minus view, so the target (100, 0, 0) gives (100, 5, -5).
 */
using Engine;
using Engine.Tweens;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class PlotModeTests : CameraTest
{
    static readonly Vector3 view = new(0f, -5f, 5f);

    /// <summary>
    /// Puts the camera at (0, 5, -5) with a pitch of 45 degrees, so that it looks at the origin.
    /// </summary>
    public PlotModeTests() => camera.transform.SetPositionAndRotation(-view, Quaternion.Euler(45f, 0f, 0f));

    [Fact]
    public void HidesTheMiddleOfALegAndComesBack()
    {
        PlotMoveMode mode = Story(black: true);
        Frames(0.6);
        AssertNear(-view + new Vector3(20f, 0f, 0f), Seen.position); // a fifth of the distance
        Frames(0.5);
        // The camera waits at a fifth until the black screen is reported as over, and then goes on
        // at four fifths, x = 80.
        AssertNear(-view + new Vector3(20f, 0f, 0f), Seen.position);
        mode.SetLeaveBlacking();
        Frame.Run(0.01);
        AssertNear(-view + new Vector3(80f, 0f, 0f), Seen.position);
        Frames(0.6);
        AssertNear(new(100f, 5f, -5f), Seen.position);
        AssertNear(new(100f, 0f, 0f), mode.GetCameraLastLookAtPos());

        player.transform.position = new(0f, 0f, 1f);
        mode.SetModeFinish(returnNeedBlack: true, null);
        Frames(0.5);
        Assert.Equal((CameraModeState.Null, player.transform.position), (mode.modeState, mode.GetCameraLastLookAtPos()));
        // A target that is added while the camera returns starts from the view of the player.
        mode.AddMoveTarget(new(0f, 0f, 50f), default, view, 1f, Ease.Linear, false, null, null, null);
        mode.ResetPlotCamera();
        Frame.Run(0.01);
        // The player now stands at z = 1, and 1 - 5 gives -4.
        AssertNear(new(0f, 5f, -4f), Seen.position);
        Frames(1.1);
        AssertNear(new(0f, 5f, 45f), Seen.position);
        mode.SetModeFinish(returnNeedBlack: false, null);
        Frames(1.2);
        Assert.Null(manager.runCameraMode);
        AssertNear(new(0f, 5f, -4f), Seen.position);
    }

    [Fact]
    public void ABlackThatEndsEarlyIsNotWaitedForAgain()
    {
        PlotMoveMode mode = Story(black: true);
        Frames(0.2);
        mode.SetLeaveBlacking();
        // Only 0.9 seconds pass in all, so the target is reached only if the hidden part is
        // skipped and no second wait begins.
        Frames(0.7);
        AssertNear(new(100f, 5f, -5f), Seen.position);
    }

    [Fact]
    public void ReturnsToWhereThePlayerWasLastSeen()
    {
        player.transform.position = new(3f, 0f, 0f);
        PlotMoveMode mode = Story(black: false);
        Frames(0.5);
        Engine.Object.DestroyImmediate(player);
        mode.SetModeFinish(returnNeedBlack: false, null);
        Frames(2.5);
        Assert.Null(manager.runCameraMode);
        // The player is gone, so the mode must use its last position: (3, 0, 0) minus view.
        AssertNear(new(3f, 5f, -5f), Seen.position);
    }

    PlotMoveMode Story(bool black)
    {
        var target = new Vector3(100f, 0f, 0f);
        var mode = new PlotMoveMode(
            player,
            target,
            [new(45f, 0f, 0f), new(45f, 90f, 0f)],
            [view, view],
            1f,
            Ease.Linear,
            black,
            null,
            null
        );
        manager.AddMode(mode);
        return mode;
    }
}
