/*
 * Runs camera modes through the manager and checks the view that results. A test places the
 * camera, adds a mode, lets frames of simulated time pass and compares `Seen` with a position or
 * distance worked out by hand. `camera`, `manager` and `player` come from the base class. The
 * occlusion test reads the lists of its mode instead, and the dragging test also looks at the
 * pivot above the virtual camera.
 */
using Engine;
using Engine.Tweens;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class SceneModeTests : CameraTest
{
    /// <summary>
    /// The expected turn is the altar yaw minus the camera yaw, shifted by a multiple of 120
    /// degrees: 100 - 0 - 120 = -20, 300 - 0 - 360 = -60, 10 - 350 + 360 = 20 and 30 - 90 = -60.
    /// </summary>
    [Theory]
    [InlineData(0f, 100f, -20f)]
    [InlineData(0f, 300f, -60f)] // the altar has four equal sides, so the camera does not turn by 180 degrees
    [InlineData(350f, 10f, 20f)]
    [InlineData(90f, 30f, -60f)]
    public void TheAltarIsSeenFromTheNearestOfItsSides(float yaw, float altar, float turn)
    {
        camera.transform.eulerAngles = new(30f, yaw, 0f);
        // The altar is on a rotated island.
        var island = new SceneObject("island");
        island.transform.eulerAngles = new(0f, 40f, 0f);
        player.transform.SetParent(island.transform);
        // Sets the world yaw, which includes the 40 degrees of the island: a yaw of 100 is a local
        // yaw of 60. A turn computed from the local angle would not match.
        player.transform.eulerAngles = new(0f, altar, 0f);
        var mode = new CameraAltarOpt(0.5f, player.transform, 8f);
        manager.AddMode(mode);
        Assert.Equal(turn, mode.GetMinRoY(), 0.01f);
        Frames(0.6);
        AssertNear(new(0f, 8f, 0f), Seen.position);
        AssertNear(Vector3.down, camera.transform.forward);
        // The target is destroyed while the camera returns.
        manager.ChangeModeState(CameraModeState.BeforeExit);
        // Without a target the exit must still finish: the manager drops the mode and the view
        // returns.
        Engine.Object.Destroy(player);
        Frames(0.6);
        Assert.Null(manager.runCameraMode);
        AssertNear(new(1f, 6f, -9f), Seen.position);
    }

    /// <summary>
    /// A steeper pitch needs more distance: 0.9526 / cos 60° = 1.9053. At 90 degrees the cosine is
    /// 0, and the expected 9.526 is ten times the level distance, as a cosine of 0.1 would give.
    /// </summary>
    [Theory]
    [InlineData(0f, 0.9526f)]
    [InlineData(60f, 1.9053f)]
    [InlineData(90f, 9.526f)] // from straight above, where the slant distance would be infinite
    public void TheZoomEndsWhereTheHeightFillsThePicture(float pitch, float distance)
    {
        camera.transform.eulerAngles = new(pitch, 0f, 0f);
        var target = new Vector3(5f, 0f, 5f);
        manager.AddMode(new CameraScaleMode([default, target], [0f, 60f], 0.5f, default));
        Frames(0.6);
        Assert.Equal(distance, Vector3.Distance(target, Seen.position), 0.001f);
    }

    [Fact]
    public void TheMapIsFollowedWithinLimitsTheShortWayRound()
    {
        camera.transform.eulerAngles = new(30f, 350f, 0f);
        var mode = new CameraSandBoxMoveMode(player, new(30f, -20f, 0f), new(0f, -5f, 5f), 0.2f);
        manager.AddMode(mode);
        // Checked before a frame runs: the view starts at the player's position minus the offset,
        // (0, 0, 0) - (0, -5, 5) = (0, 5, -5).
        AssertNear(new(0f, 5f, -5f), Seen.position);
        // The target yaw of -20 equals 340, just 10 degrees from 350. The long way would pass
        // angles such as 180, so the yaw is checked after every frame and not only at the end.
        for (int i = 0; i < 20; i++)
        {
            Frame.Run(0.01);
            Assert.InRange(Seen.rotation.eulerAngles.y, 339f, 351f);
        }
        // Three seconds of dragging end 30 to the right of and 10 behind (0, 5, -5).
        mode.SetCameraDrag(new(1f, -1f, 0f));
        Frames(3.0);
        AssertNear(new(30f, 5f, -15f), Seen.position);
        mode.SetCameraDrag(default);
        player.transform.position = new(100f, 0f, 0f);
        // Makes the view jump with the player in a single frame. The dragged distance is kept: 100
        // + 30 = 130.
        mode.SetTeleport();
        Frame.Run(0.01);
        AssertNear(new(130f, 5f, -15f), Seen.position);
        Engine.Object.DestroyImmediate(player);
        Frames(0.1);
        AssertNear(new(130f, 5f, -15f), Seen.position);
    }

    [Fact]
    public void WhatStandsInTheWayIsToldOnce()
    {
        SceneObject wall = Wall(new(0f, 3f, -4f), 0),
            other = Wall(new(0f, 3f, -3f), 0);
        Wall(new(0f, 3f, -2f), 1);
        camera.transform.position = new(0f, 3f, -9f);
        // Both points lie behind the walls, which reach from x = -2 to 2, yet a wall must be
        // listed once. The nearer one comes first, and the wall on layer 1 is left out.
        var mode = new CameraOcclusionCullingMode([new(0f, 3f, 0f), new(0.5f, 3f, 0f)], 7f, 0, null) { modeName = "walls" };
        manager.AddPostMode(mode);
        Frame.Run(0.01);
        Assert.Equal([wall, other], mode.cullingGoList);
        wall.transform.position = new(50f, 0f, 0f);
        Engine.Object.Destroy(other);
        Frame.Run(0.01);
        // The comparer looks at the second lists alone, so the first list is checked separately.
        // The destroyed wall must not be reported as cleared.
        Assert.Equal(([], [wall]), (mode.cullingGoList, mode.lastCullingGoList), (a, b) => a.Item2.SequenceEqual(b.Item2));
        Assert.Empty(mode.cullingGoList);
        Frame.Run(0.01);
        Assert.Empty(mode.lastCullingGoList);

        static SceneObject Wall(Vector3 position, int layer)
        {
            var wall = new SceneObject("wall") { layer = layer };
            wall.transform.position = position;
            wall.AddComponent<BoxCollider>().size = new(4f, 4f, 0.2f);
            return wall;
        }
    }

    [Fact]
    public void DraggingHasLimitsAndSpringsBack()
    {
        Vector3 start = new(100f, 5f, 45f);
        camera.transform.SetPositionAndRotation(start, Quaternion.Euler(45f, 200f, 0f));
        var mode = new CameraManualMode(
            start,
            new(0f, 200f, 0f),
            new(100f, 0f, 50f),
            [10f, 90f, 90f, 5f],
            [3f, 3f, 40f, 30f, 3f, 1f, 1f, 0.5f],
            0.2f
        );
        manager.AddMode(mode);
        Transform pivot = mode.modeVirtualCamera!.transform.parent!;
        Frames(0.5);
        Assert.Equal(0f, Vector3.Distance(start, Seen.position), 0.001f);
        // The camera must also rotate if its yaw is above 180 degrees.
        Drag(() => mode.UpdateRotate(new(-1f, 1f, 0f)));
        // The yaw ends near 240, 40 degrees past its start at 200. The parent of the pivot holds
        // the yaw and the pivot the pitch.
        Assert.Equal(
            (239f, 29f),
            (pivot.parent!.localEulerAngles.y, pivot.localEulerAngles.x),
            (a, b) => MathF.Abs(a.Item1 - b.Item1) < 2f && MathF.Abs(a.Item2 - b.Item2) < 2f
        );
        Drag(() => mode.UpdateRotate(new(0f, -0.33f, 0f)));
        // A drag reaches 3 units, and after release the pivot settles at 1. Down follows up, so it
        // starts at -1 along its own direction and still has to reach 3.
        foreach (Vector3 way in (Vector3[])[Vector3.left, Vector3.up, Vector3.down, Vector3.right])
        {
            Drag(() => mode.UpdateMove(way));
            Assert.Equal(3f, Moved(way), 0.11f);
            Frames(3.0);
            Assert.Equal(1f, Moved(way), 0.01f);
        }
        float distance = Vector3.Distance(pivot.position, Seen.position);
        Drag(() => mode.UpdateZoom(new(0f, 1f, 0f)));
        Assert.InRange(Vector3.Distance(pivot.position, Seen.position), distance - 3.1f, distance - 1f);

        // Maps the vertical drag axis to the local z axis: for `Vector3.down` a local z of -3
        // gives 3.
        float Moved(Vector3 way) => Vector3.Dot(new(way.x, 0f, way.y), pivot.localPosition);

        void Drag(Action drag)
        {
            for (int i = 0; i < 100; i++)
            {
                drag();
                Frame.Run(0.01);
            }
        }
    }

    [Theory]
    [InlineData(0f)]
    [InlineData(-1f)]
    [InlineData(float.NaN)]
    public void AFlightWithoutADurationIsThereAtOnce(float duration)
    {
        // NaN fails every comparison, so a test for `duration <= 0` would not catch it.
        manager.AddMode(new CameraMoveMode(new(5f, 5f, 5f), new(0f, 90f, 0f), duration, Ease.Linear, false, 30f));
        Frame.Run(0.01);
        Frame.Run(0.01);
        Assert.Null(manager.runCameraMode);
        AssertSame(new(new(5f, 5f, 5f), Quaternion.Euler(0f, 90f, 0f), new(30f, 0.3f, 1000f)), Seen);
    }
}
