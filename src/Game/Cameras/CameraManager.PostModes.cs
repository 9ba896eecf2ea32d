using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

// What changes the picture after the main mode has had its say.
public sealed partial class CameraManager
{
    /// <summary>
    /// The post modes by their names, in the order in which they came. It is never changed but replaced, so that modes may come and
    /// go while it is walked.
    /// </summary>
    [NotStored]
    public Dictionary<string, BaseCameraMode> postProcessingModeDict = [];

    /// <summary>Post modes that have ended and are let go when the frame is done.</summary>
    [NotStored]
    public List<BaseCameraMode> clearModeList = [];

    /// <summary>Post modes rest while this is set.</summary>
    [NotStored]
    public bool hangUpPostMode;

    /// <summary>The camera as it was before the post modes, and as they have left it.</summary>
    (Vector3 Position, Quaternion Rotation, float FieldOfView)? before;
    (Vector3 Position, Quaternion Rotation, float FieldOfView) after;

    (Vector3, Quaternion, float) Pose =>
        (m_Camera.transform.localPosition, m_Camera.transform.localRotation, m_Camera.fieldOfView);

    public void AddPostMode(BaseCameraMode mode)
    {
        if (HotFix.Replaces(447, this, mode))
            return;
        if (mode.modeName is null)
            throw new ArgumentException("A post mode needs a name.", nameof(mode));
        if (postProcessingModeDict.ContainsKey(mode.modeName))
            return;
        mode.modeState = CameraModeState.Enter;
        mode.Uses++;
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
        Forget(mode);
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
            NoteOthers();
        else
            TakeBackPostModes();
        var start = Pose;
        foreach (var (name, mode) in postProcessingModeDict)
        {
            if (!postProcessingModeDict.ContainsKey(name))
                continue;
            if (Step(mode))
            {
                clearModeList.Add(mode);
                XLog.Info($"CameraManager PostMode Exit:{mode}");
            }
            // One that was added while all were hung up has its pose only from now on.
            if (mode.modeVirtualCamera.Exists())
                mode.modeVirtualCamera.isPostProcess = true;
            ProcessActiveCamera(mode.modeVirtualCamera, true);
        }
        (before, after) = (start, Pose);
    }

    void ClearPostMode()
    {
        if (HotFix.Replaces(458, this))
            return;
        for (int i = 0; i < clearModeList.Count; i++)
            if (postProcessingModeDict.ContainsValue(clearModeList[i]))
            {
                clearModeList[i].Release();
                Forget(clearModeList[i]);
            }
        clearModeList.Clear();
    }

    /// <summary>
    /// Puts the camera back to where it was before the post modes, once the picture is drawn: whoever moves it on must not carry a
    /// shake along. When somebody has put it elsewhere meanwhile, that holds.
    /// </summary>
    void TakeBackPostModes()
    {
        if (before is not { } pose)
            return;
        before = null;
        if (!m_Camera.Exists() || !Pose.Equals(after))
            return;
        (m_Camera.transform.localPosition, m_Camera.transform.localRotation, m_Camera.fieldOfView) = pose;
    }

    void Forget(BaseCameraMode mode) => postProcessingModeDict = new(postProcessingModeDict.Where(other => other.Value != mode));
}
