/*
 * Lets the game record speech and receive the recognized text, with the SDK calling back into this
 * object. Initialize comes first, because it registers the object as the receiver of the recording
 * callbacks. Methods that take a callback store it in a field, and the matching SDK callback reads
 * that field later. Recognition messages take another path: they all arrive in OnTranscript, which
 * picks one event for each. Deliveries to the game end in VoiceLog.Deliver.
 */
using System.Globalization;
using QMSDK;

namespace QSDK.ASRVoice;

/// <inheritdoc cref="IASRVoice"/>
public sealed class ASRVoice : IASRVoice, IASRVoiceRecordCallback, IIMVoicePlayCallback
{
    const VoiceTag Tag = VoiceTag.ASRVoice;

    /// <summary>
    /// Fetched once at construction, so an SDK that the manager receives later is not noticed by
    /// this object.
    /// </summary>
    readonly BaseVoiceSDK sdk = QMVoiceMgr.instance.SDK;

    /// <summary>
    /// One field per operation, not a queue. A field is not cleared after delivery, so a repeated
    /// SDK callback reaches the same delegate again.
    /// </summary>
    InitializeDelegate? initializeHandler;
    StartRecordDelegate? startRecordHandler;
    StopRecordDelegate? stopRecordHandler;
    CancelRecordDelegate? cancelRecordHandler;

    public event EngineErrorEventHandler? EngineErrorEvent;
    public event StartPlayEventHandler? StartPlayEvent;
    public event FinishPlayEventHandler? FinishPlayEvent;
    public event TranscribingEventHandler? TranscribingEvent;
    public event FinishTranscribeEventHandler? FinishTranscribeEvent;
    public event FinishTranscribeAndUploadEventHandler? FinishTranscribeAndUploadEvent;
    public event NotifyRecordVolumeEventHandler? NotifyRecordVolumeEvent;

    /// <summary>
    /// The delegate is stored before the SDK call, so that it is already in place if the SDK
    /// answers during the call. The other methods with a callback keep the same order.
    /// </summary>
    public void Initialize(PlayMode playMode, InitializeDelegate? initializeDelegate, TargetLanguage language)
    {
        initializeHandler = initializeDelegate;
        VoiceLog.LogInfo(Tag, $"Initialize, PlayMode:{playMode}, TargetLanguage:{language}");
        sdk.InitASR(VoiceLog.GetNumber(playMode), this, VoiceLog.GetNumber(language));
    }

    /// <summary>
    /// Leaves the stored callbacks and the event subscriptions as they are.
    /// </summary>
    public void Release()
    {
        VoiceLog.LogInfo(Tag, "Release");
        sdk.UnInit();
    }

    /// <summary>
    /// Two paths start here: the answer about the start goes to the delegate through
    /// OnASRStartRecord, and recognition messages go to OnTranscript.
    /// </summary>
    public void StartRecord(StartRecordDelegate? startRecordDelegate)
    {
        startRecordHandler = startRecordDelegate;
        VoiceLog.LogInfo(Tag, "StartRecord");
        sdk.StartRecord(OnTranscript);
    }

    /// <summary>
    /// The delegate receives only the result of stopping. The text comes separately, through the
    /// transcription events.
    /// </summary>
    public void StopRecord(StopRecordDelegate? stopRecordDelegate)
    {
        stopRecordHandler = stopRecordDelegate;
        VoiceLog.LogInfo(Tag, "StopRecord");
        sdk.StopRecord();
    }

    public void CancelRecord(CancelRecordDelegate? cancelRecordDelegate)
    {
        cancelRecordHandler = cancelRecordDelegate;
        VoiceLog.LogInfo(Tag, "CancelRecord");
        sdk.CancelRecord();
    }

    /// <summary>
    /// Passes this object as the play callback, which leads to StartPlayEvent and FinishPlayEvent.
    /// </summary>
    public void StartPlay(List<string>? voiceIDs)
    {
        // A null list is logged like an empty one, as [()], because Join would throw on null. The
        // IDs a and b give [(a,b)]. The SDK still receives the list unchanged.
        VoiceLog.LogInfo(Tag, $"StartPlay, VoiceIds:[({string.Join(',', voiceIDs ?? [])})]");
        sdk.StartPlayVoice(voiceIDs, this);
    }

    public void StopPlay()
    {
        VoiceLog.LogInfo(Tag, "StopPlay");
        sdk.StopPlayVoice();
    }

    void IASRVoiceRecordCallback.OnASRInit(CallbackResult ret) =>
        Deliver(initializeHandler, "InitializeDelegate", ret, (callback, result) => callback(result));

