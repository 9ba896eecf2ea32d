/*
 * Bundles voice messages and speech recognition in one object. Voice.Service asks the
 * ServiceProvider for it on every access and is null if the answer is not an IVoiceService.
 */
using QSDK.ASRVoice;
using QSDK.IMVoice;

namespace QSDK;

public interface IVoiceService : IService
{
    IIMVoice IMVoice { get; }
    IASRVoice ASRVoice { get; }
}

public static class Voice
{
    public static IVoiceService? Service => ServiceProvider.Instance.GetService(ServiceType.Voice, "") as IVoiceService;
}

/// <summary>Contains the services for voice messages and speech recognition.</summary>
public sealed class VoiceService : IVoiceService
{
    readonly IMVoice.IMVoice imVoice = new();
    readonly ASRVoice.ASRVoice asrVoice = new();

    public IIMVoice IMVoice => imVoice;
    public IASRVoice ASRVoice => asrVoice;
}
