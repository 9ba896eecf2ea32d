using System.Diagnostics;
using Ambrix.AssetBundles;

namespace Assets.Tests.Stores;

/// <summary>
/// Kills a program again and again while it changes two stores of one folder, both at its work and while it opens them, and
/// looks at what the stores hold then.
/// </summary>
public class KilledWriterTests
{
    const int KillsPerFolder = 60;
    const string Absent = "-";

    static readonly int[] SourceSizes = [0, 1_000, 1_000, 1_000, 5_000, 5_000, 70_000, 70_000, 300_000];

    [Fact]
    public void WhatWasReportedSurvivesEveryKill()
    {
        int interruptedWrites = 0;
        // On a busy machine the writers are seldom at work when they are killed.
        for (int seed = 0; interruptedWrites == 0 && seed < 20; seed += 4)
            Parallel.For(seed, seed + 4, own => Interlocked.Add(ref interruptedWrites, KillAgainAndAgain(own)));
        Assert.True(interruptedWrites > 0, "no kill met a slot that was being written: the test looks at the wrong moments");
    }

    /// <summary>Answers how many kills have met a slot that was being written.</summary>
    static int KillAgainAndAgain(int seed)
    {
        using var folder = new TempFolder();
        var random = new Random(seed);
        byte[][] sources = [.. SourceSizes.Select(size => new byte[size])];
        for (int i = 0; i < sources.Length; i++)
        {
            random.NextBytes(sources[i]);
            folder.File($"sources/{i}", sources[i]);
        }
        // For each member the sources that it may hold: one, and a second while a change was cut short.
        var expected = new Dictionary<(int Store, string Name), HashSet<string>>();
        int interrupted = 0;
        for (int kill = 0; kill < KillsPerFolder; kill++)
        {
            Follow(RunAndKill(folder, random), expected);
            interrupted += Directory
                .GetFiles(folder.Path, "*.writing.lock")
                .Count(journal => File.ReadAllText(journal).Any(char.IsDigit));
            // Otherwise the next program finds what this one has left, and may be killed while it repairs it.
            if (random.Next(3) > 0)
                Check(folder, expected, sources);
        }
        Check(folder, expected, sources);
        return interrupted;
    }

    static List<string> RunAndKill(TempFolder folder, Random random)
    {
        string program = Path.Combine(AppContext.BaseDirectory, "StoreWriter.dll");
        using var writer = Process.Start(
            new ProcessStartInfo("dotnet", [program, folder.Path, random.Next().ToString()])
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            }
        )!;
        string? line = writer.StandardOutput.ReadLine();
        if (random.Next(3) > 0)
            line = writer.StandardOutput.ReadLine();
        double wait = random.NextDouble() * 15;
        for (long start = Stopwatch.GetTimestamp(); Stopwatch.GetElapsedTime(start).TotalMilliseconds < wait; )
            Thread.SpinWait(20);
        bool ranOn = !writer.HasExited;
        writer.Kill();
        var lines = new List<string>();
        while ((line = writer.StandardOutput.ReadLine()) is not null)
            lines.Add(line);
        Assert.True(ranOn, writer.StandardError.ReadToEnd());
        return lines;
    }

    static void Follow(List<string> lines, Dictionary<(int, string), HashSet<string>> expected)
    {
        (int, string) changing = default;
        string source = Absent;
        foreach (string line in lines)
        {
            if (line == "open")
                continue;
            if (line == "done")
            {
                expected[changing] = [source];
                continue;
            }
            string[] parts = line.Split(' ');
            changing = (int.Parse(parts[0]), parts[1]);
            source = parts[2];
            if (!expected.TryGetValue(changing, out var possible))
                expected.Add(changing, possible = [Absent]);
            possible.Add(source);
        }
    }

    static void Check(TempFolder folder, Dictionary<(int Store, string Name), HashSet<string>> expected, byte[][] sources)
    {
        using var first = new PackedFile(folder["first"]);
        using var second = new VirtualFileSystem(folder["second"], folder["second.npk"]);
        WritableStore[] stores = [first, second];
        foreach (var (member, possible) in expected)
        {
            var store = stores[member.Store];
            byte[] bytes = store.TryReadFile(member.Name) ?? [];
            string? held = possible.FirstOrDefault(source =>
                source == Absent
                    ? !store.Contains(member.Name)
                    : store.Contains(member.Name) && bytes.AsSpan().SequenceEqual(sources[int.Parse(source)])
            );
            Assert.True(held is not null, $"{member} holds none of {string.Join(", ", possible)}, but {bytes.Length} bytes");
            expected[member] = [held];
        }
    }
}
