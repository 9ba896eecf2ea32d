using System.IO.Hashing;
using System.Runtime;
using Engine;

namespace Client;

/// <summary>
/// Records which methods are compiled during the start, so that the runtime can compile them in advance on another thread in the
/// next start. The profile is stored in the data folder. The runtime crashes if the file is damaged, so a second file contains
/// its checksum.
/// </summary>
static class StartProfile
{
    const string Name = "start.profile";

    /// <summary>The duration of the recording. Methods that are needed later do not belong to the start.</summary>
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

    /// <summary>Ends the recording, if it is still running, and saves it for the next start.</summary>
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
            // The next start works without the profile.
        }
    }

    static byte[] Sum() => Crc32.Hash(File.ReadAllBytes(Recording));
}
