/*
 * Records, plays, uploads and transcribes voice messages by passing the game's requests to the SDK
 * and its answers back. Requests with a callback store it in a field before they call the SDK, and
 * the matching handler reads it when the answer arrives. Recording and playing answer through the
 * callback interfaces of this object, while transcribing and path lookup answer through private
 * methods given to the SDK. A recording ends in one of three ways: stop, stop without upload
 * followed by an optional upload by ID, or cancel.
 */
using System.Globalization;
using QMSDK;

namespace QSDK.IMVoice;

/// <inheritdoc cref="IIMVoice"/>
public sealed class IMVoice : IIMVoice, IIMVoiceRecordCallback, IIMVoicePlayCallback
{
    const VoiceTag Tag = VoiceTag.IMVoice;

    /// <summary>
    /// Fetched once at construction, so a later change of the manager's SDK has no effect on this
    /// object.
    /// </summary>
    readonly BaseVoiceSDK sdk = QMVoiceMgr.instance.SDK;

    /// <summary>
    /// Each operation has a single field. If a second request starts before the first is answered,
    /// both answers reach the second callback.
    /// </summary>
    StartRecordDelegate? startRecordHandler;
    /// <summary>
    /// Belongs to StopRecordNotUpload only. StopRecord reports through FinishRecordEvent.
    /// </summary>
    StopRecordNotUploadDelegate? stopRecordHandler;
    UploadVoiceByUniqueIdDelegate? uploadHandler;
    TranscribeDelegate? transcribeHandler;
    TranscribeLocalDelegate? transcribeLocalHandler;
    FetchLocalPathDelegate? fetchLocalPathHandler;

    /// <summary>
    /// The events stay subscribed after Release, which does not clear them.
    /// </summary>
    public event FinishRecordEventHandler? FinishRecordEvent;
    public event StartPlayEventHandler? StartPlayEvent;
    public event FinishPlayEventHandler? FinishPlayEvent;
    public event CountDownEventHandler? CountDownEvent;
    public event NotifyRecordVolumeEventHandler? NotifyRecordVolume;
    public event RecordTimeExceedEventHandler? RecordTimeExceedEvent;

    /// <summary>
    /// Has no callback and gives the SDK no receiver, so the game gets no answer to the
    /// initialization.
    /// </summary>
    public void Initialize(PlayMode playMode, int expireTime, string? savePath)
    {
        VoiceLog.LogInfo(Tag, $"Initialize, PlayMode:{playMode}, ExpireTime:{expireTime}, SavePath:{savePath}");
        sdk.InitIMVoice(savePath, VoiceLog.GetNumber(playMode), expireTime);
    }

    public void Release()
    {
        VoiceLog.LogInfo(Tag, "Release");
        sdk.IMVoiceRelease();
    }

    /// <summary>
    /// Gives this object to the SDK as the receiver of the recording messages: the start, the
    /// volume, the remaining seconds and the time limit. The delegate receives only the first of
    /// these.
    /// </summary>
    public void StartRecord(StartRecordDelegate? startRecordCallback, string? language, string? region)
    {
        startRecordHandler = startRecordCallback;
        VoiceLog.LogInfo(Tag, $"StartRecord, Language:{language}, Region:{region}");
        sdk.IMVoiceStartRecord(this, language, region);
    }

    /// <summary>
    /// Passes no receiver, so the outcome depends on the one given by StartRecord. It arrives as
    /// FinishRecordEvent, with the voice ID and the duration.
    /// </summary>
    public void StopRecord()
    {
        VoiceLog.LogInfo(Tag, "StopRecord");
        sdk.IMVoiceStopRecord();
    }

    /// <summary>
    /// Delivers a unique ID instead of a voice ID. The game must keep it if it wants to upload the
    /// recording later.
    /// </summary>
    public void StopRecordNotUpload(StopRecordNotUploadDelegate? stopRecordNotUploadCallback)
    {
        stopRecordHandler = stopRecordNotUploadCallback;
        VoiceLog.LogInfo(Tag, "StopRecordNotUpload");
        sdk.IMVoiceStopRecordNotUpload(this);
    }

    /// <summary>
    /// Expects the UniqueId from StopRecordNotUpload. The answer carries the voice ID, which is the
    /// kind of ID that StartPlay and Transcribe take.
    /// </summary>
    public void UploadVoiceByUniqueId(string? uniqueId, UploadVoiceByUniqueIdDelegate? callback)
    {
        uploadHandler = callback;
        VoiceLog.LogInfo(Tag, "UploadVoice");
        sdk.IMVoiceUploadVoiceByUniqueId(uniqueId, this);
    }

