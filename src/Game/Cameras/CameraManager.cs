using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Controls the main camera. The topmost camera mode on the stack runs, and the others wait until it ends. Post modes, such as a
/// shake, run afterwards. They change only the rendered view and do not influence the other modes.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.CameraManager)]
public sealed partial class CameraManager : Component
{
    /// <summary>The stack of main modes. The last element is the top.</summary>
    [NotStored]
    public List<BaseCameraMode> cameraModeStack = [];

    /// <summary>Offsets that scripts share with each other. The manager does not use them.</summary>
    [NotStored]
    public Dictionary<string, Vector3> cameraOffsetDic = [];

    /// <summary>The current state of the camera without the changes of the post modes.</summary>
    [NotStored]
    public VirtualCamera virtualCamera = null!;

    Camera mainCamera = null!;

    public BaseCameraMode? runCameraMode => cameraModeStack.Count > 0 ? cameraModeStack[^1] : null;

    public override void OnCreate()
    {
        if (HotFix.Replaces(441, this))
            return;
        if (GetComponent<Camera>() is not { } camera)
        {
            enabled = false;
            throw new InvalidOperationException("A camera manager needs a camera on the same object.");
        }
        mainCamera = camera;
        virtualCamera = new(mainCamera);
    }

    public override void OnEnable() => Frame.Rendering.Add(RevertPostModes, order: 1000);

    public override void OnDisable() => Frame.Rendering.Remove(RevertPostModes);

    /// <summary>Destroys the objects that the remaining camera modes created.</summary>
    public override void OnDestroy()
    {
        foreach (BaseCameraMode mode in cameraModeStack.Concat(postProcessingModeDict.Values))
            mode.DestroyCreatedObjects();
    }

    public override void LateUpdate()
    {
        if (HotFix.Replaces(442, this))
            return;
        RunMode();
        RunPostMode();
        ClearPostMode();
    }

    public void AddCameraOffset(string key, Vector3 offset)
    {
        if (HotFix.Replaces(443, this, key, offset))
            return;
        cameraOffsetDic[key] = offset;
    }

    public void ClearCameraOffset()
    {
        if (HotFix.Replaces(444, this))
            return;
        cameraOffsetDic.Clear();
    }

    public bool IsRunningMode(string modeName)
    {
        if (HotFix.Replaces(445, out bool result, this, modeName))
            return result;
        return runCameraMode is { } top && top.modeName == modeName;
    }

    /// <summary>
    /// Puts a mode on top of the stack and runs its first step. If the mode is already on the stack, it is moved to the top and
    /// restarted.
    /// </summary>
    public void AddMode(BaseCameraMode mode)
    {
        if (HotFix.Replaces(446, this, mode))
            return;
        // Check the argument before the current mode is stopped, because it would not be resumed.
        ArgumentNullException.ThrowIfNull(mode);
        if (runCameraMode is null or CameraHangUpMode)
            ReadCameraPose();
        if (runCameraMode is { modeState: not CameraModeState.Stop } top)
            top.Stop(virtualCamera);
        mode.modeState = CameraModeState.Enter;
        if (!cameraModeStack.Remove(mode))
            mode.UseCount++;
        cameraModeStack.Add(mode);
        RunMode();
        XLog.Info($"CameraManager AddMode Success:{mode}");
    }

    public void PopMode(bool executeExit = true)
    {
        if (HotFix.Replaces(448, this, executeExit))
            return;
        if (runCameraMode is not { } top)
            return;
        cameraModeStack.RemoveAt(cameraModeStack.Count - 1);
        if (executeExit)
        {
            top.Exit(virtualCamera);
            ProcessActiveCamera(top.modeVirtualCamera);
        }
        XLog.Info("CameraManager PopMode " + top.modeName);
        top.Release();
        ResumeTop();
    }