    /// <summary>
    /// The interface requires this method and the next one, but the game has no event for either
    /// message.
    /// </summary>
    void IASRVoiceRecordCallback.OnEngineStart(CallbackResult ret) { }

    void IASRVoiceRecordCallback.OnEngineStop(CallbackResult ret) { }

    /// <summary>
    /// An event without subscribers is null here. With several, the one call runs them in order,
    /// and an exception in one keeps the later ones from running.
    /// </summary>
    void IASRVoiceRecordCallback.OnEngineError(CallbackResult ret) =>
        Deliver(EngineErrorEvent, "EngineErrorEvent", ret, (handlers, result) => handlers(result));

    void IASRVoiceRecordCallback.OnASRStartRecord(CallbackResult ret) =>
        Deliver(startRecordHandler, "StartRecordDelegate", ret, (callback, result) => callback(result));

    void IASRVoiceRecordCallback.OnASRStopRecord(CallbackResult ret) =>
        Deliver(stopRecordHandler, "StopRecordDelegate", ret, (callback, result) => callback(result));

    void IASRVoiceRecordCallback.OnASRCancelRecord(CallbackResult ret) =>
        Deliver(cancelRecordHandler, "CancelRecordDelegate", ret, (callback, result) => callback(result));

    void IIMVoicePlayCallback.OnStartPlay(StartPlayResult ret) =>
        Deliver(
            StartPlayEvent,
            "StartPlayEvent",
            ret,
            new PlayInfo(ret.voiceId),
            (handlers, result, info) => handlers(result, info)
        );

    /// <summary>
    /// The handler type has no Result parameter, so subscribers cannot see whether playing
    /// succeeded.
    /// </summary>
    void IIMVoicePlayCallback.OnFinishPlay(FinishPlayResult ret) =>
        Deliver(FinishPlayEvent, "FinishPlayEvent", ret, new PlayInfo(ret.voiceId), (handlers, _, info) => handlers(info));

    /// <summary>
    /// Processes all messages of the speech recognition. The fields that are set determine the type of a message.
    /// </summary>
    void OnTranscript(ASRTranslateResult ret)
    {
        // The order of the tests matters. Partial text comes first, even in a failed message. A
        // voice ID or a failure comes next: the text hello with the ID v1 raises
        // FinishTranscribeAndUploadEvent, and testing the text first would lose the ID. The same
        // text without an ID, in a successful message, raises FinishTranscribeEvent. A successful
        // message with none of the three is a volume report, whose log text contains the volume in
        // invariant format, such as 0.5 and not 0,5.
        if (ret.partialResult is not null)
            Deliver(
                TranscribingEvent,
                "TranscribingEvent",
                ret,
                new TranscribingInfo(ret.partialResult),
                (handlers, _, info) => handlers(info)
            );
        else if (ret.voiceId is not null || !ret.IsSuccess())
            Deliver(
                FinishTranscribeAndUploadEvent,
                "FinishTranscribeAndUploadEvent",
                ret,
                new FinishTranscribeAndUploadInfo(ret.translateResult, ret.voiceId, ret.voiceTime),
                (handlers, result, info) => handlers(result, info)
            );
        else if (ret.translateResult is not null)
            Deliver(
                FinishTranscribeEvent,
                "FinishTranscribeEvent",
                ret,
                new FinishTranscribeInfo(ret.translateResult),
                (handlers, _, info) => handlers(info)
            );
        else
            VoiceLog.Deliver(
                Tag,
                NotifyRecordVolumeEvent,
                "NotifyRecordVolumeEvent",
                string.Create(CultureInfo.InvariantCulture, $"Perform NotifyRecordVolumeEvent, volume:{ret.volume}"),
                ret,
                (handlers, _) => handlers(ret.volume)
            );
    }

    /// <summary>
    /// Adds the fixed tag and derives the log text from the name, so StartRecordDelegate is logged
    /// as Perform StartRecordDelegate.
    /// </summary>
    static void Deliver<T>(T? callback, string name, CallbackResult ret, Action<T, Result> invoke)
        where T : Delegate => VoiceLog.Deliver(Tag, callback, name, "Perform " + name, ret, invoke);

    /// <summary>
    /// Variant for callbacks with data. The data is built by the caller before the delivery, even
    /// when nobody listens.
    /// </summary>
    static void Deliver<T, TData>(T? callback, string name, CallbackResult ret, TData data, Action<T, Result, TData> invoke)
        where T : Delegate => VoiceLog.Deliver(Tag, callback, name, "Perform " + name, ret, data, invoke);
}
