using System.Security.Cryptography;

namespace Sdk.Desktop;

static class RandomId
{
    /// <summary>Returns a unique random number with 19 digits.</summary>
    public static long Number()
    {
        const ulong Least = 1_000_000_000_000_000_000;
        ulong random = BitConverter.ToUInt64(RandomNumberGenerator.GetBytes(8));
        return (long)(Least + random % (long.MaxValue - Least));
    }

    public static string Digits(int count) => RandomNumberGenerator.GetString("0123456789", count);
}
