/*
 * Adds up a vector from each triangle at its three corners, then scales the sum at each vertex to
 * unit length. CalculateTangents needs a normal for each vertex, so normals must be ready before
 * it runs.
 */
namespace Engine.Rendering;

/// <summary>Calculates normals and tangents for meshes that do not have them.</summary>
static class MeshMath
{
    /// <summary>Returns the mean normal of the triangles at each vertex, weighted by their area.</summary>
    public static Vector3[] CalculateNormals(Vector3[] vertices, int[] triangles)
    {
        var normals = new Vector3[vertices.Length];
        for (int i = 0; i + 2 < triangles.Length; i += 3)
        {
            var (a, b, c) = (triangles[i], triangles[i + 1], triangles[i + 2]);
            // The length of the cross product is twice the triangle's area, so adding it without
            // normalizing gives the weighting.
            var normal = Vector3.Cross(vertices[b] - vertices[a], vertices[c] - vertices[a]);
            normals[a] += normal;
            normals[b] += normal;
            normals[c] += normal;
        }
        // The lower limit avoids 0 / 0, so a vertex without triangles keeps a zero normal.
        return Array.ConvertAll(normals, n => n / MathF.Max(n.magnitude, float.Epsilon));
    }

    public static Vector4[] CalculateTangents(Vector3[] vertices, Vector3[] normals, Vector2[] uv, int[] triangles)
    {
        var tangentSums = new Vector3[vertices.Length];
        var bitangentSums = new Vector3[vertices.Length];
        for (int i = 0; i + 2 < triangles.Length && uv.Length > 0; i += 3)
        {
            var (a, b, c) = (triangles[i], triangles[i + 1], triangles[i + 2]);
            Vector3 e = vertices[b] - vertices[a],
                f = vertices[c] - vertices[a];
            Vector2 s = uv[b] - uv[a],
                t = uv[c] - uv[a];
            // Twice the signed area in UV space, negative for mirrored UVs. Zero would make the
            // divisions below fail. For s = (1, 0) and t = (0, 1) it is 1, so u is e and v is f.
            float area = s.x * t.y - s.y * t.x;
            if (area == 0f)
                continue;
            Vector3 u = (e * t.y - f * s.y) / area;
            Vector3 v = (f * s.x - e * t.x) / area;
            foreach (int vertex in (ReadOnlySpan<int>)[a, b, c])
            {
                tangentSums[vertex] += u;
                bitangentSums[vertex] += v;
            }
        }
        var tangents = new Vector4[vertices.Length];
        for (int i = 0; i < tangents.Length; i++)
        {
            Vector3 normal = normals[i];
            Vector3 tangent = (tangentSums[i] - normal * Vector3.Dot(normal, tangentSums[i])).normalized;
            // Without usable UVs, a direction perpendicular to the normal is chosen. The axis
            // switches for steep normals because the cross product of parallel vectors is zero.
            if (tangent.sqrMagnitude == 0f)
                tangent = Vector3.Cross(normal, MathF.Abs(normal.y) < 0.9f ? Vector3.up : Vector3.right).normalized;
            float handedness = Vector3.Dot(Vector3.Cross(normal, tangent), bitangentSums[i]) < 0f ? -1f : 1f;
            tangents[i] = new(tangent, handedness);
        }
        return tangents;
    }
}
