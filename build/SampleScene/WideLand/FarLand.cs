using Engine;

namespace SampleScene.WideLand;

/// <summary>The material of the land's mesh: one picture of all, for where the files of a chunk have not been read yet.</summary>
static class FarLand
{
    /// <summary>How many metres a texel covers.</summary>
    const int Texel = 4;

    public static Material Paint(Relief relief, Ground ground)
    {
        const int Side = Relief.Size / Texel;
        var colors = new Color[Side * Side];
        Parallel.For(
            0,
            colors.Length,
            i =>
            {
                var (x, z) = ((i % Side + 0.5f) * Texel, (i / Side + 0.5f) * Texel);
                colors[i] = ground.Paint(x, z, relief.Normal(x, z)).color;
            }
        );
        Texture2D picture = new(Side, Side, GraphicsFormat.R8G8B8A8_SRGB)
        {
            name = "WideFarLand",
            wrapMode = TextureWrapMode.Clamp,
        };
        picture.SetPixels(colors);
        Material material = new(Shader.Find("Objects/Land")!) { name = "WideFarLand" };
        material.SetTexture("_LandMap", picture);
        material.SetVector("_LandArea", new(1f / Relief.Size, 0f, 0f, 0f));
        return material;
    }
}
