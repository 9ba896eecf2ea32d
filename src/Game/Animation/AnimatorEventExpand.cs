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

    /// <summary>
    /// Whether enabling the component restarts the state that was played last. A clip that does not loop is not restarted after
    /// its end.
    /// </summary>
    public bool AutoContinue;

    /// <summary>Whether disabling the component removes all callbacks that wait for the end of a clip.</summary>
    public bool AutoCleateEvent = true;

    /// <summary>The callbacks that wait for the end of a clip, by clip name.</summary>
    readonly Dictionary<string, Queue<Action?>> OnEndAnimEventsDic = [];

    /// <summary>Whether a clip loops, by clip name. Contains all clips of the controller.</summary>
    readonly Dictionary<string, bool> isLoopingByClip = [];

    /// <summary>The next state to play, by layer.</summary>
    readonly Dictionary<int, AnimData> queuedStates = [];

    /// <summary>The layers on which a state was played in this frame.</summary>
    readonly HashSet<int> startedLayers = [];
    string lastStateName = "";
    int lastLayer;

    string ObjectPath => $"{transform.parent}/{name}";

    public override void OnCreate() => SetInit();

    public override void OnEnable()
    {
        if (AutoContinue && lastStateName != "")
            PlayAnim(lastStateName, lastLayer, -1f);
    }

    public override void OnDisable()
    {
        if (AutoCleateEvent)
            ClearAllCallBack();
        startedLayers.Clear();
        queuedStates.Clear();
    }

    /// <summary>
    /// Releases the callbacks, because script functions often reference the character and would keep it in memory.
    /// </summary>
    public override void OnDestroy() => ClearAllCallBack();

    /// <summary>
    /// Reads the clips of the controller and lets each clip report its end. Call this method again after the animator gets
    /// another controller.
    /// </summary>
    public void SetInit()
    {
        if (!_Animator.Exists())
            return;
        isLoopingByClip.Clear();
        foreach (AnimationClip clip in _Animator.controller?.animationClips ?? [])
        {
            if (!Array.Exists(clip.events, static animationEvent => animationEvent.functionName == nameof(OnEndCallBack)))
                clip.AddEvent(
                    new()
                    {
                        time = clip.length,
                        functionName = nameof(OnEndCallBack),
                        stringParameter = clip.name,
                        requiresReceiver = false,
                    }
                );
            isLoopingByClip[clip.name] = clip.isLooping;
        }
    }

    /// <summary>
    /// Plays a state immediately. If a state was already played on the layer in this frame, the new state starts in the next
    /// frame; the last such call counts. While the animator is inactive, nothing is played.
    /// </summary>
    /// <param name="time">
    /// The start time as a fraction of the clip from 0 to 1. A negative value starts at the beginning, or continues the state if
    /// it is already playing.
    /// </param>
    public void PlayAnim(string name, int layer, float time)
    {
        if (!_Animator.Exists())
        {
            XLog.Info($"{ObjectPath}找不到状态机{name}");
            return;
        }
        (lastStateName, lastLayer) = (name, layer);
        if (!sceneObject.activeInHierarchy || !_Animator.enabled)
        {
            XLog.Info($"{ObjectPath}状态机未激活{name}");
            return;
        }
        var state = new AnimData(layer, name, time);
        if (startedLayers.Contains(layer))
        {
            queuedStates[layer] = state;
            return;
        }
        Play(state);
        StartRoutine(PlayQueuedStates(layer));
    }

    /// <summary>
    /// Registers a function that is called once, at the next end of a clip. If the controller has no clip with this name, the
    /// function is called in the next frame, or immediately if the object is inactive.
    /// </summary>
    /// <param name="isonly">Whether to ignore the function if another one already waits for the end of this clip.</param>
    public void AddEndCallBack(string key, Action? start, bool isonly)
    {
        // Scripts may register callbacks before the character is activated for the first time.
        if (isLoopingByClip.Count == 0)
            SetInit();
        if (isLoopingByClip.ContainsKey(key))
        {
            if (!OnEndAnimEventsDic.TryGetValue(key, out var callbacks))
                OnEndAnimEventsDic[key] = callbacks = [];
            if (!isonly || callbacks.Count == 0)
                callbacks.Enqueue(start);
            return;
        }
        if (sceneObject.activeInHierarchy)
            StartRoutine(CallInNextFrame(start), onDeactivated: () => start?.Invoke());
        else
            start?.Invoke();
        XLog.Info($"{ObjectPath}找不到对应的动画名 请检查拼写是否正确 ({key})");
    }

    /// <summary>Called by the event at the end of each clip.</summary>
    public void OnEndCallBack(string stringParameter)
    {
        RunEndCallBacks(stringParameter);
        if (!isLoopingByClip.GetValueOrDefault(stringParameter) && lastStateName == stringParameter)
            lastStateName = "";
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
        foreach (var callbacks in OnEndAnimEventsDic.Values)
            callbacks.Clear();
        OnEndAnimEventsDic.Clear();
    }

    /// <summary>Does nothing. Clips may contain an event with this name.</summary>
    public void OnPlayAudio(string stringParameter) { }

    /// <summary>
    /// Calls the callbacks of a clip. Callbacks that are registered during these calls wait for the next end of the clip.
    /// </summary>
    void RunEndCallBacks(string clip)
    {
        if (!OnEndAnimEventsDic.TryGetValue(clip, out var callbacks))
            return;
        for (int remaining = callbacks.Count; remaining > 0 && callbacks.TryDequeue(out Action? callback); remaining--)
            callback?.Invoke();
    }

    void Play(AnimData state)
    {
        if (state.AnimName == "")
            return;
        if (state.Time >= 0f)
            _Animator!.Play(state.AnimName, state.Layer, state.Time);
        else
            _Animator!.Play(state.AnimName, state.Layer);
    }

    IEnumerator PlayQueuedStates(int layer)
    {
        startedLayers.Add(layer);
        yield return null;
        while (queuedStates.Remove(layer, out AnimData state))
        {
            Play(state);
            yield return null;
        }
        startedLayers.Remove(layer);
    }

    static IEnumerator CallInNextFrame(Action? callback)
    {
        yield return null;
        callback?.Invoke();
    }

    readonly record struct AnimData(int Layer, string AnimName, float Time);
}
