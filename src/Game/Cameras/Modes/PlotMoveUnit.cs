using AK.Wwise;
using Engine;
using Engine.Tweens;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// A segment of a camera movement through a story scene. Its middle part can be hidden behind a black screen: the camera then
/// moves a fifth of the distance, waits for the scripts, and moves the last fifth.
/// </summary>
sealed class PlotMoveUnit
{
    readonly Vector3 targetPos;
    readonly Vector3 targetRot;
    readonly Vector3 targetLookAt;
    readonly float _moveDuration;
    readonly Ease _ease;
    readonly bool _needBlackTransition;
    readonly Vector3 _transitionPoint1;
    readonly Vector3 _transitionPoint2;
    readonly PyObject? _onTileActionCb;
    readonly PyObject? _onPlotCb;
    Vector3 originPos;
    Vector3 originLookAt;
    float _originTargetDistance;
    bool _isMoving;
    bool _moveFinish;
    bool _rotateFinish;

    internal PlotMoveUnit(
        PlotPose origin,
        PlotPose target,
        float moveDuration,
        Ease ease,
        bool needBlack,
        PyObject? onTileActionCb,
        PyObject? onPlotCb
    )
    {
        (targetPos, targetRot, targetLookAt) = target;
        _moveDuration = needBlack ? moveDuration * 0.5f : moveDuration;
        _ease = ease;
        _needBlackTransition = needBlack;
        _onTileActionCb = onTileActionCb;
        _onPlotCb = onPlotCb;
        RebuildOrgParam(origin);
        _transitionPoint1 = originPos + (targetPos - originPos) * 0.2f;
        _transitionPoint2 = originPos + (targetPos - originPos) * 0.8f;
        unitState = needBlack ? CameraPlotMoveState.EnterBlack : CameraPlotMoveState.LeaveBlack;
        if (!needBlack)
            onTileActionCb?.PyObjectCall(true);
    }

    internal CameraPlotMoveState unitState { get; private set; }

    internal PlotPose Target => new(targetPos, targetRot, targetLookAt);

    internal void Update(ModeVirtualCamera record)
    {
        if (!_isMoving && unitState == CameraPlotMoveState.EnterBlack)
        {
            _isMoving = true;
            record.SetTargetPos(_transitionPoint1, _moveDuration, EnterBlacking, _ease);
        }
        else if (!_isMoving && unitState == CameraPlotMoveState.LeaveBlack)
        {
            _isMoving = true;
            record.SetTargetPos(targetPos, _moveDuration, () => StartPlotting(ref _moveFinish), _ease);
            record.SetTargetRot(targetRot, _moveDuration, () => StartPlotting(ref _rotateFinish), _ease);
        }
        UpdateAudioListenerPositon(record.transform);
    }

    /// <summary>Continues with the last part of the segment, when the screen is black and the destination is loaded.</summary>
    internal void SetLeaveBlacking(ModeVirtualCamera record)
    {
        if (!_needBlackTransition)
            return;
        if (unitState == CameraPlotMoveState.EnterBlack)
        {
            record.KillTween();
            EnterBlacking();
        }
        record.transform.position = _transitionPoint2;
        unitState = CameraPlotMoveState.LeaveBlack;
    }

    /// <summary>Changes the start of the segment.</summary>
    internal void RebuildOrgParam(PlotPose origin)
    {
        (originPos, _, originLookAt) = origin;
        _originTargetDistance = Vector3.Distance(originPos, targetPos);
        if (_originTargetDistance == 0f)
            _originTargetDistance = 1f;
    }

    void EnterBlacking()
    {
        unitState = CameraPlotMoveState.Blacking;
        _isMoving = false;
        _onTileActionCb?.PyObjectCall(true);
    }

    /// <summary>Marks the movement or the rotation as finished. The segment ends when both are finished.</summary>
    void StartPlotting(ref bool finished)
    {
        finished = true;
        if (!_moveFinish || !_rotateFinish)
            return;
        unitState = CameraPlotMoveState.Plotting;
        _isMoving = false;
        _onPlotCb?.PyObjectCall();
    }

    /// <summary>Places the audio listener at the point that the camera looks at, not at the camera itself.</summary>
    void UpdateAudioListenerPositon(Transform camera)
    {
        float share = Vector3.Distance(camera.position, originPos) / _originTargetDistance;
        Vector3 start = originPos + originLookAt;
        Vector3 heard = start + (targetPos + targetLookAt - start) * share;
        WwiseAudioManager.Instance.UpdateAudioListenerLocation(heard, Quaternion.Euler(0f, camera.eulerAngles.y, 0f));
    }
}

/// <summary>
/// A camera pose: the position, the Euler angles, and the vector from the camera to the point that it looks at.
/// </summary>
readonly record struct PlotPose(Vector3 Position, Vector3 Rotation, Vector3 LookAt)
{
    internal Vector3 Seen => Position + LookAt;
}

/// <summary>The progress of a segment.</summary>
enum CameraPlotMoveState
{
    EnterBlack = 0,
    Blacking = 1,
    LeaveBlack = 2,
    Plotting = 3,
}
