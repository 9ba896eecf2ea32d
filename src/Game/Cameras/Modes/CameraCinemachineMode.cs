using System.Diagnostics.CodeAnalysis;
using Ambrix;
using Engine;
using Engine.CameraRig;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Shows battles through the camera rig. The text of an animation event specifies the rig camera and its target, and the
/// <see cref="CombatCameraHelper"/> activates the camera.
/// </summary>
[ScriptApi]
public sealed class CameraCinemachineMode : BaseCameraMode
{
    /// <summary>The last requested shot.</summary>
    CinemachineShot shot = new();
    Vector3 deltaHeight;
    bool hasEnded;

    /// <summary>The field of view before the first shot. It is restored at the end, because other modes do not set it.</summary>
    float fieldOfView;

    readonly Camera mainCamera;
    CombatCameraHelper helper;
    RigBrain? cinemachineBrain;

    public CameraCinemachineMode(Camera camera)
    {
        modeName = "Cinemachine";
        mainCamera = camera;
        FindRig();
    }

    /// <summary>Sets the shot that <see cref="LoadAndSetActiveCam"/> starts.</summary>
    /// <inheritdoc cref="CinemachineShot(string, Vector3, SceneObject[], SceneObject)"/>
    public void UpdateArgs(string cmd, Vector3 targetPos, SceneObject[]? cinemaTargets, SceneObject? controller)
    {
        if (HotFix.Replaces(108, this, cmd, targetPos, cinemaTargets, controller))
            return;
        shot = new(cmd, targetPos, cinemaTargets, controller);
    }

    public Vector3 GetTartgetPos()
    {
        if (HotFix.Replaces(109, out Vector3 result, this))
            return result;
        return shot.GetTargetCenter();
    }

