using Engine;
using SampleScene.Shapes;
using SampleScene.Textures;

namespace SampleScene.Scenery;

/// <summary>
/// Adds tall grass and reeds, in the colors of the terrain below them. The thousands of tufts are combined into one mesh per
/// square.
/// </summary>
sealed class Meadow(SceneBuilder builder, Materials materials, SurfaceTexels terrainColors)
{
    const float SquareSize = 25.5f;
    const int SquaresPerSide = 8;
    const int TuftsPerSquare = 790;

    /// <summary>The number of tufts that a single, wider tuft replaces in the coarsest mesh.</summary>
    const int SparseInterval = 3;

    readonly Random random = new(13);
    int tuftCount;

    public void Build()
    {
        const float First = -0.5f * SquareSize * SquaresPerSide;
        for (int i = 0; i < SquaresPerSide * SquaresPerSide; i++)
        {
            Vector3 corner = new(First + i % SquaresPerSide * SquareSize, 0f, First + i / SquaresPerSide * SquareSize);
            var near = new MeshBuilder { Transform = Matrix4x4.Translate(-corner) };
            var far = new MeshBuilder { Transform = near.Transform };
            var farthest = new MeshBuilder { Transform = near.Transform };
            tuftCount = 0;
            for (int tuft = 0; tuft < TuftsPerSquare; tuft++)
                AddTuft(
                    near,
                    far,
                    farthest,
                    corner.x + random.NextSingle() * SquareSize,
                    corner.z + random.NextSingle() * SquareSize
                );
            if (near.IsEmpty)
                continue;
            Mesh grass = near.Build($"Grass{i}");
            grass.coarser = far.Build($"Grass{i}Far1");
            grass.coarser.coarser = farthest.Build($"Grass{i}Far2");
            builder
                .AddRenderer(builder.Add("Plants", "Grass", corner, Quaternion.identity), grass, materials.Blades)
                .shadowCastingMode = ShadowCastingMode.Off;
        }
    }

    /// <summary>Adds a tuft if grass or reeds grow at the position. At a distance, the tuft is a single triangle.</summary>
    void AddTuft(MeshBuilder near, MeshBuilder far, MeshBuilder farthest, float x, float z)
    {
        float height = Terrain.GetHeight(x, z);
        bool isReed = height is > -0.35f and < 0.12f;
        // Grass grows in patches, but not on the path.
        float growth = Noise.GetFractal(x / 512f + 0.5f, z / 512f + 0.5f, isReed ? 40 : 60, 2, 411);
        if (
            growth < (isReed ? 0.56f : 0.54f)
            || !isReed && height < 0.9f
            || Terrain.GetDistanceToPath(x, z) < 2.2f
            || Terrain.GetNormal(x, z).y < 0.82f
            || Village.IsInHouse(x, z)
            || TerrainColorMap.GetBoulderTop(builder, x, z) > height
        )
            return;
        float size = (isReed ? 1.1f : growth - 0.26f) * (0.7f + random.NextSingle() * 0.6f);
        Color color = isReed
            ? new Color(0.36f, 0.4f, 0.2f).linear
            : terrainColors.GetColor(x / Terrain.Size + 0.5f, z / Terrain.Size + 0.5f).linear;
        color *= (0.85f + random.NextSingle() * 0.4f) / materials.BladesBrightness;
        Vector3 basePosition = new(x, height - 0.04f, z);
        // Use the normal of the terrain, so that the grass has the same brightness and is not conspicuous at a distance.
        Vector3 normal = Terrain.GetNormal(x, z);
        float angle = random.NextSingle() * 180f;
        AddSide(near, angle);
        AddSide(near, angle + 90f);
        AddTriangle(far, 1f);
        if (tuftCount++ % SparseInterval == 0)
            AddTriangle(farthest, 1.8f);

        int AddVertex(MeshBuilder builder, float u, float v, Vector3 right)
        {
            builder.Color = color * (0.7f + 0.5f * v);
            return builder.Add(basePosition + right * (u - 0.5f) + Vector3.up * (size * v), normal, new(u, v));
        }

        Vector3 GetRight(float angle) => Quaternion.Euler(0f, angle, 0f) * Vector3.right * (size * (isReed ? 0.8f : 1.5f));

        void AddSide(MeshBuilder builder, float angle)
        {
            Vector3 right = GetRight(angle);
            builder.AddQuad(
                AddVertex(builder, 0f, 0f, right),
                AddVertex(builder, 0f, 1f, right),
                AddVertex(builder, 1f, 1f, right),
                AddVertex(builder, 1f, 0f, right)
            );
        }

        // The tip of the triangle is in the ground, so that it widens upward like a tuft.
        void AddTriangle(MeshBuilder builder, float width)
        {
            Vector3 right = GetRight(angle);
            builder.AddTriangle(
                AddVertex(builder, 0.5f, -0.6f, right),
                AddVertex(builder, 0.5f - 0.75f * width, 1f, right),
                AddVertex(builder, 0.5f + 0.75f * width, 1f, right)
            );
        }
    }
}
