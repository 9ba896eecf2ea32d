using System.IO.Compression;
using Ambrix;
using NodaTime.Utility;

namespace Modules.Chrono;

/// <summary>
/// The packaged time-zone rules, which the client unpacks into the user's data folder at its first start. Newer rules can be
/// put there.
/// </summary>
public static class TimeZoneArchive
{
    /// <summary>
    /// Lets scripts use the rules of a folder, and unpacks them first when they are missing or damaged. If that cannot be done,
    /// the rules inside the program stay in use.
    /// </summary>
    /// <param name="archive">Holds the folder "tzdata".</param>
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
            XLog.Error($"The time-zone rules cannot be unpacked into {folder}: {fault.Message}");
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

    /// <summary>The folder appears under its name only when it is complete.</summary>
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
