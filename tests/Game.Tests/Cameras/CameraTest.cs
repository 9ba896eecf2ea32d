/*
 * Builds the scene that the camera tests share: a main camera with a manager, a player at the
 * origin and a table of functions that create camera modes by name. Derived tests add modes to the
 * manager, advance time with RunFrames and compare views through CurrentView and AssertSameView.
 * The test framework creates a new instance for each test case and calls Dispose after it, which
 * ends the modes and checks that they left no objects behind.
 */
using Engine;
using Engine.CameraRig;
using Engine.Tweens;
using EngineTests;
using VoskEngine;

namespace GameTests.Cameras;

/// <summary>The base class for tests with a main camera, its manager and a player to follow.</summary>
public abstract class CameraTest : EngineTest
{
    protected readonly Camera camera;
    protected readonly CameraManager manager;
    protected readonly SceneObject player;

    /// <summary>Functions that create a camera mode of each type. All modes keep the camera near the player.</summary>
    protected static readonly Dictionary<string, Func<CameraTest, BaseCameraMode>> modeFactories = new()
    {
        ["HangUp"] = _ => new CameraHangUpMode(),
        ["Move"] = _ => new CameraMoveMode(new(5f, 6f, -5f), new(30f, 320f, 0f), 1f, Ease.InOutQuad, false, 40f),
        ["SetPosition"] = _ => new CameraSetPositionMode(new(3f, 5f, -6f), new(20f, 10f, 0f), maintain: true),
        ["Altar"] = test => new CameraAltarOpt(1f, test.player.transform, 8f),
        ["Transverse"] = _ => new CameraTransverseOpt(1f, 4f),
        ["Scale"] = test => new CameraScaleMode([test.camera.transform.position, default], [60f, 35f], 1f, default),
        ["SandBox"] = test => new CameraSandBoxMoveMode(
            test.player,
            new(40f, 0f, 0f),
            new(0f, -7f, 6f),
            0.05f,
            resetCameraPosInEnter: false
        ),
        ["Manual"] = test => test.CreateManualMode(),
        ["Dynamic"] = test => new CameraDynamicMode(
            [test.player],
            new(0f, 6f, -10f),
            new(-10f, 0f, -10f),
            new(10f, 0f, 10f),
            Vector3.right,
            Vector3.forward,
            [4f, 1f, 1f, 0.5f, 0.5f, 0.4f, 0.3f, 0.3f]
        ),
        ["Cinemachine"] = test => test.CreateCinemachineMode(),
        ["Plot"] = test => new PlotMoveMode(
            test.player,
            new(4f, 0f, 4f),
            [new(30f, 0f, 0f), new(20f, 45f, 0f)],
            [new(0f, -6f, 8f), new(3f, -4f, 3f)],
            1f,
            Ease.InOutQuad,
            false,
            null,
            null
        ),
    };

    protected CameraTest()
    {
        // The tag is set before the Camera is added, so the camera can be found as the main one
        // from the start.
        camera = new SceneObject("camera") { tag = "MainCamera" }.AddComponent<Camera>();
        // This pose differs from the targets of Move and SetPosition, so a jump to either of them
        // is visible.
        camera.transform.SetPositionAndRotation(new(1f, 6f, -9f), Quaternion.Euler(35f, 5f, 0f));
        manager = camera.sceneObject.AddComponent<CameraManager>();
        player = new SceneObject("player");
    }

    /// <summary>Gets the current view of the main camera.</summary>
    protected RigState CurrentView => RigState.Of(camera);

    protected static void RunFrames(double seconds, double frame = 0.01)
    {
        // The quotient is rounded because it can fall just below a whole number: 0.6 / 0.1 gives
        // 5.999… in floating point, and a plain cast would run five frames instead of six.
        for (int i = 0; i < (int)Math.Round(seconds / frame); i++)
            Frame.Run(frame);
    }

    /// <summary>
    /// Asserts that the positions, rotations and fields of view of two views are nearly equal. All three tolerances grow with
    /// <paramref name="maxDistance"/>.
    /// </summary>
    protected static void AssertSameView(RigState expected, RigState actual, float maxDistance = 0.002f)
    {
        float distance = Vector3.Distance(expected.position, actual.position);
        float angle = Quaternion.Angle(expected.rotation, actual.rotation);
        float fieldOfViewChange = MathF.Abs(expected.lens.fieldOfView - actual.lens.fieldOfView);
        // With the default distance of 0.002, the view may turn by 0.16 degrees and zoom by 0.06.
        // The constant 0.1 keeps rounding errors in the angle from failing the strict comparison.
        Assert.True(
            distance <= maxDistance && angle <= maxDistance * 30f + 0.1f && fieldOfViewChange <= maxDistance * 30f,
            $"moved by {distance}, turned by {angle}, zoomed by {fieldOfViewChange}:\n{expected}\n{actual}"
        );
    }

    /// <summary>Asserts that the modes have destroyed the objects that they created.</summary>
    protected static void AssertModeObjectsAreDestroyed()
    {
        Assert.Null(SceneObject.FindComponent<ModeVirtualCamera>());
        Assert.All(["AltarOptParent", "TransverseOptParent", "CameraManualParent"], name => Assert.Null(SceneObject.Find(name)));
    }

    BaseCameraMode CreateCinemachineMode()
    {
        // The constructor above adds no CombatCameraHelper, yet the next statement needs one on
        // the camera, so the mode must be created first. The default camera gives the mode a view
        // to show without a shot.
        var mode = new CameraCinemachineMode(camera);
        camera
            .GetComponent<CombatCameraHelper>()!
            .CreateDefaultCamera(new(-4f, 5f, -7f), Quaternion.Euler(30f, 20f, 0f), 0f, default);
        return mode;
    }

    CameraManualMode CreateManualMode()
    {
        var mode = new CameraManualMode(
            new(0f, 6f, -9f),
            default,
            default,
            [3f, 60f, 40f, 5f],
            [4f, 4f, 80f, 40f, 6f, 2f, 2f, 1f],
            0.3f
        );
        // The rotation is applied before the mode is added to a manager, so the mode starts with a
        // turned view.
        mode.UpdateRotate(new(1f, 0.5f, 0f));
        return mode;
    }

    public override void Dispose()
    {
        // The order matters: ending the modes requests the destruction of their objects, the frame
        // of zero length carries it out, and only then can the check find none. The base class is
        // disposed last because these steps still need the engine.
        manager.ClearMode();
        Frame.Run(0.0);
        AssertModeObjectsAreDestroyed();
        base.Dispose();
    }
}
