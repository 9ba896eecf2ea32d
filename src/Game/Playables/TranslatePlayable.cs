using Engine;
using Engine.Playables;
using ScriptHost;
using VoskEngine.Animations;

namespace VoskEngine.Playables;

/// <summary>Fades from one playable to another, see <see cref="TranslatePlayableBehaviour"/>.</summary>
[ScriptApi]
[method: NoVAzaviz]
public sealed class TranslatePlayable(ScriptPlayable<TranslatePlayableBehaviour> handle) : Playable(handle)
{
    /// <param name="translateTime">Seconds.</param>
    /// <param name="getInWeightByTimeRate">How much of the new one shows after a share of the time; none for an even fade.</param>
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
