/*
 * Builds a tapering tower from round tubes, in separate meshes that share one origin. GetRadius
 * defines the outline for both the walls and the bands, and everything above the tower is placed
 * relative to Height. Tubes have no end caps, so the neighboring parts cover their openings.
 */
using Engine;

namespace SampleScene.Shapes;

/// <summary>Creates a round tower with colored bands, and a light above its gallery.</summary>
static class Lighthouse
{
    public const float Height = 17f;
    const int Sides = 24;
    const float TextureSize = 3f;

    public static Mesh CreateWalls()
    {
        var builder = new MeshBuilder();
        // Two rings suffice because the radius changes linearly.
        builder.AddTube([(new(0f, -3f, 0f), GetRadius(-3f)), (new(0f, Height, 0f), GetRadius(Height))], Sides, TextureSize);
        return builder.Build("LighthouseWalls");
    }

    public static Mesh CreateBands()
    {
        var builder = new MeshBuilder();
        // Bands start at 3, 8 and 13 and are 2.5 high. The extra radius of 0.03 keeps them in
        // front of the wall.
        for (float y = 3f; y < Height - 2f; y += 5f)
            builder.AddTube(
                [(new(0f, y, 0f), GetRadius(y) + 0.03f), (new(0f, y + 2.5f, 0f), GetRadius(y + 2.5f) + 0.03f)],
                Sides,
                TextureSize
            );
        return builder.Build("LighthouseBands");
    }

    /// <summary>Creates the floor around the light, its railing and the roof.</summary>
    public static Mesh CreateGallery()
    {
        var builder = new MeshBuilder();
        Vector3 AtHeight(float y) => new(0f, y, 0f);
        builder.AddTube(
            [
                (AtHeight(Height - 0.3f), 0.1f),
                (AtHeight(Height), 2.1f),
                (AtHeight(Height + 0.2f), 2.1f),
                (AtHeight(Height + 0.21f), 0.1f),
            ],
            Sides,
            TextureSize
        );
        builder.AddTube(
            [(AtHeight(Height + 2.4f), 1.5f), (AtHeight(Height + 2.5f), 1.5f), (AtHeight(Height + 3.6f), 0.05f)],
            Sides,
            TextureSize
        );
        for (int i = 0; i < 12; i++)
        {
            Vector3 post = Quaternion.Euler(0f, i * 30f, 0f) * Vector3.forward * 2f;
            // The last post connects to 360 degrees, which is the first one, and closes the
            // railing.
            Vector3 next = Quaternion.Euler(0f, i * 30f + 30f, 0f) * Vector3.forward * 2f;
            builder.AddBeam(AtHeight(Height) + post, AtHeight(Height + 1.1f) + post, 0.07f);
            builder.AddBeam(AtHeight(Height + 1.1f) + post, AtHeight(Height + 1.1f) + next, 0.07f);
        }
        return builder.Build("LighthouseGallery");
    }

    public static Mesh CreateLamp()
    {
        var builder = new MeshBuilder();
        // The lamp fills the space from the gallery floor to the lower edge of the roof.
        builder.AddTube([(new(0f, Height + 0.2f, 0f), 0.9f), (new(0f, Height + 2.4f, 0f), 0.9f)], Sides, TextureSize);
        return builder.Build("LighthouseLamp");
    }

    /// <summary>
    /// The radius is 2.465 at -3 and 1.365 at the top.
    /// </summary>
    static float GetRadius(float height) => 2.3f - 0.055f * height;
}
