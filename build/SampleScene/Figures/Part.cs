using System.Collections.Concurrent;
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Figures;

/// <summary>A part of a character, such as a body part or a garment, which has a separate mesh.</summary>
sealed class Part
{
    static readonly ConcurrentDictionary<string, Lazy<Cut>> patterns = new();

    Cut? fullCut;

    public required string Name { get; init; }
    public required Form Form { get; init; }
    public required Bounds Box { get; init; }

    /// <summary>Gets the size of the cells in which the surface is sampled.</summary>
    public required float Cell { get; init; }

    /// <summary>Gets the number of triangles after simplification.</summary>
    public required int Triangles { get; init; }

    /// <summary>Gets whether a bone can move the part.</summary>
    public required Func<Bone, bool> Follows { get; init; }

    /// <summary>Gets the distance along the surface over which bone weights are blended.</summary>
    public float Softness { get; init; } = 0.04f;

    /// <summary>Gets the sRGB color of a position. Different colors have a sharp border between them.</summary>
    public required Func<Vector3, Color> Color { get; init; }

    /// <summary>Gets a factor for the color of a position, which is interpolated between vertices.</summary>
    public Func<Vector3, Color> Tint { get; init; } = _ => Engine.Color.white;

    /// <summary>Gets the size of the texture in meters.</summary>
    public float Tile { get; init; } = 0.3f;

    /// <summary>Gets whether the part is close to the head. Otherwise, a coarse head would be visible through it.</summary>
    public bool IsHair { get; init; }

    /// <summary>Gets a key for parts that differ only in a single color. Their surface is created only once.</summary>
    public string? Pattern { get; init; }

    /// <param name="whole">The shape of the entire character, which is used for ambient occlusion.</param>
    /// <param name="detail">The fraction of the triangles. Use fewer for distant characters.</param>
    /// <param name="isFar">Whether the texture is projected along one axis only, which halves the number of vertices.</param>
    public Mesh Build(Form whole, float detail = 1f, bool isFar = false)
    {
        Cut cut = fullCut ??= Pattern is null ? CutOut() : patterns.GetOrAdd(Pattern, _ => new(CutOut)).Value;
        if (detail < 1f)
        {
            var (triangles, colors) = Simplifier.Simplify(cut.Places, cut.Triangles, cut.Colors, (int)(Triangles * detail));
            cut = cut with { Triangles = triangles, Colors = colors };
        }
        var made = new Vertices();
        for (int i = 0; i < cut.Triangles.Length; i++)
            made.Add(
                cut.Triangles[i],
                isFar ? 2 : AxisOf(cut.Triangles.AsSpan(i / 3 * 3, 3), cut.Places),
                Pattern is null ? cut.Colors[i / 3] : Color(default)
            );
        return made.Build(this, cut.Places, cut.Shares, whole);
    }

    Cut CutOut()
    {
        var surface = new Surfacing(Form, Box, Cell);
        Vector3[] places = surface.Places;
        float[][] shares = new Binding(this, places, surface.Triangles).Shares;
        int[] all = surface.Triangles;
        var found = new Color[all.Length / 3];
        Parallel.For(
            0,
            found.Length,
            i => found[i] = Color((places[all[i * 3]] + places[all[i * 3 + 1]] + places[all[i * 3 + 2]]) / 3f)
        );
        var (triangles, colors) = Simplifier.Simplify(places, all, found, Triangles);

        return new(places, shares, triangles, colors);
    }

    /// <summary>Returns the axis along which the texture is projected.</summary>
    static int AxisOf(ReadOnlySpan<int> triangle, Vector3[] places)
    {
        var flat = Vector3.Cross(places[triangle[1]] - places[triangle[0]], places[triangle[2]] - places[triangle[0]]);
        float x = MathF.Abs(flat.x),
            z = MathF.Abs(flat.z);
        return MathF.Abs(flat.y) > MathF.Max(x, z) * 1.5f ? 1
            : x > z * 1.2f ? 0
            : 2;
    }

    sealed record Cut(Vector3[] Places, float[][] Shares, int[] Triangles, Color[] Colors);

    /// <summary>
    /// The vertices of a mesh. Vertices are duplicated at color borders and where the projection axis changes.
    /// </summary>
    sealed class Vertices
    {
        readonly Dictionary<(int vertex, int axis, Color color), int> known = [];
        readonly List<(int vertex, int axis, Color color)> all = [];
        readonly List<int> triangles = [];

        public void Add(int vertex, int axis, Color color)
        {
            if (!known.TryGetValue((vertex, axis, color), out int place))
            {
                known[(vertex, axis, color)] = place = all.Count;
                all.Add((vertex, axis, color));
            }
            triangles.Add(place);
        }

        public Mesh Build(Part part, Vector3[] places, float[][] shares, Form whole)
        {
            Vector3[] sides = SidesOf(places);
            Vector3[] normals =
            [
                .. all.AsParallel().AsOrdered().Select(v => Outward(part.Form.Normal(places[v.vertex]), sides[v.vertex])),
            ];
            var mesh = new Mesh
            {
                name = part.Name,
                vertices = [.. all.Select(v => places[v.vertex])],
                normals = normals,
                uv = [.. all.Select(v => Lay(places[v.vertex], v.axis) / part.Tile)],
                colors =
                [
                    .. all.Select(
                        (v, i) =>
                            v.color.linear * part.Tint(places[v.vertex]).linear * Openness(whole, places[v.vertex], normals[i])
                    ),
                ],
                boneWeights = [.. all.Select(v => Binding.Strongest(shares[v.vertex]))],
                bindposes = Bones.Poses,
                triangles = [.. triangles],
            };
            mesh.RecalculateBounds();
            mesh.RecalculateTangents();
            return mesh;
        }

        /// <summary>Returns the average normal of the triangles around each position, weighted by area.</summary>
        Vector3[] SidesOf(Vector3[] places)
        {
            var sides = new Vector3[places.Length];
            for (int i = 0; i < triangles.Count; i += 3)
            {
                var (a, b, c) = (all[triangles[i]].vertex, all[triangles[i + 1]].vertex, all[triangles[i + 2]].vertex);
                var side = Vector3.Cross(places[b] - places[a], places[c] - places[a]);
                sides[a] += side;
                sides[b] += side;
                sides[c] += side;
            }
            return sides;
        }

        /// <summary>
        /// Replaces normals that differ too much from the triangles. The normals at the edge of a hem point down, which would
        /// darken half of a skirt with large triangles.
        /// </summary>
        static Vector3 Outward(Vector3 normal, Vector3 side) =>
            Vector3.Dot(normal, side) < 0.6f * side.magnitude ? side.normalized : normal;

        static Vector2 Lay(Vector3 p, int axis) =>
            axis switch
            {
                0 => new(p.z, p.y),
                1 => new(p.x, p.z),
                _ => new(p.x, p.y),
            };

        /// <summary>Returns the fraction of the ambient light that the rest of the character does not block.</summary>
        static float Openness(Form whole, Vector3 p, Vector3 normal)
        {
            float open = 1f;
            foreach (float way in (float[])[0.012f, 0.035f, 0.09f])
                open -= 0.3f * (1f - Math.Clamp(whole(p + normal * way) / way, 0f, 1f));
            return Math.Clamp(open * 1.08f, 0.25f, 1f);
        }
    }
}
