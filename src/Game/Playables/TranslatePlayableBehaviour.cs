/*
 * Blends two playables through a temporary two-input mixer, then puts the new playable in the
 * mixer's place. Create either starts the fade or goes straight to the finished state.
 * PrepareFrame sets the weights from the mixer's own time until the fade is complete. The state
 * field tells which of translatingMixer and finalPlayable is in use, and OnPlayableDestroy relies
 * on it to choose what to release.
 */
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

    static readonly DelegateGetInWeightByTimeRate linear = static rate => rate;

    FadeState state;
    Playable? translatingMixer;
    Playable? finalPlayable;
    double translateTime;
    DelegateGetInWeightByTimeRate getInWeightByTimeRate = linear;

    public static ScriptPlayable<TranslatePlayableBehaviour> Create(
        PlayableGraph graph,
        Playable? translateOut,
        Playable? translateIn,
        double translateTime,
        DelegateGetInWeightByTimeRate? getInWeightByTimeRate
    )
    {
        var playable = new ScriptPlayable<TranslatePlayableBehaviour>(graph, new(), 1);
        playable.behaviour.translateTime = translateTime;
        playable.behaviour.SetGetInWeightByTimeRate(getInWeightByTimeRate);
        // A duration of zero, below zero or NaN skips the mixer, so the old playable is destroyed
        // at once.
        if (translateTime > 0)
            playable.behaviour.EnterTranslating(playable, translateOut, translateIn);
        else
        {
            Destroy(translateOut);
            playable.behaviour.EnterFinish(playable, translateIn);
        }
        return playable;
    }

    public double GetTranslateTime() => translateTime;

    public void SetGetInWeightByTimeRate(DelegateGetInWeightByTimeRate? fn) => getInWeightByTimeRate = fn ?? linear;

    public static void Destroy(Playable? playable)
    {
        if (playable is { canBeDestroyed: true })
            playable.Destroy();
    }

    public override void PrepareFrame(Playable playable)
    {
        if (state != FadeState.Translating)
            return;
        // With translateTime 0.5 and a mixer time of 0.2, the rate is 0.4, and the linear function
        // gives weights of 0.4 in and 0.6 out.
        float rate = translateTime > 0 ? (float)Math.Clamp(translatingMixer!.time / translateTime, 0, 1) : 1f;
        // Clamping keeps both weights between 0 and 1 with a sum of 1, even if a custom function
        // overshoots, such as 1.2 becoming 1.
        float weight = Math.Clamp(getInWeightByTimeRate(rate), 0f, 1f);
        // The callback may have destroyed this playable.
        if (state != FadeState.Translating)
            return;
        translatingMixer!.SetInputWeight(InPort, weight);
        translatingMixer.SetInputWeight(OutPort, 1f - weight);
        // The rate ends the fade, not the weight, so a function that returns less than 1 at the
        // end still finishes.
        if (rate >= 1f)
            EnterFinish(playable, EndTranslating(playable));
    }

    public override void OnPlayableDestroy(Playable playable)
    {
        // EndTranslating already destroys the old playable and returns the new one, so this call
        // destroys the remaining half.
        if (state == FadeState.Translating)
            Destroy(EndTranslating(playable));
        else if (state == FadeState.Finish)
            Destroy(finalPlayable);
        else
            return;
        (state, finalPlayable, getInWeightByTimeRate) = (FadeState.DeInit, null, linear);
    }

    void EnterTranslating(Playable playable, Playable? translateOut, Playable? translateIn)
    {
        state = FadeState.Translating;
        translatingMixer = new(playable.graph, 2);
        // A missing playable leaves its port empty, so the fade then runs from or to nothing.
        if (translateIn is not null)
            translatingMixer.Connect(InPort, translateIn, 0f);
        if (translateOut is not null)
            translatingMixer.Connect(OutPort, translateOut, 1f);
        playable.Connect(0, translatingMixer, 1f);
    }

    /// <summary>Removes the mixer and returns the new playable.</summary>
    Playable? EndTranslating(Playable playable)
    {
        Playable mixer = translatingMixer!;
        translatingMixer = null;
        if (!mixer.exists)
            return null;
        // Both inputs are read while they are still connected, and input 0 of this playable is
        // freed for EnterFinish to reuse.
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
        (state, finalPlayable) = (FadeState.Finish, translateIn);
        // Null, or a playable that can no longer be destroyed, is not connected, which leaves
        // input 0 empty.
        if (translateIn is { canBeDestroyed: true })
            playable.Connect(0, translateIn, 1f);
    }

    enum FadeState
    {
        UnInit = 0,
        Translating = 1,
        Finish = 2,
        DeInit = 3,
    }
}
