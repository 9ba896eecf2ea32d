namespace Assets.Tests;

static class TestData
{
    /// <summary>Returns pseudorandom bytes, which are the same for the same seed.</summary>
    public static byte[] Bytes(int length, int seed)
    {
        var bytes = new byte[length];
        new Random(seed).NextBytes(bytes);
        return bytes;
    }
}
