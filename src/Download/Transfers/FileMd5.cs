using System.Security.Cryptography;

namespace Kaldor;

static class FileMd5
{
    /// <summary>The MD5 of a file's content, in small hexadecimal digits. It may run on any thread.</summary>
    public static string Of(string path)
    {
        using var file = File.OpenRead(path);
        return Convert.ToHexStringLower(MD5.HashData(file));
    }
}
