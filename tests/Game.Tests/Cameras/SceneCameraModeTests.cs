/*
 * Runs individual camera modes through complete movements and compares the view with positions and
 * angles worked out by hand. Where the start matters, a test first sets the camera pose, because
 * the modes set out from the current view; it then adds the mode to the inherited manager and runs
 * frames. Several tests also destroy an object that the mode is using, to check that the mode
 * carries on without it.
 */
using Engine;
using Engine.Tweens;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class SceneCameraModeTests : CameraTest
{
    /// <summary>
    /// The expected turns equal altarYaw minus yaw, brought to at most 60 degrees either way in
    /// steps of 120: 100 - 0 - 120 = -20, and 10 - 350 + 360 = 20.
    /// </summary>
    [Theory]
    [InlineData(0f, 100f, -20f)]
    [InlineData(0f, 300f, -60f)] // the altar has four equal sides, so the camera does not turn by 180 degrees
    [InlineData(350f, 10f, 20f)]
    [InlineData(90f, 30f, -60f)]
    public void AltarCameraTurnsToNearestSide(float yaw, float altarYaw, float expectedTurn)
    {
        camera.transform.eulerAngles = new(30f, yaw, 0f);
        // The altar is on a rotated island.
        var island = new SceneObject("island");
        island.transform.eulerAngles = new(0f, 40f, 0f);
        player.transform.SetParent(island.transform);
        // This sets the world yaw after parenting, so 100 becomes a local yaw of 60 on the island.
        // The expected turn counts from the world yaw.
        player.transform.eulerAngles = new(0f, altarYaw, 0f);
        var mode = new CameraAltarOpt(0.5f, player.transform, 8f);
        manager.AddMode(mode);
        Assert.Equal(expectedTurn, mode.GetMinRoY(), 0.01f);
        RunFrames(0.6);
        AssertNear(new(0f, 8f, 0f), CurrentView.position);
        AssertNear(Vector3.down, camera.transform.forward);
        // The target is destroyed while the camera returns.
        manager.ChangeModeState(CameraModeState.BeforeExit);
        Engine.Object.Destroy(player);
        RunFrames(0.6);
        Assert.Null(manager.runCameraMode);
        // The test changed only the angles, so this is the position from which the camera set out.
        AssertNear(new(1f, 6f, -9f), CurrentView.position);
    }

    /// <summary>
    /// The distance grows with 1 / cos(pitch): 0.9526 / cos 60° = 1.9053. At 90 degrees the cosine
    /// is zero, and the factor is held at ten, which gives 9.526.
    /// </summary>
    [Theory]
    [InlineData(0f, 0.9526f)]
    [InlineData(60f, 1.9053f)]
    [InlineData(90f, 9.526f)] // from straight above, where the slant distance would be infinite
    public void ScaleModeStopsWhereHeightFillsView(float pitch, float distance)
    {
        camera.transform.eulerAngles = new(pitch, 0f, 0f);
        var target = new Vector3(5f, 0f, 5f);
        manager.AddMode(new CameraScaleMode([default, target], [0f, 60f], 0.5f, default));
        RunFrames(0.6);
        Assert.Equal(distance, Vector3.Distance(target, CurrentView.position), 0.001f);
    }

    [Fact]
    public void SandboxCameraTurnsShorterWayAndDragIsLimited()
    {
        camera.transform.eulerAngles = new(30f, 350f, 0f);
        // A yaw of -20 is the same as 340, only 10 degrees from 350. Turning the long way would
        // leave the range checked in each frame below.
        var mode = new CameraSandBoxMoveMode(player, new(30f, -20f, 0f), new(0f, -5f, 5f), 0.2f);
        manager.AddMode(mode);
        AssertNear(new(0f, 5f, -5f), CurrentView.position);
        for (int i = 0; i < 20; i++)
        {
            Frame.Run(0.01);
            Assert.InRange(CurrentView.rotation.eulerAngles.y, 339f, 351f);
        }
        mode.SetCameraDrag(new(1f, -1f, 0f));
        RunFrames(3.0);
        // The drag has moved the camera 30 to the right and 10 back from (0, 5, -5).
        AssertNear(new(30f, 5f, -15f), CurrentView.position);
        mode.SetCameraDrag(default);
        player.transform.position = new(100f, 0f, 0f);
        // The camera must arrive within a single frame and keep the dragged offset: 100 + 30 =
        // 130.
        mode.SetTeleport();
        Frame.Run(0.01);
        AssertNear(new(130f, 5f, -15f), CurrentView.position);
        Engine.Object.DestroyImmediate(player);
        RunFrames(0.1);
        AssertNear(new(130f, 5f, -15f), CurrentView.position);
    }

    [Fact]
    public void OccludingObjectsAreReportedOnce()
    {
        SceneObject wall = CreateWall(new(0f, 3f, -4f), 0),
            secondWall = CreateWall(new(0f, 3f, -3f), 0);
        // This wall also stands in the line of sight, but on layer 1, so it must not be listed.
        CreateWall(new(0f, 3f, -2f), 1);
        camera.transform.position = new(0f, 3f, -9f);
        // Both points lie behind the same walls, which are 4 wide, yet each wall may appear only
        // once in the list.
        var mode = new CameraOcclusionCullingMode([new(0f, 3f, 0f), new(0.5f, 3f, 0f)], 7f, 0, null) { modeName = "walls" };
        manager.AddPostMode(mode);
        Frame.Run(0.01);
        Assert.Equal([wall, secondWall], mode.cullingGoList);
        wall.transform.position = new(50f, 0f, 0f);
        Engine.Object.Destroy(secondWall);
        Frame.Run(0.01);
        // The comparer looks only at the second list, so the first one is checked separately
        // below. The destroyed wall must be missing from the objects that have just stopped
        // blocking the view.
        Assert.Equal(([], [wall]), (mode.cullingGoList, mode.lastCullingGoList), (a, b) => a.Item2.SequenceEqual(b.Item2));
        Assert.Empty(mode.cullingGoList);
        Frame.Run(0.01);
        Assert.Empty(mode.lastCullingGoList);

        static SceneObject CreateWall(Vector3 position, int layer)
        {
            var wall = new SceneObject("wall") { layer = layer };
            wall.transform.position = position;
            wall.AddComponent<BoxCollider>().size = new(4f, 4f, 0.2f);
            return wall;
        }
    }

    [Fact]
    public void ManualCameraIsLimitedAndSpringsBack()
    {
        Vector3 startPosition = new(100f, 5f, 45f);
        camera.transform.SetPositionAndRotation(startPosition, Quaternion.Euler(45f, 200f, 0f));
        var mode = new CameraManualMode(
            startPosition,
            new(0f, 200f, 0f),
            new(100f, 0f, 50f),
            [10f, 90f, 90f, 5f],
            [3f, 3f, 40f, 30f, 3f, 1f, 1f, 0.5f],
            0.2f
        );
        manager.AddMode(mode);
        // The camera hangs below this pivot, which carries the shift and the pitch; the yaw is on
        // the parent of the pivot.
        Transform pivot = mode.modeVirtualCamera!.transform.parent!;
        RunFrames(0.5);
        Assert.Equal(0f, Vector3.Distance(startPosition, CurrentView.position), 0.001f);
        // The camera must also rotate if its yaw is above 180 degrees.
        Drag(() => mode.UpdateRotate(new(-1f, 1f, 0f)));
        Assert.Equal(
            (239f, 29f),
            (pivot.parent!.localEulerAngles.y, pivot.localEulerAngles.x),
            (a, b) => MathF.Abs(a.Item1 - b.Item1) < 2f && MathF.Abs(a.Item2 - b.Item2) < 2f
        );
        Drag(() => mode.UpdateRotate(new(0f, -0.33f, 0f)));
        // The directions follow each other without a reset, so a drag down starts 1 unit up, where
        // the previous one sprang back to.
        foreach (Vector3 direction in (Vector3[])[Vector3.left, Vector3.up, Vector3.down, Vector3.right])
        {
            Drag(() => mode.UpdateMove(direction));
            Assert.Equal(3f, MovedDistance(direction), 0.11f);
            RunFrames(3.0);
            Assert.Equal(1f, MovedDistance(direction), 0.01f);
        }
        float distance = Vector3.Distance(pivot.position, CurrentView.position);
        Drag(() => mode.UpdateZoom(new(0f, 1f, 0f)));
        Assert.InRange(Vector3.Distance(pivot.position, CurrentView.position), distance - 3.1f, distance - 1f);

        // Maps the vertical axis of the stick to depth on the ground, so Vector3.up measures
        // movement along local z.
        float MovedDistance(Vector3 direction) => Vector3.Dot(new(direction.x, 0f, direction.y), pivot.localPosition);

        void Drag(Action drag)
        {
            // Gives input before each frame for one second. The frames run afterwards have no
            // input, which lets the pivot spring back from 3 units to 1.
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
    public void MoveWithoutDurationEndsImmediately(float duration)
    {
        manager.AddMode(new CameraMoveMode(new(5f, 5f, 5f), new(0f, 90f, 0f), duration, Ease.Linear, false, 30f));
        Frame.Run(0.01);
        Frame.Run(0.01);
        Assert.Null(manager.runCameraMode);
        // Even without a duration the camera must take on the final position, rotation and field
        // of view.
        AssertSameView(new(new(5f, 5f, 5f), Quaternion.Euler(0f, 90f, 0f), new(30f, 0.3f, 1000f)), CurrentView);
    }
}
