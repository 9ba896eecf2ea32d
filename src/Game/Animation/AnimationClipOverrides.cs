using Engine;

namespace VoskEngine;

/// <summary>The clips of an animator controller and the clips that a character plays instead of them.</summary>
[ScriptApi]
public sealed class AnimationClipOverrides(int capacity = 0)
{
    readonly List<ClipOverride> pairs = new(capacity);

    internal AnimationClipOverrides(AnimatorOverrideController controller)
        : this(controller.overridesCount) => pairs.AddRange(controller.GetOverrides());

    internal IReadOnlyList<ClipOverride> Pairs => pairs;

    /// <summary>
    /// Gets or sets the replacement for the controller's clip with the given name, or null if the clip is not replaced. Unknown
    /// names are ignored.
    /// </summary>
    [NoVAzaviz]
    public AnimationClip? this[string name]
    {
        get => GetAnimationClip(name);
        set => SetAnimationClip(name, value);
    }

    /// <summary>
    /// Returns the replacement for the controller's clip with the given name, or null if the clip is not replaced.
    /// </summary>
    public AnimationClip? GetAnimationClip(string name) =>
        IndexOf(name) is >= 0 and var index && pairs[index].replacement is { } clip && clip.Exists() ? clip : null;

    /// <summary>Replaces the controller's clip with the given name. Does nothing if the controller has no such clip.</summary>
    public void SetAnimationClip(string name, AnimationClip? clip)
    {
        if (IndexOf(name) is >= 0 and var index)
            pairs[index] = pairs[index] with { replacement = clip };
    }

    int IndexOf(string name) => pairs.FindIndex(pair => pair.original.name == name);
}
