using Engine;

namespace VoskEngine;

/// <summary>
/// Marks an effect that was started by a spell animation. When a character is copied together with such an effect, the copy of
/// the effect is destroyed: the copied character casts no spell, so nothing would end the effect.
/// </summary>
sealed class SpellEffect : Component, ICopyHook
{
    void ICopyHook.OnCopied(Component original, CopyMap copies)
    {
        // Keep the copy if the effect itself was copied.
        if (transform.parent is not null)
            DestroyImmediate(sceneObject);
    }
}
