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
    const float MaxFollowDistance = 10f;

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

    Transform? rotationPivot;
    Transform? endPoint;
    Transform? startPoint;
    Transform? closeUpPoint;
    TargetFollower follower;

    Vector3 FollowPosition => targetTransform!.position - lookAt;

    public override void OnCreate()
    {
        if (HotFix.Replaces(347, this))
            return;
        rotationPivot = transform.Find("rotation");
        startPoint = rotationPivot?.Find("StartPoint");
        endPoint = rotationPivot?.Find("EndPoint");
        closeUpPoint = rotationPivot?.Find("tran");
        cameraInfoInit.position = transform.position;
        cameraInfoInit.rot = (rotationPivot ?? transform).rotation;
        if (_camera is not null)
            (cameraInfoInit.fov, NormalNear, NormalFar) = (_camera.fieldOfView, _camera.nearClipPlane, _camera.farClipPlane);
    }

    public override void Start()
    {
        if (HotFix.Replaces(348, this))
            return;
        if (rotationPivot is null || closeUpPoint is null)
            rotationPivot = closeUpPoint = transform;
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
        if (cameraLerpInfo.isPlaying)
        {
            transform.KillTweens();
            UpdateCameraLerp();
            if (cameraLerpInfo.isPlaying)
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
                FollowTarget();
                return;
            }
        }
        follower.Reset();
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
        follower.Reset();
    }

    /// <summary>Moves the close-up point to a position from which the target fills the view.</summary>
    public void SetTargetPos(SceneObject? target, float scale, float fov, float pitch)
    {
        if (HotFix.Replaces(353, this, target, scale, fov, pitch))
            return;
        if (!target.Exists())
            return;
        Vector3 forward = _camera!.transform.forward;
        endPoint!.position =
            target.transform.position - forward * CameraFraming.GetDistance(scale, CameraFraming.GetPitch(forward), fov);
        closeUpPoint!.localPosition = endPoint.localPosition;
        _camera.fieldOfView = fov;
    }

    public void ResetPos()
    {
        if (HotFix.Replaces(354, this))
            return;
        startPoint!.localPosition = closeUpPoint!.localPosition = default;
        _camera!.fieldOfView = 45f;
        // Restore the rotation, because nothing else would after an interrupted dialogue.
        if (!cameraLerpInfo.stayEnd && (isDiaglogueMode || cameraLerpInfo.isPlaying))
            rotationPivot!.rotation = isFirstCameraInfoValid ? cameraInfoStartFirst.rot : cameraInfoInit.rot;
        isDiaglogueMode = cameraLerpInfo.isPlaying = false;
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
    void FollowTarget()
    {
        if (!targetTransform.Exists())
            return;
        Vector3 offset = FollowPosition - transform.position;
        float distance = offset.magnitude;
        if (Mathf.Approximately(distance, 0f))
            return;
        // In the first seconds after the start of the game, the rig moves more slowly.
        float step = MathF.Min(distance, (float)Time.time * MathF.Max(CameraMoveSpeed, 0f));
        Vector3 nextTarget = transform.position + offset * (step / distance);
        transform.position =
            distance > MaxFollowDistance ? nextTarget : follower.Follow(transform.position, nextTarget, Time.deltaTime);
        if (distance > MaxFollowDistance)
            follower.Reset();
    }

    void UpdateCameraLerp()
    {
        if (HotFix.Replaces(361, this))
            return;
        ref CameraInfo from = ref cameraLerpInfo.cameraStart;
        ref CameraInfo to = ref cameraLerpInfo.cameraEnd;
        from.updateFunc?.Invoke(ref from.position);
        to.updateFunc?.Invoke(ref to.position);
        float progress = cameraLerpInfo.EasedProgress;
        bool isFollowing = cameraLerpInfo.backToAimMode && targetTransform.Exists();
        transform.position = (isFollowing ? FollowPosition : to.position) * progress + from.position * (1f - progress);
        rotationPivot!.rotation = Quaternion.Lerp(from.rot, to.rot, progress);
        if (_camera.Exists())
            _camera.fieldOfView = Mathf.Lerp(from.fov, to.fov, progress);
        cameraLerpInfo.isPlaying = progress < 1f;
    }
}
