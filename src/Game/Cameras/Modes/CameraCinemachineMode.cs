using System.Diagnostics.CodeAnalysis;
using System.Globalization;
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
    string m_Frefab = "";
    string m_CamName = "";
    string m_PreCam = "";
    string? m_Cmd;
    string m_LookAtTransName = "";
    Vector3 m_TargetPos;
    SceneObject[]? m_Targets;
    SceneObject? m_Controller;

    /// <summary>How much the one who sent the text counts in what is followed, next to the targets.</summary>
    float m_CasterWeight;
    int m_FolloMode;
    int m_HideAllUnit;
    int m_AdjustHeight;
    Vector3 deltaHeight;
    bool hasEnded;

    readonly Camera mainCamera;
    CombatCameraHelper helper;
    RigBrain? cinemachineBrain;

    public CameraCinemachineMode(Camera camera)
    {
        modeName = "Cinemachine";
        mainCamera = camera;
        FindRig();
    }

    /// <param name="cmd">
    /// Nine parts between "|": the path of the camera group, the rig camera, the one that must be seen for this to hold, a switch
    /// that others read, the weight of the controller, the child to look at, the follow mode, whether all units are hidden, and
    /// whether the height is to be adjusted.
    /// </param>
    public void UpdateArgs(string cmd, Vector3 targetPos, SceneObject[]? cinemaTargets, SceneObject? controller)
    {
        if (HotFix.Replaces(108, this, cmd, targetPos, cinemaTargets, controller))
            return;
        m_Cmd = cmd;
        string[] parts = cmd.Split('|');
        m_Targets = cinemaTargets;
        m_TargetPos = targetPos;
        m_Frefab = parts[0];
        m_CamName = parts[1];
        m_PreCam = parts[2];
        m_CasterWeight = float.Parse(parts[4], CultureInfo.InvariantCulture);
        m_LookAtTransName = parts[5];
        m_FolloMode = int.Parse(parts[6], CultureInfo.InvariantCulture);
        m_HideAllUnit = int.Parse(parts[7], CultureInfo.InvariantCulture);
        m_AdjustHeight = int.Parse(parts[8], CultureInfo.InvariantCulture);
        m_Controller = controller;
    }

    public Vector3 GetTartgetPos()
    {
        if (HotFix.Replaces(109, out Vector3 result, this))
            return result;
        // The targets may end during the shot, which then goes on with the others.
        int count = 0;
        Vector3 sum = default;
        foreach (SceneObject target in m_Targets ?? [])
            if (target.Exists())
                (sum, count) = (sum + target.transform.position, count + 1);
        if (count > 0)
            m_TargetPos = sum / count;
        return m_TargetPos;
    }

    public Vector3 CalFollowPos()
    {
        if (HotFix.Replaces(110, out Vector3 result, this))
            return result;
        if (m_CasterWeight is < 0f or > 1f)
            return helper.mapCenter;
        return m_Controller.Exists()
            ? m_Controller.transform.position * m_CasterWeight + GetTartgetPos() * (1f - m_CasterWeight)
            : GetTartgetPos();
    }

    public override void Enter(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(111, this, virtualCamera))
            return;
        base.Enter(virtualCamera);
        hasEnded = false;
        TakeRig(virtualCamera);
        if (m_Cmd is not null)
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
        helper.isShotOver = false;
        helper.LoadVirtualCameraGroup(m_Frefab, m_Controller, Begin);

        void Begin()
        {
            if (!hasEnded && !helper.isShotOver) // else others lead the camera by now, or nobody would end the shot
                SetActiveVituralCam();
        }
    }

    /// <summary>The shot begins, unless it was meant for another one that is not seen any more.</summary>
    public void SetActiveVituralCam()
    {
        if (HotFix.Replaces(114, this))
            return;
        Debug.Log("SetActiveVituralCam: " + m_CamName);
        if (m_PreCam != "" && !helper.IsActiveCamera(m_PreCam))
        {
            modeState = CameraModeState.Exit;
            return;
        }
        deltaHeight = default;
        Transform? follow =
            m_CasterWeight >= 1f ? Of(m_Controller)
            : m_CasterWeight == 0f && m_Targets is [var target] ? Of(target)
            : null;
        Transform? lookAt = m_LookAtTransName == "" ? null : follow?.Find(m_LookAtTransName);
        helper.SetFollowPos(CalFollowPos(), m_CamName);
        helper.SetTargetTrans(follow, lookAt, m_FolloMode);
        helper.SetActiveVirtualCamera(m_CamName, m_Controller);
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "CinemachineStart", m_HideAllUnit);

        static Transform? Of(SceneObject? o) => o.Exists() ? o.transform : null;
    }

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(117, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        if (!helper.Exists() && mainCamera.GetComponent<CombatCameraHelper>() is not null)
            FindRig();
        if (m_AdjustHeight > 0 && helper.GetVirtualCam(m_CamName).Exists())
        {
            CalDeltaHeight();
            m_AdjustHeight = 0;
        }
        if (m_Controller.Exists() && helper.Exists())
            helper.SetFollowPos(CalFollowPos() + deltaHeight, m_CamName);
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
        deltaHeight = AdjustCamHeight(m_CamName, [m_Controller.Exists() ? m_Controller.transform.position : target, target]);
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
        var camera = eye.AddComponent<Camera>();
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
