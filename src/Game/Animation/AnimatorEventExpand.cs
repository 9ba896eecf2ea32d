using System.Collections;
using Ambrix;
using Engine;

/// <summary>
/// Plays states of the object's <see cref="Animator"/> and notifies scripts when a clip ends. At most one state starts per frame
/// on each layer.
/// </summary>
[ScriptApi]
public sealed class AnimatorEventExpand : Component
{
    public Animator? _Animator
    {
        get => field ??= GetComponent<Animator>();
        set;
    }

    /// <summary>Whether the last state that was played starts again when the component is enabled.</summary>
    public bool AutoContinue;

    /// <summary>Whether disabling the component removes all callbacks that wait for the end of a clip.</summary>
    public bool AutoCleateEvent = true;

    /// <summary>The callbacks that wait for the end of a clip, by clip name.</summary>
    readonly Dictionary<string, Queue<Action?>> OnEndAnimEventsDic = [];

    /// <summary>Whether a clip loops, by clip name. Contains all clips of the controller.</summary>
    readonly Dictionary<string, bool> _EventsIsLoopDic = [];

    /// <summary>The next state to play, by layer.</summary>
    readonly Dictionary<int, AnimData> _PlayAnimDic = [];

    /// <summary>The layers on which a state was played in this frame.</summary>
    readonly HashSet<int> _AnimPlayingDatas = [];
    string _LastPlayName = "";
    int _LastPlayLayer;

    string Place => $"{transform.parent}/{name}";

    public override void OnCreate() => SetInit();

    public override void OnEnable()
    {
        if (AutoContinue && _LastPlayName != "")
            PlayAnim(_LastPlayName, _LastPlayLayer, -1f);
    }

    public override void OnDisable()
    {
        if (AutoCleateEvent)
            ClearAllCallBack();
        _AnimPlayingDatas.Clear();
        _PlayAnimDic.Clear();
    }

    /// <summary>
    /// Releases the callbacks. Script functions often reference the character, and the character could then never be collected.
    /// </summary>
    public override void OnDestroy() => ClearAllCallBack();

    /// <summary>
    /// Reads the list of clips from the controller. Call this method again after the animator gets another controller.
    /// </summary>
    public void SetInit()
    {
        if (!_Animator.Exists())
            return;
        _EventsIsLoopDic.Clear();
        foreach (AnimationClip clip in _Animator.controller?.animationClips ?? [])
        {
            if (!Array.Exists(clip.events, static moment => moment.functionName == nameof(OnEndCallBack)))
                clip.AddEvent(
                    new()
                    {
                        time = clip.length,
                        functionName = nameof(OnEndCallBack),
                        stringParameter = clip.name,
                        requiresReceiver = false,
                    }
                );
            _EventsIsLoopDic[clip.name] = clip.isLooping;
        }
    }

    /// <summary>
    /// Plays a state immediately. If a state was already played on the layer in this frame, the new state starts in the next
    /// frame; the last such call counts.
    /// </summary>
    /// <param name="time">
    /// The start time as a fraction of the clip from 0 to 1. A negative value starts at the beginning, or continues the state if
    /// it is already playing.
    /// </param>
    public void PlayAnim(string name, int layer, float time)
    {
        if (!_Animator.Exists())
        {
            XLog.Info($"{Place}找不到状态机{name}");
            return;
        }
        (_LastPlayName, _LastPlayLayer) = (name, layer);
        if (!sceneObject.activeInHierarchy || !_Animator.enabled)
        {
            XLog.Info($"{Place}状态机未激活{name}");
            return;
        }
        var wanted = new AnimData(layer, name, time);
        if (_AnimPlayingDatas.Contains(layer))
        {
            _PlayAnimDic[layer] = wanted;
            return;
        }
        Play(wanted);
        StartRoutine(PlayNext(layer));
    }

    /// <summary>
    /// Registers a function that is called once, at the next end of a clip. If the controller has no clip with this name, the
    /// function is called in the next frame, or immediately if the object is inactive.
    /// </summary>
    /// <param name="isonly">Whether to ignore the function if another one already waits for the end of this clip.</param>
    public void AddEndCallBack(string key, Action? start, bool isonly)
    {
        // Scripts may register callbacks before the character is activated for the first time.
        if (_EventsIsLoopDic.Count == 0)
            SetInit();
        if (_EventsIsLoopDic.ContainsKey(key))
        {
            if (!OnEndAnimEventsDic.TryGetValue(key, out var waiting))
                OnEndAnimEventsDic[key] = waiting = [];
            if (!isonly || waiting.Count == 0)
                waiting.Enqueue(start);
            return;
        }
        if (sceneObject.activeInHierarchy)
            StartRoutine(CallNext(start), switchedOff: () => start?.Invoke());
        else
            start?.Invoke();
        XLog.Info($"{Place}找不到对应的动画名 请检查拼写是否正确 ({key})");
    }

    /// <summary>Called by the event at the end of each clip.</summary>
    public void OnEndCallBack(string stringParameter)
    {
        RunEndCallBacks(stringParameter);
        if (!_EventsIsLoopDic.GetValueOrDefault(stringParameter) && _LastPlayName == stringParameter)
            _LastPlayName = "";
    }

    /// <summary>Calls all registered callbacks, as if every clip had ended.</summary>
    public void OnAllEndCallBack()
    {
        foreach (string key in OnEndAnimEventsDic.Keys.ToArray())
            RunEndCallBacks(key);
    }

    public void ClearCallBack(string key) => OnEndAnimEventsDic.GetValueOrDefault(key)?.Clear();

    public void ClearAllCallBack()
    {
        foreach (var waiting in OnEndAnimEventsDic.Values)
            waiting.Clear();
        OnEndAnimEventsDic.Clear();
    }

    /// <summary>Does nothing. Clips may contain an event with this name.</summary>
    public void OnPlayAudio(string stringParameter) { }

    /// <summary>
    /// Calls the callbacks of a clip. Callbacks that are registered during the loop wait for the next end of the clip.
    /// </summary>
    void RunEndCallBacks(string clip)
    {
        if (!OnEndAnimEventsDic.TryGetValue(clip, out var waiting))
            return;
        for (int left = waiting.Count; left > 0 && waiting.TryDequeue(out Action? callback); left--)
            callback?.Invoke();
    }

    void Play(AnimData wanted)
    {
        if (wanted.AnimName == "")
            return;
        if (wanted.Time >= 0f)
            _Animator!.Play(wanted.AnimName, wanted.Layer, wanted.Time);
        else
            _Animator!.Play(wanted.AnimName, wanted.Layer);
    }

    IEnumerator PlayNext(int layer)
    {
        _AnimPlayingDatas.Add(layer);
        yield return null;
        while (_PlayAnimDic.Remove(layer, out AnimData wanted))
        {
            Play(wanted);
            yield return null;
        }
        _AnimPlayingDatas.Remove(layer);
    }

    static IEnumerator CallNext(Action? callback)
    {
        yield return null;
        callback?.Invoke();
    }

    readonly record struct AnimData(int Layer, string AnimName, float Time);
}
