/*
 * Slides the camera sideways in Enter and back in BeforeExit to the position that Enter stored, so
 * Enter has to run first; the end of the return movement sets the state to Exit.
 */
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Moves the camera along the x axis of the world. The camera returns when the mode ends.</summary>
[ScriptApi]
public sealed class CameraTransverseOpt(float time, float distance) : BaseCameraMode
{
    public float _time = time;
    public float _distance = distance;
    public Vector3 _startPos;
    public Vector3 _endPos;
    public SceneObject? _parentGo;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(164, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        _parentGo = CreateObject("TransverseOptParent");
        _parentGo.transform.SetPositionAndRotation(virtualCamera.position, virtualCamera.Heading);
        Pose.SetParent(_parentGo.transform);
        _startPos = Pose.position;
        _endPos = _startPos + new Vector3(_distance, 0f, 0f);
        modeVirtualCamera!.SetTargetPos(_endPos, _time);
    }

    public override void BeforeExit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(165, this, virtualCamera))
            return;
        base.BeforeExit(virtualCamera);
        modeState = CameraModeState.Update;
        // The outward movement may still be running, so it is stopped before the return starts.
        // The return gets the full time even then: stopped halfway, the camera covers half the
        // distance in the same time.
        modeVirtualCamera!.KillTween();
        modeVirtualCamera.SetTargetPos(_startPos, _time, () => modeState = CameraModeState.Exit);
    }

    public override void Release()
    {
        if (HotFix.Replaces(166, this))
            return;
        base.Release();
    }
}
