namespace Assets.Tests;

static class TestData
{
    /// <summary>Bytes that look like any others, the same for the same seed.</summary>
    public static byte[] Bytes(int length, int seed)
    {
        var bytes = new byte[length];
        new Random(seed).NextBytes(bytes);
        return bytes;
    }
}
