using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Moves the camera towards a point until an object of the given height fills the view. The camera returns when the mode ends.
/// </summary>
[ScriptApi]
public sealed class CameraScaleMode(
    Vector3[] posLst,
    float[] fovLst,
    float duration,
    Vector3 offsetPos,
    float scale = 1.1f,
    Ease ease = Ease.OutCubic,
    bool isplay = true
) : BaseCameraMode
{
    public Vector3 _startPos = posLst[0];
    public Vector3 _targetPos = posLst[1];
    public float _startFOV = fovLst[0];
    public float _endFOV = fovLst[1];
    public float _duration = duration;
    public float _scale = scale;
    public Ease _ease = ease;

    /// <summary>
    /// The horizontal offset of the camera from its calculated position. It is relative to the camera's heading until the mode
    /// starts, and in world space afterwards.
    /// </summary>
    public Vector3 _offset = offsetPos;

    /// <summary>Whether the movement is animated. Otherwise, the camera jumps.</summary>
    public bool isPlaying = isplay;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(154, this, virtualCamera))
            return;
        // If the mode is added again during its movement, it still returns to the original position.
        bool isContinuing = modeVirtualCamera.Exists();
        CreateModeVirtualCamera();
        modeVirtualCamera!.UpdateVirtualCamera(virtualCamera);
        if (!isContinuing)
            CalculateParams(virtualCamera);
        ExecuteMove(virtualCamera);
        modeState = CameraModeState.Update;
    }

    public void CalculateParams(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(155, this, virtualCamera))
            return;
        Vector3 forward = virtualCamera.forward;
        _targetPos -= forward * CameraFraming.GetDistance(_scale, CameraFraming.GetPitch(forward), _endFOV);
        _startFOV = virtualCamera.fieldOfView;
        if (_offset.x != 0f || _offset.z != 0f)
            _offset = virtualCamera.Heading * new Vector3(_offset.x, 0f, _offset.z);
    }

    /// <summary>
    /// Moves the camera. Unlike in other modes, the enter callback is called when the camera arrives, and only if the movement is
    /// animated.
    /// </summary>
    public void ExecuteMove(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(156, this, virtualCamera))
            return;
        modeVirtualCamera!.KillTween();
        if (isPlaying)
        {
            modeVirtualCamera.SetTargetPos(
                _targetPos + _offset,
                _duration,
                () => enterCallback?.PyObjectCall(virtualCamera),
                _ease
            );
            modeVirtualCamera.SetTargetFov(_endFOV, _duration);
        }
        else
            (Pose.position, modeVirtualCamera.fieldOfView) = (_targetPos + _offset, _endFOV);
    }

    public override void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(157, this, virtualCamera))
            return;
        base.BeforeExit(virtualCamera);
        modeVirtualCamera!.KillTween();
        if (isPlaying)
        {
            modeVirtualCamera.SetTargetPos(_startPos, _duration, () => modeState = CameraModeState.Exit, _ease);
            modeVirtualCamera.SetTargetFov(_startFOV, _duration);
        }
        else
            modeState = CameraModeState.Exit;
    }

    public override void Exit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(158, this, virtualCamera))
            return;
        base.Exit(virtualCamera);
        modeVirtualCamera!.UpdateVirtualCamera(virtualCamera);
        (Pose.position, modeVirtualCamera.fieldOfView) = (_startPos, _startFOV);
    }
}
