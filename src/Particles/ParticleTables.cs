using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>
/// Lookup tables for the curves and gradients of a particle system. Evaluating the curves for each particle would be too slow.
/// </summary>
sealed class ParticleTables
{
    const int Steps = 32;

    // The value at the start of each step and its change until the next. The additional entry is for particles at the very end of
    // their lifetime.
    readonly (float Size, float Growth)[] sizes = new (float, float)[Steps + 1];
    readonly (Vector128<float> Color, Vector128<float> Change)[] colors = new (Vector128<float>, Vector128<float>)[Steps + 1];
    Vector64<float>[] tiles = new Vector64<float>[4];
    float cycles;

    public void Read(ParticleLooks looks)
    {
        for (int i = 0; i <= Steps; i++)
        {
            float time = i / (float)Steps,
                nextTime = (i + 1) / (float)Steps;
            float size = looks.size.Evaluate(time);
            sizes[i] = (size, looks.size.Evaluate(nextTime) - size);
            Vector128<float> color = ToVector128(looks.color.Evaluate(time));
            colors[i] = (color, ToVector128(looks.color.Evaluate(nextTime)) - color);
        }
        cycles = looks.tileCycles;
        ReadTiles(Math.Max(looks.tiles.x, 1), Math.Max(looks.tiles.y, 1));
    }

    /// <param name="age">The age as a fraction of the lifetime, from 0 to 1.</param>
    public float GetSize(float age, out Vector128<float> color)
    {
        float position = age * Steps;
        int i = (int)position;
        float fraction = position - i;
        var (startColor, change) = colors[i];
        color = startColor + change * fraction;
        return sizes[i].Size + sizes[i].Growth * fraction;
    }

    /// <summary>Returns the texture coordinates of the sprite sheet tile that a particle shows.</summary>
    /// <param name="randomValue">The particle's random number from 0 to 1.</param>
    public ReadOnlySpan<Vector64<float>> GetTile(float age, float randomValue)
    {
        int count = tiles.Length / 4;
        int tile = count == 1 ? 0 : (int)((cycles > 0f ? age * cycles : randomValue) * count) % count;
        return tiles.AsSpan(tile * 4, 4);
    }

    void ReadTiles(int columns, int rows)
    {
        Limits.SpriteSheetTiles.Check((long)columns * rows);
        if (tiles.Length != columns * rows * 4)
            tiles = new Vector64<float>[columns * rows * 4];
        for (int i = 0; i < tiles.Length; i++)
        {
            var (tile, corner) = (i / 4, i % 4);
            float u = (tile % columns + corner % 2) / (float)columns;
            float v = 1f - (tile / columns + 1 - corner / 2) / (float)rows;
            tiles[i] = Vector64.Create(u, v);
        }
    }

    static Vector128<float> ToVector128(Color color) => Vector128.Create(color.r, color.g, color.b, color.a);
}
