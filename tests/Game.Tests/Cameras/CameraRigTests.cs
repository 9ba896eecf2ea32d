/*
 * Drives a CameraComp through following, framing, dialogues and the pack view, and checks where
 * the rig and the main camera end up. The constructor builds the hierarchy of named points, adds
 * the rig and makes it follow the player. The tests then give commands and advance time with
 * RunFrames, because most results appear over several frames. Many of them start a command while
 * another is still running or returning, and check that the follow position, the rotation, the
 * field of view of 60 and the clip planes of 0.3 and 1000 come back.
 */
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

/// <summary>Tests the camera rig in a scene, which follows the player and frames the actors of a dialogue.</summary>
public sealed class CameraRigTests : CameraTest
{
    /// <summary>
    /// This is the way from the rig to its target, so the rig rests at the target's position minus
    /// this vector: (0, 5, -10) for a player at the origin.
    /// </summary>
    static readonly Vector3 lookAt = new(0f, -5f, 10f);

    readonly CameraComp rig;
    readonly Transform closeUp;

    public CameraRigTests()
    {
        var root = new SceneObject("rig");
        Transform rotation = new SceneObject("rotation").transform;
        rotation.SetParent(root.transform);
        // The names matter: the tests look up "rotation" and "tran" by name, and a rig without
        // these points behaves differently, as the tests with the "bare" rig show.
        foreach (string name in new[] { "StartPoint", "EndPoint", "tran" })
            new SceneObject(name).transform.SetParent(rotation);
        closeUp = rotation.Find("tran")!;
        rig = root.AddComponent<CameraComp>();
        rig.SetTarget(player, lookAt, 10f);
    }

    [Fact]
    public void RigFollowsSmoothlyAndJumpsOverLargeDistance()
    {
        AssertNear(-lookAt, rig.transform.position);
        // A step of 4 units is followed smoothly, so after one second the rig must be on its way
        // but not yet there. The step to 40 below must be covered within a single frame.
        player.transform.position = new(4f, 0f, 0f);
        RunFrames(1.0);
        Assert.InRange(rig.transform.position.x, 2f, 3.5f);
        player.transform.position = new(40f, 0f, 0f);
        Frame.Run(0.01);
        AssertNear(player.transform.position - lookAt, rig.transform.position);
        // The last frame runs without a target and passes if the rig throws no exception.
        Engine.Object.DestroyImmediate(player);
        Frame.Run(0.01);
    }

    /// <summary>When a scene loads, the rig is created before the camera that it carries is enabled.</summary>
    [Fact]
    public void RigFindsItsChildCamera()
    {
        SceneObject root = rig.sceneObject;
        // The camera is moved below the inactive root, so that it and the new component become
        // active together in SetActive(true).
        root.SetActive(false);
        camera.transform.SetParent(closeUp);
        CameraComp rigWithCamera = root.AddComponent<CameraComp>();
        root.SetActive(true);
        rigWithCamera.SetTargetPos(player, 1f, 30f, 0f);
        Assert.Equal(30f, camera.fieldOfView);
        camera.transform.SetParent(null);
    }

    /// <summary>This rig has no points for close-ups, and the main camera is replaced.</summary>
    [Fact]
    public void RigWithoutPointsFramesTargetWithCurrentCamera()
    {
        CameraComp rigWithoutPoints = new SceneObject("bare").AddComponent<CameraComp>();
        rigWithoutPoints.SetTarget(player, lookAt, 10f);
        Frame.Run(0.01);
        // The rig has already run a frame with the first camera, so a reference kept from then
        // would zoom the wrong one.
        camera.enabled = false;
        Engine.Object.Destroy(camera);
        Camera newCamera = new SceneObject("next") { tag = "MainCamera" }.AddComponent<Camera>();
        // The first pass zooms to 30 and the second returns to 60. Each gets 0.2 seconds, twice
        // the duration of the transition.
        foreach (var (revert, fieldOfView) in new[] { (false, 30f), (true, 60f) })
        {
            rigWithoutPoints.MakeCameraTransition(0.1f, 30f, 2f, 20f, revert);
            RunFrames(0.2);
            Assert.Equal(fieldOfView, newCamera.fieldOfView, 0.01f);
        }
    }

