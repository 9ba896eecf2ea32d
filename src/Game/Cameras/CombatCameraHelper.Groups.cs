using Ambrix.AssetBundles;
using Engine;
using Engine.CameraRig;
using ScriptHost;

namespace VoskEngine;

// The camera groups, which are loaded as assets.
public sealed partial class CombatCameraHelper
{
    /// <summary>
    /// The loaded camera groups by path. They stay loaded until <see cref="Reset"/> is called or the component is destroyed.
    /// </summary>
    [NotStored]
    public Dictionary<string, AssetOperationHandle> opDict = [];

    GroupState virtualCameraGroupState;
    string? curPrefabPath;

    /// <summary>The character of the last requested camera shot, or null after the camera rig was disabled.</summary>
    internal SceneObject? curController;

    /// <summary>Gets or sets the instance that was last requested to load a camera group.</summary>
    static CombatCameraHelper? lastUsed
    {
        get => field.Exists() ? field : null;
        set;
    }

    /// <summary>The number of camera shots that were ended, including shots that were still loading.</summary>
    internal int endedShotCount;

    /// <summary>The callbacks that wait for the current camera group.</summary>
    Action? loadCallbacks;

    /// <summary>
    /// Loads a camera group and calls the callback when the group is ready, unless the load fails or another group replaces it.
    /// If the current group was loaded for the same character, that group is used instead.
    /// </summary>
    public void LoadVirtualCameraGroup(string dataPath, SceneObject? controller, Action? loadCb)
    {
        if (HotFix.Replaces(383, this, dataPath, controller, loadCb))
            return;
        Log($"LoadVirtualCameraGroup {dataPath} {controller}, {curController} {curPrefabPath}");
        bool isCurrent = IsCurrentGroup(dataPath, controller);
        (curController, lastUsed) = (controller, this);
        if (isCurrent)
        {
            if (virtualCameraGroupState == GroupState.GroupLoaded)
                loadCb?.Invoke();
            else
                loadCallbacks += loadCb;
            return;
        }
        curPrefabPath = dataPath;
        activeVirtualCamera = "";
        virtualCameraGroupState = GroupState.None;
        loadCallbacks = loadCb;
        opDict.Load(dataPath, typeof(SceneObject), handle => OnGroupLoaded(dataPath, handle));
    }

    /// <summary>
    /// Returns whether the given camera is active, or can still become active because its group is loading. Shots that continue
    /// another shot require this.
    /// </summary>
    internal bool CanContinue(string camera, string dataPath, SceneObject? controller) =>
        IsCurrentGroup(dataPath, controller) && (IsActiveCamera(camera) || virtualCameraGroupState != GroupState.GroupLoaded);

    public void SetVirtualCameraGroup(SceneObject? group)
    {
        if (HotFix.Replaces(377, this, group))
            return;
        Engine.Object.Destroy(virtualCameraGroup);
        virtualCameraGroup = group;
        virtualCameraGroupPos = group?.transform.position ?? default;
        virtualCameras.Clear();
        originalPositions.Clear();
        foreach (RigCamera camera in group?.GetComponentsInChildren<RigCamera>() ?? [])
        {
            virtualCameras[camera.name] = camera;
            camera.priority = VirtualCameraPriorityNone;
            if (camera.GetComponent<RigBody>() is not { } body)
                continue;
            body.bindingMode = RigBindingMode.WorldSpace;
            body.followOffset = camera.transform.position + shakeOffset;
        }
    }

    /// <summary>Releases all camera groups and destroys the camera rig.</summary>
    public void Reset()
    {
        if (HotFix.Replaces(367, this))
            return;
        Engine.Object.Destroy(cinemachineBrain);
        cinemachineBrain = null;
        ReleaseGroups();
    }

    /// <summary>Returns whether the current camera group can be used for the next shot.</summary>
    bool IsCurrentGroup(string dataPath, SceneObject? controller)
    {
        bool isDestroyed = virtualCameraGroupState == GroupState.GroupLoaded && !virtualCameraGroup.Exists();
        return curPrefabPath is not null && !isDestroyed && (controller == curController || dataPath == curPrefabPath);
    }

    void ReleaseGroups()
    {
        curPrefabPath = null;
        loadCallbacks = null;
        Engine.Object.Destroy(virtualCameraGroup);
        virtualCameraGroup = null;
        opDict.ReleaseAll();
    }

    /// <summary>
    /// Creates the objects of a loaded camera group. If another group was requested since then, only the asset is kept.
    /// </summary>
    void OnGroupLoaded(string path, AssetOperationHandle handle)
    {
        if (handle.AssetObject is not SceneObject template)
        {
            opDict.Release(path);
            if (path != curPrefabPath)
                return;
            (curPrefabPath, loadCallbacks) = (null, null);
            // The previous shot is still visible and must be able to end.
            if (virtualCameraGroup.Exists())
                virtualCameraGroupState = GroupState.GroupLoaded;
            return;
        }
        if (path != curPrefabPath || virtualCameraGroupState == GroupState.GroupLoaded)
            return;
        SceneObject group = Instantiate(template);
        DontDestroyOnLoad(group);
        SetVirtualCameraGroup(group);
        virtualCameraGroupState = GroupState.GroupLoaded;
        if (group.GetComponent<CinemachineStateParam>() is { } settings && cinemachineBrain.Exists())
            cinemachineBrain.customBlends = settings.setting;
        Action? callbacks = loadCallbacks;
        loadCallbacks = null;
        Engine.Events.Listeners.Call(callbacks);
    }

    enum GroupState
    {
        None = 0,
        BlendSettingsLoaded = 1,
        GroupLoaded = 2,
    }
}
