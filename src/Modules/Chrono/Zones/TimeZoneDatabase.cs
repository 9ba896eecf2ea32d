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

    static TzdbDateTimeZoneSource? read;
    static string? folder;

    static TzdbDateTimeZoneSource Source => read ?? TzdbDateTimeZoneSource.Default;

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
        Source.CanonicalIdMap.ContainsKey(name)
            ? Source.ForId(name)
            : throw new InvalidOperationException($"{name} not found in timezone database");

    /// <summary>The zone that the system is set to.</summary>
    public static DateTimeZone Current() => Source.GetSystemDefaultId() is { } name ? Source.ForId(name) : DateTimeZone.Utc;

    static TzdbDateTimeZoneSource Read(string folder)
    {
        using var file = File.OpenRead(Path.Combine(folder, FileName));
        return TzdbDateTimeZoneSource.FromStream(file);
    }
}
