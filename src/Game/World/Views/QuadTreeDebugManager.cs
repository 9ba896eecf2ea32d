/*
 * Forwards script calls to the QuadTreeDebug component of the given object, unless HotFix.Replaces
 * returns true. SetData shows nodes only after Init, which sizes the node table.
 */
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Lets scripts set the data of an object's <see cref="QuadTreeDebug"/>.</summary>
[ScriptApi]
public static class QuadTreeDebugManager
{
    /// <summary>
    /// Levels count from 0, so a maxLevel of 2 gives 1 + 4 + 16 = 21 nodes, and SetData then needs
    /// at least 21 entries in data.
    /// </summary>
    public static void Init(SceneObject gameObject, float width, float height, float centerX, float centerY, int maxLevel)
    {
        if (HotFix.Replaces(318, gameObject, width, height, centerX, centerY, maxLevel))
            return;
        gameObject.GetComponent<QuadTreeDebug>()!.Init(width, height, centerX, centerY, maxLevel);
    }

    /// <inheritdoc cref="QuadTreeDebug.SetData"/>
    public static void SetData(
        SceneObject gameObject,
        int[] data,
        float[] unitInfos,
        float[] triggerInit,
        float[] triggerCicrle,
        float[] triggerRectangle
    )
    {
        if (HotFix.Replaces(319, gameObject, data, unitInfos, triggerInit, triggerCicrle, triggerRectangle))
            return;
        gameObject.GetComponent<QuadTreeDebug>()!.SetData(data, unitInfos, triggerInit, triggerCicrle, triggerRectangle);
    }
}
