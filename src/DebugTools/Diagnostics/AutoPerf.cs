using System.Globalization;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Records the duration of each step of a frame in files in the data directory. A new file is started every 30 seconds, so that
/// no file becomes too large.
/// </summary>
[ScriptApi]
public sealed class AutoPerf : Component
{
    const string HolderName = "auto_profier_helper";
    const double timeInterval = 30.0;

    double timeProfileFileCreate;
    string recordTag = "";
    int recordIndex;
    FrameRecording? recording;
    Task writeTask = Task.CompletedTask;

    public bool profile { get; private set; }

    /// <summary>Starts or stops the recording. Returns whether it is running now.</summary>
    public static bool ToggleAutoProfile()
    {
        if (HotFix.Replaces(540, out bool result))
            return result;
        if (SceneObject.Find(HolderName) is not { } holder)
        {
            holder = new SceneObject(HolderName);
            DontDestroyOnLoad(holder);
        }
        AutoPerf recorder = holder.GetOrAddComponent<AutoPerf>();
        recorder.Toggle();
        return recorder.profile;
    }

    public void Toggle()
    {
        if (HotFix.Replaces(537, this))
            return;
        profile = !profile;
        if (profile)
            StartProfile(null);
        else
            EndProfile();
    }

    /// <param name="recordTag">The start of the file names. If it is null, the current time is used.</param>
    public void StartProfile(string? recordTag)
    {
        if (HotFix.Replaces(539, this, recordTag))
            return;
        recordTag ??= DateTime.Now.ToString(CultureInfo.InvariantCulture).Replace('/', '_').Replace(' ', '_').Replace(':', '_');
        // Check the name first, so that an invalid name does not stop the current recording.
        ClientDirectories.GetWritablePath(recordTag);
        (this.recordTag, recordIndex) = (recordTag, 0);
        RedirectProfileFile();
    }

    public void EndProfile()
    {
        if (HotFix.Replaces(538, this))
            return;
        if (recording is not null)
            writeTask = recording.Complete();
        recording = null;
    }

    /// <summary>Continues the recording in the next file.</summary>
    public void RedirectProfileFile()
    {
        if (HotFix.Replaces(536, this))
            return;
        if (recording is not null)
            writeTask = recording.Complete();
        string path = ClientDirectories.GetWritablePath($"{recordTag}_{recordIndex++}.json");
        recording = new(path);
        timeProfileFileCreate = Time.realtimeSinceStartup;
        Debug.Log("------------------CreateProfileFile: " + path);
    }

    public override void Update()
    {
        if (HotFix.Replaces(541, this) || recording is null)
            return;
        if (Time.realtimeSinceStartup - timeProfileFileCreate >= timeInterval)
            RedirectProfileFile();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(542, this))
            return;
        EndProfile();
        // Wait for the last file, because the client may be about to end.
        writeTask.Wait(TimeSpan.FromSeconds(1));
    }
}
