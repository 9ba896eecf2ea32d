/*
 * Lines the middle stretch of the village path with stalls, working entirely in the constructor.
 * It walks along each segment, tries a spot on either side and skips those that are in a house or
 * near the well. The stalls go into a Placing of their own, separate from other scenery.
 */
using Engine;
using SampleScene.Shapes;

namespace SampleScene.Places;

/// <summary>
/// Adds the stalls of a market day on both sides of the path through the village. The navigation mesh excludes them.
/// </summary>
sealed class Market
{
    const float Distance = 4.2f;
    const float Aside = 4.4f;

    static readonly (Color stripe, Color goods)[] kinds =
    [
        (new(0.7f, 0.16f, 0.12f), new(0.75f, 0.2f, 0.1f)),
        (new(0.18f, 0.34f, 0.55f), new(0.85f, 0.65f, 0.2f)),
        (new(0.25f, 0.45f, 0.2f), new(0.35f, 0.55f, 0.2f)),
    ];

    public readonly Placing Stalls = new();

    public Market(Materials materials)
    {
        Mesh[] meshes = [.. kinds.Select((kind, i) => Props.Stall($"Stall{i}", kind.stripe, kind.goods))];
        int count = 0;
        // With nine path points, i runs from 2 to 6, so the first segment and the last two stay
        // empty.
        for (int i = 2; i < Ground.Path.Length - 2; i++)
        {
            Vector2 way = Ground.Path[i] - Ground.Path[i - 1];
            Vector2 side = new Vector2(way.y, -way.x).normalized;
            // A segment 14.4 long gets pairs at 1.5, 5.7 and 9.9.
            for (float along = 1.5f; along < way.magnitude - 1.5f; along += Distance)
                foreach (float aside in (float[])[-Aside, Aside])
                {
                    Vector2 at = Ground.Path[i - 1] + way.normalized * along + side * aside;
                    if (Village.IsInHouse(at.x, at.y) || (at - Village.Well).magnitude < 4f)
                        continue;
                    // The front of the stall is open toward the path.
                    Vector2 back = side * aside;
                    SceneObject stall = Stalls.Add(
                        "Stalls",
                        "Stall",
                        Placing.OnGround(at.x, at.y),
                        Quaternion.LookRotation(new(back.x, 0f, back.y))
                    );
                    // The count only advances for placed stalls, so skipped spots do not disturb
                    // the cycle of the three designs.
                    Stalls.Show(stall, meshes[count++ % meshes.Length], materials.Wood, materials.Cloth, materials.Cloth);
                }
        }
    }
}
