using AK.Wwise;
using Engine;
using ScriptHost;

namespace VoskEngine;

// Effects and sounds that are started by animation events. The event's text contains fields separated by "|".
public sealed partial class MixAnimationMecanim
{
    const string UltimateSpell = "utr";

    /// <summary>The effects to remove when the current spell ends: their IDs and the event texts that started them.</summary>
    readonly List<(int Id, string Path)> effectNeedClear = [];

    /// <summary>The manager that created the effects.</summary>
    EffectManager? effectManager;

    /// <summary>Plays an effect even if the last spell was an ultimate spell.</summary>
    /// <inheritdoc cref="_playeffect"/>
    public void playeffectforce(string effectPath)
    {
        if (HotFix.Replaces(81, this, effectPath))
            return;
        string? spell = spellCmd;
        spellCmd = "";
        try
        {
            _playeffect(effectPath);
        }
        finally
        {
            spellCmd = spell;
        }
    }

    /// <summary>Ends an effect that an animation event has started, before its spell ends.</summary>
    /// <param name="effectPath">The text with which the effect was started.</param>
    public void playeffectend(string effectPath)
    {
        if (HotFix.Replaces(80, this, effectPath))
            return;
        int index = effectNeedClear.FindIndex(effect => effect.Path == effectPath);
        if (index < 0)
            return;
        int id = effectNeedClear[index].Id;
        effectNeedClear.RemoveAt(index);
        if (effectManager.Exists())
            effectManager.DestroyEffectById(id);
    }

    /// <summary>Plays a sound at the position of the character.</summary>
    /// <param name="effectPath">The name of the sound event. Text after a "|" is ignored.</param>
    public void playsound(string effectPath)
    {
        if (HotFix.Replaces(83, this, effectPath))
            return;
        WwiseAudioManager.Instance.PlaySound(effectPath.Split('|')[0], sceneObject, 0, 0, null);
    }

    /// <summary>
    /// Plays an effect that ends with the current spell at the latest. Does nothing if the last spell was an ultimate spell,
    /// even after its end.
    /// </summary>
    /// <param name="effectPath">
    /// The path of the effect, optionally followed by "|" and a bone name or "Camera". By default, the effect is attached to the
    /// character's root.
    /// </param>
    void _playeffect(string effectPath)
    {
        if (HotFix.Replaces(82, this, effectPath))
            return;
        if (spellCmd == UltimateSpell)
            return;
        // Ignore events of a spell that has already ended and is only fading out: its effects would never be removed.
        if (
            !inSpell
            && animator.Exists()
            && animator.callingLayer == fullLayerIdx
            && GetLatestState(fullLayerIdx).IsName(emptyState)
        )
            return;
        effectManager = EffectManager.GetInstance();
        // Looping animations start effects repeatedly, and no end of a spell clears this list.
        effectNeedClear.RemoveAll(effect => !effectManager.HasEffect(effect.Id));
        string[] parts = effectPath.Split('|');
        int id = effectManager.CreateEffectCS(parts[0], OnEffectCreated, null, -1, false);
        effectNeedClear.Add((id, effectPath));

        void OnEffectCreated(object? effect)
        {
            if (!this.Exists())
                return;
            var effectObject = (SceneObject)effect!;
            AttachEffect(effectObject, parts, GetBoneTransform);
            effectObject.AddComponent<SpellEffect>();
        }
    }

    /// <summary>
    /// Gives a copied character its normal time mode if the original is in a hit reaction. Hit reactions change the time mode
    /// temporarily and are not copied.
    /// </summary>
    void ICopyHook.OnCopied(Component original, CopyMap copies)
    {
        var source = (MixAnimationMecanim)original;
        if (source.isSpellPaused && animator is not null)
            animator.updateMode = source.updateModeBeforeHit;
    }

    void ClearEffects()
    {
        foreach (var (id, _) in effectNeedClear)
            if (effectManager.Exists())
                effectManager.DestroyEffectById(id);
        effectNeedClear.Clear();
    }
}
