using System.Runtime.CompilerServices;
using Engine;
using Modules.NavMesh.Surfaces;

namespace VoskEngine;

/// <summary>The navigation meshes of all open scenes. They are created with the tool in <c>build/Baking</c>.</summary>
static class NavigationMesh
{
    /// <summary>The maximum distance at which a navigation mesh is searched.</summary>
    const float Reach = 5f;

    static readonly ConditionalWeakTable<Scene, Ground> known = [];

    /// <summary>Returns the nearest point on a navigation mesh, or null if there is none nearby.</summary>
    /// <param name="areaMask">The allowed area types, as a bit mask.</param>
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

    /// <summary>Returns whether a navigation mesh belongs to an open scene.</summary>
    public static bool IsOpen(Surface surface)
    {
        for (int i = 0; i < SceneManager.sceneCount; i++)
            if (known.TryGetValue(SceneManager.GetSceneAt(i), out Ground? ground) && ground.Surface == surface)
                return true;
        return false;
    }

    public static QueryFilter FilterOf(int areaMask) => new((ushort)areaMask, 0);

    /// <summary>Assigns a navigation mesh to a scene that has no file for it.</summary>
    internal static void Use(Scene scene, byte[] tiles) => known.AddOrUpdate(scene, Read(scene, tiles));

    /// <summary>Returns the navigation mesh of a scene, or null while its file is being downloaded.</summary>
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
        // Scenes that are loaded in addition to the active one do not need a navigation mesh.
        if (scene == SceneManager.activeScene)
            Debug.LogWarning($"Scene {scene.name} has no navigation mesh: {path} is missing.");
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
            Debug.LogError($"Cannot read the navigation mesh of scene {scene.name}: {e.Message}");
            return new(null);
        }
    }

    sealed record Ground(Surface? Surface);
}

/// <summary>A point on a navigation mesh.</summary>
readonly record struct GroundPoint(Surface Surface, Polygon Polygon, Vector3 Place);
