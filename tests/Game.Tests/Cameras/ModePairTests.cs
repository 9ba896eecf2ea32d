using Engine;
using Engine.CameraRig;
using VoskEngine;

namespace GameTests.Cameras;

/// <summary>Tests that the view does not jump when one camera mode replaces another.</summary>
public sealed class ModePairTests : CameraTest
{
    /// <summary>The maximum distance that a camera moves in 0.01 seconds without a jump.</summary>
    const float Step = 0.3f;

    public static TheoryData<string, string> Pairs
    {
        get
        {
            var pairs = new TheoryData<string, string>();
            foreach (string first in modes.Keys)
            foreach (string second in modes.Keys)
                pairs.Add(first, second);
            return pairs;
        }
    }

    [Theory]
    [MemberData(nameof(Pairs))]
    public void AModeTakesOverFromAnotherInTheMiddle(string first, string second)
    {
        manager.AddMode(modes[first](this));
        Frames(0.4);
        RigState seen = Seen;
        BaseCameraMode mode = modes[second](this);
        manager.AddMode(mode);
        if (second != "SetPosition")
        {
            AssertSame(seen, Seen);
            Frame.Run(0.01);
            AssertSame(seen, Seen, Step);
        }
        Frames(0.4);

        // Return to the first mode. An interrupted movement continues from its position; a zoom ends at its start.
        seen = Seen;
        manager.PopMode();
        if (second != "Scale")
            AssertSame(seen, Seen);
        if (first is "HangUp" or "SandBox" or "Manual" or "Dynamic" or "Cinemachine" or "SetPosition")
        {
            seen = Seen;
            Frame.Run(0.01);
            AssertSame(seen, Seen, Step);
        }
        Frames(1.0);
        Assert.True(Seen.position.magnitude < 40f, $"the camera is too far away, at {Seen.position}");
        if (first == "Move")
            AssertSame(new(new(5f, 6f, -5f), Quaternion.Euler(30f, 320f, 0f), Seen.lens with { fieldOfView = 40f }), Seen);
    }

    /// <summary>Modes that end automatically do not cause a jump either.</summary>
    [Theory]
    [InlineData("Move", CameraModeState.Update)]
    [InlineData("Altar", CameraModeState.BeforeExit)]
    [InlineData("Transverse", CameraModeState.BeforeExit)]
    [InlineData("Scale", CameraModeState.BeforeExit)]
    public void AModeEndsByItselfAndTheOneBelowGoesOn(string name, CameraModeState state)
    {
        var below = new CameraSetPositionMode(camera.transform.position, camera.transform.eulerAngles, maintain: true);
        manager.AddMode(below);
        manager.AddMode(modes[name](this));
        Frames(0.5);
        manager.ChangeModeState(state);
        RigState last = Seen;
        for (int i = 0; i < 150; i++)
        {
            Frame.Run(0.01);
            AssertSame(last, Seen, Step);
            last = Seen;
        }
        Assert.Equal((below, CameraModeState.Update), (manager.runCameraMode, below.modeState));
    }
}
