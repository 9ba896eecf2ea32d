using System.Text.Json.Nodes;
using QSDK;
using UNBridgeLib;

namespace Sdk.Desktop;

// Plays voice messages one after the other. The game is notified of the start and the end of each message, even if the message
// cannot be played.
sealed partial class VoiceMessages
{
    CancellationTokenSource playing = new();

    [Answers("requestStartPlaySingleVoice")]
    void PlayOne(JsonObject param) => Play([DataUtils.GetString(param, "voiceId")]);

    [Answers("requestStartPlay", "requestASRStartPlayVoice")]
    void PlayAll(JsonObject param) => Play([.. Json.List(param["voiceIds"]).Select(Json.Text)]);

    void Play(string[] ids)
    {
        StopPlaying();
        playing = new();
        _ = Play(ids, playing.Token);
    }

    [Answers("requestStopPlay", "requestASRStopPlayVoice")]
    void StopPlaying() => playing.Cancel();

    async Task Play(string[] ids, CancellationToken end)
    {
        foreach (string id in ids)
        {
            if (end.IsCancellationRequested)
                return;
            VoicePlayback? sound = null;
            var answer = new JsonObject { ["voiceId"] = id };
            try
            {
                string path = Find(id);
                sound =
                    await Task.Run(() => VoicePlayback.Start(path))
                    ?? throw new Refusal(ErrorCode.VoiceIMPlayFailed, "The message cannot be played here.");
            }
            catch (Refusal refusal)
            {
                (answer["code"], answer["message"]) = (refusal.Code, refusal.Message);
            }
            using PauseListener? pauses = sound is null ? null : new(sound.Hold);
            await Platform.Raise("requestStartPlayResult", answer);
            while (sound is { IsOver: false } && !end.IsCancellationRequested)
                await Task.Delay(pause, end)
                    .ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing | ConfigureAwaitOptions.ContinueOnCapturedContext);
            sound?.Dispose();
            await Platform.Raise("requestFinishPlayResult", answer);
        }
    }
}
