using System.Diagnostics;
using System.Security.Cryptography;

namespace Kaldor;

/// <summary>Reads files that are in their places. It may run on any thread.</summary>
static class ArrivedFile
{
    /// <summary>The error of a file that somebody has locked.</summary>
    public const int InUse = 11;

    static readonly TimeSpan patience = TimeSpan.FromSeconds(10);

    public static PackageList ReadList(string path)
    {
        using FileStream file = Open(path);
        return PackageList.Read(file.SafeFileHandle);
    }

    /// <summary>The MD5 of the content, in small hexadecimal digits.</summary>
    public static string GetMd5(string path)
    {
        using FileStream file = Open(path);
        return Convert.ToHexStringLower(MD5.HashData(file));
    }

    /// <summary>Another client that has just put the file there still has it locked for a moment.</summary>
    static FileStream Open(string path)
    {
        for (long start = Stopwatch.GetTimestamp(); ; Thread.Sleep(1))
        {
            try
            {
                return File.OpenRead(path);
            }
            catch (IOException e) when (e.HResult == InUse && Stopwatch.GetElapsedTime(start) < patience) { }
        }
    }
}
