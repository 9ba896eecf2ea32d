using System.Collections;
using Ambrix;
using Engine;

/// <summary>
/// Plays states of the <see cref="Animator"/> beside it, one a frame on each layer, and tells scripts when a clip has come to its end.
/// </summary>
[ScriptApi]
public sealed class AnimatorEventExpand : Component
{
    public Animator? _Animator
    {
        get => field ??= GetComponent<Animator>();
        set;
    }

    /// <summary>What played last is played again when the component is enabled anew.</summary>
    public bool AutoContinue;

    /// <summary>Nobody waits for the end of a clip any more when the component is disabled.</summary>
    public bool AutoCleateEvent = true;

    /// <summary>Those who wait for the end of a clip, by its name.</summary>
    readonly Dictionary<string, Queue<Action?>> OnEndAnimEventsDic = [];

    /// <summary>The clips of the controller by their names, and whether they begin anew at their end.</summary>
    readonly Dictionary<string, bool> _EventsIsLoopDic = [];

    /// <summary>What is to be played next, by layers.</summary>
    readonly Dictionary<int, AnimData> _PlayAnimDic = [];

    /// <summary>The layers on which something was played in this frame.</summary>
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

    /// <summary>A script's function mostly holds the figure, which could never be freed while it holds that.</summary>
    public override void OnDestroy() => ClearAllCallBack();

    /// <summary>Finds out which clips there are; needed again when the animator has got another controller.</summary>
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

    /// <summary>Plays a state at once, or in the next frame when the layer has got one in this: then the last one asked for.</summary>
    /// <param name="time">Where in its motion, 0 to 1; below 0 at its beginning, or on where it plays already.</param>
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

    /// <summary>Has a function called when a clip comes to its end, once.</summary>
    /// <param name="isonly">Only if nobody else waits for that.</param>
    public void AddEndCallBack(string key, Action? start, bool isonly)
    {
        // Scripts may wait for the end of a clip before they switch the figure on.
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

    /// <summary>Clips call this at their ends.</summary>
    public void OnEndCallBack(string stringParameter)
    {
        RunEndCallBacks(stringParameter);
        if (!_EventsIsLoopDic.GetValueOrDefault(stringParameter) && _LastPlayName == stringParameter)
            _LastPlayName = "";
    }

    /// <summary>Calls all who wait, as if every clip had come to its end.</summary>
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

    /// <summary>For clips that call it.</summary>
    public void OnPlayAudio(string stringParameter) { }

    /// <summary>Who begins to wait again meanwhile waits for the next end.</summary>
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
