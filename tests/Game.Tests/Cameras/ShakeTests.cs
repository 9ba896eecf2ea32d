/*
 * Checks how `CameraShake` components on separate objects move the camera. `Shake` creates a
 * component, frames pass, and the summed result is read from `cameraOffset` of the
 * `CameraShakeMode` that the constructor adds to the manager. xUnit creates the class anew for
 * each test case, so each case has its own mode. The later tests swap, disable or destroy the main
 * camera while a shake is running.
 */
using Ambrix;
using Engine;
using VoskEngine;

namespace GameTests.Cameras;

public sealed class ShakeTests : CameraTest
{
    readonly CameraShakeMode mode = new() { modeName = "Shake" };

    public ShakeTests() => manager.AddPostMode(mode);

    [Fact]
    public void ShakesAddUpAndEndEachByItself()
    {
        CameraShake up = Shake(Vector3.up, 1f),
            right = Shake(Vector3.right, 0.5f);
        Frames(0.11);
        Assert.True(mode.cameraOffset is { x: > 0.1f, y: > 0.1f }, $"{mode.cameraOffset}");
        // Deactivating the object takes its share out within one frame: y is exactly 0 while x
        // goes on.
        up.sceneObject.SetActive(false);
        Frame.Run(0.01);
        Assert.True(mode.cameraOffset is { x: > 0.1f, y: 0f }, $"{mode.cameraOffset}");
        // The right shake lasts 0.5 seconds and has already run for 0.12, so it ends in this span.
        Frames(0.5);
        Assert.Equal((default, false), (mode.cameraOffset, right.isPlaying));
        // The shake restarts when its object is activated, and a solo shake ends it.
        up.sceneObject.SetActive(true);
        Frames(0.05);
        // The solo shake ends the one that is running, but does not block later ones: `play`
        // brings the upward shake back while the solo shake still has time left.
        Shake(Vector3.right, 1f).solo = true;
        Frames(0.05);
        Assert.True(mode.cameraOffset is { x: > 0f, y: 0f }, $"{mode.cameraOffset}");
        up.play = true;
        Frames(0.05);
        Assert.True(mode.cameraOffset.y > 0f, $"{mode.cameraOffset}");
    }

    [Theory]
    [InlineData(0f)]
    [InlineData(-1f)]
    public void AShakeWithoutADurationIsNone(float duration)
    {
        Shake(Vector3.up, duration);
        for (int i = 0; i < 3; i++)
        {
            Frame.Run(0.01);
            AssertNear(default, mode.cameraOffset);
        }
    }

    /// <summary>
    /// At double speed the delay of 0.4 takes 0.2 seconds and the shake of 1 takes 0.5, so it ends
    /// at 0.7. The checks fall at 0.2, 0.65 and 0.75.
    /// </summary>
    [Fact]
    public void WaitsAndFollowsTheSpeedOfTheFight()
    {
        LogicConfig.SetCombatSpeed(2f);
        CameraShake shake = Shake(Vector3.up, 1f);
        shake.delay = 0.4f;
        Frames(0.2);
        AssertNear(default, mode.cameraOffset);
        Frames(0.45);
        Assert.True(shake.isPlaying);
        Frames(0.1);
        Assert.False(shake.isPlaying);
        // The combat speed is static and would otherwise carry over into other tests.
        LogicConfig.SetCombatSpeed(1f);
    }

    [Fact]
    public void AShakeIsSeenThatBeginsAsTheFormerRoutineGoes()
    {
        Shake(Vector3.up, 10f);
        Frames(0.05);
        // The running shake has put a component on the camera itself. No frame passes between
        // destroying it and starting the next shake, so the new shake must not rely on the one
        // that is going away.
        Engine.Object.Destroy(camera.GetComponent<CameraShake>()!);
        Shake(Vector3.right, 1f);
        Frames(0.1);
        Assert.True(mode.cameraOffset.x > 0f, $"{mode.cameraOffset}");
    }

    [Fact]
    public void ANewMainCameraCanShakeAfterTheOldOneIsGone()
    {
        Shake(Vector3.up, 10f);
        Frames(0.05);
        Engine.Object.DestroyImmediate(camera.sceneObject);
        Frames(0.05);
        Camera next = new SceneObject("next") { tag = "MainCamera" }.AddComponent<Camera>();
        CameraManager nextManager = next.sceneObject.AddComponent<CameraManager>();
        var nextMode = new CameraShakeMode() { modeName = "Shake" };
        nextManager.AddPostMode(nextMode);
        // The upward shake still has most of its 10 seconds left, so the check looks at x, which
        // this shake alone moves.
        Shake(Vector3.right, 1f);
        Frames(0.1);
        Assert.True(nextMode.cameraOffset.x > 0f);
        nextManager.ClearMode();
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AShakeGoesOverToTheNextMainCamera(bool withObject)
    {
        Shake(Vector3.up, 10f);
        Frames(0.2);
        // Makes sure there is an offset to lose; otherwise the check for a zero offset below would
        // prove nothing.
        Assert.NotEqual(default, mode.cameraOffset);
        Camera next = new SceneObject("next") { tag = "MainCamera" }.AddComponent<Camera>();
        CameraManager nextManager = next.sceneObject.AddComponent<CameraManager>();
        var nextMode = new CameraShakeMode() { modeName = "Shake" };
        nextManager.AddPostMode(nextMode);
        if (withObject)
            camera.sceneObject.SetActive(false);
        else
            camera.enabled = false;
        Frames(0.05);
        // The previous camera must have no offset when it is enabled again.
        Assert.Equal(default, mode.cameraOffset);
        Assert.NotEqual(default, nextMode.cameraOffset);
        nextManager.ClearMode();
    }

    /// <summary>A screen may hide the main camera. The shake must then apply to the next main camera.</summary>
    [Fact]
    public void AShakeThatBeginsWithoutAMainCameraIsSeenWhenThereIsOne()
    {
        CameraShake.StopCameraShake();
        camera.enabled = false;
        CameraShake shake = Shake(Vector3.up, 0.2f);
        Frames(0.1);
        camera.enabled = true;
        Frames(0.1);
        Assert.NotEqual(default, mode.cameraOffset);
        // Long enough even if the shake's time began only when the camera came back: 0.1 + 0.2
        // exceeds its 0.2 seconds.
        Frames(0.2);
        Assert.False(shake.isPlaying);
    }

    /// <summary>
    /// Returns before a frame has run, so a test can still change `delay` or `solo` in time. Shakes
    /// add up unless a test sets `solo`.
    /// </summary>
    static CameraShake Shake(Vector3 direction, float duration)
    {
        CameraShake shake = new SceneObject("thing").AddComponent<CameraShake>();
        (shake.direction, shake.duration, shake.solo) = (direction, duration, false);
        return shake;
    }
}