    public Vector3 CalFollowPos()
    {
        if (HotFix.Replaces(110, out Vector3 result, this))
            return result;
        if (shot.CasterWeight is < 0f or > 1f)
            return helper.mapCenter;
        return shot.Controller.Exists()
            ? shot.Controller.transform.position * shot.CasterWeight + GetTartgetPos() * (1f - shot.CasterWeight)
            : GetTartgetPos();
    }

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(111, this, virtualCamera))
            return;
        hasEnded = false;
        // The mode may be added again for the next shot.
        if (!modeVirtualCamera.Exists())
            fieldOfView = virtualCamera.fieldOfView;
        // The enter callback may end the mode or request a shot.
        base.Enter(virtualCamera);
        if (hasEnded)
            return;
        TakeControl(virtualCamera);
        if (shot.IsRequested)
            LoadAndSetActiveCam();
    }

    public override void Resume(VirtualCamera virtualCamera)
    {
        base.Resume(virtualCamera);
        TakeControl(virtualCamera);
    }

    public void LoadAndSetActiveCam()
    {
        if (HotFix.Replaces(112, this))
            return;
        if (!helper.Exists())
            FindRig();
        CinemachineShot requestedShot = shot;
        if (
            requestedShot.PreviousCamera != ""
            && !helper.CanContinue(requestedShot.PreviousCamera, requestedShot.Group, requestedShot.Controller)
        )
        {
            modeState = CameraModeState.Exit;
            return;
        }
        int endedShotCount = helper.endedShotCount;
        helper.LoadVirtualCameraGroup(requestedShot.Group, requestedShot.Controller, StartShot);

        void StartShot()
        {
            if (hasEnded) // Other code controls the camera now.
                return;
            if (helper.endedShotCount != endedShotCount)
            {
                // Nothing would end this shot. Without a default camera, the rig would activate an arbitrary camera of the group,
                // so the mode ends.
                if (helper.GetDefaultCameraObject() is null)
                    modeState = CameraModeState.Exit;
                return;
            }
            shot = requestedShot;
            SetActiveVituralCam();
        }
    }

    /// <summary>Starts the shot. The mode ends instead if the shot requires a previous camera that is not active.</summary>
    public void SetActiveVituralCam()
    {
        if (HotFix.Replaces(114, this))
            return;
        Debug.Log("SetActiveVituralCam: " + shot.Camera);
        if (shot.PreviousCamera != "" && !helper.IsActiveCamera(shot.PreviousCamera))
        {
            modeState = CameraModeState.Exit;
            return;
        }
        helper.curController = shot.Controller;
        deltaHeight = default;
        Transform? follow =
            shot.CasterWeight >= 1f ? GetTransform(shot.Controller)
            : shot.CasterWeight == 0f && shot.Targets is [var target] ? GetTransform(target)
            : null;
        Transform? lookAt = shot.LookAt == "" ? null : follow?.Find(shot.LookAt);
        helper.SetFollowPos(CalFollowPos(), shot.Camera);
        helper.SetTargetTrans(follow, lookAt, shot.FollowMode);
        helper.SetActiveVirtualCamera(shot.Camera, shot.Controller);
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "CinemachineStart", shot.HideAllUnit);

        static Transform? GetTransform(SceneObject? o) => o.Exists() ? o.transform : null;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(117, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (!helper.Exists() && mainCamera.GetComponent<CombatCameraHelper>() is not null)
            FindRig();
        if (shot.AdjustsHeight && helper.GetVirtualCam(shot.Camera).Exists())
        {
            CalDeltaHeight();
            shot.AdjustsHeight = false;
        }
        if (shot.Controller.Exists() && helper.Exists())
            helper.SetFollowPos(CalFollowPos() + deltaHeight, shot.Camera);
        if (!cinemachineBrain.Exists())
            return;
        RigState state = cinemachineBrain.Step(LogicConfig.combat_speed);
        Pose.SetPositionAndRotation(state.position, state.rotation);
        modeVirtualCamera!.fieldOfView = state.lens.fieldOfView;
    }

    public override void Exit(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(118, this, virtualCamera))
            return;
        hasEnded = true;
        if (cinemachineBrain.Exists())
            cinemachineBrain.updateMode = RigUpdateMode.Smart;
        if (helper.Exists())
            helper.enableCinemachine = false;
        if (modeVirtualCamera.Exists())
            mainCamera.fieldOfView = modeVirtualCamera.fieldOfView = fieldOfView;
        // The exit callback may start the next shot, which then uses the rig.
        base.Exit(virtualCamera);
    }

    /// <summary>
    /// Finds or creates the camera rig of the main camera. A battle destroys the rig at its end and the next battle creates a
    /// new one, so a running mode must be able to replace its reference.
    /// </summary>
    [MemberNotNull(nameof(helper))]
    void FindRig()
    {
        helper = mainCamera.GetOrAddComponent<CombatCameraHelper>();
        helper.enableCinemachine = true;
        cinemachineBrain = mainCamera.GetComponent<RigBrain>();
        if (cinemachineBrain is not null)
            cinemachineBrain.updateMode = RigUpdateMode.Manual;
    }

    /// <summary>
    /// Takes control of the rig, which then blends from the current pose of the camera. Another instance of this mode may have
    /// disabled the rig when it ended.
    /// </summary>
    void TakeControl(VirtualCamera virtualCamera)
    {
        if (!cinemachineBrain.Exists())
            return;
        helper.enableCinemachine = true;
        cinemachineBrain.updateMode = RigUpdateMode.Manual;
        cinemachineBrain.StartFrom(
            new(
                virtualCamera.position,
                virtualCamera.rotation,
                new(virtualCamera.fieldOfView, virtualCamera.nearClipPlane, virtualCamera.farClipPlane)
            )
        );
    }

    void CalDeltaHeight()
    {
        if (HotFix.Replaces(113, this))
            return;
        Vector3 target = GetTartgetPos();
        deltaHeight = AdjustCamHeight(
            shot.Camera,
            [shot.Controller.Exists() ? shot.Controller.transform.position : target, target]
        );
        Debug.Log($"CalDeltaHeight {deltaHeight}");
    }

    /// <summary>Returns the distance of a viewport coordinate from the center of the view. The edge is at 1.</summary>
    float GetScaleFactor(float f)
    {
        if (HotFix.Replaces(115, out float result, this, f))
            return result;
        float factor = MathF.Abs(f - 0.5f) * 2f;
        Debug.Log($"AdjustCamHeight GetScaleFactor: {factor}");
        return factor;
    }

    /// <summary>Returns the offset by which a rig camera must move back to show all positions.</summary>
    Vector3 AdjustCamHeight(string camName, Vector3[] targetPosList, float radius = 0f)
    {
        if (HotFix.Replaces(116, out Vector3 result, this, camName, targetPosList, radius))
            return result;
        if (helper.GetVirtualCam(camName) is not { } rig || !rig.Exists())
            return default;
        Transform rigTransform = rig.transform;
        Debug.Log(
            $"AdjustCamHeight {rig.name}, par: {rigTransform.parent?.name}, parPos: {rigTransform.parent?.position}, position: {rigTransform.position}"
        );
        var cameraObject = new SceneObject("AdjustCamHeight", active: false);
        cameraObject.transform.SetPositionAndRotation(rigTransform.position, rigTransform.rotation);
        Camera camera = cameraObject.AddComponent<Camera>();
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = rig.lens;
        float maxFactor = 0f;
        foreach (Vector3 position in targetPosList)
        {
            Vector3 viewportPoint = camera.WorldToViewportPoint(position);
            maxFactor = MathF.Max(maxFactor, MathF.Max(GetScaleFactor(viewportPoint.x), GetScaleFactor(viewportPoint.y)));
        }
        Engine.Object.Destroy(cameraObject);
        return maxFactor > 1f ? rigTransform.localPosition * (maxFactor - 1f) : default;
    }
}
