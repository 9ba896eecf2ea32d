/*
 * Walks along the inner segments of the village path and places stalls in pairs, one on each side,
 * leaving out positions in a house or near the well. The constructor does all the work and puts
 * the stalls into a scene builder of their own, which callers read from Stalls.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Scenery;

/// <summary>
/// Adds the stalls of a market day on both sides of the path through the village. The navigation mesh leads around the stalls.
/// </summary>
sealed class Market
{
    const float StallSpacing = 4.2f;
    const float PathDistance = 4.4f;

    static readonly (Color stripe, Color goods)[] stallColors =
    [
        (new(0.7f, 0.16f, 0.12f), new(0.75f, 0.2f, 0.1f)),
        (new(0.18f, 0.34f, 0.55f), new(0.85f, 0.65f, 0.2f)),
        (new(0.25f, 0.45f, 0.2f), new(0.35f, 0.55f, 0.2f)),
    ];

    public readonly SceneBuilder Stalls = new();

    public Market(Materials materials)
    {
        Mesh[] meshes = [.. stallColors.Select((colors, i) => Props.CreateStall($"Stall{i}", colors.stripe, colors.goods))];
        int count = 0;
        // The index i is the end of a segment, so the first segment and the last two get no
        // stalls.
        for (int i = 2; i < Terrain.PathPoints.Length - 2; i++)
        {
            Vector2 segment = Terrain.PathPoints[i] - Terrain.PathPoints[i - 1];
            Vector2 side = new Vector2(segment.y, -segment.x).normalized;
            // The spacing starts anew on each segment. One of length 10 gets stalls at 1.5 and
            // 5.7, as 9.9 exceeds the limit of 8.5.
            for (float distance = 1.5f; distance < segment.magnitude - 1.5f; distance += StallSpacing)
                foreach (float offset in (float[])[-PathDistance, PathDistance])
                {
                    Vector2 position = Terrain.PathPoints[i - 1] + segment.normalized * distance + side * offset;
                    if (Village.IsInHouse(position.x, position.y) || (position - Village.Well).magnitude < 4f)
                        continue;
                    // The front of the stall is open toward the path.
                    Vector2 awayFromPath = side * offset;
                    SceneObject stall = Stalls.Add(
                        "Stalls",
                        "Stall",
                        SceneBuilder.GetTerrainPosition(position.x, position.y),
                        Quaternion.LookRotation(new(awayFromPath.x, 0f, awayFromPath.y))
                    );
                    // The counter advances only for placed stalls, so skipped positions do not
                    // disturb the cycle of colors.
                    Stalls.AddRenderer(stall, meshes[count++ % meshes.Length], materials.Wood, materials.Cloth, materials.Cloth);
                }
        }
    }
}
