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
        Follow();
    }

    /// <summary>The camera stays where it has been put since the last frame.</summary>
    public override void Exit(VirtualCamera virtualCamera)
    {
        Follow();
        base.Exit(virtualCamera);
    }

    void Follow()
    {
        if (!mainCamera.Exists() || !modeVirtualCamera.Exists())
            return;
        Pose.SetPositionAndRotation(mainCamera.transform.position, mainCamera.transform.rotation);
        modeVirtualCamera.fieldOfView = mainCamera.fieldOfView;
    }
}
