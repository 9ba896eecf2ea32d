using System.Collections;
using Engine;
using Engine.CameraRig;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Leads the camera rig through a fight. It holds a group of rig cameras, makes one of them live by its priority and binds it to what
/// it follows. Between the shots a default camera is seen.
/// </summary>
[ScriptApi]
public sealed partial class CombatCameraHelper : Component
{
    const int VirtualCameraPriorityNone = 0;
    const int VirtualCameraPriorityActive = 2;

    [NotStored]
    public RigBrain? cinemachineBrain;

    [NotStored]
    public SceneObject? virtualCameraGroup;

    /// <summary>The cameras of the group by the names of their objects.</summary>
    [NotStored]
    public Dictionary<string, RigCamera> virtualCameras = [];

    /// <summary>Where in the group those stood that have begun to follow by themselves.</summary>
    readonly Dictionary<RigCamera, Vector3> places = [];

    public Vector3 defaultCameraPosition;
    public Quaternion defaultCameraRotation;

    /// <summary>The middle of the battle field.</summary>
    public Vector3 mapCenter;

    string? activeVirtualCamera;
    int followMode = 1;
    Vector3 virtualCameraGroupPos;
    float virtualCameraGroupYaw;
    RigCamera? defaultCinemaCamera;
    SceneObject? defaultTarget;
    Transform? followTransform;
    Transform? lookatTransform;

    /// <summary>Whether the rig runs. When it ends, the next group is loaded for somebody new.</summary>
    public bool enableCinemachine
    {
        get => cinemachineBrain.Exists() && cinemachineBrain.enabled;
        set
        {
            if (!cinemachineBrain.Exists())
                return;
            if (cinemachineBrain.enabled != value)
                cinemachineBrain.enabled = value;
            if (value)
                return;
            (curController, shake) = (null, default);
            LeaveShot();
            UpdateDefaultCamera();
        }
    }

    /// <summary>Something of another camera than the default one can be seen.</summary>
    bool IsShotSeen =>
        cinemachineBrain.Exists()
        && cinemachineBrain.liveCamera is { } live
        && (live != defaultCinemaCamera || cinemachineBrain.isBlending);

    /// <summary>How far the group is off its place. Cameras that follow by themselves do not move with it, so they get it each.</summary>
    Vector3 shake
    {
        get;
        set
        {
            foreach (RigCamera camera in virtualCameras.Values)
                if (camera.GetComponent<RigBody>() is { } body)
                    body.followOffset += value - field;
            field = value;
        }
    }

    /// <summary>That of the main camera, also while a screen hides it: shots end all the same.</summary>
    internal static CombatCameraHelper? Present => Camera.main?.GetComponent<CombatCameraHelper>() ?? latest;

    bool IsDefaultCameraLive => defaultCinemaCamera.Exists() && defaultCinemaCamera.priority > VirtualCameraPriorityNone;

    public override void OnCreate()
    {
        if (HotFix.Replaces(376, this))
            return;
        cinemachineBrain = GetComponent<RigBrain>();
        if (cinemachineBrain is not null)
            return;
        cinemachineBrain = sceneObject.AddComponent<RigBrain>();
        cinemachineBrain.enabled = false;
        cinemachineBrain.ignoreTimeScale = true;
        cinemachineBrain.defaultBlend = new(RigBlendStyle.EaseIn, 0.5f);
    }

    /// <summary>The main camera can go in the middle of a fight, with its scene, also before it was ever switched on.</summary>
    protected override void TakeApart()
    {
        base.TakeApart();
        LeaveGroups();
        if (defaultCinemaCamera.Exists())
            Destroy(defaultCinemaCamera.sceneObject);
        Destroy(defaultTarget);
        if (latest == this)
            latest = null;
    }

