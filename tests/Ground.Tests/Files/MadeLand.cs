using System.Collections.Concurrent;
using Engine;

namespace GroundTests.Files;

/// <summary>Exported files that are made when somebody reads them. Those that a test holds back stay on the disk until it lets them go.</summary>
sealed class MadeLand
{
    /// <summary>The heights of a row, with the border.</summary>
    public const int Row = 16;

    readonly ManualResetEventSlim disk = new(true);
    readonly ManualResetEventSlim stuck = new();
    int begun;
    int waiting;

    /// <summary>The names of the files that have been read, in that order.</summary>
    public ConcurrentQueue<string> Read { get; } = [];

    /// <summary>The file that is not read before <see cref="End"/>.</summary>
    public string Stuck { get; set; } = "";

    /// <summary>How many files somebody reads or has read.</summary>
    public int Begun => begun;

    /// <summary>How many threads that read heights are held back. When both are, none that were read before are still on their way.</summary>
    public int Waiting => waiting;

    /// <summary>What a file has in place of what it should have; null for a file that is missing.</summary>
    public Dictionary<string, byte[]?> Odd { get; } = [];

    /// <summary>Loads what the materials in the files need, which the threads that read those cannot.</summary>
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

    /// <summary>Every height is the piece's x, and 256 times its z.</summary>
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
