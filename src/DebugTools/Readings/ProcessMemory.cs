using System.Globalization;

namespace VoskEngine;

/// <summary>What the system says of the client's memory, in bytes.</summary>
static class ProcessMemory
{
    /// <summary>All that lies in the machine's memory.</summary>
    public static long Resident => Environment.WorkingSet;

    /// <summary>The same, but of what is shared with other programs only a fair part. It takes long to count.</summary>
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
