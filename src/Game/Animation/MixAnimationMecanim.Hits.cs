using Engine;
using ScriptHost;
using Random = Engine.Random;

namespace VoskEngine;

// Hit reactions. The current spell is paused during a hit reaction. The reaction uses unscaled time, so it is visible even while
// the game time is stopped.
public sealed partial class MixAnimationMecanim
{
    const float HitFadeDuration = 0.15f;

    /// <summary>Whether the current spell is paused by a hit reaction.</summary>
    bool isSpellPaused;
    AnimatorUpdateMode updateModeBeforeHit;
    float lastSpellSpeed = 1f;

    bool isHitPlaying;

    /// <summary>Plays a hit reaction and pauses the current spell.</summary>
    /// <param name="idx">
    /// The index of the hit reaction from 0 to 2. If it is negative, a random one of the character's hit reactions is played.
    /// </param>
    /// <param name="isFixed">
    /// Whether <paramref name="transDuration"/> is in seconds. Otherwise it is a fraction of the length of the hit reaction.
    /// </param>
    public void ToSpellHitState(int idx = -1, float transDuration = 0.1f, bool isFixed = true)
    {
        if (HotFix.Replaces(58, this, idx, transDuration, isFixed))
            return;
        // An inactive character would lose the hit reaction and never report its end.
        if (!isInited || !sceneObject.activeInHierarchy)
            return;
        // The first of several hits may have killed the character. A further hit reaction would make it stand up.
        if (IsDying || IsLying)
            return;
        if (idx < 0)
        {
            int[] availableHits =
            [
                .. Enumerable.Range(0, hitStateAnims.Length).Where(hit => GetClip(hitStateAnims[hit]) is not null),
            ];
            if (availableHits.Length == 0)
                return;
            idx = availableHits[Random.Range(0, availableHits.Length)];
        }
        if (GetClip(hitStateAnims[idx]) is null)
            return;
        if (!isSpellPaused)
        {
            isSpellPaused = true;
            updateModeBeforeHit = animator!.updateMode;
            lastSpellSpeed = animator.GetFloat(spellSpeedHash);
            animator.updateMode = AnimatorUpdateMode.UnscaledTime;
            animator.SetFloat(spellSpeedHash, 0f);
        }
        isHitPlaying = true;
        if (isFixed)
            animator!.CrossFadeInFixedTime($"Hit{idx}", transDuration, hitLayerIdx);
        else
            animator!.CrossFade($"Hit{idx}", transDuration, hitLayerIdx);
    }

    /// <summary>
    /// Ends the current hit reaction and resumes the spell that it paused. Called by an event at the end of the hit reaction
    /// clips.
    /// </summary>
    public void SpellHitStateEnd(float transDuration)
    {
        if (HotFix.Replaces(59, this, transDuration))
            return;
        if (!isHitPlaying)
            return;
        isHitPlaying = false;
        ResumeSpell();
        animator!.CrossFadeInFixedTime(emptyState, transDuration, hitLayerIdx);
    }

    /// <summary>
    /// Ends hit reactions, spells and other actions when the character is deactivated. Their animations are then reset and
    /// would never report their end.
    /// </summary>
    public override void OnDisable()
    {
        if (sceneObject.activeInHierarchy)
            return;
        isHitPlaying = false;
        ResumeSpell();
        if (!isInited || !animator.Exists())
            return;
        SaveRoleState();
        if (IsActing)
        {
            ClearSpellState();
            // Also cancel requested actions that have not started yet: they would start after the reactivation, and nothing would
            // end them.
            ResetActionTriggers();
        }
    }

    /// <summary>Adds an event to the end of each hit reaction clip. The event ends the hit reaction.</summary>
    public void RegisterStateHitEnd()
    {
        if (HotFix.Replaces(45, this))
            return;
        foreach (string hit in hitStateAnims)
            if (
                GetClip(hit) is { } clip
                && !Array.Exists(clip.events, animationEvent => animationEvent.functionName == nameof(SpellHitStateEnd))
            )
                clip.AddEvent(
                    new()
                    {
                        time = clip.length,
                        functionName = nameof(SpellHitStateEnd),
                        floatParameter = HitFadeDuration,
                    }
                );
    }

    /// <summary>Resumes the spell that was paused by a hit reaction.</summary>
    void ResumeSpell()
    {
        if (!isSpellPaused)
            return;
        isSpellPaused = false;
        if (!animator.Exists())
            return;
        animator.updateMode = updateModeBeforeHit;
        animator.SetFloat(spellSpeedHash, lastSpellSpeed);
    }
}