    public void SetActiveVirtualCamera(string? camName, SceneObject? controller)
    {
        if (HotFix.Replaces(379, this, camName, controller))
            return;
        activeVirtualCamera = camName;
        enableCinemachine = true;
        Log($"SetActiveVirtualCamera {camName} {(int)virtualCameraGroupState}");
        if (virtualCameraGroupState == GroupState.GroupLoaded && virtualCameraGroup.Exists())
        {
            if (defaultCinemaCamera.Exists())
                defaultCinemaCamera.priority = 1;
            foreach (RigCamera camera in virtualCameraGroup.GetComponentsInChildren<RigCamera>())
                if (camera.name == activeVirtualCamera)
                    MakeLive(camera);
                else
                    camera.priority = VirtualCameraPriorityNone;
            if (camName is not null && camName != defaultCinemaCamera?.name && !virtualCameras.ContainsKey(camName))
                Debug.LogWarning($"{curPrefabPath} has no camera \"{camName}\"", this);
        }
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "SetActiveVirtualCamera", activeVirtualCamera);
        if (IsDefaultCameraLive && activeVirtualCamera == defaultCinemaCamera!.name)
        {
            WatchForEnd();
            UpdateDefaultCamera();
        }
    }

    public bool IsActiveCamera(string? activeCamera)
    {
        if (HotFix.Replaces(370, out bool result, this, activeCamera))
            return result;
        return activeVirtualCamera == activeCamera;
    }

    /// <summary>What the next camera that is made live follows and looks at.</summary>
    /// <param name="mode">
    /// 0: the camera follows by itself. 1: it hangs on a pivot at the target that is turned like the group. 2: the pivot is turned like
    /// the target. Below 0 nothing is followed.
    /// </param>
    public void SetTargetTrans(Transform? follow, Transform? lookAt, int mode)
    {
        if (HotFix.Replaces(371, this, follow, lookAt, mode))
            return;
        followTransform = follow;
        lookatTransform = lookAt;
        followMode = mode;
    }

    /// <summary>Moves the point that is followed where there is no target, and the pivot of a live camera.</summary>
    public void SetFollowPos(Vector3 pos, string? camName)
    {
        if (HotFix.Replaces(372, this, pos, camName))
            return;
        if (!defaultTarget.Exists())
            DontDestroyOnLoad(defaultTarget = new SceneObject("cinemachineTarget"));
        defaultTarget.transform.position = pos;
        if (camName is null || camName != activeVirtualCamera || !enableCinemachine)
            return;
        if (GetVirtualCam(camName) is { } camera && camera.Exists() && camera.transform.parent is { } parent)
            if (parent.name == PivotName(camera))
                parent.position = pos + shake;
    }

    public RigCamera? GetVirtualCam(string camName)
    {
        if (HotFix.Replaces(382, out RigCamera? result, this, camName))
            return result;
        return virtualCameraGroup.Exists() ? virtualCameras.GetValueOrDefault(camName) : null;
    }

    public void CreateDefaultCamera(Vector3 position, Quaternion rotation, float groupRotationYaw, Vector3 groupPosition)
    {
        if (HotFix.Replaces(375, this, position, rotation, groupRotationYaw, groupPosition))
            return;
        if (!defaultCinemaCamera.Exists())
        {
            defaultCinemaCamera = new SceneObject("defaultCamera").AddComponent<RigCamera>();
            // Like the group it ends with the main camera, not with the scene that happens to be the active one.
            DontDestroyOnLoad(defaultCinemaCamera);
            defaultCinemaCamera.priority = VirtualCameraPriorityActive;
        }
        defaultCameraPosition = position;
        defaultCameraRotation = rotation;
        mapCenter = groupPosition;
        virtualCameraGroupYaw = groupRotationYaw;
        UpdateDefaultCamera();
        // During a shot the main camera has the lens of that one.
        if (!IsShotSeen && Camera.main is { } camera)
            defaultCinemaCamera.lens = RigLens.Of(camera);
    }

    public SceneObject? GetDefaultCameraObject()
    {
        if (HotFix.Replaces(374, out SceneObject? result, this))
            return result;
        return defaultCinemaCamera.Exists() ? defaultCinemaCamera.sceneObject : null;
    }

    /// <summary>Moves the live camera off its place; without an offset it is back.</summary>
    public void Shake(Vector3 offset)
    {
        if (HotFix.Replaces(378, this, offset))
            return;
        if (!enableCinemachine)
            return;
        shake = offset;
        // Another camera may have become live since the last call: that from before goes back to its place.
        bool isShot = !IsDefaultCameraLive && virtualCameraGroup.Exists();
        if (virtualCameraGroup.Exists())
            virtualCameraGroup.transform.position = virtualCameraGroupPos + (isShot ? offset : default);
        if (defaultCinemaCamera.Exists())
            defaultCinemaCamera.transform.position = defaultCameraPosition + (isShot ? default : offset);
    }

    /// <summary>Goes back to the default camera, if the shot is that of this controller.</summary>
    public void ResetCinemaCamera(SceneObject? controller)
    {
        if (HotFix.Replaces(369, this, controller))
            return;
        if (controller != curController)
            return;
        shotsEnded++;
        if (IsDefaultCameraLive)
            WatchForEnd();
        else if (defaultCinemaCamera.Exists())
        {
            // Also while the next group is still loading.
            LeaveShot();
            SetActiveVirtualCamera(defaultCinemaCamera.name, null);
        }
    }

    public void OnControllerDestroy(SceneObject? controller)
    {
        if (HotFix.Replaces(368, this, controller))
            return;
        ResetCinemaCamera(controller);
    }

    public void Log(string msg)
    {
        if (HotFix.Replaces(381, this, msg))
            return;
        Debug.Log("===Log: " + msg, this);
    }

    /// <summary>The next picture is that of the default camera: nobody could end a shot from before.</summary>
    void LeaveShot()
    {
        if (!defaultCinemaCamera.Exists() || IsDefaultCameraLive)
            return;
        foreach (RigCamera camera in virtualCameras.Values)
            if (camera.Exists())
                camera.priority = VirtualCameraPriorityNone;
        (defaultCinemaCamera.priority, activeVirtualCamera) = (1, defaultCinemaCamera.name);
    }

    void MakeLive(RigCamera camera)
    {
        Log($"SetActiveVirtualCamera {activeVirtualCamera} Sucessed");
        camera.priority = VirtualCameraPriorityActive;
        if (defaultCinemaCamera.Exists())
            defaultCinemaCamera.priority = VirtualCameraPriorityNone;
        if (lookatTransform.Exists())
            camera.lookAt = lookatTransform;
        Transform? target = followTransform.Exists() ? followTransform : defaultTarget?.transform;
        if (target.Exists())
            Bind(camera, target);
        camera.GetComponent<ILiveCameraPlayer>()?.PlayFromStart(cinemachineBrain is { ignoreTimeScale: true });
    }

    void Bind(RigCamera camera, Transform target)
    {
        if (followMode == 0)
        {
            if (camera.follow is null)
                places[camera] = camera.transform.localPosition;
            camera.follow = target;
        }
        Transform group = virtualCameraGroup!.transform;
        if (followMode <= 0 || camera.transform == group)
            return;
        camera.follow = null;
        if (places.Remove(camera, out Vector3 place))
            camera.transform.localPosition = place;
        Transform? pivot = camera.transform.parent;
        if (pivot is null || pivot == group)
            pivot = new SceneObject(PivotName(camera)).transform;
        pivot.position = target.position;
        pivot.SetParent(group);
        camera.transform.SetParent(pivot, worldPositionStays: false);
        Log(
            $"SetActiveVirtualCamera parentTrans: {pivot.position}, followPos: {target.position}, cam: {camera.transform.position}"
        );
        if (followMode == 1)
            pivot.eulerAngles = pivot.eulerAngles with { y = virtualCameraGroupYaw };
        else if (followMode == 2)
            pivot.rotation = target.rotation;
    }

    void UpdateDefaultCamera()
    {
        if (HotFix.Replaces(373, this))
            return;
        if (defaultCinemaCamera.Exists())
            defaultCinemaCamera.transform.SetPositionAndRotation(defaultCameraPosition, defaultCameraRotation);
    }

    void WatchForEnd()
    {
        if (sceneObject.activeInHierarchy)
            // A screen may hide the main camera on its way back, which nobody sees then.
            StartRoutine(
                HotFix.Replaces(380, out PyObject? routine, this) ? new ScriptRoutine(routine) : CheckIdleCameraFinish(),
                switchedOff: TellEnd
            );
        else
            TellEnd();
    }

    /// <summary>
    /// Tells scripts when the default camera is seen again, also when another camera mode has the picture at first; gives up when that
    /// doesn't come about.
    /// </summary>
    IEnumerator CheckIdleCameraFinish()
    {
        int waited = 0;
        while (cinemachineBrain?.liveCamera != defaultCinemaCamera)
        {
            if (!enableCinemachine || !IsDefaultCameraLive || waited == 3)
                yield break;
            yield return Wait.EndOfFrame;
            if (cinemachineBrain?.lastFrame == Time.frameCount)
                waited++;
        }
        if (cinemachineBrain is { isBlending: true })
            yield return Wait.RealSeconds(cinemachineBrain.blendDuration);
        TellEnd();
    }

    void TellEnd()
    {
        if (IsDefaultCameraLive)
            VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "CinemachineEnd");
    }

    static string PivotName(RigCamera camera) => camera.name + "_Par";
}
