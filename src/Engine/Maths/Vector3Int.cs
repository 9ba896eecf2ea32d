/*
 * Adds, subtracts and scales triples of integers component by component, while the record supplies
 * exact equality and hashing over the three fields.
 */
using System.Runtime.InteropServices;

namespace Engine;

/// <summary>Three integers, such as the position of a cell or a size.</summary>
[ScriptApi]
[StructLayout(LayoutKind.Sequential)]
public record struct Vector3Int(int x, int y, int z)
{
    /// <summary>
    /// Sequential layout keeps the fields in memory in the order of their declaration, so
    /// reordering them changes the binary form.
    /// </summary>
    public int x = x;
    public int y = y;
    public int z = z;

    public static Vector3Int zero => default;
    public static Vector3Int one => new(1, 1, 1);

    public static Vector3Int operator +(Vector3Int a, Vector3Int b) => new(a.x + b.x, a.y + b.y, a.z + b.z);

    public static Vector3Int operator -(Vector3Int a, Vector3Int b) => new(a.x - b.x, a.y - b.y, a.z - b.z);

    public static Vector3Int operator *(Vector3Int a, int b) => new(a.x * b, a.y * b, a.z * b);

    public override readonly string ToString() => $"({x}, {y}, {z})";
}
