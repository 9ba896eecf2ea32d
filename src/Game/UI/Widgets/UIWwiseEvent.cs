using Engine;

namespace AK.Wwise;

/// <summary>The sounds of an element: one when it appears, and one that controls ask for when they are clicked.</summary>
[ScriptApi]
public sealed class UIWwiseEvent : Component
{
    /// <summary>Without one it is the common click.</summary>
    public string m_onClickEvent = "";
    public bool m_disableOnClickSound;
    public string m_onEnableEvent = "";

    /// <summary>The sound of the appearance ends with it.</summary>
    public bool m_stopOnDisable;

    /// <summary>Milliseconds in which it fades.</summary>
    public int m_stopTransitionTime = 100;

    public void PlayOnClickSound() => PlayClick(this, null);

    /// <summary>What a click sounds like on an element that may have sounds of its own.</summary>
    /// <param name="emitter">What it is heard from; null for anywhere.</param>
    internal static void PlayClick(UIWwiseEvent? own, SceneObject? emitter)
    {
        if (own is { m_disableOnClickSound: true })
            return;
        string sound = string.IsNullOrEmpty(own?.m_onClickEvent)
            ? WwiseHelper.UIDefaultOnClickSoundEventName
            : own.m_onClickEvent;
        // The click may have closed the panel for good. It is heard all the same.
        WwiseAudioManager.Instance.PlayUISound(sound, emitter.Exists() ? emitter : null);
    }

    /// <summary>For toggles, which are only heard when they are switched on.</summary>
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
