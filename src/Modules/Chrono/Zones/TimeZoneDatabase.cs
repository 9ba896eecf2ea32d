using NodaTime;
using NodaTime.TimeZones;

namespace Modules.Chrono;

/// <summary>
/// The time-zone rules: those of a folder that the host has unpacked, or until one is named those that the program brings.
/// </summary>
public static class TimeZoneDatabase
{
    /// <summary>The file with the rules in the folder.</summary>
    public const string FileName = "tzdb.nzd";

    static IDateTimeZoneProvider? read;
    static string? folder;

    /// <summary>Makes each zone once, so that it is the same whoever asks for it.</summary>
    static IDateTimeZoneProvider Zones => read ?? DateTimeZoneProviders.Tzdb;

    /// <summary>Reads the rules of a folder. When that fails, the present ones stay.</summary>
    public static void SetLocation(string path)
    {
        read = Read(path);
        folder = path;
    }

    /// <summary>Reads the rules again from where they came.</summary>
    public static void Reload()
    {
        if (folder is not null)
            read = Read(folder);
    }

    public static DateTimeZone Locate(string name) =>
        Zones.GetZoneOrNull(name) ?? throw new InvalidOperationException($"{name} not found in timezone database");

    /// <summary>The zone that the system is set to, or UTC when the rules do not know it.</summary>
    public static DateTimeZone Current()
    {
        try
        {
            return Zones.GetSystemDefault();
        }
        catch (DateTimeZoneNotFoundException)
        {
            return DateTimeZone.Utc;
        }
    }

    static DateTimeZoneCache Read(string folder)
    {
        using FileStream file = File.OpenRead(Path.Combine(folder, FileName));
        return new(TzdbDateTimeZoneSource.FromStream(file));
    }
}
