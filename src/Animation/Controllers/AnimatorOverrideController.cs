using Engine.Animation;

namespace Engine;

/// <summary>
/// A controller that replaces clips of another controller. States and parameters are those of the base controller. Clips can
/// also be replaced while the controller is running. If the base is itself an override controller, its replacements are taken
/// over on first use; later changes to them have no effect here.
/// </summary>
[ScriptApi]
public sealed class AnimatorOverrideController : AnimatorControllerBase, IStoreHooks
{
    [Stored("controller")]
    AnimatorControllerBase? baseController;

    [Stored("clips")]
    NamedClip[] storedOverrides = [];

    AnimationClip?[]? replacements;

    public AnimatorOverrideController() { }

    public AnimatorOverrideController(AnimatorControllerBase controller) => baseController = controller;

    /// <summary>Gets the number of clips that can be replaced.</summary>
    public int overridesCount => Replacements.Length;

    internal override ControllerPlan? Plan => baseController.Exists() ? baseController.Plan : null;

    /// <summary>
    /// Gets the replacements in the order of <see cref="ControllerPlan.Clips"/>. Clips without a replacement are null.
    /// </summary>
    AnimationClip?[] Replacements => replacements ??= FindReplacements();

    /// <summary>Returns all clips of the base controller in their order, each with its replacement or null.</summary>
    public ClipOverride[] GetOverrides() =>
        [.. (Plan?.Clips ?? []).Zip(Replacements, (clip, replacement) => new ClipOverride(clip, replacement))];

    /// <summary>
    /// Replaces clips. A replacement of null restores the original clip. Clips that are not in the list do not change, and
    /// running states continue with the new clips.
    /// </summary>
    public void ApplyOverrides(IEnumerable<ClipOverride> overrides)
    {
        foreach (var (clip, replacement) in overrides)
        {
            int index = Array.IndexOf(Plan?.Clips ?? [], clip);
            if (index >= 0)
                Replacements[index] = replacement;
        }
        ClipsVersion++;
    }

    internal override void CopyClipsTo(Span<AnimationClip?> clips)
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
        storedOverrides = [
            .. GetOverrides()
                .Where(pair => pair.replacement.Exists())
                .Select(pair => new NamedClip { name = pair.original.name, clip = pair.replacement }),
        ];

    void IStoreHooks.AfterLoading()
    {
        for (
            var controller = baseController as AnimatorOverrideController;
            controller is not null;
            controller = controller.baseController as AnimatorOverrideController
        )
        {
            if (controller != this)
                continue;
            Debug.LogError("The controller refers to itself as its base.", this);
            baseController = null;
        }
        replacements = null;
        ClipsVersion++;
    }

    AnimationClip?[] FindReplacements()
    {
        if (Plan is not { } plan)
            return [];
        var result =
            (baseController as AnimatorOverrideController)?.Replacements.ToArray() ?? new AnimationClip?[plan.Clips.Length];
        foreach (NamedClip storedClip in storedOverrides)
        {
            int index = Array.FindIndex(plan.Clips, clip => clip.name == storedClip.name);
            if (index >= 0)
                result[index] = storedClip.clip;
            else
                Debug.LogWarning(
                    $"The clip \"{storedClip.name}\" cannot be replaced because {plan.Controller} does not contain it.",
                    this
                );
        }
        return result;
    }

    /// <summary>
    /// A replacement as it is stored in files. The original clip is identified by its name, because it may not have its own
    /// file.
    /// </summary>
    [Stored]
    struct NamedClip
    {
        public string name;
        public AnimationClip? clip;
    }
}

/// <summary>A clip of a controller and its replacement. The replacement is null if the original clip is used.</summary>
[ScriptApi]
[Stored]
public record struct ClipOverride(AnimationClip original, AnimationClip? replacement)
{
    public AnimationClip original = original;
    public AnimationClip? replacement = replacement;
}
