using AK.Wwise;
using Engine;
using Engine.Tweens;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Moves the camera through a story scene: from the player's view along a list of segments, and back when a script requests it.
/// Scripts can add segments at any time. The return can also happen behind a black screen.
/// </summary>
[ScriptApi]
public sealed class PlotMoveMode : BaseCameraMode
{
    public Vector3 _lookTargetPos;
    public Vector3 _cameraOrgRot;
    public float _moveDuration;
    public Ease _ease;
    public Transform? _playerTransform;
    public Vector3 _originLookAt;
    public Vector3 _targetLookAt;
    public bool _returnRotateFinish;
    public bool _returnMoveFinish;
    public PyObject? onTileLoadCb;
    public bool _modeFinishFlag;
    public bool _returnNeedBlack;

    readonly LinkedList<PlotMoveUnit> segments = [];
    LinkedListNode<PlotMoveUnit> currentSegment;

    /// <summary>Creates the mode with its first segment.</summary>
    /// <param name="rotLst">The Euler angles of the player's view and of the view of the first target.</param>
    /// <param name="lookAtLst">The vectors from the camera to the point that it looks at, in the same two views.</param>
    public PlotMoveMode(
        SceneObject playerObj,
        Vector3 lookTargetPos,
        Vector3[] rotLst,
        Vector3[] lookAtLst,
        float moveDuration,
        Ease ease,
        bool needBlack,
        PyObject? tileLoadCb,
        PyObject? plotCallback
    )
    {
        _playerTransform = playerObj.transform;
        _lookTargetPos = lookTargetPos;
        _cameraOrgRot = rotLst[0];
        _originLookAt = lookAtLst[0];
        _targetLookAt = lookAtLst[1];
        onTileLoadCb = tileLoadCb;
        _moveDuration = moveDuration;
        _ease = ease;
        var target = new PlotPose(lookTargetPos - _targetLookAt, rotLst[1], _targetLookAt);
        currentSegment = segments.AddLast(
            new PlotMoveUnit(PlayerView, target, moveDuration, ease, needBlack, tileLoadCb, plotCallback)
        );
    }

    /// <summary>Gets the position of the player, or the last known position if the player was destroyed.</summary>
    Vector3 PlayerPosition => field = _playerTransform.Exists() ? _playerTransform.position : field;

    PlotPose PlayerView => new(PlayerPosition - _originLookAt, _cameraOrgRot, _originLookAt);

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(175, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        modeVirtualCamera!.KillTween();
        modeVirtualCamera.UpdateVirtualCamera(virtualCamera);
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(176, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        currentSegment.Value.Update(modeVirtualCamera!);
        if (currentSegment.Value.unitState != CameraPlotMoveState.Plotting)
            return;
        if (currentSegment.Next is { } next)
            currentSegment = next;
        else
            TryFinishMode();
    }

    public void TryFinishMode()
    {
        if (HotFix.Replaces(177, this))
            return;
        if (_modeFinishFlag)
            modeState = CameraModeState.BeforeExit;
    }

    public override void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(178, this, virtualCamera))
            return;
        _returnRotateFinish = _returnMoveFinish = false;
        base.BeforeExit(virtualCamera);
        modeVirtualCamera!.KillTween();
        onTileLoadCb?.PyObjectCall(false);
        if (_returnNeedBlack)
            return;
        modeVirtualCamera.SetTargetPos(PlayerView.Position, _moveDuration, () => CompleteReturn(ref _returnMoveFinish), _ease);
        modeVirtualCamera.SetTargetRot(_cameraOrgRot, _moveDuration, () => CompleteReturn(ref _returnRotateFinish), _ease);
    }

    /// <summary>Adds a segment that starts at the end of the last one.</summary>
    public void AddMoveTarget(
        Vector3 lookTargetPos,
        Vector3 targetRot,
        Vector3 targetLookAt,
        float moveDuration,
        Ease ease,
        bool needBlack,
        PyObject? tileLoadCb,
        PyObject? plotCallback,
        PyObject? releaseCb
    )
    {
        if (
            HotFix.Replaces(
                180,
                this,
                lookTargetPos,
                targetRot,
                targetLookAt,
                moveDuration,
                ease,
                needBlack,
                tileLoadCb,
                plotCallback,
                releaseCb
            )
        )
            return;
        var target = new PlotPose(lookTargetPos - targetLookAt, targetRot, targetLookAt);
        PlotPose last = segments.Last!.Value.Target;
        segments.AddLast(new PlotMoveUnit(last, target, moveDuration, ease, needBlack, tileLoadCb, plotCallback));
        releaseCallback = releaseCb ?? releaseCallback;
    }

    /// <summary>Continues the current segment. Call this method when the screen is black and the destination is loaded.</summary>
    public void SetLeaveBlacking()
    {
        if (HotFix.Replaces(181, this))
            return;
        if (modeVirtualCamera.Exists())
            currentSegment.Value.SetLeaveBlacking(modeVirtualCamera);
    }

    /// <summary>Moves the camera back to the player immediately. Call this method when the screen is black.</summary>
    public void ResetPlotCamera()
    {
        if (HotFix.Replaces(182, this))
            return;
        _returnRotateFinish = _returnMoveFinish = true;
        TryChangeToExit();
    }

    /// <summary>Lets the camera return to the player after the last segment.</summary>
    public void SetModeFinish(bool returnNeedBlack, PyObject? tileLoadCb)
    {
        if (HotFix.Replaces(183, this, returnNeedBlack, tileLoadCb))
            return;
        onTileLoadCb = tileLoadCb;
        _returnNeedBlack = returnNeedBlack;
        _modeFinishFlag = true;
    }

    /// <summary>Returns the point that the last segment looks at, or the player's position during the return.</summary>
    public Vector3 GetCameraLastLookAtPos()
    {
        if (HotFix.Replaces(184, out Vector3 result, this))
            return result;
        return modeState is CameraModeState.Null or CameraModeState.BeforeExit
            ? PlayerPosition
            : segments.Last!.Value.Target.LookAtPoint;
    }

    public void ResetAudioListenerPos(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(186, this, virtualCamera))
            return;
        WwiseAudioManager.Instance.UpdateAudioListenerLocation(PlayerPosition, virtualCamera.Heading);
    }

    public override void Exit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(187, this, virtualCamera))
            return;
        base.Exit(virtualCamera);
        ResetAudioListenerPos(virtualCamera);
    }

    /// <summary>
    /// Ends the mode when the camera has returned. If a segment was added in the meantime, the mode continues with it.
    /// </summary>
    public void TryChangeToExit()
    {
        if (HotFix.Replaces(876, this))
            return;
        if (!_returnRotateFinish || !_returnMoveFinish)
            return;
        if (modeVirtualCamera.Exists())
            Pose.SetPositionAndRotation(PlayerView.Position, Quaternion.Euler(_cameraOrgRot));
        if (currentSegment.Next is null)
            modeState = CameraModeState.Exit;
        else
            ReconnectionResolve();
    }

    /// <summary>Continues with the next segment, which then starts from the player's view.</summary>
    public void ReconnectionResolve()
    {
        if (HotFix.Replaces(877, this))
            return;
        if (currentSegment.Next is not { } next)
            return;
        currentSegment = next;
        while (segments.First != next)
            segments.RemoveFirst();
        modeState = CameraModeState.Update;
        _modeFinishFlag = false;
        next.Value.RebuildOrgParam(PlayerView);
    }

    void CompleteReturn(ref bool finished)
    {
        finished = true;
        TryChangeToExit();
    }
}
