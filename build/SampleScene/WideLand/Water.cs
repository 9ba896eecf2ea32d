using Engine;
using SampleScene.Shapes;

namespace SampleScene.WideLand;

/// <summary>The surface of the lake and of the river, wherever there is water and a little beyond.</summary>
sealed class Water(Relief relief)
{
    const int Cell = 16;
    const int Cells = Relief.Size / Cell;

    /// <summary>How many metres a texel of the map of depths covers.</summary>
    const int Texel = 2;

    public Mesh Surface()
    {
        var builder = new MeshBuilder();
        for (int i = 0; i < Cells * Cells; i++)
        {
            var (x, z) = (i % Cells * Cell, i / Cells * Cell);
            if (!IsWet(x, z))
                continue;
            int Corner(float cornerX, float cornerZ) =>
                builder.Add(new(cornerX, 0f, cornerZ), Vector3.up, new(cornerX / 10f, cornerZ / 10f));
            builder.Quad(Corner(x, z), Corner(x, z + Cell), Corner(x + Cell, z + Cell), Corner(x + Cell, z));
        }
        return builder.Build("WideWater");
    }

    /// <summary>A copy of the village's water that knows how deep it is here.</summary>
    public Material Paint(Material village)
    {
        const int Side = Relief.Size / Texel;
        var depths = new Color[Side * Side];
        Parallel.For(
            0,
            depths.Length,
            i =>
            {
                float height = relief.At(i % Side * Texel + Texel / 2, i / Side * Texel + Texel / 2) - Relief.WaterLevel;
                depths[i] = Color.black with { a = Places.LandMap.AsAlpha(height) };
            }
        );
        Texture2D map = new(Side, Side, GraphicsFormat.R8G8B8A8_UNorm) { name = "WideDepths", wrapMode = TextureWrapMode.Clamp };
        map.SetPixels(depths);
        var water = new Material(village) { name = "WideWater" };
        water.SetTexture("_LandMap", map);
        water.SetVector("_LandArea", new(1f / Relief.Size, 0f, 0f, 0f));
        return water;
    }

    bool IsWet(int left, int near)
    {
        for (int i = 0; i <= Cell; i++)
        {
            for (int j = 0; j <= Cell; j++)
            {
                if (relief.At(left + i, near + j) < Relief.WaterLevel + 0.3f)
                    return true;
            }
        }
        return false;
    }
}
