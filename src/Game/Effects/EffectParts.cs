using Engine;

namespace VoskEngine;

static class EffectParts
{
    /// <summary>
    /// The components of an effect that count once its object is active: scripts mostly set an effect up before they switch it on.
    /// What is switched off below the object is left out.
    /// </summary>
    public static T[] GetParts<T>(this SceneObject effect)
        where T : Component =>
        [.. effect.GetComponentsInChildren<T>(includeInactive: true).Where(part => IsOn(part.transform, effect.transform))];

    static bool IsOn(Transform part, Transform effect) =>
        part == effect || part.sceneObject.activeSelf && IsOn(part.parent!, effect);
}
