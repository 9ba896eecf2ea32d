using Engine;
using SampleScene.Scenery;
using SampleScene.Textures;

namespace SampleScene.OpenWorld;

/// <summary>
/// Adds trees, a hamlet and a chapel to the open world, which help to estimate distances. They are copies of objects in the
/// village.
/// </summary>
sealed class Landmarks(SceneBuilder builder, SceneBuilder village, Relief relief, Road road)
{
    const int TreeCount = 1200;

    /// <summary>The position of each building, its rotation in degrees and the name of the original in the village.</summary>
    static readonly (float x, float z, float angle, string original)[] buildings =
    [
        (1016f, 880f, 260f, "House 1"),
        (1028f, 908f, 235f, "House 2"),
        (1044f, 938f, 225f, "House 3"),
        (1062f, 872f, 70f, "House 4"),
        (1078f, 900f, 55f, "House 5"),
        (1000f, 852f, 300f, "House 8"),
    ];

    /// <summary>The position of the chapel on a hill above the lake, visible from far away.</summary>
    static readonly Vector2 chapelPosition = new(1140f, 650f);

    readonly Random random = new(61);

    /// <summary>Levels the terrain below the buildings. Call it before anything reads the heights.</summary>
    public void LevelBuildingSites()
    {
        relief.Level(buildings.Select(building => GetTerrainPosition(building.x, building.z)), distance: 8f, slopeWidth: 8f);
        relief.Level([GetTerrainPosition(chapelPosition.x, chapelPosition.y)], distance: 15f, slopeWidth: 20f);
    }

    public void Build()
    {
        foreach (var (x, z, angle, original) in buildings)
            builder.Copy(
                "Houses",
                FindOriginal("Houses", original),
                GetTerrainPosition(x, z, 0.15f),
                Quaternion.Euler(0f, angle, 0f)
            );
        var toLake = Quaternion.Euler(0f, 160f, 0f);
        Vector3 towerPosition = GetTerrainPosition(chapelPosition.x, chapelPosition.y);
        builder.Copy("Houses", FindOriginal("Houses", "Chapel"), towerPosition, toLake);
        builder.Copy("Houses", FindOriginal("Houses", "Nave"), towerPosition + toLake * new Vector3(7f, 0.1f, 0f), toLake);
        AddTrees();
    }

    void AddTrees()
    {
        SceneObject[] broadleaves = [FindOriginal("Plants", "Oak"), FindOriginal("Plants", "Lime")];
        SceneObject[] firs = [FindOriginal("Plants", "Fir"), FindOriginal("Plants", "TallFir")];
        for (int i = 0, treeCount = 0; i < 40 * TreeCount && treeCount < TreeCount; i++)
        {
            float x = random.NextSingle() * Relief.Size;
            float z = random.NextSingle() * Relief.Size;
            float height = relief.GetHeight(x, z) - Relief.WaterLevel;
            float wood = Noise.GetFractal(x / Relief.Size, z / Relief.Size, 11, 3, 531);
            if (height is < 1.5f or > 110f || wood < 0.6f || relief.GetNormal(x, z).y < 0.82f || IsBuiltUp(x, z))
                continue;
            SceneObject[] originals = height + wood * 60f > 62f ? firs : broadleaves;
            var rotation = Quaternion.Euler(0f, random.NextSingle() * 360f, 0f);
            builder.Copy(
                "Plants",
                originals[random.Next(2)],
                GetTerrainPosition(x, z),
                rotation,
                0.8f + random.NextSingle() * 0.5f
            );
            treeCount++;
        }
    }

    bool IsBuiltUp(float x, float z) =>
        road.GetDistance(x, z) < 9f
        || (new Vector2(x, z) - chapelPosition).magnitude < 25f
        || buildings.Any(building => (new Vector2(x, z) - new Vector2(building.x, building.z)).magnitude < 12f);

    SceneObject FindOriginal(string group, string name) =>
        village.Roots.Single(root => root.name == group).transform.Find(name)?.sceneObject
        ?? throw new InvalidOperationException($"The village has no object \"{name}\"");

    Vector3 GetTerrainPosition(float x, float z, float offset = 0f) => new(x, relief.GetHeight(x, z) + offset, z);
}
