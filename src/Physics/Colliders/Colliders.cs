namespace Engine.Picking;

/// <summary>All enabled colliders. Changes are collected and applied before the next query.</summary>
static class Colliders
{
    static readonly HashSet<Collider> noted = [];

    static Colliders() => Frame.Physics.Add(Areas.Step);

    internal static BoxTree Tree { get; } = new();

    internal static void Remove(Collider collider)
    {
        noted.Remove(collider);
        if (collider.Leaf != BoxTree.None)
            Tree.Remove(collider.Leaf);
        collider.Leaf = BoxTree.None;
    }

    internal static void Note(Collider collider)
    {
        if (collider.isActiveAndEnabled)
            noted.Add(collider);
    }

    /// <summary>Updates the tree with the current positions of all changed colliders.</summary>
    internal static void Refresh()
    {
        if (noted.Count == 0)
            return;
        foreach (Collider collider in noted)
        {
            if (!collider.isActiveAndEnabled)
                continue;
            Bounds bounds = collider.FindBounds();
            if (collider.Leaf == BoxTree.None)
                collider.Leaf = Tree.Add(bounds, collider);
            else
                Tree.Move(collider.Leaf, bounds);
            Areas.Note(collider, bounds);
        }
        noted.Clear();
    }
}
