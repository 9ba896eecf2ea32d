using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Picking;

/// <summary>
/// Detects colliders that enter or leave trigger areas. Each fixed step only tests colliders that moved since the previous step.
/// </summary>
static class Areas
{
    static readonly List<CapsuleCollider> areas = [];

    /// <summary>The bounds of each area: the minimum corner and the negated maximum corner.</summary>
    static readonly List<Vector256<float>> boxes = [];

    /// <summary>The colliders that moved since the last step, with their current bounds.</summary>
    static readonly Dictionary<Collider, Bounds> moved = [];
    static readonly List<Collider> near = [];
    static readonly List<(CapsuleCollider Area, Collider Other, bool IsInside)> changes = [];

    /// <summary>Marks a collider that was added or whose position or shape changed.</summary>
    internal static void Note(Collider collider, in Bounds place)
    {
        if (collider is CapsuleCollider { isTrigger: true } area)
        {
            int at = areas.IndexOf(area);
            if (at >= 0)
                boxes[at] = Box(place.min, place.max);
            else
            {
                areas.Add(area);
                boxes.Add(Box(place.min, place.max));
            }
        }
        if (areas.Count > 0)
            moved[collider] = place;
    }

    /// <summary>Removes a disabled or changed collider from all areas, and all colliders from its own area.</summary>
    internal static void Forget(Collider collider)
    {
        moved.Remove(collider);
        if (collider is CapsuleCollider own && areas.IndexOf(own) is >= 0 and var at)
        {
            areas.RemoveAt(at);
            boxes.RemoveAt(at);
            foreach (Collider other in own.Inside.ToArray())
                Change(own, other, false);
        }
        if (collider.Around.Count > 0)
            foreach (CapsuleCollider area in collider.Around.ToArray())
                Change(area, collider, false);
    }

    internal static void Step()
    {
        Colliders.Refresh();
        foreach (var (collider, place) in moved)
        {
            if (!collider.isActiveAndEnabled)
                continue;
            if (collider is CapsuleCollider { isTrigger: true } area)
                LookInto(area);
            else
                LookAround(collider, place);
        }
        moved.Clear();
        // Notify listeners last: they may move, disable or destroy colliders.
        for (int i = 0; i < changes.Count; i++)
            Change(changes[i].Area, changes[i].Other, changes[i].IsInside);
        changes.Clear();
    }

    static void LookInto(CapsuleCollider area)
    {
        Capsule shape = area.Shape;
        foreach (Collider other in CollectionsMarshal.AsSpan(area.Inside))
            if (!IsIn(shape, area, other))
                changes.Add((area, other, false));
        Colliders.Tree.Find(shape.Bounds, near);
        foreach (Collider other in CollectionsMarshal.AsSpan(near))
            if (!area.Inside.Contains(other) && IsIn(shape, area, other))
                changes.Add((area, other, true));
        near.Clear();
    }

    static void LookAround(Collider collider, in Bounds place)
    {
        foreach (CapsuleCollider area in CollectionsMarshal.AsSpan(collider.Around))
            if (!IsIn(area.Shape, area, collider))
                changes.Add((area, collider, false));
        // Two boxes overlap if the minimum corner of each is below the maximum corner of the other.
        Vector256<float> reach = Box(place.max, place.min);
        Span<Vector256<float>> all = CollectionsMarshal.AsSpan(boxes);
        for (int i = 0; i < all.Length; i++)
            if (
                Vector256.LessThanOrEqualAll(all[i], reach)
                && !collider.Around.Contains(areas[i])
                && IsIn(areas[i].Shape, areas[i], collider)
            )
                changes.Add((areas[i], collider, true));
    }

    static Vector256<float> Box(Vector3 low, Vector3 high) =>
        Vector256.Create(low.x, low.y, low.z, 0f, -high.x, -high.y, -high.z, 0f);

    static bool IsIn(in Capsule shape, CapsuleCollider area, Collider other) =>
        other.Touches(shape) && !area.transform.IsChildOf(other.transform);

    /// <summary>
    /// Adds a collider to an area or removes it, and raises the event. Does nothing if the change already happened or one of the
    /// two colliders was disabled in the meantime.
    /// </summary>
    static void Change(CapsuleCollider area, Collider other, bool isInside)
    {
        if (area.Inside.Contains(other) == isInside)
            return;
        if (isInside && !(area.isActiveAndEnabled && area.isTrigger && other.isActiveAndEnabled))
            return;
        if (isInside)
        {
            area.Inside.Add(other);
            other.Around.Add(area);
        }
        else
        {
            area.Inside.Remove(other);
            other.Around.Remove(area);
        }
        area.Tell(other, isInside);
    }
}