    /// <summary>Ends all modes, including post modes. The camera keeps its current pose.</summary>
    public void ClearMode(bool executeExit = true)
    {
        if (HotFix.Replaces(450, this, executeExit))
            return;
        var previousModes = new HashSet<BaseCameraMode>(cameraModeStack);
        while (runCameraMode is { } top)
        {
            cameraModeStack.RemoveAt(cameraModeStack.Count - 1);
            // If a callback adds a new mode while another one ends, the new mode ends without calling its callbacks. Otherwise,
            // callbacks could add new modes forever.
            if (!previousModes.Remove(top))
                top.exitCallback = top.releaseCallback = null;
            EndMode(top);
        }
        foreach (BaseCameraMode mode in postProcessingModeDict.Values)
            EndMode(mode);
        postProcessingModeDict = [];
        XLog.Info("CameraManager ClearMode");

        void EndMode(BaseCameraMode mode)
        {
            if (executeExit)
                mode.Exit(virtualCamera);
            mode.Release();
        }
    }

    public void ChangeModeState(CameraModeState modeState, bool execute = true)
    {
        if (HotFix.Replaces(451, this, modeState, execute))
            return;
        if (runCameraMode is not { } top || top.modeState == modeState)
            return;
        top.modeState = modeState;
        XLog.Info($"CameraManager ChangeModeState :{top.modeName} to {modeState}");
        if (execute)
            RunMode();
    }

    void RunMode()
    {
        if (HotFix.Replaces(454, this))
            return;
        if (runCameraMode is not { } mode)
            return;
        RevertPostModes();
        bool hasEnded = UpdateMode(mode);
        // The mode may have changed the stack.
        if (runCameraMode is { } top)
            ProcessActiveCamera(top.modeVirtualCamera);
        if (!hasEnded)
            return;
        XLog.Info($"CameraManager Exit:{mode}");
        // The mode is no longer on the stack if one of its callbacks removed it.
        if (!cameraModeStack.Remove(mode))
            return;
        mode.Release();
        ResumeTop();
    }

    /// <summary>Runs the method of a mode that corresponds to its state. Returns true if the mode has ended.</summary>
    bool UpdateMode(BaseCameraMode mode)
    {
        switch (mode.modeState)
        {
            case CameraModeState.Enter:
                mode.Enter(virtualCamera);
                // The enter callback may have removed the mode before the mode had created all its objects.
                if (!cameraModeStack.Contains(mode) && !postProcessingModeDict.ContainsValue(mode))
                    mode.DestroyCreatedObjects();
                break;
            case CameraModeState.Update:
                mode.Update(virtualCamera);
                break;
            case CameraModeState.BeforeExit:
                mode.BeforeExit(virtualCamera);
                break;
            case CameraModeState.Exit:
                mode.Exit(virtualCamera);
                return true;
        }
        return false;
    }

    /// <summary>
    /// Reads the current pose of the camera. Without a main mode, other code can move the camera, and the next mode must start
    /// from there.
    /// </summary>
    void ReadCameraPose()
    {
        RevertPostModes();
        ResetVirtualCamera();
    }

    void ResumeTop()
    {
        if (runCameraMode is not { } top)
            return;
        if (top.modeState == CameraModeState.Stop)
            top.Resume(virtualCamera);
        // The mode was requested to end while it was paused. Its camera pose is outdated, so it starts from the current one.
        else if (top.modeState is CameraModeState.BeforeExit or CameraModeState.Exit && top.modeVirtualCamera.Exists())
            top.modeVirtualCamera.UpdateVirtualCamera(virtualCamera);
    }

    /// <summary>Applies the camera pose of a mode to the camera. If the pose is null, the camera does not move.</summary>
    public void ProcessActiveCamera(ModeVirtualCamera? modeVirtualCamera, bool isPostMode = false)
    {
        if (HotFix.Replaces(455, this, modeVirtualCamera, isPostMode))
            return;
        if (modeVirtualCamera.Exists())
        {
            Transform pose = modeVirtualCamera.transform;
            mainCamera.transform.SetPositionAndRotation(pose.position, pose.rotation);
            mainCamera.fieldOfView = modeVirtualCamera.fieldOfView;
        }
        if (!isPostMode)
            ResetVirtualCamera();
    }

    public void ResetVirtualCamera()
    {
        if (HotFix.Replaces(456, this))
            return;
        virtualCamera.UpdateData(mainCamera);
    }
}
