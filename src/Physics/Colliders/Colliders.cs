/*
 * Collects changed colliders in a set, so that several changes to one collider between queries
 * cost a single bounds calculation. MarkChanged fills the set, and ApplyChanges brings the tree up
 * to date, which must happen before Tree is read.
 */
namespace Engine.Picking;

/// <summary>All enabled colliders. Changes are collected and applied before the next query.</summary>
static class Colliders
{
    static readonly HashSet<Collider> changedColliders = [];

    static Colliders() => Frame.Physics.Add(TriggerAreas.Step);

    internal static ColliderTree Tree { get; } = new();

    internal static void Remove(Collider collider)
    {
        changedColliders.Remove(collider);
        if (collider.Leaf != ColliderTree.None)
            Tree.Remove(collider.Leaf);
        // The tree reuses freed indices, so a kept index could later move or remove another
        // collider's leaf.
        collider.Leaf = ColliderTree.None;
    }

    internal static void MarkChanged(Collider collider)
    {
        // Changes to a disabled collider are dropped here, because OnEnable marks it again.
        if (collider.isActiveAndEnabled)
            changedColliders.Add(collider);
    }

    /// <summary>Updates the tree with the current positions of all changed colliders.</summary>
    internal static void ApplyChanges()
    {
        if (changedColliders.Count == 0)
            return;
        foreach (Collider collider in changedColliders)
        {
            if (!collider.isActiveAndEnabled)
                continue;
            Bounds bounds = collider.CalculateBounds();
            if (collider.Leaf == ColliderTree.None)
                collider.Leaf = Tree.Add(bounds, collider);
            else
                Tree.Move(collider.Leaf, bounds);
            // Runs even if Tree.Move kept the leaf because the new bounds still fit inside its
            // margin.
            TriggerAreas.MarkMoved(collider, bounds);
        }
        changedColliders.Clear();
    }
}
