using System.Diagnostics;
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Stores;

/// <summary>
/// Kills a process repeatedly while it opens or changes packed stores, and checks the contents of the stores. The process is
/// killed after a number of steps, not after a time, so that a slow computer interrupts the same work. Each process changes
/// several directories, because its start takes most of the time.
/// </summary>
public class KilledWriterTests
{
    const int ProcessCount = 4;
    const int KillCount = 8;
    const int FolderCount = 8;

    /// <summary>The number of steps while the writer opens the directories, and while it changes them.</summary>
    const int OpeningSteps = 2 * FolderCount,
        ChangingSteps = 1000;

    static readonly int[] sourceSizes = [0, 1_000, 1_000, 1_000, 5_000, 5_000, 70_000, 70_000, 300_000];

    [Fact]
    public void ReportedChangesSurviveKills()
    {
        int interrupted = 0;
        Parallel.For(0, ProcessCount, seed => Interlocked.Add(ref interrupted, KillRepeatedly(seed)));
        Assert.True(interrupted > 0, "no kill interrupted a change, so the test checks nothing");
    }

    /// <summary>
    /// A second client can still read the members that existed when it opened the stores, whatever the first client changes.
    /// </summary>
    [Fact]
    public void OpenMembersStayReadableDuringChanges()
    {
        using var folder = new TempDirectory();
        for (int i = 0; i < 4; i++)
            folder.WriteFile($"sources/{i}", TestData.Bytes(1000 + i / 2, i));
        string stores = Directory.CreateDirectory(folder["stores"]).FullName;
        using Process writer = StartWriter([folder["sources"], "1", stores]);
        _ = writer.StandardError.ReadToEndAsync();
        SkipOutput(writer, 500);
        using (var store = new PackedFile(Path.Combine(stores, "first")))
        {
            Assert.False(store.CanWrite);
            Assert.Throws<InvalidOperationException>(() => store.AddFile("a", folder["sources/0"]));
            var members = Enumerable
                .Range(0, 12)
                .Select(i => $"member{i}")
                .Where(store.Contains)
                .ToDictionary(name => name, name => store.TryReadFile(name));
            Assert.NotEmpty(members);
            SkipOutput(writer, 2000);
            Assert.All(members, member => Assert.Equal(member.Value, store.TryReadFile(member.Key)));
        }
        writer.Kill();
        writer.WaitForExit();
        using var reopened = new PackedFile(Path.Combine(stores, "first"));
        Assert.True(reopened.CanWrite);
    }

    /// <summary>Kills processes while they open or change stores, and returns the number of interrupted changes.</summary>
    static int KillRepeatedly(int seed)
    {
        using var folder = new TempDirectory();
        var random = new Random(seed);
        byte[][] sources = [.. sourceSizes.Select(size => new byte[size])];
        for (int i = 0; i < sources.Length; i++)
        {
            random.NextBytes(sources[i]);
            folder.WriteFile($"sources/{i}", sources[i]);
        }
        StoreExpectations[] stores = Enumerable
            .Range(0, FolderCount)
            .Select(i => new StoreExpectations(Directory.CreateDirectory(folder[$"{i}"]).FullName, sources))
            .ToArray();
        int interrupted = 0;
        for (int kill = 0; kill < KillCount; kill++)
        {
            string[] arguments = [folder["sources"], $"{random.Next(1_000_000)}", .. stores.Select(pair => pair.Folder)];
            foreach (
                string line in RunAndKill(arguments, random.Next(3) == 0 ? random.Next(OpeningSteps) : random.Next(ChangingSteps))
            )
                stores[line[0] - '0'].ProcessOutput(line[2..]);
            interrupted += stores.Count(pair => pair.IsChanging);
            // Without a check, the next process opens the stores as they are, and may be killed while it repairs them.
            if (random.Next(3) > 0)
                Array.ForEach(stores, pair => pair.AssertContents());
        }
        Array.ForEach(stores, pair => pair.AssertContents());
        return interrupted;
    }

    /// <summary>
    /// Runs the process until it has reported the given number of steps, kills it at the next one, and returns its output
    /// lines.
    /// </summary>
    static List<string> RunAndKill(string[] arguments, int steps)
    {
        using Process writer = StartWriter(arguments);
        var errors = writer.StandardError.ReadToEndAsync();
        var lines = new List<string>();
        while (writer.StandardOutput.ReadLine() is { } line)
        {
            lines.Add(line);
            if (lines.Count == steps + 1)
                writer.Kill();
        }
        Assert.True(lines.Count > steps, errors.Result);
        return lines;
    }

    static Process StartWriter(string[] arguments)
    {
        string program = Path.Combine(AppContext.BaseDirectory, "StoreWriter.dll");
        return Process.Start(
            new ProcessStartInfo("dotnet", [program, .. arguments])
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            }
        )!;
    }

    static void SkipOutput(Process writer, int steps)
    {
        for (int i = 0; i < steps; i++)
            Assert.NotNull(writer.StandardOutput.ReadLine());
    }
}
