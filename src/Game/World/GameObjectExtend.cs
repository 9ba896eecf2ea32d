using Engine;

namespace VoskPallad;

/// <summary>What the game asks of scene objects.</summary>
public static class GameObjectExtend
{
    /// <summary>The transform of that name which is nearest below an object, or its own; null when there is none.</summary>
    public static Transform? GetBoneTransform(this SceneObject unit, string boneName)
    {
        var waiting = new Queue<Transform>([unit.transform]);
        while (waiting.TryDequeue(out Transform? at))
        {
            if (at.name == boneName)
                return at;
            for (int i = 0; i < at.childCount; i++)
                waiting.Enqueue(at.GetChild(i));
        }
        return null;
    }
}
