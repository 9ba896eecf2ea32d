/*
 * Adds, subtracts and scales pairs of integers component by component, while the record supplies
 * exact equality and a matching hash code.
 */
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Two integers, such as the position of a cell or a size.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct Vector2Int(int x, int y)
{
    /// <summary>
    /// Declaring the field keeps the record from generating a property with this name.
    /// </summary>
    public int x = x;
    public int y = y;

    public static Vector2Int zero => default;
    public static Vector2Int one => new(1, 1);

    public static Vector2Int operator +(Vector2Int a, Vector2Int b) => new(a.x + b.x, a.y + b.y);

    public static Vector2Int operator -(Vector2Int a, Vector2Int b) => new(a.x - b.x, a.y - b.y);

    public static Vector2Int operator *(Vector2Int a, int b) => new(a.x * b, a.y * b);

    /// <summary>
    /// Replaces the longer text that the record would generate.
    /// </summary>
    public override readonly string ToString() => $"({x}, {y})";
}
