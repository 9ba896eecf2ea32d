using Engine;
using ScriptHost;

namespace VoskEngine;

// Animation events. They belong to the clips and therefore apply to all characters that use these clips.
public sealed partial class MixAnimationMecanim
{
    /// <summary>
    /// Adds an event to a clip of the character. The event calls a method of the components on the animated object. Does
    /// nothing if the character does not have the clip or if the clip already has this event.
    /// </summary>
    /// <param name="eventTime">The time of the event in seconds from the start of the clip.</param>
    public void AddAnimEvent(string animName, string funcName, float eventTime, string? param = null)
    {
        if (HotFix.Replaces(47, this, animName, funcName, eventTime, param))
            return;
        if (GetClip(animName) is not { } clip || Array.Exists(clip.events, IsSame))
            return;
        clip.AddEvent(
            new()
            {
                time = eventTime,
                functionName = funcName,
                stringParameter = param,
            }
        );

        bool IsSame(AnimationEvent animationEvent) =>
            animationEvent.functionName == funcName
            && animationEvent.time == eventTime
            && (animationEvent.stringParameter ?? "") == (param ?? "");
    }

    /// <summary>
    /// Removes the events from all clips of the character, except for the events that report the end of a clip.
    /// </summary>
    public void ClearAnimEvent()
    {
        if (HotFix.Replaces(46, this))
            return;
        foreach (var (_, clip) in clipOverrides?.Pairs ?? [])
            if (clip.Exists())
                clip.events = Array.FindAll(clip.events, ReportsEnd);

        static bool ReportsEnd(AnimationEvent animationEvent) =>
            animationEvent.functionName is nameof(SpellHitStateEnd) or nameof(AnimatorEventExpand.OnEndCallBack);
    }
}
