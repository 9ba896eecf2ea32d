using System.Collections.Concurrent;
using Engine;

namespace GroundTests.Files;

/// <summary>Provides generated terrain files. Tests can delay reads to simulate a slow disk.</summary>
sealed class GeneratedTerrainFiles
{
    /// <summary>The number of heights in a row, including the border.</summary>
    public const int RowLength = 16;

    readonly ManualResetEventSlim readsAllowed = new(true);
    readonly ManualResetEventSlim blockedFileReleased = new();
    int startedReads;
    int waitingReads;

    /// <summary>The names of the files that have been read, in this order.</summary>
    public ConcurrentQueue<string> ReadFiles { get; } = [];

    /// <summary>The name of the file whose read blocks until <see cref="ReleaseBlockedFile"/> is called.</summary>
    public string BlockedFile { get; set; } = "";

    public int StartedReads => startedReads;

    /// <summary>
    /// The number of threads that wait to read height files. If both loading threads wait, no earlier read is in progress.
    /// </summary>
    public int WaitingReads => waitingReads;

    /// <summary>Replacement contents by file name. Null simulates a missing file.</summary>
    public Dictionary<string, byte[]?> Replacements { get; } = [];

    /// <summary>
    /// Loads the shader of the generated materials on the main thread, because the loading threads cannot load it.
    /// </summary>
    public static void Prepare() => Shader.Find("Copy");

    public void BlockReads() => readsAllowed.Reset();

    public void ResumeReads() => readsAllowed.Set();

    public void ReleaseBlockedFile() => blockedFileReleased.Set();

    public byte[] Open(string path)
    {
        Interlocked.Increment(ref startedReads);
        string name = Path.GetFileNameWithoutExtension(path);
        bool isHeights = name.EndsWith("_H", StringComparison.Ordinal);
        if (!readsAllowed.IsSet)
        {
            Interlocked.Add(ref waitingReads, isHeights ? 1 : 0);
            readsAllowed.Wait();
            Interlocked.Add(ref waitingReads, isHeights ? -1 : 0);
        }
        if (name == BlockedFile)
            blockedFileReleased.Wait();
        ReadFiles.Enqueue(name);
        if (Replacements.TryGetValue(name, out byte[]? replacement))
            return replacement ?? throw new FileNotFoundException($"no file {name}");
        return isHeights ? CreateHeights(name) : CreateMaterial(name);
    }

    /// <summary>Creates a height file. Each height is the tile's x plus 256 times its z.</summary>
    public static byte[] CreateHeights(string name, int rowLength = RowLength)
    {
        string[] parts = name.Split('_');
        byte[] height = [byte.Parse(parts[2]), byte.Parse(parts[3])];
        return BundleFile.Write([
            ($"RVTRelease/Heightmap/{name}.bytes", [.. Enumerable.Repeat(height, rowLength * rowLength).SelectMany(b => b)]),
        ]);
    }

    public static byte[] CreateMaterial(string name) =>
        BundleFile.Write([($"RVTRelease/Material/{name}.mat", StoredFile.Write(new Material(Shader.Find("Copy")!)))]);
}
