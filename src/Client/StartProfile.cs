using System.IO.Hashing;
using System.Runtime;
using Engine;

namespace Client;

/// <summary>
/// Records which methods are compiled during the start, so that the runtime can compile them in advance on another thread in the
/// next start. The profile is stored in the data directory. The runtime crashes if the file is damaged, so a second file contains
/// its checksum.
/// </summary>
static class StartProfile
{
    const string FileName = "start.profile";

    /// <summary>The duration of the recording. Methods that are needed later do not belong to the start.</summary>
    static readonly TimeSpan recordingDuration = TimeSpan.FromSeconds(10);

    static Timer? stopTimer;

    static string ProfileFile => Path.Combine(Application.persistentDataPath, FileName);

    static string ChecksumFile => ProfileFile + ".sum";

    public static void Start()
    {
        try
        {
            if (
                File.Exists(ProfileFile)
                && !(File.Exists(ChecksumFile) && File.ReadAllBytes(ChecksumFile).AsSpan().SequenceEqual(CalculateChecksum()))
            )
                File.Delete(ProfileFile);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return;
        }
        ProfileOptimization.SetProfileRoot(Application.persistentDataPath);
        ProfileOptimization.StartProfile(FileName);
        stopTimer = new(_ => Save(), null, recordingDuration, Timeout.InfiniteTimeSpan);
    }

    /// <summary>Ends the recording, if it is still running, and saves it for the next start.</summary>
    public static void Save()
    {
        if (Interlocked.Exchange(ref stopTimer, null) is not { } timer)
            return;
        timer.Dispose();
        ProfileOptimization.StartProfile(null);
        try
        {
            File.WriteAllBytes(ChecksumFile, CalculateChecksum());
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // The next start works without the profile.
        }
    }

    static byte[] CalculateChecksum() => Crc32.Hash(File.ReadAllBytes(ProfileFile));
}
