using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Speech recognition during a recording.
public sealed partial class BaseVoiceSDK
{
    const string ASRInitResult = "requestInitResult";
    const string ASRStartEngineResult = "requestStartEngineResult";
    const string ASRStopEngineResult = "requestStopEngineResult";
    const string ASRErrorEngineResult = "requestEngineErrorResult";
    const string ASRStopRecordResult = "requestStopRecordResult";
    const string ASRCancelRecordResult = "requestCancelRecordResult";

    /// <summary>The events with recognized text or the current volume.</summary>
    static readonly string[] transcriptEvents =
    [
        "requestPartialTranslateResult",
        "requestTranslateResult",
        "requestFinalTranslateResult",
        "requestVolumeLevelResult",
    ];

    public void InitASR(int playMode, IASRVoiceRecordCallback callback, int language)
    {
        Listen<CallbackResult>(ASRInitResult, callback.OnASRInit);
        Listen<CallbackResult>(ASRStartEngineResult, callback.OnEngineStart);
        Listen<CallbackResult>(ASRStopEngineResult, callback.OnEngineStop);
        Listen<CallbackResult>(ASRErrorEngineResult, callback.OnEngineError);
        Listen<CallbackResult>(StartRecordResult, callback.OnASRStartRecord);
        Listen<CallbackResult>(ASRStopRecordResult, callback.OnASRStopRecord);
        Listen<CallbackResult>(ASRCancelRecordResult, callback.OnASRCancelRecord);
        UNBridge.Call("requestASRInit", new JsonObject { ["playMode"] = playMode, ["language"] = language });
    }

    public void StartRecord(Action<ASRTranslateResult>? callback)
    {
        foreach (string target in transcriptEvents)
            Listen(target, callback);
        UNBridge.Call("requestASRStartRecord");
    }

    public void StopRecord() => UNBridge.Call("requestASRStopRecord");

    public void CancelRecord() => UNBridge.Call("requestASRCancelRecord");

    public void UnInit()
    {
        UnListen(
            StartPlayResult,
            FinishPlayResult,
            ASRInitResult,
            ASRStartEngineResult,
            ASRStopEngineResult,
            ASRErrorEngineResult,
            StartRecordResult,
            ASRStopRecordResult,
            ASRCancelRecordResult
        );
        UnListen(transcriptEvents);
        UNBridge.Call("requestASRUnInit");
    }

    public void StartPlayVoice(List<string>? voiceIds, IIMVoicePlayCallback callback) =>
        Play("requestASRStartPlayVoice", CreateParameters(voiceIds), callback);

    public void StopPlayVoice() => UNBridge.Call("requestASRStopPlayVoice");
}
