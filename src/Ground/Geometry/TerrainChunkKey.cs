namespace NimbraRenderer.RVT;

/// <summary>Encodes the coordinates of a chunk as a number. Coordinates range from -512 to 511.</summary>
public static class TerrainChunkKey
{
    const int Side = 1024;
    const int Middle = Side / 2;

    public static int Encode(int x, int z) => x + Middle + (z + Middle) * Side;

    public static void Decode(int key, out int x, out int z)
    {
        x = key % Side - Middle;
        z = key / Side - Middle;
    }
}
