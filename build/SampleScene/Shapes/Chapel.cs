using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates the tower of the chapel and its spire. The nave is a normal house.</summary>
static class Chapel
{
    const float Half = 2.2f;
    const float Height = 13f;
    const float Spire = 9f;

    public static Mesh Tower()
    {
        var builder = new MeshBuilder();
        builder.Box(new(-Half, -2f, -Half), new(Half, Height, Half), 3f);
        builder.Box(new(-Half - 0.2f, -2f, -Half - 0.2f), new(Half + 0.2f, 0.8f, Half + 0.2f), 3f);
        builder.Box(new(-Half - 0.15f, 8.4f, -Half - 0.15f), new(Half + 0.15f, 8.7f, Half + 0.15f), 3f);
        builder.Box(new(-Half - 0.25f, Height - 0.3f, -Half - 0.25f), new(Half + 0.25f, Height, Half + 0.25f), 3f);
        return builder.Build("ChapelTower");
    }

    public static Mesh SpireRoof()
    {
        var builder = new MeshBuilder();
        const float Wide = Half + 0.5f;
        Vector3 top = new(0f, Height + Spire, 0f);
        for (int i = 0; i < 4; i++)
        {
            var turn = Quaternion.Euler(0f, i * 90f, 0f);
            builder.Gable(turn * new Vector3(-Wide, Height, -Wide), top, turn * new Vector3(Wide, Height, -Wide), 3f);
        }
        builder.Side(new(-Wide, Height, Wide), new(-Wide, Height, -Wide), new(Wide, Height, -Wide), new(Wide, Height, Wide), 3f);
        return builder.Build("ChapelSpire");
    }

    /// <summary>Creates the dark openings for the bells, and the hands of the clock.</summary>
    public static Mesh Louvres() => MeshBuilder.InSteps("ChapelLouvres", 2, AddLouvres);

    static void AddLouvres(MeshBuilder builder)
    {
        for (int i = 0; i < 4; i++)
        {
            builder.Pose = Matrix4x4.Rotate(Quaternion.Euler(0f, i * 90f, 0f));
            builder.Wall = builder.Pose.MultiplyVector(Vector3.forward);
            foreach (float x in (float[])[-0.75f, 0.75f])
            {
                for (float y = 9.4f; y < 11.8f; y += 0.3f)
                    builder.Beam(new(x - 0.42f, y, -Half - 0.02f), new(x + 0.42f, y, -Half - 0.02f), 0.2f);
            }
        }
    }
}
