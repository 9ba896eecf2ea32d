using System.Text.Json.Nodes;
using Engine;
using QSDK;

[assembly: Feature(typeof(Sdk.Desktop.Speech))]

namespace Sdk.Desktop;

/// <summary>Rejects requests for speech recognition, which is not available on a desktop.</summary>
[Raises(
    "requestStartEngineResult",
    "requestStopEngineResult",
    "requestEngineErrorResult",
    "requestPartialTranslateResult",
    "requestTranslateResult",
    "requestFinalTranslateResult",
    "requestVolumeLevelResult"
)]
sealed class Speech : PlatformService
{
    const string Reason = "Speech recognition is not available on a desktop.";

    [Answers("registerASR", "requestASRUnInit")]
    void Ignore() { }

    [Answers("requestASRInit", Event = "requestInitResult")]
    JsonObject Prepare() => throw new Refusal(ErrorCode.VoiceASRInitializeFailed, Reason);

    [Answers("requestASRStartRecord", Event = "requestStartRecordResult")]
    JsonObject Start() => throw NotBegun;

    [Answers("requestASRStopRecord", Event = "requestStopRecordResult")]
    JsonObject Stop() => throw NotBegun;

    [Answers("requestASRCancelRecord", Event = "requestCancelRecordResult")]
    JsonObject Cancel() => throw NotBegun;

    static Refusal NotBegun => new(ErrorCode.VoiceASRUnInitialized, Reason);

    [Answers("requestTranslate", "requestTranslateLocal")]
    JsonObject WriteDown(JsonObject param) =>
        new()
        {
            ["code"] = ErrorCode.VtranslateLanguageError,
            ["message"] = Reason,
            ["voiceId"] = param["voiceId"]?.DeepClone(),
            ["voiceContent"] = "",
        };
}
