namespace Engine.Sound;

/// <summary>
/// One posted event, with the sounds that it has begun. It ends with the last of them, and whoever asked for it hears of that exactly
/// once, whatever the reason.
/// </summary>
sealed class PlayingEvent(
    uint id,
    uint eventId,
    Emitter emitter,
    uint flags,
    AkCallbackManager.EventCallback? callback,
    object? cookie
)
{
    readonly List<PlayingSound> sounds = [];

    public uint Id => id;
    public uint EventId => eventId;
    public Emitter Emitter => emitter;
    public List<PlayingSound> Sounds => sounds;

    public bool HasEnded => sounds.Count == 0;

    public void Play(string sound, float fade)
    {
        var playing = new PlayingSound(this, sound, fade);
        sounds.Add(playing);
        playing.Start();
    }

    /// <summary>Lets go of the sounds that have ended.</summary>
    public void Look() => sounds.RemoveAll(static sound => sound.HasEnded);

    /// <summary>Each frame: sounds follow their object. Of one that is gone, those end that would go on for ever.</summary>
    public void Update(Transform? listener)
    {
        const float FadeOfTheLost = 0.5f;
        bool isLost = !emitter.SceneObject.Exists();
        foreach (PlayingSound sound in sounds)
        {
            if (isLost && sound is { IsEndless: true, IsStopping: false })
                sound.Stop(FadeOfTheLost);
            sound.Update(listener);
        }
        Look();
    }

    public void TellEnd()
    {
        if (callback is null || (flags & (uint)AkCallbackType.AK_EndOfEvent) == 0)
            return;
        var info = new AkEventCallbackInfo(cookie, emitter.Id, id, eventId);
        Events.Listeners.Call(
            callback,
            info,
            static (listener, info) => listener(info.cookie, AkCallbackType.AK_EndOfEvent, info)
        );
    }
}
