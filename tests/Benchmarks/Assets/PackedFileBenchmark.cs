/*
 * Creates packed files in a temporary directory and measures them in two independent parts.
 * MeasureSearch fills a file with many empty entries, reopens it and looks up names, so no content
 * is involved. MeasureReads uses fewer but large entries and compares reads by name with plain
 * reads from the same file. Run deletes the directory at the end, also after an exception.
 */
using System.Diagnostics;
using Ambrix.AssetBundles;
using Microsoft.Win32.SafeHandles;

namespace Benchmarks.Assets;

/// <summary>
/// Measures opening a packed file with many entries, finding an entry, and reading entries compared to direct reads of the same
/// bytes.
/// </summary>
public sealed class PackedFileBenchmark : Benchmark
{
    const int SmallEntries = 50_000;
    const int LargeEntries = 1_000;
    const int EntrySize = 100_000;

    public override void Run()
    {
        string directory = Directory.CreateTempSubdirectory("store-benchmark-").FullName;
        try
        {
            MeasureSearch(Path.Combine(directory, "many"));
            MeasureReads(Path.Combine(directory, "large"));
        }
        finally
        {
            Directory.Delete(directory, recursive: true);
        }
    }

    static void MeasureSearch(string path)
    {
        // Names are the index as 32 hexadecimal digits, padded with zeros, so 255 ends in ff and
        // no two names are equal.
        string[] names = [.. Enumerable.Range(0, SmallEntries).Select(i => $"{i:x32}")];
        // The block closes the new file before the measurements below open it again.
        using (var newFile = new PackedFile(path))
        {
            long start = Stopwatch.GetTimestamp();
            foreach (string name in names)
                newFile.AddEmptyFile(name);
            Report("time to add an empty entry", Stopwatch.GetElapsedTime(start).TotalMicroseconds / SmallEntries, "µs");
        }
        // Each call opens and closes the file, so the time includes both.
        var (openTime, _) = Measure(() => new PackedFile(path).Dispose());
        var (readOnlyOpenTime, _) = Measure(() => new ReadOnlyFile(path).Dispose());
        Report($"time to open a file with {SmallEntries:N0} entries", openTime / 1e6, "ms", 150);
        Report("time to open it read-only", readOnlyOpenTime / 1e6, "ms", 150);

        using var store = new PackedFile(path);
        int index = 0;
        // The index continues across calls and wraps at the number of names, so a round of 100,000
        // searches goes through the list twice.
        var (searchTime, bytes) = Measure(
            () => store.TryGetFileOffset(names[index++ % SmallEntries], out _),
            callsPerRound: 100_000
        );
        Report("time to find an entry", searchTime / 1e3, "µs", 0.1);
        Report("    managed memory", bytes, "bytes per search", 0);
    }

    static void MeasureReads(string path)
    {
        using var store = new PackedFile(path);
        // The source file lies in the temporary directory too and is deleted along with it.
        string source = path + ".source";
        File.WriteAllBytes(source, new byte[EntrySize]);
        string[] names = [.. Enumerable.Range(0, LargeEntries).Select(i => $"{i:x32}")];
        double addTime = MeasureSeconds(() =>
        {
            foreach (string name in names)
                store.AddFile(name, source);
        });
        Report("time to add an entry of 100 KB", addTime * 1e6 / LargeEntries, "µs");

        // Both kinds of reads share this buffer, which already has the size of an entry. It is
        // nullable because TryReadFile takes it by reference and may replace it.
        byte[]? buffer = new byte[EntrySize];
        using SafeFileHandle directFile = File.OpenHandle(store.GetStorePath());
        // Alternate between both, so that other processes affect them equally.
        var times = new List<(double Direct, double Store)>();
        for (int round = 0; round < 31; round++)
        {
            // The direct reads walk through the store file in steps of 100,000 bytes, 100 MB per
            // round, without looking up a name.
            double directTime = MeasureSeconds(() =>
            {
                for (int i = 0; i < LargeEntries; i++)
                    RandomAccess.Read(directFile, buffer, (long)i * EntrySize);
            });
            double storeTime = MeasureSeconds(() =>
            {
                foreach (string name in names)
                    store.TryReadFile(name, ref buffer, out _);
            });
            times.Add((directTime, storeTime));
        }
        double typicalTime = GetMedian(times.Select(time => time.Store));
        // The ratio is formed within each round before the median is taken, so a slow phase of the
        // machine affects both of its sides. The minimum of 0.8 lets the store take up to 1.25
        // times as long as direct reads.
        double typicalRatio = GetMedian(times.Select(time => time.Direct / time.Store));
        // The entries hold 100 MB together, so a typical round of 0.05 seconds would be reported
        // as 2,000 MB/s.
        Report($"read rate of {LargeEntries:N0} entries", LargeEntries * (EntrySize / 1e6) / typicalTime, "MB/s");
        Report("read rate relative to direct reads", typicalRatio, "x", 0.8, isMinimum: true);
    }
}
