using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Decides in each frame what the main camera shows. Of the camera modes on its stack the top one runs, and the others wait for it
/// to end. Post modes, such as a shake, run after it and change only what is seen, never what a mode goes on from.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.CameraManager)]
public sealed partial class CameraManager : Component
{
    /// <summary>The main modes; the last one is the top.</summary>
    [NotStored]
    public List<BaseCameraMode> cameraModeStack = [];

    /// <summary>Offsets that scripts keep here for each other.</summary>
    [NotStored]
    public Dictionary<string, Vector3> cameraOffsetDic = [];

    /// <summary>What is seen, without what post modes add.</summary>
    [NotStored]
    public VirtualCamera virtualCamera = null!;

    Camera m_Camera = null!;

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
        m_Camera = camera;
        virtualCamera = new(m_Camera);
    }

    public override void OnEnable() => Frame.Rendering.Add(TakeBackPostModes, order: 1000);

    public override void OnDisable() => Frame.Rendering.Remove(TakeBackPostModes);

    /// <summary>Nobody ends the modes of a camera that has gone.</summary>
    public override void OnDestroy()
    {
        foreach (BaseCameraMode mode in cameraModeStack.Concat(postProcessingModeDict.Values))
            mode.DestroyOwn();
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

    /// <summary>Puts a mode on top of the others and lets it take its first step.</summary>
    public void AddMode(BaseCameraMode mode)
    {
        if (HotFix.Replaces(446, this, mode))
            return;
        // Before the present mode is stopped, which nobody would let go on.
        ArgumentNullException.ThrowIfNull(mode);
        if (runCameraMode is null or CameraHangUpMode)
            NoteOthers();
        if (runCameraMode is { modeState: not CameraModeState.Stop } top)
            top.Stop(virtualCamera);
        mode.modeState = CameraModeState.Enter;
        mode.Uses++;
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

    /// <summary>Ends all modes, post modes too. The camera stays where it is.</summary>
    public void ClearMode(bool executeExit = true)
    {
        if (HotFix.Replaces(450, this, executeExit))
            return;
        var known = new HashSet<BaseCameraMode>(cameraModeStack);
        while (runCameraMode is { } top)
        {
            cameraModeStack.RemoveAt(cameraModeStack.Count - 1);
            // One that a script has added as another ended goes without a word: its end could bring the next, for ever.
            if (!known.Remove(top))
                top.exitCallback = top.releaseCallback = null;
            End(top);
        }
        foreach (BaseCameraMode mode in postProcessingModeDict.Values)
            End(mode);
        postProcessingModeDict = [];
        XLog.Info("CameraManager ClearMode");

        void End(BaseCameraMode mode)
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
        TakeBackPostModes();
        bool exits = Step(mode);
        // The step may have changed the stack.
        if (runCameraMode is { } top)
            ProcessActiveCamera(top.modeVirtualCamera);
        if (!exits)
            return;
        XLog.Info($"CameraManager Exit:{mode}");
        // It is no longer there if a script has removed it while it ended.
        if (!cameraModeStack.Remove(mode))
            return;
        mode.Release();
        ResumeTop();
    }

    /// <summary>Lets a mode do what its state asks for; true when it has ended.</summary>
    bool Step(BaseCameraMode mode)
    {
        switch (mode.modeState)
        {
            case CameraModeState.Enter:
                mode.Enter(virtualCamera);
                // A script that heard of the beginning may have ended it, before it had made all that it needs.
                if (!cameraModeStack.Contains(mode) && !postProcessingModeDict.ContainsValue(mode))
                    mode.DestroyOwn();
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

    /// <summary>Without a main mode that leads the camera others do: what follows begins where they have left it.</summary>
    void NoteOthers()
    {
        TakeBackPostModes();
        ResetVirtualCamera();
    }

    void ResumeTop()
    {
        if (runCameraMode is not { } top)
            return;
        if (top.modeState == CameraModeState.Stop)
            top.Resume(virtualCamera);
        // It was asked to end while it waited, and what it showed before that is long past.
        else if (top.modeState is CameraModeState.BeforeExit or CameraModeState.Exit && top.modeVirtualCamera.Exists())
            top.modeVirtualCamera.UpdateVirtualCamera(virtualCamera);
    }

    /// <summary>Shows the pose of a mode. One that has none leaves the camera as it is.</summary>
    public void ProcessActiveCamera(ModeVirtualCamera? modeVirtualCamera, bool isPostMode = false)
    {
        if (HotFix.Replaces(455, this, modeVirtualCamera, isPostMode))
            return;
        if (modeVirtualCamera.Exists())
        {
            Transform pose = modeVirtualCamera.transform;
            m_Camera.transform.SetPositionAndRotation(pose.position, pose.rotation);
            m_Camera.fieldOfView = modeVirtualCamera.fieldOfView;
        }
        if (!isPostMode)
            ResetVirtualCamera();
    }

    public void ResetVirtualCamera()
    {
        if (HotFix.Replaces(456, this))
            return;
        virtualCamera.UpdateData(m_Camera);
    }
}
