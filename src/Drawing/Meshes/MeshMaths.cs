/*
 * Derives shading directions from triangle lists by accumulating per-triangle vectors at shared
 * vertices and normalizing them at the end. Tangents reads one normal per vertex, which Normals
 * can supply from the same vertices and triangles.
 */
namespace Engine.Rendering;

/// <summary>Calculates normals and tangents for meshes that do not have them.</summary>
static class MeshMaths
{
    /// <summary>Returns the mean normal of the triangles at each vertex, weighted by their area.</summary>
    public static Vector3[] Normals(Vector3[] vertices, int[] triangles)
    {
        var normals = new Vector3[vertices.Length];
        // The condition skips one or two leftover indices that do not form a triangle.
        for (int i = 0; i + 2 < triangles.Length; i += 3)
        {
            var (a, b, c) = (triangles[i], triangles[i + 1], triangles[i + 2]);
            var normal = Vector3.Cross(vertices[b] - vertices[a], vertices[c] - vertices[a]);
            normals[a] += normal;
            normals[b] += normal;
            normals[c] += normal;
        }
        return Array.ConvertAll(normals, n => n / MathF.Max(n.magnitude, float.Epsilon));
    }

    /// <summary>
    /// The result holds the tangent in xyz and the sign of the bitangent in w. An empty uv array is
    /// allowed and leads to the fallback direction for each vertex.
    /// </summary>
    public static Vector4[] Tangents(Vector3[] vertices, Vector3[] normals, Vector2[] uv, int[] triangles)
    {
        var along = new Vector3[vertices.Length];
        var across = new Vector3[vertices.Length];
        for (int i = 0; i + 2 < triangles.Length && uv.Length > 0; i += 3)
        {
            var (a, b, c) = (triangles[i], triangles[i + 1], triangles[i + 2]);
            Vector3 e = vertices[b] - vertices[a],
                f = vertices[c] - vertices[a];
            Vector2 s = uv[b] - uv[a],
                t = uv[c] - uv[a];
            float area = s.x * t.y - s.y * t.x;
            if (area == 0f)
                continue;
            Vector3 u = (e * t.y - f * s.y) / area;
            Vector3 v = (f * s.x - e * t.x) / area;
            foreach (int corner in (ReadOnlySpan<int>)[a, b, c])
            {
                along[corner] += u;
                across[corner] += v;
            }
        }
        var tangents = new Vector4[vertices.Length];
        for (int i = 0; i < tangents.Length; i++)
        {
            Vector3 normal = normals[i];
            // Subtracting the part along the normal makes the averaged tangent perpendicular to
            // it.
            Vector3 tangent = (along[i] - normal * Vector3.Dot(normal, along[i])).normalized;
            // A normal of (0, 1, 0) is parallel to up, so right is used and the tangent becomes
            // (0, 0, -1).
            if (tangent.sqrMagnitude == 0f)
                tangent = Vector3.Cross(normal, MathF.Abs(normal.y) < 0.9f ? Vector3.up : Vector3.right).normalized;
            // Mirrored UVs turn the summed bitangent against the cross product, which gives -1. A
            // zero sum gives 1.
            float side = Vector3.Dot(Vector3.Cross(normal, tangent), across[i]) < 0f ? -1f : 1f;
            tangents[i] = new(tangent, side);
        }
        return tangents;
    }
}
