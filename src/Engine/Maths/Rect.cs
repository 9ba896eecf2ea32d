using System.Runtime.InteropServices;

namespace Engine;

/// <summary>A rectangle, defined by the corner with the lowest coordinates and its size.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct Rect(float x, float y, float width, float height)
{
    public float x = x;
    public float y = y;
    public float width = width;
    public float height = height;

    public readonly float xMin => x;
    public readonly float yMin => y;
    public readonly float xMax => x + width;
    public readonly float yMax => y + height;
    public readonly Vector2 position => new(x, y);
    public readonly Vector2 size => new(width, height);
    public readonly Vector2 center => new(x + width * 0.5f, y + height * 0.5f);

    public static Rect MinMaxRect(float xMin, float yMin, float xMax, float yMax) => new(xMin, yMin, xMax - xMin, yMax - yMin);

    /// <summary>
    /// Returns whether the point is in the rectangle. The edges at the minimum belong to the rectangle, those at the maximum do
    /// not.
    /// </summary>
    public readonly bool Contains(Vector2 point) => point.x >= xMin && point.x < xMax && point.y >= yMin && point.y < yMax;

    /// <summary>Returns whether two rectangles overlap. Rectangles that only touch do not overlap.</summary>
    public readonly bool Overlaps(Rect other) => other.xMax > xMin && other.xMin < xMax && other.yMax > yMin && other.yMin < yMax;
}

/// <summary>A rectangle with integer coordinates.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct RectInt(int x, int y, int width, int height)
{
    public int x = x;
    public int y = y;
    public int width = width;
    public int height = height;

    public readonly int xMax => x + width;
    public readonly int yMax => y + height;
}
