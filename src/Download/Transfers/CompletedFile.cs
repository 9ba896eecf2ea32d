using System.Diagnostics;
using System.Security.Cryptography;

namespace Kaldor;

/// <summary>Reads files whose download is complete. Can be called from any thread.</summary>
static class CompletedFile
{
    /// <summary>The error code of a file that another process has locked.</summary>
    public const int FileLockedError = 11;

    static readonly TimeSpan lockTimeout = TimeSpan.FromSeconds(10);

    public static PackageList ReadList(string path)
    {
        using FileStream file = Open(path);
        return PackageList.Read(file.SafeFileHandle);
    }

    /// <summary>Returns the MD5 hash of a file in lowercase hexadecimal digits.</summary>
    public static string GetMd5(string path)
    {
        using FileStream file = Open(path);
        return Convert.ToHexStringLower(MD5.HashData(file));
    }

    /// <summary>
    /// Opens a file. Retries if the file is locked, because another client may have moved it to its path just now.
    /// </summary>
    static FileStream Open(string path)
    {
        for (long startTime = Stopwatch.GetTimestamp(); ; Thread.Sleep(1))
        {
            try
            {
                return File.OpenRead(path);
            }
            catch (IOException e) when (e.HResult == FileLockedError && Stopwatch.GetElapsedTime(startTime) < lockTimeout) { }
        }
    }
}
