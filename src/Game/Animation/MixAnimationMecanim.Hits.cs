using Engine;
using ScriptHost;
using Random = Engine.Random;

namespace VoskEngine;

// Hits that the character takes. Meanwhile its spell stands still, and the hit is seen even while the game does.
public sealed partial class MixAnimationMecanim
{
    const float HitFade = 0.15f;

    /// <summary>The spell stands still because of a hit.</summary>
    bool isSpellHeld;
    AnimatorUpdateMode updateModeBeforeHit;
    float lastSpellSpeed = 1f;

    /// <summary>A hit is still to be seen.</summary>
    bool showsHit;

    /// <param name="idx">Which hit, 0 to 2; below 0 any that the character has.</param>
    /// <param name="isFixed">The duration counts in seconds, otherwise in lengths of the hit.</param>
    public void ToSpellHitState(int idx = -1, float transDuration = 0.1f, bool isFixed = true)
    {
        if (HotFix.Replaces(58, this, idx, transDuration, isFixed))
            return;
        // One that is switched off would come back without the hit, and never tell its end.
        if (!isInited || !sceneObject.activeInHierarchy)
            return;
        // The first of several blows may have killed it, and the others would have it stand up.
        if (IsDying || IsLying)
            return;
        if (idx < 0)
        {
            int[] possible = [.. Enumerable.Range(0, hitStateAnims.Length).Where(hit => Clip(hitStateAnims[hit]) is not null)];
            if (possible.Length == 0)
                return;
            idx = possible[Random.Range(0, possible.Length)];
        }
        if (Clip(hitStateAnims[idx]) is null)
            return;
        if (!isSpellHeld)
        {
            isSpellHeld = true;
            updateModeBeforeHit = animator!.updateMode;
            lastSpellSpeed = animator.GetFloat(spellSpeedHash);
            animator.updateMode = AnimatorUpdateMode.UnscaledTime;
            animator.SetFloat(spellSpeedHash, 0f);
        }
        showsHit = true;
        if (isFixed)
            animator!.CrossFadeInFixedTime($"Hit{idx}", transDuration, hitLayerIdx);
        else
            animator!.CrossFade($"Hit{idx}", transDuration, hitLayerIdx);
    }

    /// <summary>Clips of hits call this when they have been played.</summary>
    public void SpellHitStateEnd(float transDuration)
    {
        if (HotFix.Replaces(59, this, transDuration))
            return;
        if (!showsHit)
            return;
        showsHit = false;
        ReleaseSpell();
        animator!.CrossFadeInFixedTime(emptyState, transDuration, hitLayerIdx);
    }

    /// <summary>
    /// When the model comes back its states begin anew, and no clip tells the end of a hit from before. A spell or another action that has
    /// begun is over as well.
    /// </summary>
    public override void OnDisable()
    {
        if (sceneObject.activeInHierarchy)
            return;
        showsHit = false;
        ReleaseSpell();
        if (!isInited || !animator.Exists())
            return;
        KeepState();
        if (IsActing)
        {
            ClearSpellState();
            // What plays may be the spell before, and this one would begin when nothing could end it any more.
            TakeBackActions();
        }
    }

    /// <summary>Lets the clips of hits tell their end.</summary>
    public void RegisterStateHitEnd()
    {
        if (HotFix.Replaces(45, this))
            return;
        foreach (string hit in hitStateAnims)
            if (Clip(hit) is { } clip && !Array.Exists(clip.events, moment => moment.functionName == nameof(SpellHitStateEnd)))
                clip.AddEvent(
                    new()
                    {
                        time = clip.length,
                        functionName = nameof(SpellHitStateEnd),
                        floatParameter = HitFade,
                    }
                );
    }

    /// <summary>Lets the spell go on that a hit has stopped.</summary>
    void ReleaseSpell()
    {
        if (!isSpellHeld)
            return;
        isSpellHeld = false;
        if (!animator.Exists())
            return;
        animator.updateMode = updateModeBeforeHit;
        animator.SetFloat(spellSpeedHash, lastSpellSpeed);
    }
}
