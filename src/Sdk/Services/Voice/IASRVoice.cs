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

/// <summary>
/// Converts speech to text during a recording. On a desktop, the initialization always fails. Each method replaces the callback
/// of its previous call.
/// </summary>
public interface IASRVoice
{
    event EngineErrorEventHandler? EngineErrorEvent;
    event StartPlayEventHandler? StartPlayEvent;
    event FinishPlayEventHandler? FinishPlayEvent;

    /// <summary>Raised with the text that has been recognized so far.</summary>
    event TranscribingEventHandler? TranscribingEvent;
    event FinishTranscribeEventHandler? FinishTranscribeEvent;

    /// <summary>Raised when the recording can be played by its ID, or when its upload failed.</summary>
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
