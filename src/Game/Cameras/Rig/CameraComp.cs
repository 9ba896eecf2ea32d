using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// The root of a camera rig that follows a target. The child object "rotation" rotates the view; its children "StartPoint",
/// "EndPoint" and "tran" are used for close-ups. Scripts can let the rig show the whole target or a dialogue, and return to
/// following.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.CameraRigs)]
public sealed partial class CameraComp : Component
{
    /// <summary>The distance above which the rig jumps to its target instead of moving smoothly.</summary>
    const float LongestWay = 10f;

    public float tempNum = 20f;

    bool isDiaglogueMode;
    CameraLerpInfo cameraLerpInfo;
    Transform? targetTransform;
    float CameraMoveSpeed = 10f;
    Vector3 lookAt;
    CameraInfo cameraInfoStartFirst;
    bool isFirstCameraInfoValid;
    CameraInfo cameraInfoInit;
    float NormalNear;
    float NormalFar;
    bool isOpenPackMode;
    bool isOpenSandBoxMode;

    /// <summary>Gets the main camera. If it was destroyed, the next main camera is used.</summary>
    Camera? _camera => field.Exists() ? field : field = Camera.main ?? field;

    Transform? rot;
    Transform? end;
    Transform? start;
    Transform? trans;
    Chase chase;

    Vector3 FollowPosition => targetTransform!.position - lookAt;

    public override void OnCreate()
    {
        if (HotFix.Replaces(347, this))
            return;
        rot = transform.Find("rotation");
        start = rot?.Find("StartPoint");
        end = rot?.Find("EndPoint");
        trans = rot?.Find("tran");
        cameraInfoInit.position = transform.position;
        cameraInfoInit.rot = (rot ?? transform).rotation;
        if (_camera is not null)
            (cameraInfoInit.fov, NormalNear, NormalFar) = (_camera.fieldOfView, _camera.nearClipPlane, _camera.farClipPlane);
    }

    public override void Start()
    {
        if (HotFix.Replaces(348, this))
            return;
        if (rot is null || trans is null)
            rot = trans = transform;
    }

    public bool IsDialogueMode()
    {
        if (HotFix.Replaces(349, out bool result, this))
            return result;
        return isDiaglogueMode;
    }

    [ScriptApi]
    public override void Update()
    {
        if (HotFix.Replaces(350, this))
            return;
    }

    [ScriptApi]
    public override void LateUpdate()
    {
        if (HotFix.Replaces(351, this))
            return;
        FinishPackReturn();
        if (cameraLerpInfo.playing)
        {
            transform.KillTweens();
            UpdateCameraLerp();
            if (cameraLerpInfo.playing)
                return;
        }
        if (cameraLerpInfo.stayEnd || isDiaglogueMode)
            transform.KillTweens();
        else if (isOpenPackMode)
            UpdateCameraLerpDuringOpenPack();
        else
        {
            isFirstCameraInfoValid = false;
            if (!isOpenSandBoxMode)
            {
                Follow();
                return;
            }
        }
        chase.Forget();
    }

    /// <summary>Follows a target from now on. The rig jumps to it immediately.</summary>
    /// <param name="lookAt">The vector from the rig to the target.</param>
    public void SetTarget(SceneObject? target, Vector3 lookAt, float moveSpeed)
    {
        if (HotFix.Replaces(352, this, target, lookAt, moveSpeed))
            return;
        if (!target.Exists())
            return;
        targetTransform = target.transform;
        CameraMoveSpeed = moveSpeed;
        this.lookAt = lookAt;
        transform.position = FollowPosition;
        chase.Forget();
    }

    /// <summary>Moves the close-up point to a position from which the target fills the view.</summary>
    public void SetTargetPos(SceneObject? target, float scale, float fov, float pitch)
    {
        if (HotFix.Replaces(353, this, target, scale, fov, pitch))
            return;
        if (!target.Exists())
            return;
        Vector3 forward = _camera!.transform.forward;
        end!.position = target.transform.position - forward * Framing.Distance(scale, Framing.PitchOf(forward), fov);
        trans!.localPosition = end.localPosition;
        _camera.fieldOfView = fov;
    }

    public void ResetPos()
    {
        if (HotFix.Replaces(354, this))
            return;
        start!.localPosition = trans!.localPosition = default;
        _camera!.fieldOfView = 45f;
        // Restore the rotation, because nothing else would after an interrupted dialogue.
        if (!cameraLerpInfo.stayEnd && (isDiaglogueMode || cameraLerpInfo.playing))
            rot!.rotation = isFirstCameraInfoValid ? cameraInfoStartFirst.rot : cameraInfoInit.rot;
        isDiaglogueMode = cameraLerpInfo.playing = false;
    }

    /// <summary>Stops following the target, so that scripts can control the rig.</summary>
    public void EnterSandboxCameraMode()
    {
        if (HotFix.Replaces(365, this))
            return;
        isOpenSandBoxMode = true;
    }

    public void ExitSandboxCameraMode()
    {
        if (HotFix.Replaces(366, this))
            return;
        isOpenSandBoxMode = false;
    }

    /// <summary>Moves the rig smoothly towards the target. It covers most of the distance within two seconds.</summary>
    void Follow()
    {
        if (!targetTransform.Exists())
            return;
        Vector3 way = FollowPosition - transform.position;
        float distance = way.magnitude;
        if (Mathf.Approximately(distance, 0f))
            return;
        // In the first seconds after the start of the game, the rig moves more slowly.
        float step = MathF.Min(distance, (float)Time.time * MathF.Max(CameraMoveSpeed, 0f));
        Vector3 goal = transform.position + way * (step / distance);
        transform.position = distance > LongestWay ? goal : chase.Follow(transform.position, goal, Time.deltaTime);
        if (distance > LongestWay)
            chase.Forget();
    }

    void UpdateCameraLerp()
    {
        if (HotFix.Replaces(361, this))
            return;
        ref CameraInfo from = ref cameraLerpInfo.cameraStart;
        ref CameraInfo to = ref cameraLerpInfo.cameraEnd;
        from.updateFunc?.Invoke(ref from.position);
        to.updateFunc?.Invoke(ref to.position);
        float share = cameraLerpInfo.Eased;
        bool follows = cameraLerpInfo.backToAimMode && targetTransform.Exists();
        transform.position = (follows ? FollowPosition : to.position) * share + from.position * (1f - share);
        rot!.rotation = Quaternion.Lerp(from.rot, to.rot, share);
        if (_camera.Exists())
            _camera.fieldOfView = Mathf.Lerp(from.fov, to.fov, share);
        cameraLerpInfo.playing = share < 1f;
    }
}
