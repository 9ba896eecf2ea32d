using Engine;
using Modules.Walking;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    /// <summary>The maximum number of nodes in a search.</summary>
    const int MaxNodes = 512;

    /// <summary>The maximum number of polygons, and of points, in a path.</summary>
    const int MaxPathLength = 256;

    /// <summary>
    /// The factor for the straight distance to the target. It is slightly less than 1, so that rounding errors do not exclude the
    /// best path.
    /// </summary>
    const float HeuristicFactor = 0.999f;

    /// <summary>The distance below which two points count as the same.</summary>
    const float PointTolerance = 1f / 16384f;

    /// <summary>A polygon in a search, entered over a certain side of its tile.</summary>
    struct Node
    {
        public Polygon Polygon;

        /// <summary>The position at which the path enters the polygon.</summary>
        public Vector3 EntryPosition;
        public int Parent;
        public bool IsOpen;
        public float Cost;
        public float TotalCost;
    }

    readonly Node[] nodes = new Node[MaxNodes];
    readonly Dictionary<(Polygon, int Side), int> nodeIndices = [];
    readonly OpenList openList = new();

    /// <summary>
    /// Finds the polygons that a path between two positions crosses. If the target cannot be reached, the path leads as near to
    /// it as possible.
    /// </summary>
    public void FindCorridor(Polygon start, Polygon end, Vector3 from, Vector3 to, QueryFilter filter, List<Polygon> corridor)
    {
        nodeIndices.Clear();
        openList.Clear();
        nodes[0] = new Node
        {
            Polygon = start,
            EntryPosition = from,
            Parent = -1,
            IsOpen = true,
        };
        nodeIndices.Add((start, 0), 0);
        int nearest = 0;
        float minRemainingCost = Vector3.Distance(from, to) * HeuristicFactor;
        openList.Push(0, minRemainingCost);
        while (openList.Count > 0)
        {
            int current = openList.Pop();
            ref Node node = ref nodes[current];
            node.IsOpen = false;
            if (node.Polygon == end)
            {
                nearest = current;
                break;
            }
            Polygon? previous = node.Parent < 0 ? null : nodes[node.Parent].Polygon;
            foreach (Link link in node.Polygon.Links)
            {
                if (link.To == previous || !filter.Passes(link.To) || !TryGetNode(node.Polygon, link, out int nextIndex))
                    continue;
                ref Node neighbor = ref nodes[nextIndex];
                float cost = node.Cost + Vector3.Distance(node.EntryPosition, neighbor.EntryPosition),
                    remainingCost = 0f;
                if (link.To == end)
                    cost += Vector3.Distance(neighbor.EntryPosition, to);
                else
                    remainingCost = Vector3.Distance(neighbor.EntryPosition, to) * HeuristicFactor;
                if (cost + remainingCost >= neighbor.TotalCost)
                    continue;
                (neighbor.Parent, neighbor.Cost, neighbor.TotalCost) = (current, cost, cost + remainingCost);
                if (neighbor.IsOpen)
                    openList.DecreaseCost(nextIndex, neighbor.TotalCost);
                else
                    openList.Push(nextIndex, neighbor.TotalCost);
                neighbor.IsOpen = true;
                if (remainingCost < minRemainingCost)
                    (minRemainingCost, nearest) = (remainingCost, nextIndex);
            }
        }
        corridor.Clear();
        for (int i = nearest; i >= 0; i = nodes[i].Parent)
            corridor.Add(nodes[i].Polygon);
        corridor.Reverse();
        if (corridor.Count > MaxPathLength)
            corridor.RemoveRange(MaxPathLength, corridor.Count - MaxPathLength);
    }

    /// <summary>Gets the search node of a connected polygon. Returns false if the maximum number of nodes is reached.</summary>
    bool TryGetNode(Polygon from, Link link, out int index)
    {
        // A polygon has a separate node for each side of its tile, because the path enters it at different positions.
        var key = (link.To, link.Side == Link.Inside ? 0 : link.Side >> 1);
        if (nodeIndices.TryGetValue(key, out index))
            return true;
        index = nodeIndices.Count;
        if (index == MaxNodes)
            return false;
        nodeIndices.Add(key, index);
        var (left, right) = from.GetPortal(link.To);
        nodes[index] = new Node
        {
            Polygon = link.To,
            EntryPosition = (left + right) * 0.5f,
            TotalCost = float.PositiveInfinity,
        };
        return true;
    }

    /// <summary>
    /// Fills <paramref name="path"/> with the corners of the shortest path through a corridor, including the start and the end.
    /// </summary>
    /// <param name="to">The end of the path. It is clamped to the last polygon.</param>
    public static void Straighten(Vector3 from, Vector3 to, List<Polygon> corridor, List<Vector3> path)
    {
        path.Clear();
        to = corridor[^1].Clamp(to);
        Vector3 apex = corridor[0].Clamp(from),
            left = apex,
            right = apex;
        int leftIndex = 0,
            rightIndex = 0;
        path.Add(apex);
        for (int i = 0; i < corridor.Count && corridor.Count > 1; i++)
        {
            bool isLast = i == corridor.Count - 1;
            var (nextLeft, nextRight) = isLast ? (to, to) : corridor[i].GetPortal(corridor[i + 1]);
            // The path starts in this opening, so it does not restrict the direction.
            if (i == 0 && PlanarGeometry.SquaredDistance(apex, nextLeft, nextRight, out _) < 0.001f * 0.001f)
                continue;
            if (PlanarGeometry.GetSide(apex, right, nextRight) <= 0f)
            {
                if (AreSame(apex, right) || PlanarGeometry.GetSide(apex, left, nextRight) > 0f)
                    (right, rightIndex) = (nextRight, i);
                else
                {
                    // The right side has crossed the left one: the path has a corner there and continues from it.
                    if (!AddCorner(left))
                        return;
                    i = rightIndex = leftIndex;
                    continue;
                }
            }
            if (PlanarGeometry.GetSide(apex, left, nextLeft) >= 0f)
            {
                if (AreSame(apex, left) || PlanarGeometry.GetSide(apex, right, nextLeft) < 0f)
                    (left, leftIndex) = (nextLeft, i);
                else
                {
                    if (!AddCorner(right))
                        return;
                    i = leftIndex = rightIndex;
                }
            }
        }
        Append(to, path);

        bool AddCorner(Vector3 corner)
        {
            apex = left = right = corner;
            Append(corner, path);
            return path.Count < MaxPathLength;
        }
    }

    static void Append(Vector3 point, List<Vector3> path)
    {
        if (!AreSame(path[^1], point))
            path.Add(point);
    }

    static bool AreSame(Vector3 a, Vector3 b) => (a - b).sqrMagnitude < PointTolerance * PointTolerance;
}
