using System.Collections;
using Engine;
using Engine.CameraRig;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Controls the camera rig during a battle. It loads a group of rig cameras, activates one of them by its priority and attaches
/// it to its target. Between the shots, a default camera is active.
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

    /// <summary>The cameras of the group by object name.</summary>
    [NotStored]
    public Dictionary<string, RigCamera> virtualCameras = [];

    /// <summary>The original local positions of the cameras that follow their target directly, without a pivot.</summary>
    readonly Dictionary<RigCamera, Vector3> originalPositions = [];

    public Vector3 defaultCameraPosition;
    public Quaternion defaultCameraRotation;

    /// <summary>The center of the battlefield.</summary>
    public Vector3 mapCenter;

    string? activeVirtualCamera;
    int followMode = 1;
    Vector3 virtualCameraGroupPos;
    float virtualCameraGroupYaw;
    RigCamera? defaultCinemaCamera;
    SceneObject? defaultTarget;
    Transform? followTransform;
    Transform? lookatTransform;

    /// <summary>Gets or sets whether the camera rig is enabled. Disabling it also ends the current shot.</summary>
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
            (curController, shakeOffset) = (null, default);
            EndShot();
            UpdateDefaultCamera();
        }
    }

    /// <summary>Gets whether a camera other than the default camera is visible, which includes blends.</summary>
    bool IsShotVisible =>
        cinemachineBrain.Exists()
        && cinemachineBrain.liveCamera is { } liveCamera
        && (liveCamera != defaultCinemaCamera || cinemachineBrain.isBlending);

    /// <summary>
    /// Gets or sets the offset by which the camera group is shaken. Cameras that follow their target directly do not move with
    /// the group, so the offset is added to each of them.
    /// </summary>
    Vector3 shakeOffset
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

    /// <summary>
    /// Gets the helper of the main camera. While the main camera is hidden, the helper that last loaded a camera group is
    /// returned, so that its shots can end.
    /// </summary>
    internal static CombatCameraHelper? Current => Camera.main?.GetComponent<CombatCameraHelper>() ?? lastUsed;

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

    /// <summary>Releases all camera groups and destroys the default camera, even if the main camera was never active.</summary>
    protected override void DestroyCore()
    {
        base.DestroyCore();
        ReleaseGroups();
        if (defaultCinemaCamera.Exists())
            Destroy(defaultCinemaCamera.sceneObject);
        Destroy(defaultTarget);
        if (lastUsed == this)
            lastUsed = null;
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
                    ActivateCamera(camera);
                else
                    camera.priority = VirtualCameraPriorityNone;
            if (camName is not null && camName != defaultCinemaCamera?.name && !virtualCameras.ContainsKey(camName))
                Debug.LogWarning($"The camera group {curPrefabPath} has no camera \"{camName}\".", this);
        }
        VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "SetActiveVirtualCamera", activeVirtualCamera);
        if (IsDefaultCameraLive && activeVirtualCamera == defaultCinemaCamera!.name)
        {
            WaitForShotEnd();
            UpdateDefaultCamera();
        }
    }

    public bool IsActiveCamera(string? activeCamera)
    {
        if (HotFix.Replaces(370, out bool result, this, activeCamera))
            return result;
        return activeVirtualCamera == activeCamera;
    }

    /// <summary>Sets the objects that the next activated camera follows and looks at.</summary>
    /// <param name="mode">
    /// 0: the camera follows the target itself. 1: the camera is attached to a pivot at the target, which is rotated like the
    /// group. 2: the pivot is rotated like the target. If negative, the camera does not follow the target.
    /// </param>
    public void SetTargetTrans(Transform? follow, Transform? lookAt, int mode)
    {
        if (HotFix.Replaces(371, this, follow, lookAt, mode))
            return;
        followTransform = follow;
        lookatTransform = lookAt;
        followMode = mode;
    }

    /// <summary>
    /// Moves the point that cameras follow if they have no target object. If the given camera is active, its pivot moves as
    /// well.
    /// </summary>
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
            if (parent.name == GetPivotName(camera))
                parent.position = pos + shakeOffset;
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
            // Like the group, the default camera is destroyed with the main camera, not with the active scene.
            DontDestroyOnLoad(defaultCinemaCamera);
            defaultCinemaCamera.priority = VirtualCameraPriorityActive;
        }
        defaultCameraPosition = position;
        defaultCameraRotation = rotation;
        mapCenter = groupPosition;
        virtualCameraGroupYaw = groupRotationYaw;
        UpdateDefaultCamera();
        // During a shot, the main camera uses the lens of the shot.
        if (!IsShotVisible && Camera.main is { } camera)
            defaultCinemaCamera.lens = RigLens.Of(camera);
    }

    public SceneObject? GetDefaultCameraObject()
    {
        if (HotFix.Replaces(374, out SceneObject? result, this))
            return result;
        return defaultCinemaCamera.Exists() ? defaultCinemaCamera.sceneObject : null;
    }

    /// <summary>Moves the active camera by an offset. A zero offset returns it to its position.</summary>
    public void Shake(Vector3 offset)
    {
        if (HotFix.Replaces(378, this, offset))
            return;
        if (!enableCinemachine)
            return;
        shakeOffset = offset;
        // Another camera may have become active since the last call, so the offset of the previous one is removed.
        bool isShot = !IsDefaultCameraLive && virtualCameraGroup.Exists();
        if (virtualCameraGroup.Exists())
            virtualCameraGroup.transform.position = virtualCameraGroupPos + (isShot ? offset : default);
        if (defaultCinemaCamera.Exists())
            defaultCinemaCamera.transform.position = defaultCameraPosition + (isShot ? default : offset);
    }

    /// <summary>Returns to the default camera if the current shot belongs to the given character.</summary>
    public void ResetCinemaCamera(SceneObject? controller)
    {
        if (HotFix.Replaces(369, this, controller))
            return;
        if (controller != curController)
            return;
        endedShotCount++;
        if (IsDefaultCameraLive)
            WaitForShotEnd();
        else if (defaultCinemaCamera.Exists())
        {
            // This also applies while the next camera group is loading.
            EndShot();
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

    /// <summary>Ends the current shot and makes the default camera active, without notifying scripts.</summary>
    void EndShot()
    {
        if (!defaultCinemaCamera.Exists() || IsDefaultCameraLive)
            return;
        foreach (RigCamera camera in virtualCameras.Values)
            if (camera.Exists())
                camera.priority = VirtualCameraPriorityNone;
        (defaultCinemaCamera.priority, activeVirtualCamera) = (1, defaultCinemaCamera.name);
    }

    void ActivateCamera(RigCamera camera)
    {
        Log($"SetActiveVirtualCamera {activeVirtualCamera} Sucessed");
        camera.priority = VirtualCameraPriorityActive;
        if (defaultCinemaCamera.Exists())
            defaultCinemaCamera.priority = VirtualCameraPriorityNone;
        if (lookatTransform.Exists())
            camera.lookAt = lookatTransform;
        Transform? target = followTransform.Exists() ? followTransform : defaultTarget?.transform;
        if (target.Exists())
            AttachToTarget(camera, target);
        camera.GetComponent<ILiveCameraPlayer>()?.PlayFromStart(cinemachineBrain is { ignoreTimeScale: true });
    }

    void AttachToTarget(RigCamera camera, Transform target)
    {
        if (followMode == 0)
        {
            if (camera.follow is null)
                originalPositions[camera] = camera.transform.localPosition;
            camera.follow = target;
        }
        Transform group = virtualCameraGroup!.transform;
        if (followMode <= 0 || camera.transform == group)
            return;
        camera.follow = null;
        if (originalPositions.Remove(camera, out Vector3 localPosition))
            camera.transform.localPosition = localPosition;
        Transform? pivot = camera.transform.parent;
        if (pivot is null || pivot == group)
            pivot = new SceneObject(GetPivotName(camera)).transform;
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

    void WaitForShotEnd()
    {
        if (sceneObject.activeInHierarchy)
            // A screen may hide the main camera during the blend. The blend then counts as completed.
            StartRoutine(
                HotFix.Replaces(380, out PyObject? routine, this) ? new ScriptRoutine(routine) : CheckIdleCameraFinish(),
                onDeactivated: NotifyShotEnd
            );
        else
            NotifyShotEnd();
    }

    /// <summary>
    /// Notifies scripts when the default camera is visible again. It stops waiting if the camera rig is disabled, another shot
    /// starts, or the rig does not switch to the default camera within three updates.
    /// </summary>
    IEnumerator CheckIdleCameraFinish()
    {
        int waitedUpdates = 0;
        while (cinemachineBrain?.liveCamera != defaultCinemaCamera)
        {
            if (!enableCinemachine || !IsDefaultCameraLive || waitedUpdates == 3)
                yield break;
            yield return Wait.EndOfFrame;
            if (cinemachineBrain?.lastFrame == Time.frameCount)
                waitedUpdates++;
        }
        if (cinemachineBrain is { isBlending: true })
            yield return Wait.RealSeconds(cinemachineBrain.blendDuration);
        NotifyShotEnd();
    }

    void NotifyShotEnd()
    {
        if (IsDefaultCameraLive)
            VAzavizEnv.PyCall("game_manager", "DistachGlobalEvent", "CinemachineEnd");
    }

    static string GetPivotName(RigCamera camera) => camera.name + "_Par";
}
