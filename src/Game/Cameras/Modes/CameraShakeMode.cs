using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// A post mode that adds an offset to the camera's position. <see cref="CameraShake"/> controls the mode named "Shake".
/// </summary>
[ScriptApi]
public sealed class CameraShakeMode : BaseCameraMode
{
    public Vector3 cameraOffset;

    public void SetCameraOffset(Vector3 offset)
    {
        if (HotFix.Replaces(162, this, offset))
            return;
        cameraOffset = offset;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(163, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        Pose.position += cameraOffset;
    }
}
