using System.IO.Compression;
using Ambrix;
using NodaTime.Utility;

namespace Modules.Chrono;

/// <summary>
/// The packaged time-zone rules, which the client unpacks into the user's data directory at the first start. Users can put newer
/// rules into this directory.
/// </summary>
public static class TimeZoneArchive
{
    /// <summary>
    /// Makes scripts use the rules in a directory. If they are missing or damaged, they are unpacked first. If this fails, the
    /// built-in rules remain in use.
    /// </summary>
    /// <param name="archive">The path of a ZIP file that contains the directory "tzdata".</param>
    public static void Install(string archive, string directory)
    {
        try
        {
            if (TryLoad(directory))
                return;
            Unpack(archive, directory);
            TimeZoneDatabase.SetLocation(directory);
        }
        catch (Exception error) when (error is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            XLog.Error($"Cannot unpack the time-zone rules into {directory}: {error.Message}");
        }
    }

    static bool TryLoad(string directory)
    {
        try
        {
            TimeZoneDatabase.SetLocation(directory);
            return true;
        }
        catch (Exception error) when (error is IOException or InvalidNodaDataException)
        {
            return false;
        }
    }

    /// <summary>Unpacks the archive. The directory gets its final name only when it is complete.</summary>
    static void Unpack(string archive, string directory)
    {
        string temporaryDirectory = directory + ".new";
        DeleteIfExists(temporaryDirectory);
        ZipFile.ExtractToDirectory(archive, temporaryDirectory);
        DeleteIfExists(directory);
        Directory.Move(Path.Combine(temporaryDirectory, "tzdata"), directory);
        Directory.Delete(temporaryDirectory, recursive: true);
    }

    static void DeleteIfExists(string directory)
    {
        if (Directory.Exists(directory))
            Directory.Delete(directory, recursive: true);
    }
}
