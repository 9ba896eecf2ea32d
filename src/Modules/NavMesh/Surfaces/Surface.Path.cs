using Engine;
using Modules.Walking;

namespace Modules.NavMesh.Surfaces;

partial class Surface
{
    /// <summary>The maximum number of nodes in a search.</summary>
    const int MostNodes = 512;

    /// <summary>The maximum number of polygons, and of points, in a path.</summary>
    const int LongestWay = 256;

    /// <summary>
    /// The factor for the straight distance to the target. It is slightly less than 1, so that rounding errors do not exclude the
    /// best path.
    /// </summary>
    const float StraightShare = 0.999f;

    /// <summary>The distance below which two points count as the same.</summary>
    const float SamePlace = 1f / 16384f;

    /// <summary>A polygon in a search, entered over a certain side of its tile.</summary>
    struct Node
    {
        public Polygon Polygon;

        /// <summary>The position at which the path enters the polygon.</summary>
        public Vector3 Place;
        public int Parent;
        public bool IsOpen;
        public float Cost;
        public float Total;
    }

    readonly Node[] nodes = new Node[MostNodes];
    readonly Dictionary<(Polygon, int Side), int> nodeOf = [];
    readonly OpenList open = new();

    /// <summary>
    /// Finds the polygons that a path between two positions crosses. If the target cannot be reached, the path leads as near to
    /// it as possible.
    /// </summary>
    public void FindCorridor(Polygon start, Polygon end, Vector3 from, Vector3 to, QueryFilter filter, List<Polygon> corridor)
    {
        nodeOf.Clear();
        open.Clear();
        nodes[0] = new Node
        {
            Polygon = start,
            Place = from,
            Parent = -1,
            IsOpen = true,
        };
        nodeOf.Add((start, 0), 0);
        int best = 0;
        float leastRest = Vector3.Distance(from, to) * StraightShare;
        open.Push(0, leastRest);
        while (open.Count > 0)
        {
            int current = open.Pop();
            ref Node node = ref nodes[current];
            node.IsOpen = false;
            if (node.Polygon == end)
            {
                best = current;
                break;
            }
            Polygon? cameFrom = node.Parent < 0 ? null : nodes[node.Parent].Polygon;
            foreach (Link link in node.Polygon.Links)
            {
                if (link.To == cameFrom || !filter.Passes(link.To) || !TryGetNode(node.Polygon, link, out int next))
                    continue;
                ref Node neighbour = ref nodes[next];
                float cost = node.Cost + Vector3.Distance(node.Place, neighbour.Place),
                    rest = 0f;
                if (link.To == end)
                    cost += Vector3.Distance(neighbour.Place, to);
                else
                    rest = Vector3.Distance(neighbour.Place, to) * StraightShare;
                if (cost + rest >= neighbour.Total)
                    continue;
                (neighbour.Parent, neighbour.Cost, neighbour.Total) = (current, cost, cost + rest);
                if (neighbour.IsOpen)
                    open.Lower(next, neighbour.Total);
                else
                    open.Push(next, neighbour.Total);
                neighbour.IsOpen = true;
                if (rest < leastRest)
                    (leastRest, best) = (rest, next);
            }
        }
        corridor.Clear();
        for (int i = best; i >= 0; i = nodes[i].Parent)
            corridor.Add(nodes[i].Polygon);
        corridor.Reverse();
        if (corridor.Count > LongestWay)
            corridor.RemoveRange(LongestWay, corridor.Count - LongestWay);
    }

    /// <summary>Gets the search node of a connected polygon. Returns false if the maximum number of nodes is reached.</summary>
    bool TryGetNode(Polygon from, Link link, out int index)
    {
        // A polygon has a separate node for each side of its tile, because the path enters it at different positions.
        var key = (link.To, link.Side == Link.Inside ? 0 : link.Side >> 1);
        if (nodeOf.TryGetValue(key, out index))
            return true;
        index = nodeOf.Count;
        if (index == MostNodes)
            return false;
        nodeOf.Add(key, index);
        var (left, right) = from.GetPortal(link.To);
        nodes[index] = new Node
        {
            Polygon = link.To,
            Place = (left + right) * 0.5f,
            Total = float.PositiveInfinity,
        };
        return true;
    }

    /// <summary>
    /// Calculates the shortest path through a corridor. The result contains all its points from the start to the end.
    /// </summary>
    /// <param name="to">The end of the path. It is clamped to the last polygon.</param>
    public static void Straighten(Vector3 from, Vector3 to, List<Polygon> corridor, List<Vector3> way)
    {
        way.Clear();
        to = corridor[^1].Clamp(to);
        Vector3 apex = corridor[0].Clamp(from),
            left = apex,
            right = apex;
        int leftAt = 0,
            rightAt = 0;
        way.Add(apex);
        for (int i = 0; i < corridor.Count && corridor.Count > 1; i++)
        {
            bool isLast = i == corridor.Count - 1;
            var (nextLeft, nextRight) = isLast ? (to, to) : corridor[i].GetPortal(corridor[i + 1]);
            // The path starts in this opening, so it does not restrict the direction.
            if (i == 0 && Flat.SquareDistance(apex, nextLeft, nextRight, out _) < 0.001f * 0.001f)
                continue;
            if (Flat.Side(apex, right, nextRight) <= 0f)
            {
                if (AreOne(apex, right) || Flat.Side(apex, left, nextRight) > 0f)
                    (right, rightAt) = (nextRight, i);
                else
                {
                    // The right side has crossed the left one: the path has a corner there and continues from it.
                    if (!Turn(left))
                        return;
                    i = rightAt = leftAt;
                    continue;
                }
            }
            if (Flat.Side(apex, left, nextLeft) >= 0f)
            {
                if (AreOne(apex, left) || Flat.Side(apex, right, nextLeft) < 0f)
                    (left, leftAt) = (nextLeft, i);
                else
                {
                    if (!Turn(right))
                        return;
                    i = leftAt = rightAt;
                }
            }
        }
        Append(to, way);

        bool Turn(Vector3 corner)
        {
            apex = left = right = corner;
            Append(corner, way);
            return way.Count < LongestWay;
        }
    }

    static void Append(Vector3 point, List<Vector3> way)
    {
        if (!AreOne(way[^1], point))
            way.Add(point);
    }

    static bool AreOne(Vector3 a, Vector3 b) => (a - b).sqrMagnitude < SamePlace * SamePlace;
}
