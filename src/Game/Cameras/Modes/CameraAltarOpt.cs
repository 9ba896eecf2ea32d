/*
 * Animates the mode's pose from the current camera position to a point above a target, and back
 * again. The constructor fixes the end point. Enter records the start position and rotation, then
 * starts a position and a rotation animation of equal duration. BeforeExit plays both back to the
 * recorded values, and the end of the position animation sets the exit state.
 */
using AK.Wwise;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Moves the camera above an altar. The camera looks straight down and is aligned with the nearest of the altar's three sides.
/// It moves back when the mode ends.
/// </summary>
[ScriptApi]
public sealed class CameraAltarOpt(float time, Transform target, float distance) : BaseCameraMode
{
    public float _time = time;
    public Vector3 _startPos;
    /// <summary>
    /// Computed once, so a later movement of the target does not change the end point.
    /// </summary>
    public Vector3 _endPos = target.position + Vector3.up * distance;
    public Vector3 _startLocalRot;
    public SceneObject? _parentGo;
    public Transform? _target = target;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(103, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        _startPos = virtualCamera.position;
        _parentGo = CreateObject("AltarOptParent");
        _parentGo.transform.SetPositionAndRotation(_startPos, virtualCamera.Heading);
        Pose.SetParent(_parentGo.transform);
        modeVirtualCamera!.SetTargetPos(_endPos, _time);
        // GetMinRoY reads the parent's heading, so the parent must be created and rotated first;
        // without it, the yaw correction would be 0.
        Quaternion downRotation = _parentGo.transform.rotation * Quaternion.Euler(90f, GetMinRoY(), 0f);
        modeVirtualCamera.SetTargetRot(downRotation.eulerAngles, _time);
        _startLocalRot = virtualCamera.rotation.eulerAngles;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(104, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (_target.Exists())
            WwiseAudioManager.Instance.UpdateAudioListenerLocation(_target.position, virtualCamera.Heading);
    }

    /// <summary>Returns the smallest rotation in degrees that aligns the view with one of the altar's three sides.</summary>
    public float GetMinRoY()
    {
        if (HotFix.Replaces(105, out float result, this))
            return result;
        if (!_target.Exists() || !_parentGo.Exists())
            return 0f;
        // The candidates are 120 degrees apart, so the result stays within -60 to 60. For a
        // heading of 0 and a target at 100, angle is 100 and the result is -20.
        float angle = Mathf.DeltaAngle(_parentGo.transform.eulerAngles.y, _target.eulerAngles.y);
        float minAngle = MathF.Abs(angle - 120f) < MathF.Abs(angle) ? angle - 120f : angle;
        return MathF.Abs(minAngle) > MathF.Abs(angle + 120f) ? angle + 120f : minAngle;
    }

    public override void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(106, this, virtualCamera))
            return;
        base.BeforeExit(virtualCamera);
        // New animations do not stop running ones, so an unfinished approach would compete with
        // the return.
        modeVirtualCamera!.KillTween();
        modeVirtualCamera.SetTargetRot(_startLocalRot, _time);
        modeVirtualCamera.SetTargetPos(_startPos, _time, () => modeState = CameraModeState.Exit);
    }

    public override void Release()
    {
        if (HotFix.Replaces(107, this))
            return;
        base.Release();
    }
}
