namespace QSDK.IMVoice;

public enum PlayMode
{
    Default,
    Speaker,
}

/// <param name="VoiceDuration">The duration in milliseconds.</param>
public readonly record struct FinishRecordInfo(string? VoiceID, long VoiceDuration);

/// <param name="UniqueId">The ID with which the recording can be uploaded.</param>
public readonly record struct FinishRecordNotUploadInfo(string? UniqueId, long VoiceDuration);

public readonly record struct PlayInfo(string? VoiceID);

public readonly record struct TranscribeInfo(string? VoiceID, string? VoiceContent);

public readonly record struct TranscribeLocalInfo(string? VoiceContent);

public readonly record struct VoiceFileInfo(string? VoiceID, string? VoiceLocalFilePath);

public delegate void StartRecordDelegate(Result result);

public delegate void StopRecordNotUploadDelegate(Result result, FinishRecordNotUploadInfo info);

public delegate void UploadVoiceByUniqueIdDelegate(Result result, PlayInfo info);

public delegate void TranscribeDelegate(Result result, TranscribeInfo info);

public delegate void TranscribeLocalDelegate(Result result, TranscribeLocalInfo info);

public delegate void FetchLocalPathDelegate(Result result, VoiceFileInfo info);

public delegate void FinishRecordEventHandler(Result result, FinishRecordInfo info);

public delegate void StartPlayEventHandler(Result result, PlayInfo info);

public delegate void FinishPlayEventHandler(PlayInfo info);

public delegate void CountDownEventHandler(int leftSeconds);

public delegate void NotifyRecordVolumeEventHandler(double volume);

public delegate void RecordTimeExceedEventHandler();

/// <summary>
/// Records, plays and transcribes voice messages. On a desktop, transcribing always fails. Each method replaces the callback of
/// its previous call.
/// </summary>
public interface IIMVoice
{
    event FinishRecordEventHandler? FinishRecordEvent;
    event StartPlayEventHandler? StartPlayEvent;
    event FinishPlayEventHandler? FinishPlayEvent;

    /// <summary>Raised with the remaining seconds when a recording approaches the maximum duration.</summary>
    event CountDownEventHandler? CountDownEvent;
    event NotifyRecordVolumeEventHandler? NotifyRecordVolume;

    /// <summary>
    /// Raised when a recording has reached the maximum duration and no longer grows. The game must still stop it to receive the
    /// result.
    /// </summary>
    event RecordTimeExceedEventHandler? RecordTimeExceedEvent;

    void Initialize(PlayMode playMode, int expireTime, string? savePath);
    void Release();
    void StartRecord(StartRecordDelegate? startRecordCallback, string? language, string? region);
    void StopRecord();
    void StopRecordNotUpload(StopRecordNotUploadDelegate? stopRecordNotUploadCallback);
    void UploadVoiceByUniqueId(string? uniqueId, UploadVoiceByUniqueIdDelegate? callback);
    void CancelRecord();
    void StartPlay(string? voiceID);
    void StartPlay(List<string>? voiceIDs);
    void StopPlay();
    void Transcribe(string? voiceID, TranscribeDelegate? callback, string? targetLanguage);
    void TranscribeLocal(
        string? voicePath,
        TranscribeLocalDelegate? callback,
        string? voiceLanguage,
        string? translateLanguage,
        string? region
    );
    void FetchLocalPath(string? voiceID, FetchLocalPathDelegate? callback);
}
