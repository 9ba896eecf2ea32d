using System.Text.Json.Nodes;
using Engine;
using QSDK;

[assembly: Feature(typeof(Sdk.Desktop.SpeechRecognition))]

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
sealed class SpeechRecognition : PlatformService
{
    const string UnavailableMessage = "Speech recognition is not available on a desktop.";

    [Answers("registerASR", "requestASRUnInit")]
    void Ignore() { }

    [Answers("requestASRInit", Event = "requestInitResult")]
    JsonObject Prepare() => throw new RequestException(ErrorCode.VoiceASRInitializeFailed, UnavailableMessage);

    [Answers("requestASRStartRecord", Event = "requestStartRecordResult")]
    JsonObject Start() => throw NotInitializedError;

    [Answers("requestASRStopRecord", Event = "requestStopRecordResult")]
    JsonObject Stop() => throw NotInitializedError;

    [Answers("requestASRCancelRecord", Event = "requestCancelRecordResult")]
    JsonObject Cancel() => throw NotInitializedError;

    static RequestException NotInitializedError => new(ErrorCode.VoiceASRUnInitialized, UnavailableMessage);

    [Answers("requestTranslate", "requestTranslateLocal")]
    JsonObject Transcribe(JsonObject param) =>
        new()
        {
            ["code"] = ErrorCode.VtranslateLanguageError,
            ["message"] = UnavailableMessage,
            ["voiceId"] = param["voiceId"]?.DeepClone(),
            ["voiceContent"] = "",
        };
}
