using Engine.Playables;

namespace VoskEngine.Animations;

/// <summary>Returns the weight of the new playable for the progress of a fade, both from 0 to 1.</summary>
public delegate float DelegateGetInWeightByTimeRate(float rate);

/// <summary>
/// Fades from one playable to another and owns both. The old playable is destroyed at the end of the fade, the new one together
/// with this playable.
/// </summary>
public sealed class TranslatePlayableBehaviour : PlayableBehaviour
{
    const int InPort = 0;
    const int OutPort = 1;

    static readonly DelegateGetInWeightByTimeRate even = static rate => rate;

    EState _state;
    Playable? _translatingMixer;
    Playable? _finishTranslateIn;
    double _translateTime;
    DelegateGetInWeightByTimeRate _getInWeightByTimeRate = even;

    public static ScriptPlayable<TranslatePlayableBehaviour> Create(
        PlayableGraph graph,
        Playable? translateOut,
        Playable? translateIn,
        double translateTime,
        DelegateGetInWeightByTimeRate? getInWeightByTimeRate
    )
    {
        var made = new ScriptPlayable<TranslatePlayableBehaviour>(graph, new(), 1);
        made.behaviour._translateTime = translateTime;
        made.behaviour.SetGetInWeightByTimeRate(getInWeightByTimeRate);
        if (translateTime > 0)
            made.behaviour.EnterTranslating(made, translateOut, translateIn);
        else
        {
            Destroy(translateOut);
            made.behaviour.EnterFinish(made, translateIn);
        }
        return made;
    }

    public double GetTranslateTime() => _translateTime;

    public void SetGetInWeightByTimeRate(DelegateGetInWeightByTimeRate? fn) => _getInWeightByTimeRate = fn ?? even;

    public static void Destroy(Playable? playable)
    {
        if (playable is { canBeDestroyed: true })
            playable.Destroy();
    }

    public override void PrepareFrame(Playable playable)
    {
        if (_state != EState.Translating)
            return;
        float rate = _translateTime > 0 ? (float)Math.Clamp(_translatingMixer!.time / _translateTime, 0, 1) : 1f;
        float weight = Math.Clamp(_getInWeightByTimeRate(rate), 0f, 1f);
        // The callback may have destroyed this playable.
        if (_state != EState.Translating)
            return;
        _translatingMixer!.SetInputWeight(InPort, weight);
        _translatingMixer.SetInputWeight(OutPort, 1f - weight);
        if (rate >= 1f)
            EnterFinish(playable, EndTranslating(playable));
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        if (_state == EState.Translating)
            Destroy(EndTranslating(playable));
        else if (_state == EState.Finish)
            Destroy(_finishTranslateIn);
        else
            return;
        (_state, _finishTranslateIn, _getInWeightByTimeRate) = (EState.DeInit, null, even);
    }

    void EnterTranslating(Playable playable, Playable? translateOut, Playable? translateIn)
    {
        _state = EState.Translating;
        _translatingMixer = new(playable.graph, 2);
        if (translateIn is not null)
            _translatingMixer.Connect(InPort, translateIn, 0f);
        if (translateOut is not null)
            _translatingMixer.Connect(OutPort, translateOut, 1f);
        playable.Connect(0, _translatingMixer, 1f);
    }

    /// <summary>Removes the mixer and returns the new playable.</summary>
    Playable? EndTranslating(Playable playable)
    {
        Playable mixer = _translatingMixer!;
        _translatingMixer = null;
        if (!mixer.exists)
            return null;
        var (translateIn, translateOut) = (mixer.GetInput(InPort), mixer.GetInput(OutPort));
        playable.Disconnect(0);
        mixer.Disconnect(OutPort);
        mixer.Disconnect(InPort);
        mixer.Destroy();
        Destroy(translateOut);
        return translateIn;
    }

    void EnterFinish(Playable playable, Playable? translateIn)
    {
        (_state, _finishTranslateIn) = (EState.Finish, translateIn);
        if (translateIn is { canBeDestroyed: true })
            playable.Connect(0, translateIn, 1f);
    }

    enum EState
    {
        UnInit = 0,
        Translating = 1,
        Finish = 2,
        DeInit = 3,
    }
}
