using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>
/// The requests for voice messages. The callbacks of a recording or playback receive all its events, until another recording or
/// playback is started or the service is released. Voice messages and speech recognition share some events.
/// </summary>
public sealed partial class BaseVoiceSDK
{
    const string StartPlayResult = "requestStartPlayResult";
    const string FinishPlayResult = "requestFinishPlayResult";
    const string StartRecordResult = "requestStartRecordResult";
    const string FinishRecordResult = "requestFinishRecordResult";
    const string FinishRecordNotUploadResult = "requestFinishRecordWithoutUploadResult";
    const string NotifyLeftSecondResult = "requestNotifyLeftSecondResult";
    const string NotifyVolumeResult = "requestNotifyVolumeResult";
    const string ExceedLimitTimeResult = "requestExceedLimitTimeResult";
    const string FetchLocalPathResult = "requestFetchLocalPathResult";

    public BaseVoiceSDK()
    {
        UNBridge.Call("registerVoice");
        UNBridge.Call("registerASR");
    }

    public void InitIMVoice(string? savePath, int playMode, int expireTime) =>
        UNBridge.Call(
            "requestInitIM",
            new JsonObject
            {
                ["savePath"] = savePath,
                ["playMode"] = playMode,
                ["expireTime"] = expireTime,
            }
        );

    public void IMVoiceStartRecord(IIMVoiceRecordCallback callback, string? language, string? region)
    {
        Listen<CallbackResult>(StartRecordResult, callback.OnStartRecord);
        Listen<FinishRecordResult>(FinishRecordResult, callback.OnFinishRecord);
        Listen<NotifyLeftSecondResult>(NotifyLeftSecondResult, callback.OnNotifyLeftSecond);
        Listen<NotifyVolumeResult>(NotifyVolumeResult, callback.OnNotifyVolume);
        Listen<CallbackResult>(ExceedLimitTimeResult, callback.OnExceedLimitTime);
        UNBridge.Call("requestStartRecord", new JsonObject { ["voiceLanguage"] = language, ["voiceRegion"] = region });
    }

    public void IMVoiceStopRecord() => UNBridge.Call("requestStopRecord");

    public void IMVoiceStopRecordNotUpload(IIMVoiceRecordCallback callback)
    {
        Listen<FinishRecordNotUploadResult>(FinishRecordNotUploadResult, callback.OnFinishRecordNotUpload);
        UNBridge.Call("requestStopRecordWithoutUpload");
    }

    public void IMVoiceUploadVoiceByUniqueId(string? uniqueId, IIMVoiceRecordCallback callback) =>
        SendRequest<UploadVoiceResult>("requestUploadVoiceFile", new() { ["uniqueId"] = uniqueId }, callback.OnUploadVoice);

    public void IMVoiceCancelRecord() => UNBridge.Call("requestCancelRecord");

    public void IMVoiceStartPlay(string? voiceId, IIMVoicePlayCallback callback) =>
        Play("requestStartPlaySingleVoice", new() { ["voiceId"] = voiceId }, callback);

    public void IMVoiceStartPlay(List<string>? voiceIds, IIMVoicePlayCallback callback) =>
        Play("requestStartPlay", CreateParameters(voiceIds), callback);

    public void IMVoiceStopPlay() => UNBridge.Call("requestStopPlay");

    public void IMVoiceRelease()
    {
        UNBridge.Call("requestRelease");
        UnListen(
            StartPlayResult,
            FinishPlayResult,
            StartRecordResult,
            FinishRecordResult,
            NotifyLeftSecondResult,
            NotifyVolumeResult,
            ExceedLimitTimeResult
        );
    }

    public void IMVoiceTranslate(string? voiceId, Action<VoiceTranslateResult>? callback, string? translateLanguage) =>
        SendRequest("requestTranslate", new() { ["voiceId"] = voiceId, ["translateLanguage"] = translateLanguage }, callback);

    public void IMVoiceTranslateLocal(
        string? voicePath,
        Action<LocalVoiceTranslateResult>? callback,
        string? voiceLanguage,
        string? translateLanguage,
        string? region
    ) =>
        SendRequest(
            "requestTranslateLocal",
            new()
            {
                ["localVoicePath"] = voicePath,
                ["voiceLanguage"] = voiceLanguage,
                ["translateLanguage"] = translateLanguage,
                ["region"] = region,
            },
            callback
        );

    public void IMFetchLocalPath(string? voiceId, Action<FetchLocalPathResult>? callback)
    {
        Listen(FetchLocalPathResult, callback);
        UNBridge.Call("requestFetchLocalPath", new JsonObject { ["data"] = new JsonObject { ["voiceId"] = voiceId } });
    }

    static void Play(string target, JsonObject param, IIMVoicePlayCallback callback)
    {
        Listen<StartPlayResult>(StartPlayResult, callback.OnStartPlay);
        Listen<FinishPlayResult>(FinishPlayResult, callback.OnFinishPlay);
        UNBridge.Call(target, param);
    }

    /// <summary>Returns the request parameters. The list is sent as JSON text.</summary>
    static JsonObject CreateParameters(List<string>? voiceIds) =>
        new() { ["voiceIds"] = Json.Serialize(new JsonArray([.. (voiceIds ?? []).Select(id => (JsonNode?)id)])) };

    static void Listen<T>(string eventTarget, Action<T>? callback)
        where T : new() => UNBridge.Listen(eventTarget, CreateHandler(callback, eventTarget));

    static void UnListen(params ReadOnlySpan<string> eventTargets)
    {
        foreach (string target in eventTargets)
            UNBridge.UnListen(target);
    }

    static void SendRequest<T>(string target, JsonObject param, Action<T>? callback)
        where T : new() => UNBridge.Call(target, param, CreateHandler(callback, target));

    static QMUNCallbackHandler CreateHandler<T>(Action<T>? callback, string logPrefix)
        where T : new() => QMUNCallbackHandler.Create(callback, logPrefix, "Voice");
}

/// <summary>Provides the shared <see cref="BaseVoiceSDK"/> instance.</summary>
public sealed class QMVoiceMgr : ServiceSingleton<QMVoiceMgr>
{
    QMVoiceMgr() { }

    public BaseVoiceSDK SDK { get; } = new();
}
