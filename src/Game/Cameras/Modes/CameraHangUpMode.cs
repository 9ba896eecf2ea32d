using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Leaves the camera to somebody else, such as an animation.</summary>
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
        if (!mainCamera.Exists())
            return;
        Pose.SetPositionAndRotation(mainCamera.transform.position, mainCamera.transform.rotation);
        modeVirtualCamera!.fieldOfView = mainCamera.fieldOfView;
    }
}
