using Engine;

namespace AK.Wwise;

/// <summary>The sounds that a UI element plays when it is enabled and when it is clicked.</summary>
[ScriptApi]
public sealed class UIWwiseEvent : Component
{
    /// <summary>The sound event for clicks. If it is empty, the default click sound is played.</summary>
    public string m_onClickEvent = "";
    public bool m_disableOnClickSound;
    public string m_onEnableEvent = "";

    /// <summary>Whether the sound of <see cref="m_onEnableEvent"/> stops when the element is disabled.</summary>
    public bool m_stopOnDisable;

    /// <summary>The duration of the fade-out in milliseconds.</summary>
    public int m_stopTransitionTime = 100;

    public void PlayOnClickSound() => PlayClick(this, null);

    /// <summary>
    /// Plays the click sound of an element, or the default click sound if <paramref name="soundEvent"/> is null or has none. Does
    /// nothing if the click sound of the element is disabled.
    /// </summary>
    /// <param name="emitter">The object that emits the sound, or null for a sound without a position.</param>
    internal static void PlayClick(UIWwiseEvent? soundEvent, SceneObject? emitter)
    {
        if (soundEvent is { m_disableOnClickSound: true })
            return;
        string sound = string.IsNullOrEmpty(soundEvent?.m_onClickEvent)
            ? WwiseHelper.UIDefaultOnClickSoundEventName
            : soundEvent.m_onClickEvent;
        // The click may have destroyed the panel. Play the sound anyway.
        WwiseAudioManager.Instance.PlayUISound(sound, emitter.Exists() ? emitter : null);
    }

    /// <summary>Plays the click sound of a toggle, but only if it was switched on.</summary>
    public void PlayOnClickSound(bool isOn)
    {
        if (isOn)
            PlayOnClickSound();
    }

    public override void OnEnable()
    {
        if (!string.IsNullOrEmpty(m_onEnableEvent))
            WwiseAudioManager.Instance.PlayUISound(m_onEnableEvent, sceneObject);
    }

    public override void OnDisable()
    {
        if (m_stopOnDisable && !string.IsNullOrEmpty(m_onEnableEvent))
            WwiseAudioManager.Instance.StopSound(m_onEnableEvent, sceneObject, m_stopTransitionTime);
    }
}
