using System.Diagnostics.CodeAnalysis;
using Ambrix;
using Engine;
using Engine.CameraRig;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Shows fights through the camera rig. An animation event says with a text which rig camera is to be seen and what it follows; the
/// <see cref="CombatCameraHelper"/> sees to it.
/// </summary>
[ScriptApi]
public sealed class CameraCinemachineMode : BaseCameraMode
{
    /// <summary>What was asked for last.</summary>
    CinemachineShot shot = new();
    Vector3 deltaHeight;
    bool hasEnded;

    /// <summary>What the camera had before the first shot. It gets it back, as other modes leave the lens alone.</summary>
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
        return shot.FindTarget();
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
        // It may be added again for its next shot.
        if (!modeVirtualCamera.Exists())
            fieldOfView = virtualCamera.fieldOfView;
        // A script that hears of the beginning may end the mode, or ask it for a shot.
        base.Enter(virtualCamera);
        if (hasEnded)
            return;
        TakeRig(virtualCamera);
        if (shot.IsAsked)
            LoadAndSetActiveCam();
    }

    public override void Resume(VirtualCamera virtualCamera)
    {
        base.Resume(virtualCamera);
        TakeRig(virtualCamera);
    }

    public void LoadAndSetActiveCam()
    {
        if (HotFix.Replaces(112, this))
            return;
        if (!helper.Exists())
            FindRig();
        CinemachineShot asked = shot;
        if (asked.Former != "" && !helper.CanContinue(asked.Former, asked.Group, asked.Controller))
        {
            modeState = CameraModeState.Exit;
            return;
        }
        int ended = helper.shotsEnded;
        helper.LoadVirtualCameraGroup(asked.Group, asked.Controller, Begin);

        void Begin()
        {
            if (hasEnded) // others lead the camera by now
                return;
            if (helper.shotsEnded != ended)
            {
                // Nobody would end the shot. Without a default camera any of the group would be seen in its place.
                if (helper.GetDefaultCameraObject() is null)
                    modeState = CameraModeState.Exit;
                return;
            }
            shot = asked;
            SetActiveVituralCam();
        }
    }

    /// <summary>The shot begins. One that was to go on from another camera than the one that is seen ends the mode.</summary>
    public void SetActiveVituralCam()
    {
        if (HotFix.Replaces(114, this))
            return;
        Debug.Log("SetActiveVituralCam: " + shot.Camera);
        if (shot.Former != "" && !helper.IsActiveCamera(shot.Former))
        {
            modeState = CameraModeState.Exit;
            return;
        }
        helper.curController = shot.Controller;
        deltaHeight = default;
        Transform? follow =
            shot.CasterWeight >= 1f ? Of(shot.Controller)
            : shot.CasterWeight == 0f && shot.Targets is [var target] ? Of(target)
            : null;
        Transform? lookAt = shot.LookAt == "" ? null : follow?.Find(shot.LookAt);
        helper.SetFollowPos(CalFollowPos(), shot.Camera);
        helper.SetTargetTrans(follow, lookAt, shot.FollowMode);
        helper.SetActiveVirtualCamera(shot.Camera, shot.Controller);
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "CinemachineStart", shot.HideAllUnit);

        static Transform? Of(SceneObject? o) => o.Exists() ? o.transform : null;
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
        RigState seen = cinemachineBrain.Step(LogicConfig.combat_speed);
        Pose.SetPositionAndRotation(seen.position, seen.rotation);
        modeVirtualCamera!.fieldOfView = seen.lens.fieldOfView;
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
        // A script that hears of the end may begin the next shot, which has the rig then.
        base.Exit(virtualCamera);
    }

    /// <summary>The end of a fight takes the rig away, and the next one brings another, which a mode that still runs goes on with.</summary>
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
    /// Whoever led the camera before, the rig blends from what is seen. Another mode of this kind has switched it off at its end.
    /// </summary>
    void TakeRig(VirtualCamera seen)
    {
        if (!cinemachineBrain.Exists())
            return;
        helper.enableCinemachine = true;
        cinemachineBrain.updateMode = RigUpdateMode.Manual;
        cinemachineBrain.StartFrom(
            new(seen.position, seen.rotation, new(seen.fieldOfView, seen.nearClipPlane, seen.farClipPlane))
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

    /// <summary>How far outside the middle of the picture something is: 1 at its edge.</summary>
    float GetScaleFactor(float f)
    {
        if (HotFix.Replaces(115, out float result, this, f))
            return result;
        float factor = MathF.Abs(f - 0.5f) * 2f;
        Debug.Log($"AdjustCamHeight GetScaleFactor: {factor}");
        return factor;
    }

    /// <summary>How much further back a rig camera has to stand to see all the positions.</summary>
    Vector3 AdjustCamHeight(string camName, Vector3[] targetPosList, float radius = 0f)
    {
        if (HotFix.Replaces(116, out Vector3 result, this, camName, targetPosList, radius))
            return result;
        if (helper.GetVirtualCam(camName) is not { } rig || !rig.Exists())
            return default;
        Transform place = rig.transform;
        Debug.Log(
            $"AdjustCamHeight {rig.name}, par: {place.parent?.name}, parPos: {place.parent?.position}, position: {place.position}"
        );
        var eye = new SceneObject("AdjustCamHeight", active: false);
        eye.transform.SetPositionAndRotation(place.position, place.rotation);
        Camera camera = eye.AddComponent<Camera>();
        (camera.fieldOfView, camera.nearClipPlane, camera.farClipPlane) = rig.lens;
        float farthest = 0f;
        foreach (Vector3 position in targetPosList)
        {
            Vector3 seen = camera.WorldToViewportPoint(position);
            farthest = MathF.Max(farthest, MathF.Max(GetScaleFactor(seen.x), GetScaleFactor(seen.y)));
        }
        Engine.Object.Destroy(eye);
        return farthest > 1f ? place.localPosition * (farthest - 1f) : default;
    }
}
