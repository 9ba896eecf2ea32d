using Engine;

namespace VoskEngine;

/// <summary>The clips of a controller, each with the one that a character plays in its place, if it has one.</summary>
[ScriptApi]
public sealed class AnimationClipOverrides(int capacity = 0)
{
    readonly List<ClipOverride> pairs = new(capacity);

    internal AnimationClipOverrides(AnimatorOverrideController controller)
        : this(controller.overridesCount) => pairs.AddRange(controller.GetOverrides());

    internal IReadOnlyList<ClipOverride> Pairs => pairs;

    /// <summary>The character's own clip, by the name of the controller's.</summary>
    [NoVAzaviz]
    public AnimationClip? this[string name]
    {
        get => GetAnimationClip(name);
        set => SetAnimationClip(name, value);
    }

    /// <inheritdoc cref="this"/>
    public AnimationClip? GetAnimationClip(string name) =>
        PlaceOf(name) is >= 0 and var place && pairs[place].replacement is { } clip && clip.Exists() ? clip : null;

    /// <summary>Changes nothing when the controller has no clip of that name.</summary>
    public void SetAnimationClip(string name, AnimationClip? clip)
    {
        if (PlaceOf(name) is >= 0 and var place)
            pairs[place] = pairs[place] with { replacement = clip };
    }

    int PlaceOf(string name) => pairs.FindIndex(pair => pair.original.name == name);
}
