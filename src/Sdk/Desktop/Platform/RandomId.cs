using System.Security.Cryptography;

namespace Sdk.Desktop;

static class RandomId
{
    /// <summary>Returns a unique random number with 19 digits.</summary>
    public static long CreateNumber()
    {
        const ulong MinValue = 1_000_000_000_000_000_000;
        ulong random = BitConverter.ToUInt64(RandomNumberGenerator.GetBytes(8));
        return (long)(MinValue + random % (long.MaxValue - MinValue));
    }

    public static string CreateDigits(int count) => RandomNumberGenerator.GetString("0123456789", count);
}
