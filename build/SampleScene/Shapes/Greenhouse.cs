/*
 * Builds the greenhouse as three meshes around one origin: the low wall, the bars and the glass.
 * All three take their corners from the same constants, and the panes lie in the center planes of
 * the bars, so a changed dimension moves everything together. Heights are measured from y = 0, and
 * only the base extends below it.
 */
using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates a greenhouse of 8 x 5 units: an iron frame with glass on a low wall.</summary>
static class Greenhouse
{
    const float HalfLength = 4f;
    const float HalfWidth = 2.5f;
    const float Sill = 0.7f;
    const float Eaves = 2.6f;
    const float Ridge = 4.2f;

    public static Mesh CreateBase()
    {
        var builder = new MeshBuilder();
        // The two long walls include the corners. Each wall reaches from 0.15 outside the glass to
        // 0.1 inside it, and continues down to -3 so that no gap appears where the ground is
        // lower.
        builder.AddBox(new(-HalfLength - 0.15f, -3f, -HalfWidth - 0.15f), new(HalfLength + 0.15f, Sill, -HalfWidth + 0.1f), 2f);
        builder.AddBox(new(-HalfLength - 0.15f, -3f, HalfWidth - 0.1f), new(HalfLength + 0.15f, Sill, HalfWidth + 0.15f), 2f);
        // The short walls end inside the long ones, which overlap them by 0.1 at each corner.
        builder.AddBox(new(-HalfLength - 0.15f, -3f, -HalfWidth), new(-HalfLength + 0.1f, Sill, HalfWidth), 2f);
        builder.AddBox(new(HalfLength - 0.1f, -3f, -HalfWidth), new(HalfLength + 0.15f, Sill, HalfWidth), 2f);
        return builder.Build("GreenhouseBase");
    }

    public static Mesh CreateFrame() => MeshBuilder.BuildWithDetailLevels("GreenhouseFrame", 1, AddFrame);

    /// <summary>
    /// Runs once per detail level. In the coarser mesh AddBox drops the ends of the bars, because
    /// their area is less than a tenth of the long sides.
    /// </summary>
    static void AddFrame(MeshBuilder builder)
    {
        const float Bar = 0.07f;
        for (int i = 0; i <= 8; i++)
        {
            // Nine positions, one unit apart: i = 0 gives -4, i = 5 gives 1 and i = 8 gives 4.
            float x = (i / 4f - 1f) * HalfLength;
            foreach (float side in (float[])[-1f, 1f])
            {
                builder.AddBeam(new(x, Sill, side * HalfWidth), new(x, Eaves, side * HalfWidth), Bar);
                builder.AddBeam(new(x, Eaves, side * HalfWidth), new(x, Ridge, 0f), Bar);
            }
        }
        foreach (float side in (float[])[-1f, 1f])
        {
            builder.AddBeam(new(-HalfLength, Eaves, side * HalfWidth), new(HalfLength, Eaves, side * HalfWidth), Bar);
            builder.AddBeam(new(side * HalfLength, Eaves, -HalfWidth), new(side * HalfLength, Eaves, HalfWidth), Bar);
            // These uprights stand at a third of the half width, where the roof is at 4.2 - 1.6 /
            // 3 = 3.67. The factor 0.66 ends them at 3.66, just below the rafter.
            foreach (float z in (float[])[-HalfWidth / 3f, HalfWidth / 3f])
                builder.AddBeam(new(side * HalfLength, Sill, z), new(side * HalfLength, Eaves + (Ridge - Eaves) * 0.66f, z), Bar);
        }
        builder.AddBeam(new(-HalfLength, Ridge, 0f), new(HalfLength, Ridge, 0f), Bar * 1.5f);
    }

    public static Mesh CreatePanes()
    {
        var builder = new MeshBuilder();
        builder.AddSide(
            new(-HalfLength, Sill, -HalfWidth),
            new(-HalfLength, Eaves, -HalfWidth),
            new(HalfLength, Eaves, -HalfWidth),
            new(HalfLength, Sill, -HalfWidth),
            4f
        );
        // Opposite panes list their corners from the other end, because the order must be
        // clockwise as seen from outside for the normal to point outward.
        builder.AddSide(
            new(HalfLength, Sill, HalfWidth),
            new(HalfLength, Eaves, HalfWidth),
            new(-HalfLength, Eaves, HalfWidth),
            new(-HalfLength, Sill, HalfWidth),
            4f
        );
        builder.AddSide(
            new(-HalfLength, Eaves, -HalfWidth),
            new(-HalfLength, Ridge, 0f),
            new(HalfLength, Ridge, 0f),
            new(HalfLength, Eaves, -HalfWidth),
            4f
        );
        builder.AddSide(
            new(HalfLength, Eaves, HalfWidth),
            new(HalfLength, Ridge, 0f),
            new(-HalfLength, Ridge, 0f),
            new(-HalfLength, Eaves, HalfWidth),
            4f
        );
        builder.AddSide(
            new(-HalfLength, Sill, HalfWidth),
            new(-HalfLength, Eaves, HalfWidth),
            new(-HalfLength, Eaves, -HalfWidth),
            new(-HalfLength, Sill, -HalfWidth),
            4f
        );
        builder.AddSide(
            new(HalfLength, Sill, -HalfWidth),
            new(HalfLength, Eaves, -HalfWidth),
            new(HalfLength, Eaves, HalfWidth),
            new(HalfLength, Sill, HalfWidth),
            4f
        );
        // AddSide takes four corners, so each end wall is a rectangle up to the eaves and a
        // triangle above. The texture starts again at the seam, which the beam at the eaves
        // covers.
        builder.AddGable(
            new(-HalfLength, Eaves, HalfWidth),
            new(-HalfLength, Ridge, 0f),
            new(-HalfLength, Eaves, -HalfWidth),
            4f
        );
        builder.AddGable(new(HalfLength, Eaves, -HalfWidth), new(HalfLength, Ridge, 0f), new(HalfLength, Eaves, HalfWidth), 4f);
        return builder.Build("GreenhousePanes");
    }
}
