using System.Runtime.CompilerServices;
using Engine;
using Modules.NavMesh.Surfaces;

namespace VoskEngine;

/// <summary>The navigation meshes of all open scenes. They are created with the tool in <c>build/Baking</c>.</summary>
static class NavigationMeshes
{
    /// <summary>The maximum distance at which a navigation mesh is searched.</summary>
    const float SearchRadius = 5f;

    static readonly ConditionalWeakTable<Scene, SceneMesh> meshes = [];

    /// <summary>Returns the nearest point on a navigation mesh, or null if there is none nearby.</summary>
    /// <param name="areaMask">The allowed area types, as a bit mask.</param>
    public static NavigationPoint? Find(Vector3 position, int areaMask)
    {
        NavigationPoint? nearest = null;
        float minDistance = SearchRadius;
        for (int i = 0; i < SceneManager.sceneCount; i++)
        {
            if (GetMesh(SceneManager.GetSceneAt(i))?.Surface is not { } surface)
                continue;
            if (surface.FindNearest(position, Vector3.one * SearchRadius, CreateFilter(areaMask)) is not var (polygon, point))
                continue;
            float distance = (point - position).magnitude;
            if (distance > minDistance)
                continue;
            minDistance = distance;
            nearest = new(surface, polygon, point);
        }
        return nearest;
    }

    /// <summary>Returns whether a navigation mesh belongs to an open scene.</summary>
    public static bool IsOpen(Surface surface)
    {
        for (int i = 0; i < SceneManager.sceneCount; i++)
            if (meshes.TryGetValue(SceneManager.GetSceneAt(i), out SceneMesh? mesh) && mesh.Surface == surface)
                return true;
        return false;
    }

    public static QueryFilter CreateFilter(int areaMask) => new((ushort)areaMask, 0);

    /// <summary>Assigns a navigation mesh to a scene that has no file for it.</summary>
    internal static void AssignMesh(Scene scene, byte[] tiles) => meshes.AddOrUpdate(scene, ReadMesh(scene, tiles));

    /// <summary>Returns the navigation mesh of a scene, or null while its file is being downloaded.</summary>
    static SceneMesh? GetMesh(Scene scene)
    {
        if (!meshes.TryGetValue(scene, out SceneMesh? mesh) && (mesh = LoadMesh(scene)) is not null)
            meshes.Add(scene, mesh);
        return mesh;
    }

    static SceneMesh? LoadMesh(Scene scene)
    {
        if (scene.name == "")
            return new(null);
        string path = $"navigation/{scene.name}.bytes";
        if (Resources.Load<TextAsset>(path) is { } file)
            return ReadMesh(scene, file.bytes);
        if (Resources.IsDownloading(path))
            return null;
        // Scenes that are loaded in addition to the active one do not need a navigation mesh.
        if (scene == SceneManager.activeScene)
            Debug.LogWarning($"Scene {scene.name} has no navigation mesh: {path} is missing.");
        return new(null);
    }

    static SceneMesh ReadMesh(Scene scene, byte[] tiles)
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

    sealed record SceneMesh(Surface? Surface);
}

readonly record struct NavigationPoint(Surface Surface, Polygon Polygon, Vector3 Position);
