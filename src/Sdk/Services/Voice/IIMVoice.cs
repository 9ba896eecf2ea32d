namespace QSDK.IMVoice;

public enum PlayMode
{
    Default,
    Speaker,
}

/// <param name="VoiceDuration">In milliseconds.</param>
public readonly record struct FinishRecordInfo(string? VoiceID, long VoiceDuration);

/// <param name="UniqueId">By this it can be uploaded.</param>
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

/// <summary>Voice messages. Each operation keeps the last callback that it was given.</summary>
public interface IIMVoice
{
    event FinishRecordEventHandler? FinishRecordEvent;
    event StartPlayEventHandler? StartPlayEvent;
    event FinishPlayEventHandler? FinishPlayEvent;

    /// <summary>The message may only last so much longer.</summary>
    event CountDownEventHandler? CountDownEvent;
    event NotifyRecordVolumeEventHandler? NotifyRecordVolume;

    /// <summary>The message has become as long as one may be. It is kept until the recording is stopped.</summary>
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
