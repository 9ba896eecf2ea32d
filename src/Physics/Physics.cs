using Engine.Picking;

namespace Engine;

/// <summary>
/// Casts rays against the colliders of all scenes. Colliders are tested at the current positions of their objects.
/// </summary>
[ScriptApi]
public static class Physics
{
    static readonly Comparison<RaycastHit> compareByDistance = (a, b) => a.distance.CompareTo(b.distance);

    /// <summary>Finds the nearest collider that a ray hits on the layers of a mask.</summary>
    public static bool Raycast(Ray ray, out RaycastHit hit, float maxDistance = float.PositiveInfinity, int layerMask = ~0)
    {
        MainThread.Check();
        Colliders.ApplyChanges();
        hit = default;
        ColliderTree.Traversal traversal = Colliders.Tree.Traverse(ray);
        while (traversal.Next(maxDistance) is { } collider)
            if (IsOnLayer(layerMask, collider) && collider.Raycast(ray, maxDistance, out float distance))
            {
                maxDistance = distance;
                hit = new(collider, ray.GetPoint(distance), distance);
            }
        return hit.collider is not null;
    }

    /// <inheritdoc cref="Raycast(Ray, out RaycastHit, float, int)"/>
    /// <remarks>Scripts pass masks as numbers or as results of <see cref="LayerMask.GetMask"/>.</remarks>
    public static bool Raycast(Ray ray, out RaycastHit hit, float maxDistance, LayerMask layerMask) =>
        Raycast(ray, out hit, maxDistance, layerMask.value);

    /// <summary>Returns one hit for each collider that a ray hits on the layers of a mask, sorted by distance.</summary>
    public static RaycastHit[] RaycastAll(Ray ray, float maxDistance = float.PositiveInfinity, int layerMask = ~0)
    {
        var hits = new List<RaycastHit>();
        RaycastAll(ray, hits, maxDistance, layerMask);
        return [.. hits];
    }

    /// <inheritdoc cref="RaycastAll(Ray, float, int)"/>
    public static RaycastHit[] RaycastAll(Ray ray, float maxDistance, LayerMask layerMask) =>
        RaycastAll(ray, maxDistance, layerMask.value);

    /// <summary>
    /// Adds one hit for each collider that a ray hits to a list, sorted by distance. Existing entries of the list remain.
    /// </summary>
    [NoVAzaviz]
    public static void RaycastAll(Ray ray, List<RaycastHit> hits, float maxDistance = float.PositiveInfinity, int layerMask = ~0)
    {
        MainThread.Check();
        Colliders.ApplyChanges();
        int first = hits.Count;
        ColliderTree.Traversal traversal = Colliders.Tree.Traverse(ray);
        while (traversal.Next(maxDistance) is { } collider)
            if (IsOnLayer(layerMask, collider) && collider.Raycast(ray, maxDistance, out float distance))
                hits.Add(new(collider, ray.GetPoint(distance), distance));
        System.Runtime.InteropServices.CollectionsMarshal.AsSpan(hits)[first..].Sort(compareByDistance);
    }

    /// <summary>Returns whether a collider is on a layer of the mask and was not destroyed in this frame.</summary>
    static bool IsOnLayer(int layerMask, Collider collider) =>
        (layerMask & 1 << collider.sceneObject.layer) != 0 && collider.Exists();
}

/// <summary>The result of a ray cast.</summary>
[ScriptApi]
public readonly record struct RaycastHit(Collider collider, Vector3 point, float distance)
{
    public Transform? transform => collider?.transform;
}
