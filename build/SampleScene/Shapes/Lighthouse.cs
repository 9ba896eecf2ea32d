using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates a round tower with colored bands, and a light above its gallery.</summary>
static class Lighthouse
{
    public const float Height = 17f;
    const int Sides = 24;
    const float Tile = 3f;

    public static Mesh Walls()
    {
        var builder = new MeshBuilder();
        builder.Tube([(new(0f, -3f, 0f), RadiusAt(-3f)), (new(0f, Height, 0f), RadiusAt(Height))], Sides, Tile);
        return builder.Build("LighthouseWalls");
    }

    public static Mesh Bands()
    {
        var builder = new MeshBuilder();
        for (float y = 3f; y < Height - 2f; y += 5f)
            builder.Tube(
                [(new(0f, y, 0f), RadiusAt(y) + 0.03f), (new(0f, y + 2.5f, 0f), RadiusAt(y + 2.5f) + 0.03f)],
                Sides,
                Tile
            );
        return builder.Build("LighthouseBands");
    }

    /// <summary>Creates the floor around the light, its railing and the roof.</summary>
    public static Mesh Gallery()
    {
        var builder = new MeshBuilder();
        Vector3 At(float y) => new(0f, y, 0f);
        builder.Tube(
            [(At(Height - 0.3f), 0.1f), (At(Height), 2.1f), (At(Height + 0.2f), 2.1f), (At(Height + 0.21f), 0.1f)],
            Sides,
            Tile
        );
        builder.Tube([(At(Height + 2.4f), 1.5f), (At(Height + 2.5f), 1.5f), (At(Height + 3.6f), 0.05f)], Sides, Tile);
        for (int i = 0; i < 12; i++)
        {
            Vector3 post = Quaternion.Euler(0f, i * 30f, 0f) * Vector3.forward * 2f;
            Vector3 next = Quaternion.Euler(0f, i * 30f + 30f, 0f) * Vector3.forward * 2f;
            builder.Beam(At(Height) + post, At(Height + 1.1f) + post, 0.07f);
            builder.Beam(At(Height + 1.1f) + post, At(Height + 1.1f) + next, 0.07f);
        }
        return builder.Build("LighthouseGallery");
    }

    public static Mesh Lamp()
    {
        var builder = new MeshBuilder();
        builder.Tube([(new(0f, Height + 0.2f, 0f), 0.9f), (new(0f, Height + 2.4f, 0f), 0.9f)], Sides, Tile);
        return builder.Build("LighthouseLamp");
    }

    static float RadiusAt(float height) => 2.3f - 0.055f * height;
}
