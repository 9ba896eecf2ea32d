/*
 * Defines the answers to voice requests as plain data: each class adds public fields to
 * CallbackResult and contains no logic. The strings are nullable, so readers must handle null. A
 * number that is not set stays 0, which looks the same as a real 0.
 */
namespace QMSDK;

public sealed class StartPlayResult : CallbackResult
{
    public string? voiceId;
}

public sealed class FinishPlayResult : CallbackResult
{
    public string? voiceId;
}

public sealed class FinishRecordResult : CallbackResult
{
    public string? voiceId;

    /// <summary>The duration of the recording in milliseconds.</summary>
    public long voiceDuration;
}

public sealed class FinishRecordNotUploadResult : CallbackResult
{
    /// <summary>
    /// Identifies the recording here; unlike FinishRecordResult, this answer has no voiceId.
    /// </summary>
    public string? uniqueId;
    public long voiceDuration;
}

public sealed class UploadVoiceResult : CallbackResult
{
    public string? voiceId;
}

public sealed class NotifyLeftSecondResult : CallbackResult
{
    public int leftSecond;
}

public sealed class NotifyVolumeResult : CallbackResult
{
    /// <summary>The volume from 0 to 1.</summary>
    public double volume;
}

public sealed class VoiceTranslateResult : CallbackResult
{
    public string? voiceId;
    public string? voiceContent;
}

public sealed class LocalVoiceTranslateResult : CallbackResult
{
    public string? voiceContent;
}

public sealed class FetchLocalPathResult : CallbackResult
{
    public string? voiceId;
    public string? localPath;
}

public sealed class ASRTranslateResult : CallbackResult
{
    /// <summary>
    /// Kept apart from translateResult, so a reader must check both for null.
    /// </summary>
    public string? partialResult;
    public string? translateResult;
    public string? voiceId;
    public long voiceTime;
    public double volume;
}
