using System.Text.Json.Nodes;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Plays voice messages one after the other. The game is notified of the start and the end of each message, even if the message
// cannot be played.
sealed partial class VoiceMessages
{
    CancellationTokenSource playCancellation = new();

    [Answers("requestStartPlaySingleVoice")]
    void PlayMessage(JsonObject param) => Play([DataUtils.GetString(param, "voiceId")]);

    [Answers("requestStartPlay", "requestASRStartPlayVoice")]
    void PlayMessages(JsonObject param) => Play([.. Json.ToArray(param["voiceIds"]).Select(Json.ToText)]);

    void Play(string[] ids)
    {
        StopPlaying();
        playCancellation = new();
        _ = Play(ids, playCancellation.Token);
    }

    [Answers("requestStopPlay", "requestASRStopPlayVoice")]
    void StopPlaying() => playCancellation.Cancel();

    async Task Play(string[] ids, CancellationToken cancellationToken)
    {
        foreach (string id in ids)
        {
            if (cancellationToken.IsCancellationRequested)
                return;
            VoicePlayback? playback = null;
            var answer = new JsonObject { ["voiceId"] = id };
            try
            {
                string path = FindFile(id);
                playback =
                    await Task.Run(() => VoicePlayback.Start(path))
                    ?? throw new RequestException(ErrorCode.VoiceIMPlayFailed, "The message cannot be played here.");
            }
            catch (RequestException exception)
            {
                (answer["code"], answer["message"]) = (exception.Code, exception.Message);
            }
            using PauseListener? pauseListener = playback is null ? null : new(playback.SetPaused);
            await Platform.Raise("requestStartPlayResult", answer);
            while (playback is { IsFinished: false } && !cancellationToken.IsCancellationRequested)
                await Task.Delay(updateInterval, cancellationToken)
                    .ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing | ConfigureAwaitOptions.ContinueOnCapturedContext);
            playback?.Dispose();
            await Platform.Raise("requestFinishPlayResult", answer);
        }
    }
}
