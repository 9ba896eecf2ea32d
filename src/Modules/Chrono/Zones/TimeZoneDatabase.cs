using NodaTime;
using NodaTime.TimeZones;

namespace Modules.Chrono;

/// <summary>The time-zone rules: those in the directory that was set last, or the built-in rules if none was set.</summary>
public static class TimeZoneDatabase
{
    /// <summary>The name of the file that contains the rules.</summary>
    public const string FileName = "tzdb.nzd";

    static IDateTimeZoneProvider? provider;
    static string? directory;

    /// <summary>
    /// Gets the provider of the time zones. The provider caches the zones, so that all callers get the same object for a zone.
    /// </summary>
    static IDateTimeZoneProvider Zones => provider ?? DateTimeZoneProviders.Tzdb;

    /// <summary>
    /// Reads the rules from a directory. If this fails, an exception is thrown and the current rules remain in use.
    /// </summary>
    public static void SetLocation(string path)
    {
        provider = Load(path);
        directory = path;
    }

    /// <summary>Reads the rules again from the directory that was set last. Does nothing if none was set.</summary>
    public static void Reload()
    {
        if (directory is not null)
            provider = Load(directory);
    }

    public static DateTimeZone Locate(string name) =>
        Zones.GetZoneOrNull(name) ?? throw new InvalidOperationException($"{name} not found in timezone database");

    /// <summary>Returns the time zone of the system, or UTC if the rules do not contain it.</summary>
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

    static DateTimeZoneCache Load(string directory)
    {
        using FileStream file = File.OpenRead(Path.Combine(directory, FileName));
        return new(TzdbDateTimeZoneSource.FromStream(file));
    }
}
