/*
 * Forwards script calls to the TileMeshDebug component of the given object, unless HotFix.Replaces
 * returns true.
 */
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Lets scripts set the data of an object's <see cref="TileMeshDebug"/>.</summary>
[ScriptApi]
public static class TileMeshDebugManager
{
    public static void Init(SceneObject gameObject, int x, int y, float cellSize)
    {
        if (HotFix.Replaces(312, gameObject, x, y, cellSize))
            return;
        gameObject.GetComponent<TileMeshDebug>()!.Init(x, y, cellSize);
    }

    /// <inheritdoc cref="TileMeshDebug.SetData"/>
    public static void SetData(SceneObject gameObject, int[] data)
    {
        // The cells are read row by row, so after Init with x = 3 and y = 2, data needs at least 6
        // values.
        if (HotFix.Replaces(313, gameObject, data))
            return;
        gameObject.GetComponent<TileMeshDebug>()!.SetData(data);
    }
}
