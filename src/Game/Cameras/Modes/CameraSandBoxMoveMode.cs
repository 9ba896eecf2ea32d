using AK.Wwise;
using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>Follows a target on the map. The player can drag the view away from the target within limits.</summary>
[ScriptApi]
public sealed class CameraSandBoxMoveMode(
    SceneObject? target,
    Vector3 cameraTargetRot,
    Vector3 lookAt,
    float smoothRate = 0.5f,
    bool resetCameraPosInEnter = true
) : BaseCameraMode
{
    /// <summary>The speed of the view in units per second for a drag of length 1.</summary>
    const float DragSpeed = 30f;

    /// <summary>The frame rate to which <see cref="smoothRate"/> refers.</summary>
    const float ReferenceFrameRate = 60f;

    public Transform? targetTransform = target?.transform;
    public Vector3 cameraTargetRotation = cameraTargetRot;

    /// <summary>The vector from the camera to the target.</summary>
    public Vector3 lookAt = lookAt;
    public Vector3 moveOffset;
    public Vector3 moveDir;
    public float xMaxMove = 30f;
    public float xMinMove = -30f;
    public float yMaxMove = 10f;
    public float yMinMove = -10f;

    /// <summary>
    /// The fraction of the remaining distance that the camera covers in 1/60 second. With 1 it follows immediately, with 0 it
    /// does not move.
    /// </summary>
    public float smoothRate = smoothRate;
    public bool isTeleport;
    public bool resetCameraPosInEnter = resetCameraPosInEnter;

    TargetFollower follower;

    Vector3 TargetPosition => targetTransform!.position - lookAt + moveOffset;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(148, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        if (targetTransform.Exists() && resetCameraPosInEnter)
            Pose.position = TargetPosition;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(149, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (!targetTransform.Exists())
            return;
        Vector3 drag = moveDir * (Time.deltaTime * DragSpeed);
        moveOffset = new(Clamp(moveOffset.x + drag.x, xMinMove, xMaxMove), 0f, Clamp(moveOffset.z + drag.z, yMinMove, yMaxMove));
        WwiseAudioManager.Instance.UpdateAudioListenerLocation(targetTransform.position, virtualCamera.Heading);

        float decay = -MathF.Log(1f - Mathf.Clamp01(smoothRate)) * Time.unscaledDeltaTime * ReferenceFrameRate;
        if (isTeleport)
            follower.Reset();
        Pose.position = follower.Follow(virtualCamera.position, TargetPosition, isTeleport ? float.PositiveInfinity : decay);
        isTeleport = false;
        Pose.rotation = new LevelRotation(Pose.rotation, cameraTargetRotation).Evaluate(1f - MathF.Exp(-decay));
    }

    public void SetLookAt(Vector3 lookat)
    {
        if (HotFix.Replaces(150, this, lookat))
            return;
        lookAt = lookat;
    }

    /// <summary>Sets the direction and strength of the player's drag. The view moves accordingly until the next call.</summary>
    public void SetCameraDrag(Vector3 moveDir)
    {
        if (HotFix.Replaces(151, this, moveDir))
            return;
        if (targetTransform.Exists())
            this.moveDir = new(moveDir.x, 0f, moveDir.y);
    }

    /// <summary>Lets the camera jump to the target in the next update.</summary>
    public void SetTeleport()
    {
        if (HotFix.Replaces(152, this))
            return;
        isTeleport = true;
    }

    public override void Stop(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(153, this, virtualCamera))
            return;
        base.Stop(virtualCamera);
        follower.Reset();
        if (targetTransform.Exists())
            Pose.position = TargetPosition;
    }

    /// <summary>Clamps a value. If the minimum is greater than the maximum, the minimum is returned.</summary>
    static float Clamp(float value, float min, float max) => MathF.Max(MathF.Min(value, max), min);
}
