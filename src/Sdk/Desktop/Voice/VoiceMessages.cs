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
    const int LongestSeconds = 60;

    /// <summary>The remaining number of seconds from which on the game is notified of each second.</summary>
    const int LastSeconds = 10;

    static readonly TimeSpan pause = TimeSpan.FromSeconds(0.1);

    string folder = "Voice";
    VoiceRecording? recording;

    [Answers("registerVoice")]
    void Ignore() { }

    [Answers("requestInitIM")]
    void Prepare(JsonObject param)
    {
        if (DataUtils.GetString(param, "savePath") is { Length: > 0 } path)
            folder = path;
    }

    string PathOf(string id) => Path.Combine(Application.persistentDataPath, folder, id + ".wav");

    /// <summary>
    /// Returns the file of a voice message. Only numbers are accepted as IDs, so that an ID cannot refer to other files.
    /// </summary>
    string Find(string id) =>
        long.TryParse(id, NumberStyles.None, CultureInfo.InvariantCulture, out _) && File.Exists(PathOf(id))
            ? PathOf(id)
            : throw new Refusal(ErrorCode.VoiceIMVoiceIDInvalid, $"The voice message {id} does not exist.");

    [Answers("requestStartRecord", Event = "requestStartRecordResult")]
    async Task<JsonObject> Record()
    {
        Cancel();
        bool isAllowed = !Platform.Profile.Data.refusedPermissions.Contains(
            (int)QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone
        );
        recording =
            (isAllowed ? await Task.Run(VoiceRecording.Start) : null)
            ?? throw new Refusal(
                ErrorCode.VoiceIMMicrophoneNoPermission,
                "No microphone is available, or its use is not permitted."
            );
        _ = Listen(recording);
        return Ok;
    }

    async Task Listen(VoiceRecording own)
    {
        int told = LastSeconds + 1;
        using var pauses = new PauseListener(own.Hold);
        while (true)
        {
            await Task.Delay(pause);
            if (recording != own)
                return;
            if (own.Take() is not { } volume)
                continue;
            await Platform.Raise("requestNotifyVolumeResult", new() { ["volume"] = volume });
            int left = LongestSeconds - (int)own.Duration.TotalSeconds;
            if (left < told)
                await Platform.Raise("requestNotifyLeftSecondResult", new() { ["leftSecond"] = told = Math.Max(left, 0) });
            if (left > 0)
                continue;
            own.Dispose();
            await Platform.Raise("requestExceedLimitTimeResult", Ok);
            return;
        }
    }

    [Answers("requestStopRecord", Event = "requestFinishRecordResult")]
    Task<JsonObject> Finish() => Finish("voiceId");

    [Answers("requestStopRecordWithoutUpload", Event = "requestFinishRecordWithoutUploadResult")]
    Task<JsonObject> Keep() => Finish("uniqueId");

    async Task<JsonObject> Finish(string idMember)
    {
        VoiceRecording own = recording ?? throw new Refusal(ErrorCode.VoiceIMRecordError, "Nothing is being recorded.");
        own.Take();
        Cancel();
        if (own.Duration == TimeSpan.Zero)
            throw new Refusal(ErrorCode.VoiceIMRecordTooShort, "Nothing was recorded.");
        string id = $"{RandomId.Number()}";
        await Task.Run(() => own.Save(PathOf(id)));
        return new() { [idMember] = id, ["voiceDuration"] = (long)own.Duration.TotalMilliseconds };
    }

    [Answers("requestRelease", InTurn = true)]
    void Release()
    {
        Cancel();
        StopPlaying();
    }

    [Answers("requestCancelRecord", InTurn = true)]
    void Cancel()
    {
        recording?.Dispose();
        recording = null;
    }

    [Answers("requestUploadVoiceFile")]
    JsonObject Upload(JsonObject param)
    {
        string id = DataUtils.GetString(param, "uniqueId");
        Find(id);
        return new() { ["voiceId"] = id };
    }

    [Answers("requestFetchLocalPath", Event = "requestFetchLocalPathResult")]
    JsonObject Locate(JsonObject param)
    {
        string id = DataUtils.GetString(param["data"]!, "voiceId");
        return new() { ["voiceId"] = id, ["localPath"] = Find(id) };
    }
}