    /// <summary>
    /// Takes no callback, and no handler in this class reports a cancelled recording.
    /// </summary>
    public void CancelRecord()
    {
        VoiceLog.LogInfo(Tag, "CancelRecord");
        sdk.IMVoiceCancelRecord();
    }

    /// <summary>
    /// Plays one recording. The start and the end are reported through the same events as for a
    /// list.
    /// </summary>
    public void StartPlay(string? voiceID)
    {
        VoiceLog.LogInfo(Tag, "PlaySingleVoice");
        sdk.IMVoiceStartPlay(voiceID, this);
    }

    public void StartPlay(List<string>? voiceIDs)
    {
        // Join would throw on a null list, so null is logged as [()]. The SDK still receives the
        // null itself.
        VoiceLog.LogInfo(Tag, $"StartPlay, VoiceIds:[({string.Join(',', voiceIDs ?? [])})]");
        sdk.IMVoiceStartPlay(voiceIDs, this);
    }

    public void StopPlay()
    {
        VoiceLog.LogInfo(Tag, "StopPlay");
        sdk.IMVoiceStopPlay();
    }

    /// <summary>
    /// The answer repeats the voice ID, so a callback shared by several requests can tell which
    /// recording the text belongs to.
    /// </summary>
    public void Transcribe(string? voiceID, TranscribeDelegate? callback, string? targetLanguage)
    {
        transcribeHandler = callback;
        VoiceLog.LogInfo(Tag, $"Transcribe ,voiceId:{voiceID}, targetLanguage:{targetLanguage}");
        sdk.IMVoiceTranslate(voiceID, OnTranscribe, targetLanguage);
    }

    /// <summary>
    /// Works on a file path instead of a voice ID. The answer contains only the text and no path,
    /// so overlapping requests cannot be told apart by it.
    /// </summary>
    public void TranscribeLocal(
        string? voicePath,
        TranscribeLocalDelegate? callback,
        string? voiceLanguage,
        string? translateLanguage,
        string? region
    )
    {
        transcribeLocalHandler = callback;
        VoiceLog.LogInfo(
            Tag,
            $"TranscribeLocal ,voicePath:{voicePath}, voiceLanguage:{voiceLanguage}, translateLanguage:{translateLanguage}, "
                + $"region:{region}"
        );
        sdk.IMVoiceTranslateLocal(voicePath, OnTranscribeLocal, voiceLanguage, translateLanguage, region);
    }

    /// <summary>
    /// The answer comes through OnFetchLocalPath and holds the voice ID together with the local
    /// path.
    /// </summary>
    public void FetchLocalPath(string? voiceID, FetchLocalPathDelegate? callback)
    {
        fetchLocalPathHandler = callback;
        VoiceLog.LogInfo(Tag, $"FetchLocalPath ,voiceId:{voiceID}");
        sdk.IMFetchLocalPath(voiceID, OnFetchLocalPath);
    }

    /// <summary>
    /// The static-style lambda receives the stored delegate as an argument, so it does not read the
    /// field a second time.
    /// </summary>
    void IIMVoiceRecordCallback.OnStartRecord(CallbackResult ret) =>
        VoiceLog.Deliver(
            Tag,
            startRecordHandler,
            "StartRecordCallback",
            "Perform StartRecordCallback",
            ret,
            (callback, result) => callback(result)
        );

    void IIMVoiceRecordCallback.OnFinishRecord(FinishRecordResult ret) =>
        VoiceLog.Deliver(
            Tag,
            FinishRecordEvent,
            "FinishRecordEvent",
            "Perform FinishRecordEvent",
            ret,
            new FinishRecordInfo(ret.voiceId, ret.voiceDuration),
            (handlers, result, info) => handlers(result, info)
        );

    /// <summary>
    /// The information is built inside the lambda, so it is created only if the delegate is called.
    /// The new expression takes its type from the delegate's parameter, FinishRecordNotUploadInfo.
    /// </summary>
    void IIMVoiceRecordCallback.OnFinishRecordNotUpload(FinishRecordNotUploadResult ret) =>
        VoiceLog.Deliver(
            Tag,
            stopRecordHandler,
            "StopRecordNotUploadCallback",
            "Perform StopRecordNotUp",
            ret,
            (callback, result) => callback(result, new(ret.uniqueId, ret.voiceDuration))
        );

