using Engine;

namespace Baking;

public readonly record struct Triangle(Vector3 A, Vector3 B, Vector3 C)
{
    public Vector3 Min => Vector3.Min(A, Vector3.Min(B, C));
    public Vector3 Max => Vector3.Max(A, Vector3.Max(B, C));
    public Vector3 Normal => Vector3.Cross(B - A, C - A).normalized;

    /// <summary>Returns the triangles of a mesh, transformed by a matrix.</summary>
    public static IEnumerable<Triangle> Of(Mesh mesh, Matrix4x4 place)
    {
        Vector3[] corners = Array.ConvertAll(mesh.vertices, corner => place.MultiplyPoint3x4(corner));
        int[] triangles = mesh.triangles;
        for (int i = 0; i < triangles.Length; i += 3)
            yield return new(corners[triangles[i]], corners[triangles[i + 1]], corners[triangles[i + 2]]);
    }

    /// <summary>Returns the triangles of a cube with edges of length 1, transformed by a matrix.</summary>
    public static IEnumerable<Triangle> OfBox(Matrix4x4 place)
    {
        // Each side has two triangles, clockwise when seen from outside. The bits of a digit are the x, y and z of a vertex.
        foreach (string corners in "046 062 137 175 015 054 267 273 023 031 457 476".Split(' '))
            yield return new(Corner(corners[0] - '0'), Corner(corners[1] - '0'), Corner(corners[2] - '0'));

        Vector3 Corner(int bits) => place.MultiplyPoint3x4(new((bits & 1) - 0.5f, (bits >> 1 & 1) - 0.5f, (bits >> 2) - 0.5f));
    }

    /// <summary>
    /// Returns the part of the triangle within a convex polygon. The polygon is given by its x and z coordinates, clockwise
    /// when seen from above.
    /// </summary>
    public List<Vector3> Cut(ReadOnlySpan<Vector3> piece)
    {
        List<Vector3> left = [A, B, C];
        for (int i = 0; i < piece.Length && left.Count > 0; i++)
        {
            Vector3 from = piece[i],
                side = piece[(i + 1) % piece.Length] - from;
            var kept = new List<Vector3>(left.Count + 1);
            for (int k = 0; k < left.Count; k++)
            {
                Vector3 a = left[k],
                    b = left[(k + 1) % left.Count];
                float aside = Outside(a),
                    beyond = Outside(b);
                if (aside <= 0f)
                    kept.Add(a);
                if (aside < 0f && beyond > 0f || aside > 0f && beyond < 0f)
                    kept.Add(a + (b - a) * (aside / (aside - beyond)));
            }
            left = kept;

            float Outside(Vector3 p) => side.x * (p.z - from.z) - side.z * (p.x - from.x);
        }
        return left;
    }
}