    [Fact]
    public void RigFramesTargetAndReturns()
    {
        rig.MakeCameraTransition(1f, 30f, 2f, 20f, revert: false);
        RunFrames(0.5);
        // Halfway through the time, 1 - 0.5³ = 0.875 of the change is done, as in a cubic
        // ease-out. The field of view is then 60 - 30 * 0.875 = 33.75.
        Assert.Equal(60f + (30f - 60f) * 0.875f, camera.fieldOfView, 0.01f);
        RunFrames(1.0);
        Vector3 framedPosition = rig.transform.position;
        // The height of 2 is divided by the cosine of the pitch of 20 degrees, which gives about
        // 2.13. Half of it must fit into half the field of view, 15 degrees, so the distance is
        // 1.064 / 0.268, or about 3.97.
        float distance = 2f / MathF.Cos(20f * Mathf.Deg2Rad) * 0.5f / MathF.Tan(15f * Mathf.Deg2Rad);
        Assert.Equal(
            (distance, 30f),
            (framedPosition.magnitude, camera.fieldOfView),
            (a, b) => MathF.Abs(a.Item1 - b.Item1) < 0.01f
        );
        rig.MakeCameraTransition(1f, 30f, 2f, 20f, revert: true);
        RunFrames(1.5);
        Assert.Equal(60f, camera.fieldOfView, 0.01f);
        AssertNear(-lookAt, rig.transform.position);
    }

    [Theory]
    [InlineData(0f)]
    [InlineData(1f)]
    public void DialogueFramesActorsFarthestApart(float duration)
    {
        // The outer actors stand at 0 and 10, so the middle is 5. The actor at 4 must not shift
        // it; the average of the three would be 4.67.
        SceneObject[] actors = [.. new[] { 0f, 10f, 4f }.Select(x => CreateActor(new(x, 0f, 0f)))];
        rig.EnterDialogueMode(actors, duration, 40f, 12f, 10f, face: false);
        RunFrames(1.5);
        // A point 100 units ahead magnifies a wrong direction: a turn of 0.1 degrees moves it
        // sideways by about 0.17, far more than the tolerance of 0.01.
        Vector3 viewTarget = rig.transform.position + rig.transform.Find("rotation")!.forward * 100f;
        Assert.True(rig.IsDialogueMode());
        Assert.Equal(5f, viewTarget.x, 0.01f);
        Assert.Equal(10f, rig.GetProjectLengthOfActors(actors, Vector3.right));
        rig.ExitDialogueMode(0.5f);
        RunFrames(1.0);
        AssertNear(-lookAt, rig.transform.position);
    }

    /// <summary>
    /// The view must be restored after a dialogue with several shots, even if the dialogue starts during a transition.
    /// </summary>
    [Theory]
    [InlineData(0f)]
    [InlineData(0.2f)]
    [InlineData(1f)]
    public void ViewIsRestoredAfterDialogue(float transitionDuration)
    {
        // The dialogue starts at 0.3 seconds. A transition of 0.2 has ended by then, and one of 1
        // is still running.
        if (transitionDuration > 0f)
            rig.MakeCameraTransition(transitionDuration, 30f, 2f, 20f, revert: false);
        RunFrames(0.3);
        // The second shot starts without an exit from the first, so the view to restore is the one
        // from before the first shot, not the close-up.
        foreach (float x in (float[])[0f, 3f])
        {
            rig.EnterDialogueMode(CreateActor(new(x, 0f, 0f)), 0.2f, 30f, 2f, "head");
            RunFrames(0.5);
        }
        rig.ExitDialogueMode(0.2f);
        // The rig approaches its follow position smoothly, so it gets 12 seconds to come within
        // 0.01 of it.
        RunFrames(12.0);
        Assert.False(rig.IsDialogueMode());
        AssertNear(Vector3.forward, rig.transform.Find("rotation")!.forward);
        Assert.Equal(60f, camera.fieldOfView, 0.01f);
        Assert.True(Vector3.Distance(-lookAt, rig.transform.position) < 0.01f, $"{rig.transform.position}");
    }

    [Fact]
    public void CloseUpPointAndPlanesAreRestoredAfterPack()
    {
        rig.EnterOpenPackMode(0.5f, 40f, 1f, default, new(0f, 0f, 3f), 0.1f, 50f);
        RunFrames(0.6);
        Assert.Equal((new(0f, 0f, 3f), 0.1f, 50f), (closeUp.localPosition, camera.nearClipPlane, camera.farClipPlane));
        rig.ExitOpenPackMode(0.5f);
        // Six coarse frames of 0.1 seconds exceed the return time of 0.5, and the restored values
        // must then be exact.
        RunFrames(0.6, 0.1);
        Assert.Equal((default, 0.3f, 1000f), (closeUp.localPosition, camera.nearClipPlane, camera.farClipPlane));

        // A dialogue may start while the camera returns.
        rig.EnterOpenPackMode(0.5f, 40f, 1f, default, new(0f, 0f, 3f), 0.1f, 50f);
        RunFrames(0.6);
        rig.ExitOpenPackMode(0.5f);
        // Only 0.12 of the 0.5 seconds of the return have passed, so the dialogue interrupts it
        // before the planes would be restored at its end.
        RunFrames(0.12);
        rig.EnterDialogueMode(player, 0.2f, 30f, 2f, "head");
        RunFrames(0.3);
        Assert.Equal((0.3f, 1000f), (camera.nearClipPlane, camera.farClipPlane));
    }