    /// <summary>
    /// Reuses PlayInfo for the answer, because the voice ID is the only data.
    /// </summary>
    void IIMVoiceRecordCallback.OnUploadVoice(UploadVoiceResult ret) =>
        VoiceLog.Deliver(
            Tag,
            uploadHandler,
            "UploadVoiceCallback",
            "Perform UploadVoice",
            ret,
            (callback, result) => callback(result, new(ret.voiceId))
        );

    /// <summary>
    /// Uses Invoke instead of Deliver: the handler type has no Result, and none is passed on. The
    /// log text is a function, so it is built only when VoiceLog asks for it.
    /// </summary>
    void IIMVoiceRecordCallback.OnNotifyLeftSecond(NotifyLeftSecondResult ret) =>
        VoiceLog.Invoke(
            Tag,
            CountDownEvent,
            "CountDownEvent",
            () => $"Perform CountDownEvent, leftSeconds:{ret.leftSecond}",
            handlers => handlers(ret.leftSecond)
        );

    /// <summary>
    /// The invariant culture keeps a decimal point in the log, such as 0.5, whatever the language
    /// of the device is.
    /// </summary>
    void IIMVoiceRecordCallback.OnNotifyVolume(NotifyVolumeResult ret) =>
        VoiceLog.Invoke(
            Tag,
            NotifyRecordVolume,
            "NotifyRecordVolume",
            () => string.Create(CultureInfo.InvariantCulture, $"Perform NotifyRecordVolume, volume:{ret.volume}"),
            handlers => handlers(ret.volume)
        );

    /// <summary>
    /// Only tells the game that the limit is reached. The recording's data comes after the game has
    /// stopped it.
    /// </summary>
    void IIMVoiceRecordCallback.OnExceedLimitTime(CallbackResult ret) =>
        VoiceLog.Invoke(
            Tag,
            RecordTimeExceedEvent,
            "RecordTimeExceedEvent",
            () => "Perform RecordTimeExceedEvent",
            handlers => handlers()
        );

    void IIMVoicePlayCallback.OnStartPlay(StartPlayResult ret) =>
        VoiceLog.Deliver(
            Tag,
            StartPlayEvent,
            "StartPlayEvent",
            "Perform StartPlayEvent",
            ret,
            new PlayInfo(ret.voiceId),
            (handlers, result, info) => handlers(result, info)
        );

    /// <summary>
    /// Drops the Result, because FinishPlayEventHandler takes only the information. Subscribers see
    /// a failed play as finished too.
    /// </summary>
    void IIMVoicePlayCallback.OnFinishPlay(FinishPlayResult ret) =>
        VoiceLog.Deliver(
            Tag,
            FinishPlayEvent,
            "FinishPlayEvent",
            "Perform FinishPlayEvent",
            ret,
            new PlayInfo(ret.voiceId),
            (handlers, _, info) => handlers(info)
        );

    /// <summary>
    /// Passes the content on together with the result, and it may be null, so the callback should
    /// check the result first.
    /// </summary>
    void OnTranscribe(VoiceTranslateResult ret) =>
        VoiceLog.Deliver(
            Tag,
            transcribeHandler,
            "TranscribeCallback",
            "TranscribeCallback",
            ret,
            new TranscribeInfo(ret.voiceId, ret.voiceContent),
            (callback, result, info) => callback(result, info)
        );

    void OnTranscribeLocal(LocalVoiceTranslateResult ret) =>
        VoiceLog.Deliver(
            Tag,
            transcribeLocalHandler,
            "TranscribeLocalCallback",
            "TranscribeLocalCallback",
            ret,
            new TranscribeLocalInfo(ret.voiceContent),
            (callback, result, info) => callback(result, info)
        );

    /// <summary>
    /// Reads the callback field when the answer arrives and not when the request was made, so the
    /// latest FetchLocalPath call decides who is told.
    /// </summary>
    void OnFetchLocalPath(FetchLocalPathResult ret) =>
        VoiceLog.Deliver(
            Tag,
            fetchLocalPathHandler,
            "FetchLocalPathCallbcak",
            "FetchLocalPathCallbcak",
            ret,
            new VoiceFileInfo(ret.voiceId, ret.localPath),
            (callback, result, info) => callback(result, info)
        );
}
