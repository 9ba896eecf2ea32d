using Engine;
using ScriptHost;

namespace VoskEngine;

// Moments of the character's clips. They belong to the clips, and so to all characters that have these.
public sealed partial class MixAnimationMecanim
{
    /// <summary>Lets a clip call a method of the components beside it, once however often this is asked for.</summary>
    /// <param name="eventTime">Seconds from the start of the clip.</param>
    public void AddAnimEvent(string animName, string funcName, float eventTime, string? param = null)
    {
        if (HotFix.Replaces(47, this, animName, funcName, eventTime, param))
            return;
        if (Clip(animName) is not { } clip || Array.Exists(clip.events, IsSame))
            return;
        clip.AddEvent(
            new()
            {
                time = eventTime,
                functionName = funcName,
                stringParameter = param,
            }
        );

        bool IsSame(AnimationEvent moment) =>
            moment.functionName == funcName && moment.time == eventTime && (moment.stringParameter ?? "") == (param ?? "");
    }

    /// <summary>Takes all moments out of all clips of the character, but not those by which somebody hears of their ends.</summary>
    public void ClearAnimEvent()
    {
        if (HotFix.Replaces(46, this))
            return;
        foreach (var (_, clip) in clipOverrides?.Pairs ?? [])
            if (clip.Exists())
                clip.events = Array.FindAll(clip.events, TellsEnd);

        static bool TellsEnd(AnimationEvent moment) =>
            moment.functionName is nameof(SpellHitStateEnd) or nameof(AnimatorEventExpand.OnEndCallBack);
    }
}
