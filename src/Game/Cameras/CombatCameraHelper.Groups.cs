using Ambrix.AssetBundles;
using Engine;
using Engine.CameraRig;
using ScriptHost;

namespace VoskEngine;

// The groups of cameras, which are assets.
public sealed partial class CombatCameraHelper
{
    /// <summary>The groups that have been loaded, by their paths. They stay until <see cref="Reset"/>.</summary>
    [NotStored]
    public Dictionary<string, AssetOperationHandle> opDict = [];

    GroupState virtualCameraGroupState;
    string? curPrefabPath;

    /// <summary>Whose shot is seen, or is about to be.</summary>
    internal SceneObject? curController;

    /// <summary>The one that was asked for a shot last.</summary>
    static CombatCameraHelper? latest
    {
        get => field.Exists() ? field : null;
        set;
    }

    /// <summary>Counts the shots that were ended, maybe before they could begin.</summary>
    internal int shotsEnded;

    /// <summary>Those who wait for the current group.</summary>
    Action? waiting;

    /// <summary>Makes a group the current one and calls back when it is there.</summary>
    public void LoadVirtualCameraGroup(string dataPath, SceneObject? controller, Action? loadCb)
    {
        if (HotFix.Replaces(383, this, dataPath, controller, loadCb))
            return;
        Log($"LoadVirtualCameraGroup {dataPath} {controller}, {curController} {curPrefabPath}");
        bool isCurrent = IsCurrent(dataPath, controller);
        (curController, latest) = (controller, this);
        if (isCurrent)
        {
            if (virtualCameraGroupState == GroupState.GroupLoaded)
                loadCb?.Invoke();
            else
                waiting += loadCb;
            return;
        }
        curPrefabPath = dataPath;
        activeVirtualCamera = "";
        virtualCameraGroupState = GroupState.None;
        waiting = loadCb;
        opDict.Load(dataPath, typeof(SceneObject), done => GroupLoaded(dataPath, done));
    }

    /// <summary>Whether a shot can go on from the camera that has to be seen before it, or may be when its group is there.</summary>
    internal bool CanContinue(string camera, string dataPath, SceneObject? controller) =>
        IsCurrent(dataPath, controller) && (IsActiveCamera(camera) || virtualCameraGroupState != GroupState.GroupLoaded);

    public void SetVirtualCameraGroup(SceneObject? group)
    {
        if (HotFix.Replaces(377, this, group))
            return;
        Engine.Object.Destroy(virtualCameraGroup);
        virtualCameraGroup = group;
        virtualCameraGroupPos = group?.transform.position ?? default;
        virtualCameras.Clear();
        places.Clear();
        foreach (RigCamera camera in group?.GetComponentsInChildren<RigCamera>() ?? [])
        {
            virtualCameras[camera.name] = camera;
            camera.priority = VirtualCameraPriorityNone;
            if (camera.GetComponent<RigBody>() is not { } body)
                continue;
            body.bindingMode = RigBindingMode.WorldSpace;
            body.followOffset = camera.transform.position + shake;
        }
    }

    /// <summary>Lets go of all groups and of the rig.</summary>
    public void Reset()
    {
        if (HotFix.Replaces(367, this))
            return;
        Engine.Object.Destroy(cinemachineBrain);
        cinemachineBrain = null;
        LeaveGroups();
    }

    /// <summary>Whether the present group serves the next shot, too.</summary>
    bool IsCurrent(string dataPath, SceneObject? controller)
    {
        bool isGone = virtualCameraGroupState == GroupState.GroupLoaded && !virtualCameraGroup.Exists();
        return curPrefabPath is not null && !isGone && (controller == curController || dataPath == curPrefabPath);
    }

    void LeaveGroups()
    {
        curPrefabPath = null;
        waiting = null;
        Engine.Object.Destroy(virtualCameraGroup);
        virtualCameraGroup = null;
        opDict.ReleaseAll();
    }

    /// <summary>A load is over. When another group has become the current one meanwhile, only its asset is kept.</summary>
    void GroupLoaded(string path, AssetOperationHandle handle)
    {
        if (handle.AssetObject is not SceneObject template)
        {
            opDict.Release(path);
            if (path != curPrefabPath)
                return;
            (curPrefabPath, waiting) = (null, null);
            // The shot from before is still seen, and has to be left some time.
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
        Action? called = waiting;
        waiting = null;
        Engine.Events.Listeners.Call(called);
    }

    enum GroupState
    {
        None = 0,
        BlendSettingsLoaded = 1,
        GroupLoaded = 2,
    }
}
