/*
 * Builds three separate meshes that share one origin and the same constants, so they fit together
 * when placed at the same position. The tower is a stack of overlapping boxes, the spire stands on
 * its top, and the louvers are attached to its four walls. Only the louvers have coarser meshes.
 */
using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates the tower of the chapel and its spire. The nave is a normal house.</summary>
static class Chapel
{
    const float HalfWidth = 2.2f;
    const float Height = 13f;
    const float SpireHeight = 9f;

    public static Mesh CreateTower()
    {
        var builder = new MeshBuilder();
        builder.AddBox(new(-HalfWidth, -2f, -HalfWidth), new(HalfWidth, Height, HalfWidth), 3f);
        builder.AddBox(new(-HalfWidth - 0.2f, -2f, -HalfWidth - 0.2f), new(HalfWidth + 0.2f, 0.8f, HalfWidth + 0.2f), 3f);
        builder.AddBox(new(-HalfWidth - 0.15f, 8.4f, -HalfWidth - 0.15f), new(HalfWidth + 0.15f, 8.7f, HalfWidth + 0.15f), 3f);
        builder.AddBox(
            new(-HalfWidth - 0.25f, Height - 0.3f, -HalfWidth - 0.25f),
            new(HalfWidth + 0.25f, Height, HalfWidth + 0.25f),
            3f
        );
        return builder.Build("ChapelTower");
    }

    public static Mesh CreateSpire()
    {
        var builder = new MeshBuilder();
        const float EavesWidth = HalfWidth + 0.5f;
        Vector3 top = new(0f, Height + SpireHeight, 0f);
        for (int i = 0; i < 4; i++)
        {
            // Each turn moves the same triangle to the next side. Its corners keep their clockwise
            // order, so the normal still points outward.
            var rotation = Quaternion.Euler(0f, i * 90f, 0f);
            builder.AddGable(
                rotation * new Vector3(-EavesWidth, Height, -EavesWidth),
                top,
                rotation * new Vector3(EavesWidth, Height, -EavesWidth),
                3f
            );
        }
        // This closes the spire from below, where its eaves extend 0.5 units beyond the tower
        // walls.
        builder.AddSide(
            new(-EavesWidth, Height, EavesWidth),
            new(-EavesWidth, Height, -EavesWidth),
            new(EavesWidth, Height, -EavesWidth),
            new(EavesWidth, Height, EavesWidth),
            3f
        );
        return builder.Build("ChapelSpire");
    }

    /// <summary>Creates the louvers of the bell openings. Each side of the tower has two openings.</summary>
    public static Mesh CreateLouvers() => MeshBuilder.BuildWithDetailLevels("ChapelLouvres", 2, AddLouvers);

    static void AddLouvers(MeshBuilder builder)
    {
        for (int i = 0; i < 4; i++)
        {
            builder.Transform = Matrix4x4.Rotate(Quaternion.Euler(0f, i * 90f, 0f));
            // The builder compares this with normals that are already transformed, so it must be
            // turned together with the side. The wall is at +z before the turn.
            builder.WallDirection = builder.Transform.MultiplyVector(Vector3.forward);
            foreach (float x in (float[])[-0.75f, 0.75f])
            {
                // The beams are 0.2 thick and 0.3 apart, which leaves gaps of 0.1.
                for (float y = 9.4f; y < 11.8f; y += 0.3f)
                    builder.AddBeam(new(x - 0.42f, y, -HalfWidth - 0.02f), new(x + 0.42f, y, -HalfWidth - 0.02f), 0.2f);
            }
        }
    }
}
