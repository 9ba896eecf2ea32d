using AK.Wwise;
using Engine;
using ScriptHost;

namespace VoskEngine;

// What the clips call: effects and sounds. Their texts have several parts, with "|" between them.
public sealed partial class MixAnimationMecanim
{
    const string Ultimate = "utr";

    /// <summary>The effects that go with the spell, with what the clips called them by.</summary>
    readonly List<(int Id, string Path)> effectNeedClear = [];

    /// <summary>Who has made them.</summary>
    EffectManager? effects;

    /// <summary>Plays an effect even during the greatest spells.</summary>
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

    /// <summary>Ends an effect before its spell does.</summary>
    /// <param name="effectPath">All that it was played with.</param>
    public void playeffectend(string effectPath)
    {
        if (HotFix.Replaces(80, this, effectPath))
            return;
        int place = effectNeedClear.FindIndex(effect => effect.Path == effectPath);
        if (place < 0)
            return;
        int id = effectNeedClear[place].Id;
        effectNeedClear.RemoveAt(place);
        if (effects.Exists())
            effects.DestroyEffectById(id);
    }

    /// <param name="effectPath">The name of the sound.</param>
    public void playsound(string effectPath)
    {
        if (HotFix.Replaces(83, this, effectPath))
            return;
        WwiseAudioManager.Instance.PlaySound(effectPath.Split('|')[0], sceneObject, 0, 0, null);
    }

    /// <summary>Plays an effect until the spell is over, at the longest. The greatest spells have none from their clips.</summary>
    /// <param name="effectPath">The path of an effect and, if it is not to be at the model's feet, a bone or "Camera".</param>
    void _playeffect(string effectPath)
    {
        if (HotFix.Replaces(82, this, effectPath))
            return;
        if (spellCmd == Ultimate)
            return;
        // Nobody would end what a spell calls for that is over and fades away, or has done so in this frame.
        if (!inSpell && animator.Exists() && animator.callingLayer == fullLayerIdx && Newest(fullLayerIdx).IsName(emptyState))
            return;
        effects = EffectManager.GetInstance();
        // Motions that go on for long play effects again and again, and no spell clears them.
        effectNeedClear.RemoveAll(effect => !effects.HasEffect(effect.Id));
        string[] parts = effectPath.Split('|');
        int id = effects.CreateEffectCS(parts[0], Show, null, -1, false);
        effectNeedClear.Add((id, effectPath));

        void Show(object? effect)
        {
            if (!this.Exists())
                return;
            var shown = (SceneObject)effect!;
            Place(shown, parts, GetBoneTransform);
            shown.AddComponent<SpellEffect>();
        }
    }

    /// <summary>A copy of the character takes no hit: nobody would end what goes with it.</summary>
    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies)
    {
        var source = (MixAnimationMecanim)original;
        if (source.isSpellHeld && animator is not null)
            animator.updateMode = source.updateModeBeforeHit;
    }

    void ClearEffects()
    {
        foreach (var (id, _) in effectNeedClear)
            if (effects.Exists())
                effects.DestroyEffectById(id);
        effectNeedClear.Clear();
    }
}
