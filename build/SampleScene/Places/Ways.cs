using Engine;

namespace SampleScene.Places;

/// <summary>
/// Creates the routes of the villagers: points on both sides of the village's path, and places to stand next to the well.
/// </summary>
static class Ways
{
    const float Distance = 1f;

    public static SceneObject Make()
    {
        var ways = new SceneObject("Ways");
        foreach (float aside in (float[])[-1f, 1f])
        {
            SceneObject way = Placing.AddPart(ways, aside < 0f ? "Left" : "Right");
            for (int i = 1; i < Ground.Path.Length; i++)
            {
                Vector2 along = Ground.Path[i] - Ground.Path[i - 1];
                Vector2 side = new Vector2(along.y, -along.x).normalized * aside;
                for (float done = 0f; done < along.magnitude; done += Distance)
                    AddPoint(way, Ground.Path[i - 1] + along.normalized * done + side);
            }
        }
        SceneObject well = Placing.AddPart(ways, "Well");
        AddPoint(well, new(21f, 5.3f));
        AddPoint(well, new(22.1f, 4.4f));
        return ways;
    }

    static void AddPoint(SceneObject way, Vector2 at) => Placing.AddPart(way, "Point", Placing.OnGround(at.x, at.y));
}
