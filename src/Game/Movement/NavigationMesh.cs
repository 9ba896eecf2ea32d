using System.Runtime.CompilerServices;
using Engine;
using Modules.NavMesh.Surfaces;

namespace VoskEngine;

/// <summary>
/// Where people can walk in the scenes that are open. Each scene can have such ground: the tool for it is in <c>build/Baking</c>.
/// </summary>
static class NavigationMesh
{
    /// <summary>Ground that is farther away is not looked for.</summary>
    const float Reach = 5f;

    static readonly ConditionalWeakTable<Scene, Ground> known = [];

    /// <summary>The nearest ground; null when there is none.</summary>
    /// <param name="areaMask">The kinds of ground that count, a bit each.</param>
    public static GroundPoint? Find(Vector3 place, int areaMask)
    {
        GroundPoint? nearest = null;
        float shortest = Reach;
        for (int i = 0; i < SceneManager.sceneCount; i++)
        {
            if (GroundOf(SceneManager.GetSceneAt(i))?.Surface is not { } surface)
                continue;
            if (surface.FindNearest(place, Vector3.one * Reach, FilterOf(areaMask)) is not var (polygon, point))
                continue;
            float distance = (point - place).magnitude;
            if (distance > shortest)
                continue;
            shortest = distance;
            nearest = new(surface, polygon, point);
        }
        return nearest;
    }

    /// <summary>Whether the ground is that of a scene that is open.</summary>
    public static bool IsOpen(Surface surface)
    {
        for (int i = 0; i < SceneManager.sceneCount; i++)
            if (known.TryGetValue(SceneManager.GetSceneAt(i), out Ground? ground) && ground.Surface == surface)
                return true;
        return false;
    }

    public static QueryFilter FilterOf(int areaMask) => new((ushort)areaMask, 0);

    /// <summary>Gives a scene ground that did not come with it.</summary>
    internal static void Use(Scene scene, byte[] tiles) => known.AddOrUpdate(scene, Read(scene, tiles));

    /// <summary>Null while it is being downloaded.</summary>
    static Ground? GroundOf(Scene scene)
    {
        if (!known.TryGetValue(scene, out Ground? ground) && (ground = Load(scene)) is not null)
            known.Add(scene, ground);
        return ground;
    }

    static Ground? Load(Scene scene)
    {
        if (scene.name == "")
            return new(null);
        string path = $"navigation/{scene.name}.bytes";
        if (Resources.Load<TextAsset>(path) is { } file)
            return Read(scene, file.bytes);
        if (Resources.IsComing(path))
            return null;
        // Those that come beside it may do without.
        if (scene == SceneManager.activeScene)
            Debug.LogWarning($"nobody can walk in {scene.name}: there is no {path}");
        return new(null);
    }

    static Ground Read(Scene scene, byte[] tiles)
    {
        try
        {
            return new(Surface.Load(tiles));
        }
        catch (InvalidDataException e)
        {
            Debug.LogError($"nobody can walk in {scene.name}: {e.Message}");
            return new(null);
        }
    }

    sealed record Ground(Surface? Surface);
}

/// <summary>A place on the ground.</summary>
readonly record struct GroundPoint(Surface Surface, Polygon Polygon, Vector3 Place);
