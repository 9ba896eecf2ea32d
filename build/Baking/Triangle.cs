using Engine;

namespace Baking;

public readonly record struct Triangle(Vector3 A, Vector3 B, Vector3 C)
{
    public Vector3 Min => Vector3.Min(A, Vector3.Min(B, C));
    public Vector3 Max => Vector3.Max(A, Vector3.Max(B, C));
    public Vector3 Normal => Vector3.Cross(B - A, C - A).normalized;

    /// <summary>Returns the triangles of a mesh, transformed by a matrix.</summary>
    public static IEnumerable<Triangle> FromMesh(Mesh mesh, Matrix4x4 matrix)
    {
        Vector3[] corners = Array.ConvertAll(mesh.vertices, corner => matrix.MultiplyPoint3x4(corner));
        int[] triangles = mesh.triangles;
        for (int i = 0; i < triangles.Length; i += 3)
            yield return new(corners[triangles[i]], corners[triangles[i + 1]], corners[triangles[i + 2]]);
    }

    /// <summary>Returns the triangles of a cube with edges of length 1, transformed by a matrix.</summary>
    public static IEnumerable<Triangle> FromUnitCube(Matrix4x4 matrix)
    {
        // Each side has two triangles, clockwise when seen from outside. The bits of a digit are the x, y and z of a vertex.
        foreach (string corners in "046 062 137 175 015 054 267 273 023 031 457 476".Split(' '))
            yield return new(Corner(corners[0] - '0'), Corner(corners[1] - '0'), Corner(corners[2] - '0'));

        Vector3 Corner(int bits) => matrix.MultiplyPoint3x4(new((bits & 1) - 0.5f, (bits >> 1 & 1) - 0.5f, (bits >> 2) - 0.5f));
    }

    /// <summary>
    /// Returns the part of the triangle within a convex polygon. The polygon is given by its x and z coordinates, clockwise
    /// when seen from above.
    /// </summary>
    public List<Vector3> Clip(ReadOnlySpan<Vector3> polygon)
    {
        List<Vector3> vertices = [A, B, C];
        for (int i = 0; i < polygon.Length && vertices.Count > 0; i++)
        {
            Vector3 start = polygon[i],
                edge = polygon[(i + 1) % polygon.Length] - start;
            var clipped = new List<Vector3>(vertices.Count + 1);
            for (int k = 0; k < vertices.Count; k++)
            {
                Vector3 a = vertices[k],
                    b = vertices[(k + 1) % vertices.Count];
                float distanceA = GetEdgeDistance(a),
                    distanceB = GetEdgeDistance(b);
                if (distanceA <= 0f)
                    clipped.Add(a);
                if (distanceA < 0f && distanceB > 0f || distanceA > 0f && distanceB < 0f)
                    clipped.Add(a + (b - a) * (distanceA / (distanceA - distanceB)));
            }
            vertices = clipped;

            float GetEdgeDistance(Vector3 p) => edge.x * (p.z - start.z) - edge.z * (p.x - start.x);
        }
        return vertices;
    }
}
