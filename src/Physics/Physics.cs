using Engine.Picking;

namespace Engine;

/// <summary>Rays that tell what stands in their way. Colliders are hit where their objects stand at the moment of the call.</summary>
[ScriptApi]
public static class Physics
{
    static readonly Comparison<RaycastHit> nearestFirst = (a, b) => a.distance.CompareTo(b.distance);

    /// <summary>Finds the first thing that a ray hits on the layers of a mask.</summary>
    public static bool Raycast(Ray ray, out RaycastHit hit, float maxDistance = float.PositiveInfinity, int layerMask = ~0)
    {
        MainThread.Check();
        Colliders.Refresh();
        hit = default;
        BoxTree.Walk walk = Colliders.Tree.Along(ray);
        while (walk.Next(maxDistance) is { } collider)
            if (IsOn(layerMask, collider) && collider.Raycast(ray, maxDistance, out float distance))
            {
                maxDistance = distance;
                hit = new(collider, ray.GetPoint(distance), distance);
            }
        return hit.collider is not null;
    }

    /// <inheritdoc cref="Raycast(Ray, out RaycastHit, float, int)"/>
    /// <remarks>Scripts have masks as numbers and as <see cref="LayerMask.GetMask"/> makes them.</remarks>
    public static bool Raycast(Ray ray, out RaycastHit hit, float maxDistance, LayerMask layerMask) =>
        Raycast(ray, out hit, maxDistance, layerMask.value);

    /// <summary>All that a ray hits, each collider once, the nearest first.</summary>
    public static RaycastHit[] RaycastAll(Ray ray, float maxDistance = float.PositiveInfinity, int layerMask = ~0)
    {
        var hits = new List<RaycastHit>();
        RaycastAll(ray, hits, maxDistance, layerMask);
        return [.. hits];
    }

    /// <inheritdoc cref="RaycastAll(Ray, float, int)"/>
    public static RaycastHit[] RaycastAll(Ray ray, float maxDistance, LayerMask layerMask) =>
        RaycastAll(ray, maxDistance, layerMask.value);

    /// <summary>Adds the hits to a list of the caller's, who can use it again.</summary>
    [NoVAzaviz]
    public static void RaycastAll(Ray ray, List<RaycastHit> hits, float maxDistance = float.PositiveInfinity, int layerMask = ~0)
    {
        MainThread.Check();
        Colliders.Refresh();
        int first = hits.Count;
        BoxTree.Walk walk = Colliders.Tree.Along(ray);
        while (walk.Next(maxDistance) is { } collider)
            if (IsOn(layerMask, collider) && collider.Raycast(ray, maxDistance, out float distance))
                hits.Add(new(collider, ray.GetPoint(distance), distance));
        System.Runtime.InteropServices.CollectionsMarshal.AsSpan(hits)[first..].Sort(nearestFirst);
    }

    /// <summary>What was destroyed in this frame is not there any more, though its collider still is.</summary>
    static bool IsOn(int layerMask, Collider collider) => (layerMask & 1 << collider.sceneObject.layer) != 0 && collider.Exists();
}

/// <summary>Where a ray has hit something.</summary>
[ScriptApi]
public readonly record struct RaycastHit(Collider collider, Vector3 point, float distance)
{
    public Transform? transform => collider?.transform;
}
