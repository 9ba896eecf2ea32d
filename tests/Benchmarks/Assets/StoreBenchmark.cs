/*
 * Measures a packed file from two sides: how it copes with a large number of entries, and how fast
 * it delivers their content. OpenAndFind writes empty entries, then times opening the file in both
 * modes and searching it. Read adds large entries and alternates between plain reads and reads by
 * name. Each part works on its own file in a temporary folder that Run removes in the end.
 */
using System.Diagnostics;
using Ambrix.AssetBundles;
using Microsoft.Win32.SafeHandles;

namespace Benchmarks.Assets;

/// <summary>
/// Measures opening a packed file with many entries, finding an entry, and reading entries compared to direct reads of the same
/// bytes.
/// </summary>
public sealed class StoreBenchmark : Benchmark
{
    const int ManyMembers = 50_000;
    const int ReadMembers = 1_000;
    const int MemberSize = 100_000;

    public override void Run()
    {
        string folder = Directory.CreateTempSubdirectory("store-benchmark-").FullName;
        try
        {
            OpenAndFind(Path.Combine(folder, "many"));
            Read(Path.Combine(folder, "large"));
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
        }
    }

    static void OpenAndFind(string path)
    {
        // The names are prepared in advance, so that formatting them does not count in the times
        // below.
        string[] names = [.. Enumerable.Range(0, ManyMembers).Select(i => $"{i:x32}")];
        // Disposing the file here completes the writing before it is opened again under the same
        // path.
        using (var filled = new PackedFile(path))
        {
            long start = Stopwatch.GetTimestamp();
            foreach (string name in names)
                filled.AddEmptyFile(name);
            Report("time to add an empty entry", Stopwatch.GetElapsedTime(start).TotalMicroseconds / ManyMembers, "µs");
        }
        // The measured call includes closing the file, as each round needs a fresh open.
        var (writable, _) = Measure(() => new PackedFile(path).Dispose());
        var (readOnly, _) = Measure(() => new ReadOnlyFile(path).Dispose());
        Report($"time to open a file with {ManyMembers:N0} entries", writable / 1e6, "ms", 150);
        Report("time to open it read-only", readOnly / 1e6, "ms", 150);

        using var store = new PackedFile(path);
        int next = 0;
        // The modulo keeps the growing counter within the names: call 50,000 starts again with the
        // first one. The file is opened only once, outside the measured call.
        var (find, bytes) = Measure(() => store.TryGetFileOffset(names[next++ % ManyMembers], out _), callsPerRound: 100_000);
        Report("time to find an entry", find / 1e3, "µs", 0.1);
        Report("    managed memory", bytes, "bytes per search", 0);
    }

    static void Read(string path)
    {
        using var store = new PackedFile(path);
        string source = path + ".source";
        File.WriteAllBytes(source, new byte[MemberSize]);
        string[] names = [.. Enumerable.Range(0, ReadMembers).Select(i => $"{i:x32}")];
        // The time covers 1,000 entries and is in seconds, so 0.2 seconds would be reported as 200
        // µs per entry.
        double adding = TimeOf(() =>
        {
            foreach (string name in names)
                store.AddFile(name, source);
        });
        Report("time to add an entry of 100 KB", adding * 1e6 / ReadMembers, "µs");

        // One buffer of the right size is reused for all reads, which keeps its allocation out of
        // the times.
        byte[]? buffer = new byte[MemberSize];
        using SafeFileHandle plain = File.OpenHandle(store.GetStorePath());
        // Alternate between both, so that other processes affect them equally.
        var times = new List<(double Plain, double Store)>();
        // An odd number of rounds gives the median a single middle value, the 16th of 31 in sorted
        // order.
        for (int round = 0; round < 31; round++)
        {
            double plainTime = TimeOf(() =>
            {
                // The position is computed from the index alone, so this loop shows the cost of
                // reading without a search by name. The cast makes the multiplication 64 bits
                // wide, which avoids an overflow if the constants grow.
                for (int i = 0; i < ReadMembers; i++)
                    RandomAccess.Read(plain, buffer, (long)i * MemberSize);
            });
            double storeTime = TimeOf(() =>
            {
                foreach (string name in names)
                    store.TryReadFile(name, ref buffer, out _);
            });
            times.Add((plainTime, storeTime));
        }
        double typicalTime = Median(times.Select(time => time.Store));
        // Each ratio compares two times from the same round. A value of 1 means equal speed, and
        // lower values mean that the store is slower.
        double typicalRatio = Median(times.Select(time => time.Plain / time.Store));
        Report($"read rate of {ReadMembers:N0} entries", ReadMembers * (MemberSize / 1e6) / typicalTime, "MB/s");
        Report("read rate relative to direct reads", typicalRatio, "x", 0.8, atLeast: true);
    }
}
