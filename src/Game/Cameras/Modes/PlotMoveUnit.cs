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
    readonly float moveDuration;
    readonly Ease ease;
    readonly bool needBlackTransition;
    readonly Vector3 blackScreenStart;
    readonly Vector3 blackScreenEnd;
    readonly PyObject? onTileActionCb;
    readonly PyObject? onPlotCb;
    Vector3 originPos;
    Vector3 originLookAt;
    float originTargetDistance;
    bool isMoving;
    bool isMoveFinished;
    bool isRotationFinished;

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
        this.moveDuration = needBlack ? moveDuration * 0.5f : moveDuration;
        this.ease = ease;
        needBlackTransition = needBlack;
        this.onTileActionCb = onTileActionCb;
        this.onPlotCb = onPlotCb;
        RebuildOrgParam(origin);
        blackScreenStart = originPos + (targetPos - originPos) * 0.2f;
        blackScreenEnd = originPos + (targetPos - originPos) * 0.8f;
        unitState = needBlack ? CameraPlotMoveState.EnterBlack : CameraPlotMoveState.LeaveBlack;
        if (!needBlack)
            onTileActionCb?.PyObjectCall(true);
    }

    internal CameraPlotMoveState unitState { get; private set; }

    internal PlotPose Target => new(targetPos, targetRot, targetLookAt);

    internal void Update(ModeVirtualCamera modeCamera)
    {
        if (!isMoving && unitState == CameraPlotMoveState.EnterBlack)
        {
            isMoving = true;
            modeCamera.SetTargetPos(blackScreenStart, moveDuration, EnterBlacking, ease);
        }
        else if (!isMoving && unitState == CameraPlotMoveState.LeaveBlack)
        {
            isMoving = true;
            modeCamera.SetTargetPos(targetPos, moveDuration, () => StartPlotting(ref isMoveFinished), ease);
            modeCamera.SetTargetRot(targetRot, moveDuration, () => StartPlotting(ref isRotationFinished), ease);
        }
        UpdateAudioListenerPositon(modeCamera.transform);
    }

    /// <summary>Continues with the last part of the segment, when the screen is black and the destination is loaded.</summary>
    internal void SetLeaveBlacking(ModeVirtualCamera modeCamera)
    {
        if (!needBlackTransition)
            return;
        if (unitState == CameraPlotMoveState.EnterBlack)
        {
            modeCamera.KillTween();
            EnterBlacking();
        }
        modeCamera.transform.position = blackScreenEnd;
        unitState = CameraPlotMoveState.LeaveBlack;
    }

    /// <summary>Changes the start of the segment.</summary>
    internal void RebuildOrgParam(PlotPose origin)
    {
        (originPos, _, originLookAt) = origin;
        originTargetDistance = Vector3.Distance(originPos, targetPos);
        if (originTargetDistance == 0f)
            originTargetDistance = 1f;
    }

    void EnterBlacking()
    {
        unitState = CameraPlotMoveState.Blacking;
        isMoving = false;
        onTileActionCb?.PyObjectCall(true);
    }

    /// <summary>
    /// Marks the movement or the rotation as finished. When both are finished, the segment ends and the script is notified.
    /// </summary>
    void StartPlotting(ref bool finished)
    {
        finished = true;
        if (!isMoveFinished || !isRotationFinished)
            return;
        unitState = CameraPlotMoveState.Plotting;
        isMoving = false;
        onPlotCb?.PyObjectCall();
    }

    /// <summary>Places the audio listener at the point that the camera looks at, not at the camera itself.</summary>
    void UpdateAudioListenerPositon(Transform camera)
    {
        float fraction = Vector3.Distance(camera.position, originPos) / originTargetDistance;
        Vector3 start = originPos + originLookAt;
        Vector3 listenerPosition = start + (targetPos + targetLookAt - start) * fraction;
        WwiseAudioManager.Instance.UpdateAudioListenerLocation(listenerPosition, Quaternion.Euler(0f, camera.eulerAngles.y, 0f));
    }
}

/// <summary>
/// A camera pose: the position, the Euler angles, and the vector from the camera to the point that it looks at.
/// </summary>
readonly record struct PlotPose(Vector3 Position, Vector3 Rotation, Vector3 LookAt)
{
    internal Vector3 LookAtPoint => Position + LookAt;
}

/// <summary>The progress of a segment.</summary>
enum CameraPlotMoveState
{
    EnterBlack = 0,
    Blacking = 1,
    LeaveBlack = 2,
    Plotting = 3,
}
