/*
 * Runs a script against the client's camera manager to check that a camera mode which is removed
 * while it is being entered leaves nothing behind.
 */
namespace ScriptApi.Tests;

/// <summary>
/// Each callback pops its mode while AddMode is still running, so setup that continued afterwards
/// would leave traces. The field of view, the helper's flag and the parent object are checked for
/// them.
/// </summary>
public class CameraTests
{
    /// <summary>A script may select another camera mode while it is notified of the start of a mode.</summary>
    [Fact]
    public void CameraModeRemovedInEnterCallbackIsCleanedUp() =>
        ClientScript.Run(
            """
            from Engine import Camera, Object, SceneObject
            from vosk_math import Vector3
            from VoskEngine import CameraAltarOpt, CameraCinemachineMode, CameraManager, CombatCameraHelper

            eye = SceneObject("eye")
            camera = eye.AddComponent(Camera)
            camera.fieldOfView = 50
            manager = eye.AddComponent(CameraManager)
            for mode in CameraCinemachineMode(camera), CameraAltarOpt(1, eye.transform, 5):
                mode.enterCallback = lambda live: manager.PopMode()
                manager.AddMode(mode)
                assert manager.runCameraMode is None
            assert camera.fieldOfView == 50
            assert not eye.GetComponent(CombatCameraHelper).enableCinemachine
            assert SceneObject.Find("AltarOptParent") is None
            Object.DestroyImmediate(eye)
            """
        );
}
