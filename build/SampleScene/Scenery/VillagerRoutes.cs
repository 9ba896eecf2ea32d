/*
 * Samples the village path into two parallel rows of child objects and adds two fixed points at
 * the well, all of them placed through AddPoint.
 */
using Engine;

namespace SampleScene.Scenery;

/// <summary>
/// Creates the routes of the villagers: points on both sides of the village's path, and places to stand next to the well.
/// </summary>
static class VillagerRoutes
{
    const float PointDistance = 1f;

    public static SceneObject Create()
    {
        var routes = new SceneObject("Ways");
        foreach (float lateral in (float[])[-1f, 1f])
        {
            SceneObject route = SceneBuilder.AddPart(routes, lateral < 0f ? "Left" : "Right");
            for (int i = 1; i < Terrain.PathPoints.Length; i++)
            {
                Vector2 segment = Terrain.PathPoints[i] - Terrain.PathPoints[i - 1];
                // Turning the segment by 90 degrees gives its right-hand side in walking
                // direction, so a lateral of -1 yields the left.
                Vector2 side = new Vector2(segment.y, -segment.x).normalized * lateral;
                // The end of a segment is left out because the next one starts there: a length of
                // 2.5 gives points at 0, 1 and 2.
                for (float distance = 0f; distance < segment.magnitude; distance += PointDistance)
                    AddPoint(route, Terrain.PathPoints[i - 1] + segment.normalized * distance + side);
            }
        }
        SceneObject well = SceneBuilder.AddPart(routes, "Well");
        AddPoint(well, new(21f, 5.3f));
        AddPoint(well, new(22.1f, 4.4f));
        return routes;
    }

    static void AddPoint(SceneObject route, Vector2 position) =>
        SceneBuilder.AddPart(route, "Point", SceneBuilder.GetTerrainPosition(position.x, position.y));
}
