using System.Collections;
using Engine;

namespace AK.Wwise;

/// <summary>Plays sounds for the animation states of a UI element, for example when a panel opens.</summary>
[ScriptApi]
public sealed class UIWwiseAnimStateEvent : Component
{
    const int FadeTime = 100;

    /// <summary>The sounds of the animation states. If a state occurs more than once, the first entry is used.</summary>
    public List<UIWwiseAnimStateSoundInfo> m_uiWwiseAnimStateSoundInfos = [];

    Animator? animator;
    Routine? playRoutine;

    /// <summary>The state whose sound was started last, or an empty string.</summary>
    string currentStateName = "";

    /// <summary>
    /// Stops the previous sound, starts the sound of a state and returns its playing ID. If the state has no sound, returns 0
    /// and the previous sound continues.
    /// </summary>
    public uint PlayUIStateSound(string stateName)
    {
        if (string.IsNullOrEmpty(stateName) || animator is not { isActiveAndEnabled: true } || !isActiveAndEnabled)
            return 0;
        if (FindSound(stateName) is not { } info)
            return 0;
        playRoutine?.Stop();
        if (string.IsNullOrEmpty(info.m_stateSoundEvent))
            return 0;
        StopCurrentUIStateSound(FadeTime);
        uint playingID = WwiseAudioManager.Instance.PlayUISound(info.m_stateSoundEvent, sceneObject);
        currentStateName = stateName;
        return playingID;
    }

    /// <param name="transitionTime">The duration of the fade-out in milliseconds.</param>
    public void StopCurrentUIStateSound(int transitionTime = FadeTime)
    {
        if (currentStateName == "" || FindSound(currentStateName) is not { m_stateSoundEvent: { Length: > 0 } sound })
            return;
        if (WwiseAudioManager.Instance.IsSoundEventPlaying(sceneObject, sound))
            WwiseAudioManager.Instance.StopSound(sound, sceneObject, Math.Max(0, transitionTime));
        currentStateName = "";
    }

    public override void OnCreate() => animator = GetComponent<Animator>();

    public override void OnEnable()
    {
        playRoutine?.Stop();
        playRoutine = StartRoutine(PlayCurrentState());
    }

    public override void OnDisable() => playRoutine?.Stop();

    /// <summary>Plays the sound of the current state. The animation starts one frame after the object was enabled.</summary>
    IEnumerator PlayCurrentState()
    {
        yield return null;
        if (!animator.Exists())
            yield break;
        AnimatorStateInfo state = animator.GetCurrentState(0);
        if (m_uiWwiseAnimStateSoundInfos.Find(info => state.IsName(info.m_stateName)) is { } current)
            currentStateName = current.m_stateName;
        PlayUIStateSound(currentStateName);
    }

    UIWwiseAnimStateSoundInfo? FindSound(string state) => m_uiWwiseAnimStateSoundInfos.Find(info => info.m_stateName == state);
}

[ScriptApi]
[Stored]
public sealed class UIWwiseAnimStateSoundInfo
{
    public string m_stateName = "";
    public string m_stateSoundEvent = "";

    /// <summary>Stored in files, but has no effect.</summary>
    public bool m_stopSoundOnStateSwitchOrDisable;
}
