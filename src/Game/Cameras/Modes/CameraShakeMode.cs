using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>As a post mode, adds an offset to what is seen. <see cref="CameraShake"/> leads the one named "Shake".</summary>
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
