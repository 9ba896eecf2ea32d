namespace NimbraRenderer.RVT;

/// <summary>Encodes the coordinates of a chunk as a number. Coordinates range from -512 to 511.</summary>
public static class TerrainChunkKey
{
    const int Stride = 1024;
    const int Offset = Stride / 2;

    public static int Encode(int x, int z) => x + Offset + (z + Offset) * Stride;

    public static void Decode(int key, out int x, out int z)
    {
        x = key % Stride - Offset;
        z = key / Stride - Offset;
    }
}
