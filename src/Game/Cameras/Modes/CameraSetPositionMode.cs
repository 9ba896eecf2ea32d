using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Sets the pose of the camera immediately. The mode then ends, or keeps the camera there if <see cref="maintain"/> is true.
/// </summary>
[ScriptApi]
public sealed class CameraSetPositionMode(Vector3 cameraTargetPos, Vector3 cameraTargetRot, bool maintain = false)
    : BaseCameraMode
{
    public Vector3 cameraTargetPos = cameraTargetPos;
    public Vector3 cameraTargetRot = cameraTargetRot;
    public bool maintain = maintain;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(159, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        Pose.SetPositionAndRotation(cameraTargetPos, Quaternion.Euler(cameraTargetRot));
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(160, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (!maintain)
            modeState = CameraModeState.BeforeExit;
    }

    public override void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(161, this, virtualCamera))
            return;
        base.BeforeExit(virtualCamera);
        modeState = CameraModeState.Exit;
    }
}
