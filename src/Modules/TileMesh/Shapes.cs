using Engine;
using Modules.Walking;

namespace Modules.TileMesh;

/// <summary>
/// Tests whether units, which are circles on the ground, touch shapes. Directions are angles in radians in the x-z plane: 0
/// points along x, a quarter turn along z.
/// </summary>
static class Shapes
{
    /// <summary>Returns whether a unit touches a strip along a segment. The strip has round ends.</summary>
    public static bool IsNear(Vector3 a, Vector3 b, Unit unit, float halfWidth)
    {
        Vector3 way = new(b.x - a.x, 0f, b.z - a.z);
        float square = way.sqrMagnitude,
            share = square > 0f ? Math.Clamp(Vector3.Dot(unit.Position - a, way) / square, 0f, 1f) : 0f;
        return Ground.Distance(unit.Position, a + way * share) <= unit.Radius + halfWidth;
    }

    public static bool IsInRing(Vector3 centre, Unit unit, float inner, float outer) =>
        Ground.Distance(centre, unit.Position) is var distance
        && distance <= outer + unit.Radius
        && distance >= inner - unit.Radius;

    /// <summary>Returns whether a unit touches a rectangle. The length of the rectangle is along its heading.</summary>
    public static bool IsInRectangle(Vector3 centre, Unit unit, float width, float length, float heading)
    {
        var (along, across) = Turn(unit.Position - centre, heading);
        along = Math.Max(Math.Abs(along) - length / 2f, 0f);
        across = Math.Max(Math.Abs(across) - width / 2f, 0f);
        return along * along + across * across <= unit.Radius * unit.Radius;
    }

    /// <summary>Returns whether a unit touches a sector of a circle. The heading is the center of the angle.</summary>
    public static bool IsInFan(Vector3 centre, Unit unit, float radius, float angle, float heading)
    {
        var (along, across) = Turn(unit.Position - centre, heading);
        if (Math.Abs(MathF.Atan2(across, along)) <= angle / 2f)
            return IsInRing(centre, unit, 0f, radius);
        // If the unit is next to the sector, test the nearer edge.
        var (sin, cos) = MathF.SinCos(heading + MathF.CopySign(angle / 2f, across));
        return IsNear(centre, centre + new Vector3(cos, 0f, sin) * radius, unit, 0f);
    }

    static (float Along, float Across) Turn(Vector3 offset, float heading)
    {
        var (sin, cos) = MathF.SinCos(heading);
        return (offset.x * cos + offset.z * sin, offset.z * cos - offset.x * sin);
    }
}
