using Engine;

namespace Modules.NavMesh.Surfaces;

/// <summary>
/// Connects the polygons of tiles over their common edges and at the ends of jumps. The sides of a tile are numbered from 0 to 7,
/// starting at +x and continuing toward +z. Edges are only on the sides with even numbers.
/// </summary>
static class TileLinks
{
    /// <summary>
    /// The flag that marks a neighbor number as a side of the tile. Other numbers refer to the tile's polygons, starting at 1; 0
    /// is a wall.
    /// </summary>
    const int Border = 0x8000;

    /// <summary>The tolerance for the positions of edges on a border.</summary>
    const float BorderGap = 0.01f;

    static readonly (int X, int Z)[] neighbours = [(1, 0), (1, 1), (0, 1), (-1, 1), (-1, 0), (-1, -1), (0, -1), (1, -1)];

    static int Opposite(int side) => (side + 4) & 7;

    /// <summary>Connects the polygons of a new tile with each other and with those of the existing tiles.</summary>
    /// <param name="tilesAt">Returns the tiles at a position of the tile grid, including the new one.</param>
    public static void Connect(Tile tile, Func<int, int, IReadOnlyList<Tile>> tilesAt)
    {
        ConnectInside(tile);
        ConnectStarts(tile);
        ConnectEnds(tile, tile, null);
        foreach (Tile layer in tilesAt(tile.X, tile.Z))
            if (layer != tile)
                ConnectTwo(tile, layer, null);
        for (int side = 0; side < neighbours.Length; side++)
            foreach (Tile other in tilesAt(tile.X + neighbours[side].X, tile.Z + neighbours[side].Z))
                ConnectTwo(tile, other, side);
    }

    /// <param name="side">
    /// The side of the first tile at which the second one is, or null if they are layers at the same position.
    /// </param>
    static void ConnectTwo(Tile a, Tile b, int? side)
    {
        ConnectEdges(a, b, side);
        ConnectEdges(b, a, side is { } s ? Opposite(s) : null);
        ConnectEnds(a, b, side);
        ConnectEnds(b, a, side is { } t ? Opposite(t) : null);
    }

    static void ConnectInside(Tile tile)
    {
        foreach (Polygon polygon in tile.Polygons)
        {
            for (int edge = 0; edge < polygon.Neighbours.Length && !polygon.IsJump; edge++)
                if (polygon.Neighbours[edge] is not 0 and < Border and var neighbour)
                    polygon.Links.Add(new(tile.Polygons[neighbour - 1], edge, Link.Inside));
        }
    }

    /// <summary>Connects the edges of a tile with the edges of another tile that they touch.</summary>
    static void ConnectEdges(Tile from, Tile to, int? onSide)
    {
        foreach (Polygon polygon in from.Polygons)
        {
            for (int edge = 0; edge < polygon.Corners.Length; edge++)
            {
                int side = polygon.Neighbours[edge] & 0xff;
                if ((polygon.Neighbours[edge] & Border) == 0 || (onSide ?? side) != side)
                    continue;
                var opening = new BorderEdge(polygon, edge, side);
                int found = 0;
                foreach (Polygon other in to.Polygons)
                {
                    if (found == MostOpenings)
                        break;
                    if (FindOverlap(opening, other, side, to.Climb) is not var (min, max))
                        continue;
                    polygon.Links.Insert(0, new(other, edge, side, min, max));
                    found++;
                }
            }
        }
    }

    /// <summary>Returns the part of an edge that leads to another polygon, or null if there is none.</summary>
    /// <param name="side">The side of the edge's tile at which the other polygon is.</param>
    static (byte Min, byte Max)? FindOverlap(in BorderEdge opening, Polygon other, int side, float climb)
    {
        for (int edge = 0; edge < other.Neighbours.Length; edge++)
            if (
                other.Neighbours[edge] == (Border | Opposite(side))
                && opening.Overlap(new BorderEdge(other, edge, side), climb) is var (min, max)
                && min <= max
            )
                return (min, max);
        return null;
    }

    /// <summary>The maximum number of polygons in another tile to which an edge can lead.</summary>
    const int MostOpenings = 4;

