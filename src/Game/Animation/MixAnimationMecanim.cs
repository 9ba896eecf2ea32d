using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Steers a character of the fights and the story through the <see cref="Animator"/> beside it: moving, standing, states, hits,
/// spells and death. All characters run the same controller, whose states have fixed names, and each brings its own clips. Which
/// states a character has is told by its clips. Until it has been set up, most calls do nothing.
/// </summary>
[ScriptApi]
public sealed partial class MixAnimationMecanim : ClipLoadingDriver, ICopyHook
{
    /// <summary>How far above the head there is room for what floats over it.</summary>
    const float uiOffset = 0.13f;

    /// <summary>Free for scripts.</summary>
    public static List<string> visualAnimEvent = [];

    [NotStored]
    public bool isInited;

    /// <summary>A copy of the controller that the character was given.</summary>
    [NotStored]
    public AnimatorOverrideController? animatorControllerOverride;

    /// <summary>Free for scripts.</summary>
    public bool debug;

    public override void OnCreate() => HotFix.Replaces(36, this);

    public override void OnEnable()
    {
        // A spell that was asked for while the model was switched off begins only now.
        spellCounted = Clocks;
        GoOnWithState();
    }

    public override void Update()
    {
        if (HotFix.Replaces(72, this))
            return;
        if (spellLeft is null)
            return;
        var before = spellCounted;
        spellCounted = Clocks;
        // While the game stands still for a great spell, only who casts it goes on.
        double passed =
            animator!.updateMode == AnimatorUpdateMode.UnscaledTime
                ? Math.Min(spellCounted.Unscaled - before.Unscaled, Animator.unscaledStep)
                : spellCounted.Scaled - before.Scaled;
        spellLeft -= passed * Math.Abs(animator.speed * animator.GetFloat(spellSpeedHash));
        if (spellLeft < 0)
            ClearSpellState();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(73, this))
            return;
        LeaveCamera();
        ClearSpellState();
        ClearLoadedAnimator();
        // A script's function mostly holds the character, which could never be freed while it holds that.
        deathCallbacks.Clear();
    }

    /// <summary>Makes a model ready whose controller is in place.</summary>
    /// <param name="force">Also when it has been ready before.</param>
    public void Setup(bool force = false)
    {
        if (HotFix.Replaces(43, this, force))
            return;
        if (isInited && !force)
            return;
        animator = GetComponent<Animator>()!;
        animator.applyRootMotion = false;
        clipOverrides = new((AnimatorOverrideController)animator.controller!);
        SetLoopInfo();
        sceneObject.SetGameObjectScaleAndUIHead(transform.localScale, uiOffset);
        isInited = true;
    }

    /// <summary>Finds out which spells go on until they are ended, and how long spells and dying take.</summary>
    public void SetLoopInfo()
    {
        if (HotFix.Replaces(44, this))
            return;
        for (int family = 0; family < actionCmd.Length; family++)
        for (int variant = 0; variant < Variants; variant++)
        {
            loopInfo[family, variant] = Clip(actionLoopAnims[family, variant]) is not null;
            if (Clip(actionLoopEndAnims[family, variant]) is { } end)
                spellTime[family, variant] = end.length;
        }
        if (Clip(deathAnim) is { } death)
            deathAnimLen = death.length;
    }

    public Transform? GetBoneTransform(string bone)
    {
        if (HotFix.Replaces(38, out Transform? result, this, bone))
            return result;
        return sceneObject.GetBoneTransform(bone);
    }

    /// <summary>The camera that may be following the character lets go of it.</summary>
    void LeaveCamera() => CombatCameraHelper.Present?.OnControllerDestroy(sceneObject);

    /// <summary>The character's own clip; null when it has none.</summary>
    AnimationClip? Clip(string name) => clipOverrides?.GetAnimationClip(name);
}
