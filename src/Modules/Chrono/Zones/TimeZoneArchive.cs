using System.IO.Compression;
using Ambrix;
using NodaTime.Utility;

namespace Modules.Chrono;

/// <summary>
/// The packaged time-zone rules, which the client unpacks into the user's data directory at the first start. Users can put newer
/// rules there.
/// </summary>
public static class TimeZoneArchive
{
    /// <summary>
    /// Makes scripts use the rules in a directory. If they are missing or damaged, they are unpacked first. If this fails, the
    /// built-in rules remain in use.
    /// </summary>
    /// <param name="archive">The path of a ZIP file that contains the directory "tzdata".</param>
    public static void Use(string archive, string folder)
    {
        try
        {
            if (IsUsable(folder))
                return;
            Unpack(archive, folder);
            TimeZoneDatabase.SetLocation(folder);
        }
        catch (Exception fault) when (fault is IOException or InvalidDataException or UnauthorizedAccessException)
        {
            XLog.Error($"Cannot unpack the time-zone rules into {folder}: {fault.Message}");
        }
    }

    static bool IsUsable(string folder)
    {
        try
        {
            TimeZoneDatabase.SetLocation(folder);
            return true;
        }
        catch (Exception fault) when (fault is IOException or InvalidNodaDataException)
        {
            return false;
        }
    }

    /// <summary>Unpacks the archive. The directory gets its final name only when it is complete.</summary>
    static void Unpack(string archive, string folder)
    {
        string unfinished = folder + ".new";
        DeleteIfThere(unfinished);
        ZipFile.ExtractToDirectory(archive, unfinished);
        DeleteIfThere(folder);
        Directory.Move(Path.Combine(unfinished, "tzdata"), folder);
        Directory.Delete(unfinished, recursive: true);
    }

    static void DeleteIfThere(string folder)
    {
        if (Directory.Exists(folder))
            Directory.Delete(folder, recursive: true);
    }
}
