/*
 * Declares the callback contracts through which voice recording, voice playback and the ASR engine
 * report their progress to an implementing class. No method has a default body, so an implementer
 * must supply them all, and adding one breaks existing implementers.
 */
namespace QMSDK;

public interface IIMVoiceRecordCallback
{
    void OnStartRecord(CallbackResult ret);
    void OnFinishRecord(FinishRecordResult ret);
    void OnFinishRecordNotUpload(FinishRecordNotUploadResult ret);
    void OnUploadVoice(UploadVoiceResult ret);
    void OnNotifyLeftSecond(NotifyLeftSecondResult ret);
    void OnNotifyVolume(NotifyVolumeResult ret);
    void OnExceedLimitTime(CallbackResult ret);
}

public interface IIMVoicePlayCallback
{
    void OnStartPlay(StartPlayResult ret);
    void OnFinishPlay(FinishPlayResult ret);
}

public interface IASRVoiceRecordCallback
{
    void OnASRInit(CallbackResult ret);
    void OnEngineStart(CallbackResult ret);
    void OnEngineStop(CallbackResult ret);
    void OnEngineError(CallbackResult ret);
    void OnASRStartRecord(CallbackResult ret);
    void OnASRStopRecord(CallbackResult ret);
    void OnASRCancelRecord(CallbackResult ret);
}
