using AK.Wwise;
using Engine;
using Engine.Tweens;
using ScriptHost;

namespace VoskEngine;

/// <summary>Follows a target on the map, from which the player can drag the view some way off.</summary>
[ScriptApi]
public sealed class CameraSandBoxMoveMode(
    SceneObject? target,
    Vector3 cameraTargetRot,
    Vector3 lookAt,
    float smoothRate = 0.5f,
    bool resetCameraPosInEnter = true
) : BaseCameraMode
{
    /// <summary>How far a drag of 1 moves the view in a second.</summary>
    const float DragSpeed = 30f;

    /// <summary>The frame rate at which <see cref="smoothRate"/> is the share of a frame.</summary>
    const float SmoothedFrames = 60f;

    public Transform? targetTransform = target?.transform;
    public Vector3 cameraTargetRotation = cameraTargetRot;

    /// <summary>From the camera to the target.</summary>
    public Vector3 lookAt = lookAt;
    public Vector3 moveOffset;
    public Vector3 moveDir;
    public float xMaxMove = 30f;
    public float xMinMove = -30f;
    public float yMaxMove = 10f;
    public float yMinMove = -10f;

    /// <summary>How much of its way the camera makes up in a sixtieth of a second: 1 follows at once, 0 not at all.</summary>
    public float smoothRate = smoothRate;
    public bool isTeleport;
    public bool resetCameraPosInEnter = resetCameraPosInEnter;

    Chase chase;

    Vector3 WantedPosition => targetTransform!.position - lookAt + moveOffset;

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(148, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        if (targetTransform.Exists() && resetCameraPosInEnter)
            Pose.position = WantedPosition;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(149, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (!targetTransform.Exists())
            return;
        Vector3 drag = moveDir * (Time.deltaTime * DragSpeed);
        moveOffset = new(
            Within(moveOffset.x + drag.x, xMinMove, xMaxMove),
            0f,
            Within(moveOffset.z + drag.z, yMinMove, yMaxMove)
        );
        WwiseAudioManager.Instance.UpdateAudioListenerLocation(targetTransform.position, virtualCamera.Heading);

        float decay = -MathF.Log(1f - Mathf.Clamp01(smoothRate)) * Time.unscaledDeltaTime * SmoothedFrames;
        if (isTeleport)
            chase.Forget();
        Pose.position = chase.Follow(virtualCamera.position, WantedPosition, isTeleport ? float.PositiveInfinity : decay);
        isTeleport = false;
        Pose.rotation = new LevelTurn(Pose.rotation, cameraTargetRotation).At(1f - MathF.Exp(-decay));
    }

    public void SetLookAt(Vector3 lookat)
    {
        if (HotFix.Replaces(150, this, lookat))
            return;
        lookAt = lookat;
    }

    /// <summary>Drags the view until another call says otherwise.</summary>
    public void SetCameraDrag(Vector3 moveDir)
    {
        if (HotFix.Replaces(151, this, moveDir))
            return;
        if (targetTransform.Exists())
            this.moveDir = new(moveDir.x, 0f, moveDir.y);
    }

    /// <summary>Has the next step jump to the target.</summary>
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
        chase.Forget();
        if (targetTransform.Exists())
            Pose.position = WantedPosition;
    }

    /// <summary>Limits can be set in any order by scripts, so the lower one holds where they cross.</summary>
    static float Within(float value, float min, float max) => MathF.Max(MathF.Min(value, max), min);
}
