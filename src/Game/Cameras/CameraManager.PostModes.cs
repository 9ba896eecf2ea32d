using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

// Post modes, which modify the view after the main mode has run.
public sealed partial class CameraManager
{
    /// <summary>
    /// The post modes by name, in the order in which they were added. The dictionary is replaced instead of modified, so that
    /// modes can be added and removed during enumeration.
    /// </summary>
    [NotStored]
    public Dictionary<string, BaseCameraMode> postProcessingModeDict = [];

    /// <summary>The post modes that have ended and are released at the end of the update.</summary>
    [NotStored]
    public List<BaseCameraMode> clearModeList = [];

    /// <summary>Whether post modes are paused.</summary>
    [NotStored]
    public bool hangUpPostMode;

    /// <summary>The camera's pose before the post modes were applied, or null if it was already restored.</summary>
    (Vector3 Position, Quaternion Rotation, float FieldOfView)? poseBeforePostModes;

    /// <summary>The camera's pose after the post modes were applied.</summary>
    (Vector3 Position, Quaternion Rotation, float FieldOfView) poseAfterPostModes;

    (Vector3, Quaternion, float) CurrentPose =>
        (mainCamera.transform.localPosition, mainCamera.transform.localRotation, mainCamera.fieldOfView);

    public void AddPostMode(BaseCameraMode mode)
    {
        if (HotFix.Replaces(447, this, mode))
            return;
        if (mode.modeName is null)
            throw new ArgumentException("A post mode needs a name.", nameof(mode));
        if (postProcessingModeDict.ContainsKey(mode.modeName))
            return;
        mode.modeState = CameraModeState.Enter;
        mode.UseCount++;
        postProcessingModeDict = new(postProcessingModeDict) { [mode.modeName] = mode };
        RunPostMode();
        XLog.Info($"CameraManager AddPostMode Success:{mode}");
    }

    public void PopPostMode(string modeName)
    {
        if (HotFix.Replaces(449, this, modeName))
            return;
        if (GetPostMode(modeName) is not { } mode)
            return;
        mode.Exit(virtualCamera);
        mode.Release();
        RemovePostMode(mode);
        XLog.Info("CameraManager PopPostMode Success:" + modeName);
    }

    public void ChangePostModeState(string modeName, CameraModeState modeState)
    {
        if (HotFix.Replaces(452, this, modeName, modeState))
            return;
        if (GetPostMode(modeName) is not { } mode || mode.modeState == modeState)
            return;
        mode.modeState = modeState;
        RunPostMode();
        XLog.Info($"CameraManager ChangePostModeState :{modeName} to {modeState}");
    }

    public BaseCameraMode? GetPostMode(string modeName)
    {
        if (HotFix.Replaces(453, out BaseCameraMode? result, this, modeName))
            return result;
        return postProcessingModeDict.GetValueOrDefault(modeName);
    }

    void RunPostMode()
    {
        if (HotFix.Replaces(457, this))
            return;
        if (hangUpPostMode || postProcessingModeDict.Count == 0)
            return;
        if (runCameraMode is null)
            ReadCameraPose();
        else
            RevertPostModes();
        var basePose = CurrentPose;
        foreach (var (name, mode) in postProcessingModeDict)
        {
            if (!postProcessingModeDict.ContainsKey(name))
                continue;
            if (UpdateMode(mode))
            {
                clearModeList.Add(mode);
                XLog.Info($"CameraManager PostMode Exit:{mode}");
            }
            // A mode that was added while post modes were paused has no camera pose until now.
            if (mode.modeVirtualCamera.Exists())
                mode.modeVirtualCamera.isPostProcess = true;
            ProcessActiveCamera(mode.modeVirtualCamera, true);
        }
        (poseBeforePostModes, poseAfterPostModes) = (basePose, CurrentPose);
    }

    void ClearPostMode()
    {
        if (HotFix.Replaces(458, this))
            return;
        for (int i = 0; i < clearModeList.Count; i++)
            if (postProcessingModeDict.ContainsValue(clearModeList[i]))
            {
                clearModeList[i].Release();
                RemovePostMode(clearModeList[i]);
            }
        clearModeList.Clear();
    }

    /// <summary>
    /// Restores the pose that the camera had before the post modes, such as a shake, changed it. If other code has moved the
    /// camera since then, the new pose is kept. Called after rendering and before camera modes run.
    /// </summary>
    void RevertPostModes()
    {
        if (poseBeforePostModes is not { } pose)
            return;
        poseBeforePostModes = null;
        if (!mainCamera.Exists() || !CurrentPose.Equals(poseAfterPostModes))
            return;
        (mainCamera.transform.localPosition, mainCamera.transform.localRotation, mainCamera.fieldOfView) = pose;
    }

    void RemovePostMode(BaseCameraMode mode) =>
        postProcessingModeDict = new(postProcessingModeDict.Where(entry => entry.Value != mode));
}
