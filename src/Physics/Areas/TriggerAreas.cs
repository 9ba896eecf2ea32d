using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Picking;

/// <summary>
/// Detects colliders that enter or leave trigger areas. Each fixed step only tests colliders that moved since the previous step.
/// </summary>
static class TriggerAreas
{
    static readonly List<CapsuleCollider> areas = [];

    /// <summary>The bounds of each area: the minimum corner and the negated maximum corner.</summary>
    static readonly List<Vector256<float>> areaBounds = [];

    /// <summary>The colliders that moved since the last step, with their current bounds.</summary>
    static readonly Dictionary<Collider, Bounds> movedColliders = [];
    static readonly List<Collider> candidates = [];
    static readonly List<(CapsuleCollider Area, Collider Other, bool IsInside)> changes = [];

    /// <summary>Marks a collider that was added or whose position or shape changed.</summary>
    internal static void MarkMoved(Collider collider, in Bounds bounds)
    {
        if (collider is CapsuleCollider { isTrigger: true } area)
        {
            int index = areas.IndexOf(area);
            if (index >= 0)
                areaBounds[index] = ToVector(bounds.min, bounds.max);
            else
            {
                areas.Add(area);
                areaBounds.Add(ToVector(bounds.min, bounds.max));
            }
        }
        if (areas.Count > 0)
            movedColliders[collider] = bounds;
    }

    /// <summary>
    /// Removes a disabled or changed collider from all areas that contain it. If the collider is an area, removes all colliders
    /// from it.
    /// </summary>
    internal static void Remove(Collider collider)
    {
        movedColliders.Remove(collider);
        if (collider is CapsuleCollider trigger && areas.IndexOf(trigger) is >= 0 and var index)
        {
            areas.RemoveAt(index);
            areaBounds.RemoveAt(index);
            foreach (Collider other in trigger.ContainedColliders.ToArray())
                SetInside(trigger, other, false);
        }
        if (collider.ContainingAreas.Count > 0)
            foreach (CapsuleCollider area in collider.ContainingAreas.ToArray())
                SetInside(area, collider, false);
    }

    internal static void Step()
    {
        Colliders.ApplyChanges();
        foreach (var (collider, bounds) in movedColliders)
        {
            if (!collider.isActiveAndEnabled)
                continue;
            if (collider is CapsuleCollider { isTrigger: true } area)
                UpdateArea(area);
            else
                UpdateCollider(collider, bounds);
        }
        movedColliders.Clear();
        // Notify listeners last: they may move, disable or destroy colliders.
        for (int i = 0; i < changes.Count; i++)
            SetInside(changes[i].Area, changes[i].Other, changes[i].IsInside);
        changes.Clear();
    }

    static void UpdateArea(CapsuleCollider area)
    {
        Capsule shape = area.Shape;
        foreach (Collider other in CollectionsMarshal.AsSpan(area.ContainedColliders))
            if (!Overlaps(shape, area, other))
                changes.Add((area, other, false));
        Colliders.Tree.Find(shape.Bounds, candidates);
        foreach (Collider other in CollectionsMarshal.AsSpan(candidates))
            if (!area.ContainedColliders.Contains(other) && Overlaps(shape, area, other))
                changes.Add((area, other, true));
        candidates.Clear();
    }

    static void UpdateCollider(Collider collider, in Bounds bounds)
    {
        foreach (CapsuleCollider area in CollectionsMarshal.AsSpan(collider.ContainingAreas))
            if (!Overlaps(area.Shape, area, collider))
                changes.Add((area, collider, false));
        // Two boxes overlap if the minimum corner of each is below the maximum corner of the other.
        Vector256<float> colliderBounds = ToVector(bounds.max, bounds.min);
        Span<Vector256<float>> allBounds = CollectionsMarshal.AsSpan(areaBounds);
        for (int i = 0; i < allBounds.Length; i++)
            if (
                Vector256.LessThanOrEqualAll(allBounds[i], colliderBounds)
                && !collider.ContainingAreas.Contains(areas[i])
                && Overlaps(areas[i].Shape, areas[i], collider)
            )
                changes.Add((areas[i], collider, true));
    }

    static Vector256<float> ToVector(Vector3 min, Vector3 max) =>
        Vector256.Create(min.x, min.y, min.z, 0f, -max.x, -max.y, -max.z, 0f);

    static bool Overlaps(in Capsule shape, CapsuleCollider area, Collider other) =>
        other.Overlaps(shape) && !area.transform.IsChildOf(other.transform);

    /// <summary>
    /// Adds a collider to an area or removes it, and raises the event. Does nothing if the change already happened or one of the
    /// two colliders was disabled in the meantime.
    /// </summary>
    static void SetInside(CapsuleCollider area, Collider other, bool isInside)
    {
        if (area.ContainedColliders.Contains(other) == isInside)
            return;
        if (isInside && !(area.isActiveAndEnabled && area.isTrigger && other.isActiveAndEnabled))
            return;
        if (isInside)
        {
            area.ContainedColliders.Add(other);
            other.ContainingAreas.Add(area);
        }
        else
        {
            area.ContainedColliders.Remove(other);
            other.ContainingAreas.Remove(area);
        }
        area.Notify(other, isInside);
    }
}
