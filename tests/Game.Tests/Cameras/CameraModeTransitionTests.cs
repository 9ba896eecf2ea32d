/*
 * Runs camera modes through the shared manager and compares views taken just before and just after
 * one mode replaces another. The first test takes its pairs from the factories in CameraTest, so a
 * mode added there is also tested against the others and against itself. It adds a second mode
 * over a running one and then pops it. The second test ends a mode through ChangeModeState and
 * follows the return frame by frame.
 */
using Engine;
using Engine.CameraRig;
using VoskEngine;

namespace GameTests.Cameras;

/// <summary>Tests that the view does not jump when one camera mode replaces another.</summary>
public sealed class CameraModeTransitionTests : CameraTest
{
    /// <summary>The maximum distance that a camera moves in 0.01 seconds without a jump.</summary>
    const float MaxStep = 0.3f;

    public static TheoryData<string, string> ModePairs
    {
        get
        {
            var pairs = new TheoryData<string, string>();
            foreach (string first in modeFactories.Keys)
            foreach (string second in modeFactories.Keys)
                pairs.Add(first, second);
            return pairs;
        }
    }

    [Theory]
    [MemberData(nameof(ModePairs))]
    public void ViewDoesNotJumpWhenModesChange(string first, string second)
    {
        manager.AddMode(modeFactories[first](this));
        RunFrames(0.4);
        RigState previousView = CurrentView;
        BaseCameraMode mode = modeFactories[second](this);
        manager.AddMode(mode);
        // SetPosition puts the camera at a fixed pose, so a jump on entry is accepted for it.
        if (second != "SetPosition")
        {
            AssertSameView(previousView, CurrentView);
            Frame.Run(0.01);
            // MaxStep also widens the other tolerances: 0.3 * 30 + 0.1 = 9.1 degrees of turn and 9
            // degrees of zoom.
            AssertSameView(previousView, CurrentView, MaxStep);
        }
        RunFrames(0.4);

        // Return to the first mode. An interrupted movement continues from its position; a zoom ends at its start.
        previousView = CurrentView;
        manager.PopMode();
        if (second != "Scale")
            AssertSameView(previousView, CurrentView);
        if (first is "HangUp" or "SandBox" or "Manual" or "Dynamic" or "Cinemachine" or "SetPosition")
        {
            previousView = CurrentView;
            Frame.Run(0.01);
            AssertSameView(previousView, CurrentView, MaxStep);
        }
        RunFrames(1.0);
        Assert.True(CurrentView.position.magnitude < 40f, $"the camera is too far away, at {CurrentView.position}");
        // Move ran for 0.4 seconds before the interruption and 1.0 after it, enough to reach the
        // pose and the field of view given in its factory.
        if (first == "Move")
            AssertSameView(
                new(new(5f, 6f, -5f), Quaternion.Euler(30f, 320f, 0f), CurrentView.lens with { fieldOfView = 40f }),
                CurrentView
            );
    }

    /// <summary>Modes that end automatically do not cause a jump either.</summary>
    [Theory]
    [InlineData("Move", CameraModeState.Update)]
    [InlineData("Altar", CameraModeState.BeforeExit)]
    [InlineData("Transverse", CameraModeState.BeforeExit)]
    [InlineData("Scale", CameraModeState.BeforeExit)]
    public void ViewDoesNotJumpWhenModeEndsAutomatically(string name, CameraModeState state)
    {
        // This mode holds the starting pose, so the mode above it has a fixed view to return to.
        var lowerMode = new CameraSetPositionMode(camera.transform.position, camera.transform.eulerAngles, maintain: true);
        manager.AddMode(lowerMode);
        manager.AddMode(modeFactories[name](this));
        RunFrames(0.5);
        manager.ChangeModeState(state);
        RigState previousView = CurrentView;
        // Consecutive frames are compared, so a long way back is accepted as long as no single
        // step of the 1.5 seconds exceeds MaxStep.
        for (int i = 0; i < 150; i++)
        {
            Frame.Run(0.01);
            AssertSameView(previousView, CurrentView, MaxStep);
            previousView = CurrentView;
        }
        Assert.Equal((lowerMode, CameraModeState.Update), (manager.runCameraMode, lowerMode.modeState));
    }
}
