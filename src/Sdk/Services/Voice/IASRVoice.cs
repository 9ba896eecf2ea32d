namespace QSDK.ASRVoice;

public enum PlayMode
{
    Default,
    Speaker,
}

public enum TargetLanguage
{
    Chinese,
    English,
}

public readonly record struct PlayInfo(string? VoiceID);

public readonly record struct TranscribingInfo(string? TranscribingText);

public readonly record struct FinishTranscribeInfo(string? FinishTranscribeText);

public readonly record struct FinishTranscribeAndUploadInfo(string? FinishTranscribeText, string? VoiceID, long VoiceTime);

public delegate void InitializeDelegate(Result result);

public delegate void StartRecordDelegate(Result result);

public delegate void StopRecordDelegate(Result result);

public delegate void CancelRecordDelegate(Result result);

public delegate void EngineErrorEventHandler(Result result);

public delegate void StartPlayEventHandler(Result result, PlayInfo info);

public delegate void FinishPlayEventHandler(PlayInfo info);

public delegate void TranscribingEventHandler(TranscribingInfo info);

public delegate void FinishTranscribeEventHandler(FinishTranscribeInfo info);

public delegate void FinishTranscribeAndUploadEventHandler(Result result, FinishTranscribeAndUploadInfo info);

public delegate void NotifyRecordVolumeEventHandler(double volume);

/// <summary>Speech that is written down while it is recorded. Each operation keeps the last callback that it was given.</summary>
public interface IASRVoice
{
    event EngineErrorEventHandler? EngineErrorEvent;
    event StartPlayEventHandler? StartPlayEvent;
    event FinishPlayEventHandler? FinishPlayEvent;

    /// <summary>What has been understood so far.</summary>
    event TranscribingEventHandler? TranscribingEvent;
    event FinishTranscribeEventHandler? FinishTranscribeEvent;

    /// <summary>The recording can be played by its id. Also raised when that has failed.</summary>
    event FinishTranscribeAndUploadEventHandler? FinishTranscribeAndUploadEvent;
    event NotifyRecordVolumeEventHandler? NotifyRecordVolumeEvent;

    void Initialize(PlayMode playMode, InitializeDelegate? initializeDelegate, TargetLanguage language);
    void Release();
    void StartRecord(StartRecordDelegate? startRecordDelegate);
    void StopRecord(StopRecordDelegate? stopRecordDelegate);
    void CancelRecord(CancelRecordDelegate? cancelRecordDelegate);
    void StartPlay(List<string>? voiceIDs);
    void StopPlay();
}
