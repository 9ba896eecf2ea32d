using Engine;

namespace VoskEngine;

/// <summary>
/// Marks an effect that a fighter's clip has called. Nobody would end the copy of it that comes with one of whoever carries it: the copy
/// casts no spell, and what fades away would begin anew.
/// </summary>
sealed class SpellEffect : Component, ICopyHook
{
    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies)
    {
        // Somebody may want a copy of the effect itself.
        if (transform.parent is not null)
            DestroyImmediate(sceneObject);
    }
}