    /// <summary>Tests commands that interrupt a dialogue while the camera is still turned to an actor.</summary>
    [Theory]
    [InlineData("pack during return")]
    [InlineData("reset")]
    public void RotationIsRestoredAfterInterruptedDialogue(string interruption)
    {
        Transform rotation = rig.transform.Find("rotation")!;
        rig.EnterDialogueMode(CreateActor(new(3f, 0f, 3f)), 0.2f, 30f, 2f, "head");
        RunFrames(0.3);
        // The actor faces forward and the camera looks at its front, so the two directions are
        // opposed. Without this check, the test could pass although there was no rotation to
        // restore.
        Assert.True(Vector3.Dot(Vector3.forward, rotation.forward) < 0f);
        if (interruption == "reset")
            rig.ResetPos();
        else
        {
            rig.ExitDialogueMode(0.2f);
            // The rotation is still on its way back when the pack view opens, 0.05 seconds into a
            // return of 0.2.
            RunFrames(0.05);
            rig.EnterOpenPackMode(0.2f, 40f, 1f, default, new(0f, 0f, 3f), 0.1f, 50f);
            RunFrames(0.5);
            AssertNear(new(0f, 0f, 3f), closeUp.localPosition);
            rig.ExitOpenPackMode(0.2f);
            RunFrames(0.5);
            Assert.Equal(60f, camera.fieldOfView, 0.01f);
        }
        AssertNear(Vector3.forward, rotation.forward);
    }

    [Fact]
    public void RigFollowsAgainAfterFramingDuringPackExit()
    {
        rig.EnterOpenPackMode(0.5f, 40f, 1f, default, new(0f, 0f, 3f), 0.1f, 50f);
        RunFrames(0.6);
        rig.ExitOpenPackMode(0.5f);
        // No frame runs between the exit and this call, so the framing starts at the very
        // beginning of the return.
        rig.MakeCameraTransition(0.2f, 30f, 2f, 20f, revert: false);
        RunFrames(0.3);
        rig.MakeCameraTransition(0.2f, 30f, 2f, 20f, revert: true);
        RunFrames(0.5);
        // A distance of 20 is large enough for a jump, so a single frame shows whether the rig
        // follows again.
        player.transform.position = new(20f, 0f, 0f);
        Frame.Run(0.01);
        AssertNear(player.transform.position - lookAt, rig.transform.position);
        Assert.Equal((default, 0.3f, 1000f), (closeUp.localPosition, camera.nearClipPlane, camera.farClipPlane));
    }

    [Fact]
    public void RigFollowsNextTargetAfterFramedOneIsDestroyed()
    {
        rig.MakeCameraTransition(0.2f, 30f, 2f, 20f, revert: false);
        RunFrames(0.3);
        Engine.Object.DestroyImmediate(player);
        // The return is requested when its target no longer exists. The rig must still leave the
        // framed state, or it would not follow the next target.
        rig.MakeCameraTransition(0.2f, 30f, 2f, 20f, revert: true);
        var nextTarget = new SceneObject("next");
        rig.SetTarget(nextTarget, lookAt, 10f);
        nextTarget.transform.position = new(20f, 0f, 0f);
        Frame.Run(0.01);
        AssertNear(nextTarget.transform.position - lookAt, rig.transform.position);
    }

    [Fact]
    public void ExitWithoutOpenPackChangesNothing()
    {
        // No planes were saved by a previous entry, so the exit must not write any to the camera.
        rig.ExitOpenPackMode(0.5f);
        Frame.Run(0.01);
        Assert.Equal((0.3f, 1000f), (camera.nearClipPlane, camera.farClipPlane));
    }

    [Fact]
    public void RigWithoutPointsRejectsPackAndKeepsPlanes()
    {
        CameraComp rigWithoutPoints = new SceneObject("bare").AddComponent<CameraComp>();
        rigWithoutPoints.SetTarget(player, lookAt, 10f);
        // The close-up point is missing, so the call must throw. Neither it nor the later exit may
        // leave the planes 0.5 and 50 on the camera.
        Assert.Throws<InvalidOperationException>(() =>
            rigWithoutPoints.EnterOpenPackMode(0.1f, 30f, 1f, default, default, 0.5f, 50f)
        );
        RunFrames(0.1);
        rigWithoutPoints.ExitOpenPackMode(0.1f);
        RunFrames(0.1);
        Assert.Equal((0.3f, 1000f), (camera.nearClipPlane, camera.farClipPlane));
    }

    static SceneObject CreateActor(Vector3 position)
    {
        var actor = new SceneObject("actor");
        actor.transform.position = position;
        return actor;
    }
}
