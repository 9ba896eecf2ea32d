using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Controls a character of the battles and the story through its <see cref="Animator"/>: movement, idle states, role states, hit
/// reactions, spells and death. All characters share one controller with fixed state names, and each character provides its own
/// clips. A character has only those states for which it has clips. Most methods do nothing until the character is set up.
/// </summary>
[ScriptApi]
public sealed partial class MixAnimationMecanim : ClipLoadingDriver, ICopyHook
{
    /// <summary>The distance between the character's head and the UI above it.</summary>
    const float uiOffset = 0.13f;

    /// <summary>Not used by the client. Scripts can store values here.</summary>
    public static List<string> visualAnimEvent = [];

    [NotStored]
    public bool isInited;

    /// <summary>The character's copy of the controller that <see cref="LoadAnimatorController"/> loaded.</summary>
    [NotStored]
    public AnimatorOverrideController? animatorControllerOverride;

    /// <summary>Not used by the client. Scripts can store a value here.</summary>
    public bool debug;

    public override void OnCreate() => HotFix.Replaces(36, this);

    public override void OnEnable()
    {
        // A spell that was started while the character was inactive only begins now.
        lastSpellUpdate = CurrentTimes;
        RestoreRoleState();
    }

    public override void Update()
    {
        if (HotFix.Replaces(72, this))
            return;
        if (remainingSpellTime is null)
            return;
        var previous = lastSpellUpdate;
        lastSpellUpdate = CurrentTimes;
        // While an ultimate spell stops the game time, only its caster continues to move.
        double elapsed =
            animator!.updateMode == AnimatorUpdateMode.UnscaledTime
                ? Math.Min(lastSpellUpdate.Unscaled - previous.Unscaled, Animator.limitedUnscaledDeltaTime)
                : lastSpellUpdate.Scaled - previous.Scaled;
        remainingSpellTime -= elapsed * Math.Abs(animator.speed * animator.GetFloat(spellSpeedHash));
        if (remainingSpellTime < 0)
            ClearSpellState();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(73, this))
            return;
        DetachCamera();
        ClearSpellState();
        ClearLoadedAnimator();
        // Script functions often reference the character, which could then never be collected.
        deathCallbacks.Clear();
    }

    /// <summary>Prepares a character whose animator already has a controller.</summary>
    /// <param name="force">Whether to repeat the setup if the character is already set up.</param>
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

    /// <summary>Determines which spells loop, and the duration of spells and of the death animation.</summary>
    public void SetLoopInfo()
    {
        if (HotFix.Replaces(44, this))
            return;
        for (int family = 0; family < actionCmd.Length; family++)
        for (int variant = 0; variant < VariantCount; variant++)
        {
            loopInfo[family, variant] = GetClip(actionLoopAnims[family, variant]) is not null;
            if (GetClip(actionLoopEndAnims[family, variant]) is { } end)
                spellTime[family, variant] = end.length;
        }
        if (GetClip(deathAnim) is { } death)
            deathAnimLen = death.length;
    }

    public Transform? GetBoneTransform(string bone)
    {
        if (HotFix.Replaces(38, out Transform? result, this, bone))
            return result;
        return sceneObject.GetBoneTransform(bone);
    }

    /// <summary>Ends the camera shot of the character if there is one.</summary>
    void DetachCamera() => CombatCameraHelper.Current?.OnControllerDestroy(sceneObject);

    /// <summary>Returns the character's replacement for a clip of the controller, or null if it has none.</summary>
    AnimationClip? GetClip(string name) => clipOverrides?.GetAnimationClip(name);
}
