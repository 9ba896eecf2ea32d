using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Leaves the control of the camera to other code, such as an animation.</summary>
[ScriptApi]
public sealed class CameraHangUpMode : BaseCameraMode
{
    public Camera? mainCamera = Camera.main;

    public CameraHangUpMode() => modeName = "HangUp";

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(128, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        CopyCameraPose();
    }

    /// <summary>Keeps the pose that other code has set since the last frame.</summary>
    public override void Exit(VirtualCamera virtualCamera)
    {
        CopyCameraPose();
        base.Exit(virtualCamera);
    }

    void CopyCameraPose()
    {
        if (!mainCamera.Exists() || !modeVirtualCamera.Exists())
            return;
        Pose.SetPositionAndRotation(mainCamera.transform.position, mainCamera.transform.rotation);
        modeVirtualCamera.fieldOfView = mainCamera.fieldOfView;
    }
}