    /// <summary>Connects jumps with the ground on which they start.</summary>
    static void ConnectStarts(Tile tile)
    {
        foreach (JumpData jump in tile.Jumps)
        {
            Polygon polygon = tile.Polygons[jump.Polygon];
            if (FindGround(tile, jump.From, jump.Radius, tile.Climb) is not var (ground, place))
                continue;
            polygon.Corners[0] = place;
            polygon.Links.Insert(0, new(ground, 0, Link.Inside));
            ground.Links.Insert(0, new(polygon, Link.NoEdge, Link.Inside));
        }
    }

    /// <summary>Connects the jumps of a tile with the ground on which they end.</summary>
    /// <param name="side">
    /// The side of <paramref name="to"/> at which the tile with the jumps is, or null if the tiles have the same position.
    /// </param>
    static void ConnectEnds(Tile to, Tile from, int? side)
    {
        int leaves = side is { } s ? Opposite(s) : Link.Inside;
        foreach (JumpData jump in from.Jumps)
        {
            Polygon polygon = from.Polygons[jump.Polygon];
            if (jump.Side != leaves || polygon.Links.Count == 0)
                continue;
            if (FindGround(to, jump.To, jump.Radius, from.Climb) is not var (ground, place))
                continue;
            polygon.Corners[1] = place;
            polygon.Links.Insert(0, new(ground, 1, leaves));
            if (jump.IsBothWays)
                ground.Links.Insert(0, new(polygon, Link.NoEdge, side ?? Link.Inside));
        }
    }

    static (Polygon, Vector3)? FindGround(Tile tile, Vector3 place, float radius, float climb)
    {
        float least = float.MaxValue;
        (Polygon, Vector3 Point)? nearest = null;
        tile.FindNearest(place, new(radius, climb, radius), QueryFilter.Any, ref least, ref nearest);
        return
            nearest is { Point: var point }
            && (point.x - place.x) * (point.x - place.x) + (point.z - place.z) * (point.z - place.z) <= radius * radius
            ? nearest
            : null;
    }

    /// <summary>An edge on the border of a tile, as a range along that border.</summary>
    readonly struct BorderEdge
    {
        readonly float line;
        readonly float first;
        readonly float last;
        readonly (float Place, float Height) low;
        readonly (float Place, float Height) high;

        public BorderEdge(Polygon polygon, int edge, int side)
        {
            bool alongZ = side is 0 or 4;
            Vector3 a = polygon.Corners[edge],
                b = polygon.Corners[(edge + 1) % polygon.Corners.Length];
            line = alongZ ? a.x : a.z;
            (first, last) = alongZ ? (a.z, b.z) : (a.x, b.x);
            (low, high) = first < last ? ((first, a.y), (last, b.y)) : ((last, b.y), (first, a.y));
        }

        /// <summary>
        /// Returns the part of this edge that leads to another edge, in units of 1/255 of its length. If the edges do not touch,
        /// the minimum is greater than the maximum.
        /// </summary>
        public (byte Min, byte Max) Overlap(BorderEdge other, float climb)
        {
            // Shrink the edges slightly, so that edges that touch only at their ends are not connected.
            float min = Math.Max(low.Place + BorderGap, other.low.Place + BorderGap),
                max = Math.Min(high.Place - BorderGap, other.high.Place - BorderGap);
            if (Math.Abs(line - other.line) > BorderGap || min > max)
                return (1, 0);
            float atMin = other.HeightAt(min) - HeightAt(min),
                atMax = other.HeightAt(max) - HeightAt(max),
                most = 2f * climb * (2f * climb);
            if (atMin * atMax >= 0f && atMin * atMin > most && atMax * atMax > most)
                return (1, 0);
            float from = Share(Math.Max(low.Place, other.low.Place)),
                to = Share(Math.Min(high.Place, other.high.Place));
            return ((byte)(Math.Min(from, to) * 255f), (byte)(Math.Max(from, to) * 255f));
        }

        float Share(float place) => Math.Clamp((place - first) / (last - first), 0f, 1f);

        float HeightAt(float place)
        {
            float slope = (high.Height - low.Height) / (high.Place - low.Place);
            return slope * place + (low.Height - slope * low.Place);
        }
    }
}
