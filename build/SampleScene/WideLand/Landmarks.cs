using Engine;
using SampleScene.Places;
using SampleScene.Textures;

namespace SampleScene.WideLand;

/// <summary>
/// Adds trees, a hamlet and chapels, which help to estimate distances. They are copies of objects in the village.
/// </summary>
sealed class Landmarks(Placing placing, Placing village, Relief relief, Road road)
{
    const int Trees = 1200;

    /// <summary>
    /// The position of each building, the direction of its front door and the name of the original in the village.
    /// </summary>
    static readonly (float x, float z, float turn, string original)[] buildings =
    [
        (1016f, 880f, 260f, "House 1"),
        (1028f, 908f, 235f, "House 2"),
        (1044f, 938f, 225f, "House 3"),
        (1062f, 872f, 70f, "House 4"),
        (1078f, 900f, 55f, "House 5"),
        (1000f, 852f, 300f, "House 8"),
    ];

    /// <summary>The position of the chapel on a hill above the lake, visible from far away.</summary>
    static readonly Vector2 chapel = new(1140f, 650f);

    readonly Random random = new(61);

    /// <summary>Levels the building sites.</summary>
    public void LevelGround()
    {
        relief.Level(buildings.Select(building => OnGround(building.x, building.z)), distance: 8f, bank: 8f);
        relief.Level([OnGround(chapel.x, chapel.y)], distance: 15f, bank: 20f);
    }

    public void Build()
    {
        foreach (var (x, z, turn, original) in buildings)
            placing.Copy("Houses", Find("Houses", original), OnGround(x, z, 0.15f), Quaternion.Euler(0f, turn, 0f));
        var toLake = Quaternion.Euler(0f, 160f, 0f);
        Vector3 tower = OnGround(chapel.x, chapel.y);
        placing.Copy("Houses", Find("Houses", "Chapel"), tower, toLake);
        placing.Copy("Houses", Find("Houses", "Nave"), tower + toLake * new Vector3(7f, 0.1f, 0f), toLake);
        AddTrees();
    }

    void AddTrees()
    {
        SceneObject[] broad = [Find("Plants", "Oak"), Find("Plants", "Lime")];
        SceneObject[] firs = [Find("Plants", "Fir"), Find("Plants", "TallFir")];
        for (int i = 0, placed = 0; i < 40 * Trees && placed < Trees; i++)
        {
            float x = random.NextSingle() * Relief.Size;
            float z = random.NextSingle() * Relief.Size;
            float height = relief.Height(x, z) - Relief.WaterLevel;
            float wood = Noise.Layers(x / Relief.Size, z / Relief.Size, 11, 3, 531);
            if (height is < 1.5f or > 110f || wood < 0.6f || relief.Normal(x, z).y < 0.82f || IsBuiltUp(x, z))
                continue;
            SceneObject[] kinds = height + wood * 60f > 62f ? firs : broad;
            var turn = Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
            placing.Copy("Plants", kinds[random.Next(2)], OnGround(x, z), turn, 0.8f + random.NextSingle() * 0.5f);
            placed++;
        }
    }

    bool IsBuiltUp(float x, float z) =>
        road.DistanceTo(x, z) < 9f
        || (new Vector2(x, z) - chapel).magnitude < 25f
        || buildings.Any(building => (new Vector2(x, z) - new Vector2(building.x, building.z)).magnitude < 12f);

    SceneObject Find(string group, string name) =>
        village.Roots.Single(root => root.name == group).transform.Find(name)?.sceneObject
        ?? throw new InvalidOperationException($"The village has no object \"{name}\"");

    Vector3 OnGround(float x, float z, float above = 0f) => new(x, relief.Height(x, z) + above, z);
}
