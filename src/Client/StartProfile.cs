using System.IO.Hashing;
using System.Runtime;
using Engine;

namespace Client;

/// <summary>
/// What the last start had to compile, kept in the data folder: the runtime compiles it on another thread, ahead of this one. It trusts
/// the file blindly and breaks off over a damaged one, so a second file holds its checksum.
/// </summary>
static class StartProfile
{
    const string Name = "start.profile";

    /// <summary>What is needed later than this is no part of the start.</summary>
    static readonly TimeSpan longestStart = TimeSpan.FromSeconds(10);

    static Timer? end;

    static string Recording => Path.Combine(Application.persistentDataPath, Name);

    static string SumFile => Recording + ".sum";

    public static void Use()
    {
        try
        {
            if (File.Exists(Recording) && !(File.Exists(SumFile) && File.ReadAllBytes(SumFile).AsSpan().SequenceEqual(Sum())))
                File.Delete(Recording);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return;
        }
        ProfileOptimization.SetProfileRoot(Application.persistentDataPath);
        ProfileOptimization.StartProfile(Name);
        end = new(_ => Keep(), null, longestStart, Timeout.InfiniteTimeSpan);
    }

    /// <summary>Ends the recording of this start, if it still goes on, and keeps it for the next one.</summary>
    public static void Keep()
    {
        if (Interlocked.Exchange(ref end, null) is not { } timer)
            return;
        timer.Dispose();
        ProfileOptimization.StartProfile(null);
        try
        {
            File.WriteAllBytes(SumFile, Sum());
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // The next start then does without.
        }
    }

    static byte[] Sum() => Crc32.Hash(File.ReadAllBytes(Recording));
}
