using System.Globalization;
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.VoiceMessages))]

namespace Sdk.Desktop;

/// <summary>
/// Records and plays voice messages. They are stored on this computer as WAV files, which are named after the message IDs.
/// </summary>
[Raises(
    "requestNotifyVolumeResult",
    "requestNotifyLeftSecondResult",
    "requestExceedLimitTimeResult",
    "requestStartPlayResult",
    "requestFinishPlayResult"
)]
sealed partial class VoiceMessages : PlatformService
{
    const int MaxSeconds = 60;

    /// <summary>
    /// The game receives a countdown for this number of seconds before a recording reaches its maximum duration.
    /// </summary>
    const int CountdownSeconds = 10;

    static readonly TimeSpan updateInterval = TimeSpan.FromSeconds(0.1);

    string directory = "Voice";
    VoiceRecording? recording;

    [Answers("registerVoice")]
    void Ignore() { }

    [Answers("requestInitIM")]
    void Prepare(JsonObject param)
    {
        if (DataUtils.GetString(param, "savePath") is { Length: > 0 } path)
            directory = path;
    }

    string GetPath(string id) => Path.Combine(Application.persistentDataPath, directory, id + ".wav");

    /// <summary>
    /// Returns the file of a voice message. Only numbers are accepted as IDs, so that an ID cannot refer to other files.
    /// </summary>
    string FindFile(string id) =>
        long.TryParse(id, NumberStyles.None, CultureInfo.InvariantCulture, out _) && File.Exists(GetPath(id))
            ? GetPath(id)
            : throw new RequestException(ErrorCode.VoiceIMVoiceIDInvalid, $"The voice message {id} does not exist.");

    [Answers("requestStartRecord", Event = "requestStartRecordResult")]
    async Task<JsonObject> StartRecording()
    {
        Cancel();
        bool isAllowed = !Platform.Profile.Data.refusedPermissions.Contains(
            (int)QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone
        );
        recording =
            (isAllowed ? await Task.Run(VoiceRecording.Start) : null)
            ?? throw new RequestException(
                ErrorCode.VoiceIMMicrophoneNoPermission,
                "No microphone is available, or its use is not permitted."
            );
        _ = MonitorRecording(recording);
        return Ok;
    }

    async Task MonitorRecording(VoiceRecording current)
    {
        int reportedSeconds = CountdownSeconds + 1;
        using var pauseListener = new PauseListener(current.SetPaused);
        while (true)
        {
            await Task.Delay(updateInterval);
            if (recording != current)
                return;
            if (current.ReadVolume() is not { } volume)
                continue;
            await Platform.Raise("requestNotifyVolumeResult", new() { ["volume"] = volume });
            int remainingSeconds = MaxSeconds - (int)current.Duration.TotalSeconds;
            if (remainingSeconds < reportedSeconds)
                await Platform.Raise(
                    "requestNotifyLeftSecondResult",
                    new() { ["leftSecond"] = reportedSeconds = Math.Max(remainingSeconds, 0) }
                );
            if (remainingSeconds > 0)
                continue;
            current.Dispose();
            await Platform.Raise("requestExceedLimitTimeResult", Ok);
            return;
        }
    }

    [Answers("requestStopRecord", Event = "requestFinishRecordResult")]
    Task<JsonObject> FinishRecording() => FinishRecording("voiceId");

    [Answers("requestStopRecordWithoutUpload", Event = "requestFinishRecordWithoutUploadResult")]
    Task<JsonObject> FinishWithoutUpload() => FinishRecording("uniqueId");

    async Task<JsonObject> FinishRecording(string idMember)
    {
        VoiceRecording current =
            recording ?? throw new RequestException(ErrorCode.VoiceIMRecordError, "Nothing is being recorded.");
        current.ReadVolume();
        Cancel();
        if (current.Duration == TimeSpan.Zero)
            throw new RequestException(ErrorCode.VoiceIMRecordTooShort, "Nothing was recorded.");
        string id = $"{RandomId.CreateNumber()}";
        await Task.Run(() => current.Save(GetPath(id)));
        return new() { [idMember] = id, ["voiceDuration"] = (long)current.Duration.TotalMilliseconds };
    }

    [Answers("requestRelease", IsQueued = true)]
    void Release()
    {
        Cancel();
        StopPlaying();
    }

    [Answers("requestCancelRecord", IsQueued = true)]
    void Cancel()
    {
        recording?.Dispose();
        recording = null;
    }

    [Answers("requestUploadVoiceFile")]
    JsonObject Upload(JsonObject param)
    {
        string id = DataUtils.GetString(param, "uniqueId");
        FindFile(id);
        return new() { ["voiceId"] = id };
    }

    [Answers("requestFetchLocalPath", Event = "requestFetchLocalPathResult")]
    JsonObject GetLocalPath(JsonObject param)
    {
        string id = DataUtils.GetString(param["data"]!, "voiceId");
        return new() { ["voiceId"] = id, ["localPath"] = FindFile(id) };
    }
}
