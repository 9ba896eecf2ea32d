using System.Diagnostics;
using System.Runtime.InteropServices;
using Ambrix.AssetBundles;

namespace Assets.Tests.Stores;

/// <summary>
/// Kills a program again and again while it changes packed stores, both at its work and while it opens them, and looks at what
/// the stores hold then. A kill comes after so many steps of the program, not after a time, so it meets the same work on a slow
/// machine. The program changes several folders at once, because its start takes longer than all the rest.
/// </summary>
public partial class KilledWriterTests
{
    const int Programs = 4;
    const int Kills = 4;
    const int Folders = 8;

    /// <summary>How many steps there are until the folders are open, and while they are changed.</summary>
    const int Opening = 2 * Folders,
        Changing = 1000;

    static readonly int[] sourceSizes = [0, 1_000, 1_000, 1_000, 5_000, 5_000, 70_000, 70_000, 300_000];

    [Fact]
    public void WhatWasReportedSurvivesEveryKill()
    {
        int interrupted = 0;
        Parallel.For(0, Programs, seed => Interlocked.Add(ref interrupted, KillAgainAndAgain(seed)));
        Assert.True(interrupted > 0, "no kill met a slot that was being written");
    }

    /// <summary>Answers how many stores had a slot that was being written at a kill.</summary>
    static int KillAgainAndAgain(int seed)
    {
        using var folder = new TempFolder();
        var random = new Random(seed);
        byte[][] sources = [.. sourceSizes.Select(size => new byte[size])];
        for (int i = 0; i < sources.Length; i++)
        {
            random.NextBytes(sources[i]);
            folder.File($"sources/{i}", sources[i]);
        }
        var stores = Enumerable
            .Range(0, Folders)
            .Select(i => new KilledStores(Directory.CreateDirectory(folder[$"{i}"]).FullName, sources))
            .ToArray();
        int interrupted = 0;
        for (int kill = 0; kill < Kills; kill++)
        {
            string[] arguments = [folder["sources"], $"{random.Next(1_000_000)}", .. stores.Select(pair => pair.Folder)];
            var lines =
                random.Next(3) == 0
                    ? RunAndKill(arguments, random.Next(Opening), writer => writer.Kill())
                    : RunAndKill(arguments, Opening + random.Next(Changing), writer => KillInASlot(writer, stores));
            foreach (string line in lines)
                stores[line[0] - '0'].Follow(line[2..]);
            interrupted += stores.Sum(pair => pair.CountInterrupted());
            // Otherwise the next program finds what this one has left, and may be killed while it repairs it.
            if (random.Next(3) > 0)
                Array.ForEach(stores, pair => pair.Check());
        }
        Array.ForEach(stores, pair => pair.Check());
        return interrupted;
    }

    /// <summary>Has the program killed after some of its steps and answers all that it said.</summary>
    static List<string> RunAndKill(string[] arguments, int steps, Action<Process> kill)
    {
        string program = Path.Combine(AppContext.BaseDirectory, "StoreWriter.dll");
        using var writer = Process.Start(
            new ProcessStartInfo("dotnet", [program, .. arguments])
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            }
        )!;
        var complaints = writer.StandardError.ReadToEndAsync();
        var lines = new List<string>();
        var killing = Task.CompletedTask;
        while (writer.StandardOutput.ReadLine() is { } line)
        {
            lines.Add(line);
            if (lines.Count == steps + 1)
                killing = Task.Run(() => kill(writer));
        }
        killing.Wait();
        writer.WaitForExit();
        Assert.True(writer.ExitCode == Killed, complaints.Result);
        return lines;
    }

    /// <summary>
    /// Halts the program at one moment after the other until it is writing a slot, which takes next to no time, and kills it
    /// there.
    /// </summary>
    static void KillInASlot(Process writer, KilledStores[] stores)
    {
        do
        {
            Signal(writer.Id, Continue);
            Thread.Sleep(1);
            Signal(writer.Id, Stop);
        } while (!writer.HasExited && stores.All(pair => pair.CountInterrupted() == 0));
        writer.Kill();
    }

    const int Killed = 128 + 9;
    const int Continue = 18;
    const int Stop = 19;

    [LibraryImport("libc", EntryPoint = "kill")]
    private static partial int Signal(int process, int signal);
}
