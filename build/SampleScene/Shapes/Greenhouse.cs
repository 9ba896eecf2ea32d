using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates a greenhouse of 8 x 5 units: an iron frame with glass on a low wall.</summary>
static class Greenhouse
{
    const float X = 4f;
    const float Z = 2.5f;
    const float Sill = 0.7f;
    const float Eaves = 2.6f;
    const float Ridge = 4.2f;

    public static Mesh Base()
    {
        var builder = new MeshBuilder();
        builder.Box(new(-X - 0.15f, -3f, -Z - 0.15f), new(X + 0.15f, Sill, -Z + 0.1f), 2f);
        builder.Box(new(-X - 0.15f, -3f, Z - 0.1f), new(X + 0.15f, Sill, Z + 0.15f), 2f);
        builder.Box(new(-X - 0.15f, -3f, -Z), new(-X + 0.1f, Sill, Z), 2f);
        builder.Box(new(X - 0.1f, -3f, -Z), new(X + 0.15f, Sill, Z), 2f);
        return builder.Build("GreenhouseBase");
    }

    public static Mesh Frame() => MeshBuilder.InSteps("GreenhouseFrame", 1, AddFrame);

    static void AddFrame(MeshBuilder builder)
    {
        const float Bar = 0.07f;
        for (int i = 0; i <= 8; i++)
        {
            float x = (i / 4f - 1f) * X;
            foreach (float side in (float[])[-1f, 1f])
            {
                builder.Beam(new(x, Sill, side * Z), new(x, Eaves, side * Z), Bar);
                builder.Beam(new(x, Eaves, side * Z), new(x, Ridge, 0f), Bar);
            }
        }
        foreach (float side in (float[])[-1f, 1f])
        {
            builder.Beam(new(-X, Eaves, side * Z), new(X, Eaves, side * Z), Bar);
            builder.Beam(new(side * X, Eaves, -Z), new(side * X, Eaves, Z), Bar);
            foreach (float z in (float[])[-Z / 3f, Z / 3f])
                builder.Beam(new(side * X, Sill, z), new(side * X, Eaves + (Ridge - Eaves) * 0.66f, z), Bar);
        }
        builder.Beam(new(-X, Ridge, 0f), new(X, Ridge, 0f), Bar * 1.5f);
    }

    public static Mesh Panes()
    {
        var builder = new MeshBuilder();
        builder.Side(new(-X, Sill, -Z), new(-X, Eaves, -Z), new(X, Eaves, -Z), new(X, Sill, -Z), 4f);
        builder.Side(new(X, Sill, Z), new(X, Eaves, Z), new(-X, Eaves, Z), new(-X, Sill, Z), 4f);
        builder.Side(new(-X, Eaves, -Z), new(-X, Ridge, 0f), new(X, Ridge, 0f), new(X, Eaves, -Z), 4f);
        builder.Side(new(X, Eaves, Z), new(X, Ridge, 0f), new(-X, Ridge, 0f), new(-X, Eaves, Z), 4f);
        builder.Side(new(-X, Sill, Z), new(-X, Eaves, Z), new(-X, Eaves, -Z), new(-X, Sill, -Z), 4f);
        builder.Side(new(X, Sill, -Z), new(X, Eaves, -Z), new(X, Eaves, Z), new(X, Sill, Z), 4f);
        builder.Gable(new(-X, Eaves, Z), new(-X, Ridge, 0f), new(-X, Eaves, -Z), 4f);
        builder.Gable(new(X, Eaves, -Z), new(X, Ridge, 0f), new(X, Eaves, Z), 4f);
        return builder.Build("GreenhousePanes");
    }
}
