using Engine;
using NimbraRenderer;
using NimbraRenderer.RVT;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Places;

/// <summary>
/// Adds the paving stones of the path through the village and around its well. They are painted into the tiles of the terrain,
/// with separate meshes for each chunk.
/// </summary>
sealed class Paths(Placing placing, Materials materials)
{
    const float HalfWidth = 1.5f;

    /// <summary>
    /// The index of the last path point with paving. The paving starts at the pier and ends behind the last house.
    /// </summary>
    const int LastPaved = 6;
    const float Step = 1f;

    /// <summary>The length of the path that the texture covers.</summary>
    const float TextureSize = 3f;

    /// <summary>
    /// The distance by which a mesh extends beyond its chunk, because the tiles of a chunk also show the edge of the next
    /// chunk.
    /// </summary>
    const float Overlap = 2f;
    const float AroundWell = 3.4f;

    /// <summary>Adds the paving stones of a chunk.</summary>
    public void LayOn(SceneObject ground)
    {
        Vector3 middle = ground.transform.position;
        bool IsNear(Vector2 at, float radius) =>
            MathF.Max(MathF.Abs(at.x - middle.x), MathF.Abs(at.y - middle.z)) < Ground.ChunkSize / 2f + Overlap + radius;
        var way = new MeshBuilder { Pose = Matrix4x4.Translate(middle * -1f) };
        AddWay(way, IsNear);
        if (!way.IsEmpty)
            Lay(ground, way.Build("Way" + ground.name), RVTItemType.Road);
        var round = new MeshBuilder { Pose = Matrix4x4.Translate(middle * -1f) };
        if (IsNear(Village.Well, AroundWell))
        {
            AddRound(round);
            Lay(ground, round.Build("Round" + ground.name), RVTItemType.Decal);
        }
    }

    /// <summary>
    /// Returns the fraction of the ground that is covered by stones. It is used for images in which single stones are too small
    /// to be visible.
    /// </summary>
    public static float ShareOfStones(float x, float z)
    {
        float round = Surfaces.Ramp(AroundWell, AroundWell * 0.75f, (new Vector2(x, z) - Village.Well).magnitude);
        if (round == 1f || Ground.DistanceToPath(x, z) > HalfWidth)
            return round;
        Vector2 beyond = new Vector2(x, z) - Ground.Path[LastPaved];
        Vector2 before = new Vector2(x, z) - Ground.Path[0];
        float inside = MathF.Min(-Vector2.Dot(beyond, new(0.7f, 0.7f)), Vector2.Dot(before, new(0.8f, 0.6f)));
        float across = Surfaces.Ramp(HalfWidth, HalfWidth * 0.6f, Ground.DistanceToPath(x, z));
        return MathF.Max(round, across * Mathf.Clamp01(inside / 8f));
    }

    void Lay(SceneObject ground, Mesh mesh, RVTItemType type)
    {
        MeshRenderer item = placing.ShowPart(ground, mesh.name, mesh, materials.Paving);
        item.sceneObject.layer = LayerMask.NameToLayer("Decal");
        item.sceneObject.AddComponent<BakeToRVTComponent>().m_ItemType = type;
    }

    /// <summary>Adds rows of vertices along the path. Only the rows near the chunk are added.</summary>
    static void AddWay(MeshBuilder builder, Func<Vector2, float, bool> isNear)
    {
        float whole = 0f;
        for (int i = 1; i <= LastPaved; i++)
            whole += (Ground.Path[i] - Ground.Path[i - 1]).magnitude;
        int former = -1;
        for (float along = 0f; along <= whole; along += Step)
        {
            Vector2 at = PointAt(along);
            if (!isNear(at, HalfWidth))
            {
                former = -1;
                continue;
            }
            Vector2 forward = (PointAt(along + 1f) - PointAt(along - 1f)).normalized;
            // The stones become sparser toward both ends.
            float paved = MathF.Min(MathF.Min(along, whole - along) / 8f, 1f);
            int row = AddRow(builder, at, new(forward.y, -forward.x), along, paved);
            for (int i = 0; i < 3 && former >= 0; i++)
                builder.Quad(former + i, row + i, row + i + 1, former + i + 1);
            former = row;
        }
    }

    /// <summary>Adds four vertices from the left to the right edge. The terrain is visible at the edges.</summary>
    static int AddRow(MeshBuilder builder, Vector2 at, Vector2 right, float along, float paved)
    {
        int first = -1;
        foreach (float aside in (float[])[-1f, -0.6f, 0.6f, 1f])
        {
            Vector2 place = at + right * (aside * HalfWidth);
            builder.Color = new(1f, 1f, 1f, MathF.Abs(aside) < 1f ? paved : 0f);
            int added = builder.Add(
                Placing.OnGround(place.x, place.y),
                Vector3.up,
                new(aside * HalfWidth / TextureSize, along / TextureSize)
            );
            first = first < 0 ? added : first;
        }
        return first;
    }

    static void AddRound(MeshBuilder builder)
    {
        const int Corners = 24;
        int Add(Vector2 aside, float paved)
        {
            builder.Color = new(1f, 1f, 1f, paved);
            return builder.Add(
                Placing.OnGround(Village.Well.x + aside.x, Village.Well.y + aside.y),
                Vector3.up,
                aside / TextureSize
            );
        }
        int middle = Add(default, 1f);
        for (int i = 0; i <= Corners; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.Tau / Corners);
            int inner = Add(new Vector2(sin, cos) * (AroundWell * 0.75f), 1f);
            int outer = Add(new Vector2(sin, cos) * AroundWell, 0f);
            if (i == 0)
                continue;
            builder.Triangle(middle, inner - 2, inner);
            builder.Quad(inner - 2, outer - 2, outer, inner);
        }
    }

    /// <summary>Returns a point on the path, whose corners are rounded.</summary>
    static Vector2 PointAt(float along)
    {
        const float Rounding = 3f;
        return (Corner(along - Rounding) + Corner(along) + Corner(along + Rounding)) / 3f;
    }

    static Vector2 Corner(float along)
    {
        along = MathF.Max(along, 0f);
        for (int i = 1; ; i++)
        {
            Vector2 piece = Ground.Path[i] - Ground.Path[i - 1];
            if (along <= piece.magnitude || i == Ground.Path.Length - 1)
                return Ground.Path[i - 1] + piece.normalized * along;
            along -= piece.magnitude;
        }
    }
}
