using Engine;
using Engine.Playables;
using ScriptHost;
using VoskEngine.Animations;

namespace VoskEngine.Playables;

/// <summary>Fades from one playable to another. See <see cref="TranslatePlayableBehaviour"/>.</summary>
[ScriptApi]
[method: NoVAzaviz]
public sealed class TranslatePlayable(ScriptPlayable<TranslatePlayableBehaviour> handle) : Playable(handle)
{
    /// <summary>Creates a playable that immediately starts to fade.</summary>
    /// <param name="translateTime">The duration of the fade in seconds.</param>
    /// <param name="getInWeightByTimeRate">
    /// Returns the weight of the new playable for the progress of the fade, both from 0 to 1. If it is null, the fade is linear.
    /// </param>
    public static TranslatePlayable Create(
        PlayableGraph graph,
        Playable? outPlayable,
        Playable? inPlayable,
        double translateTime,
        DelegateGetInWeightByTimeRate? getInWeightByTimeRate
    )
    {
        if (
            HotFix.Replaces(
                642,
                out TranslatePlayable result,
                graph,
                outPlayable,
                inPlayable,
                translateTime,
                getInWeightByTimeRate
            )
        )
            return result;
        return new(
            TranslatePlayableBehaviour.Create(
                graph.GetHandle(),
                outPlayable?.GetHandle(),
                inPlayable?.GetHandle(),
                translateTime,
                getInWeightByTimeRate
            )
        );
    }
}
