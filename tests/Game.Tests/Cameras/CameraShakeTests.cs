/*
 * Checks the offset that CameraShakeMode gets from the CameraShake components in the scene. The
 * constructor adds the mode to the manager as a post mode, and AddShake creates each shake on an
 * object of its own. The tests run frames and read mode.cameraOffset directly instead of the view.
 * Several of them replace or hide the main camera, and then give the next camera its own manager
 * and mode.
 */
using Ambrix;
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class CameraShakeTests : CameraTest
{
    readonly CameraShakeMode mode = new() { modeName = "Shake" };

    public CameraShakeTests() => manager.AddPostMode(mode);

    [Fact]
    public void ShakesCombineAndEndSeparately()
    {
        CameraShake verticalShake = AddShake(Vector3.up, 1f),
            horizontalShake = AddShake(Vector3.right, 0.5f);
        // Both shakes are running at 0.11 seconds. The horizontal one lasts 0.5, so it has ended
        // by the last check of the offset, at 0.62.
        RunFrames(0.11);
        Assert.True(mode.cameraOffset is { x: > 0.1f, y: > 0.1f }, $"{mode.cameraOffset}");
        verticalShake.sceneObject.SetActive(false);
        Frame.Run(0.01);
        Assert.True(mode.cameraOffset is { x: > 0.1f, y: 0f }, $"{mode.cameraOffset}");
        RunFrames(0.5);
        Assert.Equal((default, false), (mode.cameraOffset, horizontalShake.isPlaying));
        // The shake restarts when its object is activated, and a solo shake ends it.
        verticalShake.sceneObject.SetActive(true);
        RunFrames(0.05);
        // Solo is set before the next frame runs, so the vertical shake is ended as soon as the
        // new one takes effect. Setting play below starts it again.
        AddShake(Vector3.right, 1f).solo = true;
        RunFrames(0.05);
        Assert.True(mode.cameraOffset is { x: > 0f, y: 0f }, $"{mode.cameraOffset}");
        verticalShake.play = true;
        RunFrames(0.05);
        Assert.True(mode.cameraOffset.y > 0f, $"{mode.cameraOffset}");
    }

    [Theory]
    [InlineData(0f)]
    [InlineData(-1f)]
    public void ShakeWithoutDurationHasNoOffset(float duration)
    {
        AddShake(Vector3.up, duration);
        // The offset must be absent from the first frame on, not just after the shake has been
        // found to be over.
        for (int i = 0; i < 3; i++)
        {
            Frame.Run(0.01);
            AssertNear(default, mode.cameraOffset);
        }
    }

    [Fact]
    public void ShakeDelayAndDurationFollowCombatSpeed()
    {
        // Double speed halves both times: the delay of 0.4 becomes 0.2 and the duration of 1
        // becomes 0.5, so the shake ends at 0.7. The checks are at 0.2, 0.65 and 0.75 seconds.
        LogicConfig.SetCombatSpeed(2f);
        CameraShake shake = AddShake(Vector3.up, 1f);
        shake.delay = 0.4f;
        RunFrames(0.2);
        AssertNear(default, mode.cameraOffset);
        RunFrames(0.45);
        Assert.True(shake.isPlaying);
        RunFrames(0.1);
        Assert.False(shake.isPlaying);
        // The speed is static, so it would otherwise carry over to later tests.
        LogicConfig.SetCombatSpeed(1f);
    }

    [Fact]
    public void ShakeStartsWhileOldComponentIsDestroyed()
    {
        AddShake(Vector3.up, 10f);
        RunFrames(0.05);
        // Destroy takes effect only at the end of the frame, so the next shake starts while the
        // old component on the camera still exists.
        Engine.Object.Destroy(camera.GetComponent<CameraShake>()!);
        AddShake(Vector3.right, 1f);
        RunFrames(0.1);
        Assert.True(mode.cameraOffset.x > 0f, $"{mode.cameraOffset}");
    }

    [Fact]
    public void NewMainCameraShakesAfterOldOneIsDestroyed()
    {
        AddShake(Vector3.up, 10f);
        RunFrames(0.05);
        Engine.Object.DestroyImmediate(camera.sceneObject);
        // These frames run without a main camera while the first shake still has time left.
        RunFrames(0.05);
        Camera newCamera = new SceneObject("next") { tag = "MainCamera" }.AddComponent<Camera>();
        CameraManager nextManager = newCamera.sceneObject.AddComponent<CameraManager>();
        var nextMode = new CameraShakeMode() { modeName = "Shake" };
        nextManager.AddPostMode(nextMode);
        AddShake(Vector3.right, 1f);
        RunFrames(0.1);
        Assert.True(nextMode.cameraOffset.x > 0f);
        // Dispose clears only the manager of the base class, so the second one is cleared here.
        nextManager.ClearMode();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ShakeMovesToNextMainCamera(bool deactivatesObject)
    {
        AddShake(Vector3.up, 10f);
        RunFrames(0.2);
        Assert.NotEqual(default, mode.cameraOffset);
        Camera newCamera = new SceneObject("next") { tag = "MainCamera" }.AddComponent<Camera>();
        CameraManager nextManager = newCamera.sceneObject.AddComponent<CameraManager>();
        var nextMode = new CameraShakeMode() { modeName = "Shake" };
        nextManager.AddPostMode(nextMode);
        // The main camera can be hidden in two ways, and the shake must move on in both.
        if (deactivatesObject)
            camera.sceneObject.SetActive(false);
        else
            camera.enabled = false;
        RunFrames(0.05);
        // The previous camera must have no offset when it is enabled again.
        Assert.Equal(default, mode.cameraOffset);
        Assert.NotEqual(default, nextMode.cameraOffset);
        nextManager.ClearMode();
    }

    /// <summary>A screen may hide the main camera. The shake must then apply to the next main camera.</summary>
    [Fact]
    public void ShakeStartedWithoutMainCameraAppliesLater()
    {
        CameraShake.StopCameraShake();
        camera.enabled = false;
        // After 0.1 seconds without a camera and 0.1 with one, the shake of 0.2 must still have an
        // offset, so the hidden time must not use it up. Another 0.2 seconds later it must have
        // ended.
        CameraShake shake = AddShake(Vector3.up, 0.2f);
        RunFrames(0.1);
        camera.enabled = true;
        RunFrames(0.1);
        Assert.NotEqual(default, mode.cameraOffset);
        RunFrames(0.2);
        Assert.False(shake.isPlaying);
    }

    static CameraShake AddShake(Vector3 direction, float duration)
    {
        // Solo is switched off so that shakes combine; a test that needs a solo shake sets it
        // afterwards.
        CameraShake shake = new SceneObject("thing").AddComponent<CameraShake>();
        (shake.direction, shake.duration, shake.solo) = (direction, duration, false);
        return shake;
    }
}
