using System.Globalization;

namespace VoskEngine;

/// <summary>Provides the client's memory usage in bytes.</summary>
static class ProcessMemory
{
    /// <summary>Gets the physical memory that the client uses.</summary>
    public static long Resident => Environment.WorkingSet;

    /// <summary>
    /// Gets the physical memory that the client uses. Memory that is shared with other processes is counted proportionally.
    /// Reading this value is slow.
    /// </summary>
    public static long Proportional
    {
        get
        {
            const string Source = "/proc/self/smaps_rollup";
            const string Name = "Pss:";
            string? line = File.Exists(Source) ? File.ReadLines(Source).FirstOrDefault(line => line.StartsWith(Name)) : null;
            return line is null
                ? Resident
                : long.Parse(line.AsSpan(Name.Length).Trim().TrimEnd(" kB"), NumberStyles.None, CultureInfo.InvariantCulture)
                    * 1024;
        }
    }
}
