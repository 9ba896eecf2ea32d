namespace Engine.Sound;

/// <summary>
/// A posted event with the sounds that it has started. It ends with its last sound, and the callback is then called exactly once.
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
        var playingSound = new PlayingSound(this, sound, fade);
        sounds.Add(playingSound);
        playingSound.Start();
    }

    public void RemoveEndedSounds() => sounds.RemoveAll(static sound => sound.HasEnded);

    /// <summary>
    /// Updates the sounds in each frame. If the scene object was destroyed, sounds that would never end are faded out.
    /// </summary>
    public void Update(Transform? listener)
    {
        const float OrphanFadeSeconds = 0.5f;
        bool isOrphaned = !emitter.SceneObject.Exists();
        foreach (PlayingSound sound in sounds)
        {
            if (isOrphaned && sound is { IsEndless: true, IsStopping: false })
                sound.Stop(OrphanFadeSeconds);
            sound.Update(listener);
        }
        RemoveEndedSounds();
    }

    /// <summary>Calls the callback if it was requested.</summary>
    public void NotifyEnd()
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
