using System.Collections.Concurrent;
using Engine;

namespace GroundTests.Files;

/// <summary>Provides generated terrain files. Tests can delay reads to simulate a slow disk.</summary>
sealed class MadeLand
{
    /// <summary>The number of heights in a row, including the border.</summary>
    public const int Row = 16;

    readonly ManualResetEventSlim disk = new(true);
    readonly ManualResetEventSlim stuck = new();
    int begun;
    int waiting;

    /// <summary>The names of the files that have been read, in this order.</summary>
    public ConcurrentQueue<string> Read { get; } = [];

    /// <summary>The name of the file whose read blocks until <see cref="End"/> is called.</summary>
    public string Stuck { get; set; } = "";

    /// <summary>The number of reads that have started.</summary>
    public int Begun => begun;

    /// <summary>
    /// The number of threads that wait to read height files. If both threads wait, no earlier read is in progress.
    /// </summary>
    public int Waiting => waiting;

    /// <summary>Replacement contents by file name. Null simulates a missing file.</summary>
    public Dictionary<string, byte[]?> Odd { get; } = [];

    /// <summary>
    /// Loads the shader of the generated materials on the main thread, because the loading threads cannot load it.
    /// </summary>
    public static void Prepare() => Shader.Find("Copy");

    public void HoldBack() => disk.Reset();

    public void LetGo() => disk.Set();

    public void End() => stuck.Set();

    public byte[] Open(string path)
    {
        Interlocked.Increment(ref begun);
        string name = Path.GetFileNameWithoutExtension(path);
        bool isHeights = name.EndsWith("_H", StringComparison.Ordinal);
        if (!disk.IsSet)
        {
            Interlocked.Add(ref waiting, isHeights ? 1 : 0);
            disk.Wait();
            Interlocked.Add(ref waiting, isHeights ? -1 : 0);
        }
        if (name == Stuck)
            stuck.Wait();
        Read.Enqueue(name);
        if (Odd.TryGetValue(name, out byte[]? odd))
            return odd ?? throw new FileNotFoundException($"no file {name}");
        return isHeights ? Heights(name) : Material(name);
    }

    /// <summary>Creates a height file. Each height is the tile's x plus 256 times its z.</summary>
    public static byte[] Heights(string name, int row = Row)
    {
        string[] parts = name.Split('_');
        byte[] piece = [byte.Parse(parts[2]), byte.Parse(parts[3])];
        return BundleFile.Write([
            ($"RVTRelease/Heightmap/{name}.bytes", [.. Enumerable.Repeat(piece, row * row).SelectMany(b => b)]),
        ]);
    }

    public static byte[] Material(string name) =>
        BundleFile.Write([($"RVTRelease/Material/{name}.mat", StoredFile.Write(new Material(Shader.Find("Copy")!)))]);
}
