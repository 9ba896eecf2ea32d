using System.Collections;
using Engine;

namespace AK.Wwise;

/// <summary>Gives the states of an element's animations their sounds, such as the opening of a panel.</summary>
[ScriptApi]
public sealed class UIWwiseAnimStateEvent : Component
{
    const int FadeTime = 100;

    /// <summary>Of two for one state the first one counts.</summary>
    public List<UIWwiseAnimStateSoundInfo> m_uiWwiseAnimStateSoundInfos = [];

    Animator? m_animator;
    Routine? m_checkForPlayUIStateSoundOnEnable;

    /// <summary>The state whose sound was started last.</summary>
    string m_currentStateName = "";

    /// <summary>Starts the sound of a state in the place of the last one, and answers its number; 0 when there is none.</summary>
    public uint PlayUIStateSound(string stateName)
    {
        if (string.IsNullOrEmpty(stateName) || m_animator is not { isActiveAndEnabled: true } || !isActiveAndEnabled)
            return 0;
        if (Find(stateName) is not { } info)
            return 0;
        m_checkForPlayUIStateSoundOnEnable?.Stop();
        if (string.IsNullOrEmpty(info.m_stateSoundEvent))
            return 0;
        StopCurrentUIStateSound(FadeTime);
        uint playing = WwiseAudioManager.Instance.PlayUISound(info.m_stateSoundEvent, sceneObject);
        m_currentStateName = stateName;
        return playing;
    }

    /// <param name="transitionTime">Milliseconds in which it fades.</param>
    public void StopCurrentUIStateSound(int transitionTime = FadeTime)
    {
        if (m_currentStateName == "" || Find(m_currentStateName) is not { m_stateSoundEvent: { Length: > 0 } sound })
            return;
        if (WwiseAudioManager.Instance.IsSoundEventPlaying(sceneObject, sound))
            WwiseAudioManager.Instance.StopSound(sound, sceneObject, Math.Max(0, transitionTime));
        m_currentStateName = "";
    }

    public override void OnCreate() => m_animator = GetComponent<Animator>();

    public override void OnEnable()
    {
        m_checkForPlayUIStateSoundOnEnable?.Stop();
        m_checkForPlayUIStateSoundOnEnable = StartRoutine(PlayCurrentState());
    }

    public override void OnDisable() => m_checkForPlayUIStateSoundOnEnable?.Stop();

    /// <summary>The animation has begun one frame later.</summary>
    IEnumerator PlayCurrentState()
    {
        yield return null;
        if (!m_animator.Exists())
            yield break;
        AnimatorStateInfo state = m_animator.GetCurrentState(0);
        if (m_uiWwiseAnimStateSoundInfos.Find(info => state.IsName(info.m_stateName)) is { } current)
            m_currentStateName = current.m_stateName;
        PlayUIStateSound(m_currentStateName);
    }

    UIWwiseAnimStateSoundInfo? Find(string state) => m_uiWwiseAnimStateSoundInfos.Find(info => info.m_stateName == state);
}

[ScriptApi]
[Stored]
public sealed class UIWwiseAnimStateSoundInfo
{
    public string m_stateName = "";
    public string m_stateSoundEvent = "";

    /// <summary>Kept with the others; nothing goes by it.</summary>
    public bool m_stopSoundOnStateSwitchOrDisable;
}
