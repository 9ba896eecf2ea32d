using Engine.Animation;

namespace Engine;

/// <summary>
/// A controller with other clips: states and parameters are those of the base, and each of its clips can be replaced, also while
/// it runs. Built over another one of its kind, it begins with the clips of that.
/// </summary>
[ScriptApi]
public sealed class AnimatorOverrideController : AnimatorControllerBase, IStoreHooks
{
    /// <summary>The controller that it is built over.</summary>
    [Stored("controller")]
    AnimatorControllerBase? original;

    [Stored("clips")]
    NamedClip[] stored = [];

    AnimationClip?[]? replacements;

    public AnimatorOverrideController() { }

    public AnimatorOverrideController(AnimatorControllerBase controller) => original = controller;

    /// <summary>How many clips can be replaced.</summary>
    public int overridesCount => Replacements.Length;

    internal override ControllerPlan? Plan => original.Exists() ? original.Plan : null;

    /// <summary>In the order of the plan's clips; null for those that are not replaced.</summary>
    AnimationClip?[] Replacements => replacements ??= FindReplacements();

    /// <summary>All clips of the base, in its order, with what is in their place.</summary>
    public ClipOverride[] GetOverrides() =>
        [.. (Plan?.Clips ?? []).Zip(Replacements, (clip, replacement) => new ClipOverride(clip, replacement))];

    /// <summary>
    /// Puts clips in the places of others; null gives the original back. What is not in the list stays as it is, and running states
    /// go on with the new clips.
    /// </summary>
    public void ApplyOverrides(IEnumerable<ClipOverride> overrides)
    {
        foreach (var (clip, replacement) in overrides)
        {
            int place = Array.IndexOf(Plan?.Clips ?? [], clip);
            if (place >= 0)
                Replacements[place] = replacement;
        }
        ClipsVersion++;
    }

    internal override void FillIn(Span<AnimationClip?> clips)
    {
        if (Plan is not { } plan)
            return;
        for (int i = 0; i < clips.Length; i++)
            clips[i] =
                Replacements[i].Exists() ? Replacements[i]
                : plan.Clips[i].Exists() ? plan.Clips[i]
                : null;
    }

    void IStoreHooks.BeforeStoring() =>
        stored = [
            .. GetOverrides()
                .Where(pair => pair.replacement.Exists())
                .Select(pair => new NamedClip { name = pair.original.name, clip = pair.replacement }),
        ];

    void IStoreHooks.AfterLoading()
    {
        for (
            var below = original as AnimatorOverrideController;
            below is not null;
            below = below.original as AnimatorOverrideController
        )
        {
            if (below != this)
                continue;
            Debug.LogError("the controller is built over itself", this);
            original = null;
        }
        replacements = null;
        ClipsVersion++;
    }

    AnimationClip?[] FindReplacements()
    {
        if (Plan is not { } plan)
            return [];
        var found = (original as AnimatorOverrideController)?.Replacements.ToArray() ?? new AnimationClip?[plan.Clips.Length];
        foreach (NamedClip named in stored)
        {
            int place = Array.FindIndex(plan.Clips, clip => clip.name == named.name);
            if (place >= 0)
                found[place] = named.clip;
            else
                Debug.LogWarning($"there is no clip \"{named.name}\" to be replaced in {plan.Controller}", this);
        }
        return found;
    }

    /// <summary>A clip of the base goes by its name, as it may have no file of its own.</summary>
    [Stored]
    struct NamedClip
    {
        public string name;
        public AnimationClip? clip;
    }
}

/// <summary>A clip of a controller, and what is played in its place, if anything.</summary>
[ScriptApi]
[Stored]
public record struct ClipOverride(AnimationClip original, AnimationClip? replacement)
{
    public AnimationClip original = original;
    public AnimationClip? replacement = replacement;
}
