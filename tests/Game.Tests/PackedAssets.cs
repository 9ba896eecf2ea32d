using System.Diagnostics;
using Ambrix.AssetBundles;
using Engine;
using Packer;

namespace GameTests;

/// <summary>Files that a test has packed and then loads like the client, one bundle for each folder.</summary>
sealed class PackedAssets : IDisposable
{
    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("packed-");

    /// <param name="files">Their paths and texts.</param>
    internal PackedAssets(params IEnumerable<(string Path, string Text)> files)
    {
        foreach (var (path, text) in files)
        {
            string file = Path.Combine(folder.FullName, "content", path);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllText(file, text);
        }
        string packed = folder.CreateSubdirectory("packed").FullName;
        ContentPacker.Pack(packed, Path.Combine(folder.FullName, "content"));
        PatchManager.Instance._VFS = new PackedFile(Path.Combine(packed, "hlres"));
        PatchManager.Instance._localPatchManifest = PatchManifest.Deserialize(
            File.ReadAllText(Path.Combine(packed, "PatchManifest.bytes"))
        );
        AssetSystem.SetResourceSimulation(false);
        AssetSystem.Initialize("Assets/Package", 8);
    }

    public void Dispose()
    {
        AssetSystem.Dispose();
        (PatchManager.Instance._VFS as IDisposable)?.Dispose();
        (PatchManager.Instance._VFS, PatchManager.Instance._localPatchManifest) = (null, new());
        folder.Delete(recursive: true);
    }

    /// <summary>Runs frames of no length, with their loads, until something has happened.</summary>
    internal static void RunUntil(Func<bool> condition, Action? everyFrame = null)
    {
        for (long start = Stopwatch.GetTimestamp(); !condition(); Thread.Sleep(1))
        {
            Assert.True(Stopwatch.GetElapsedTime(start).TotalSeconds < 60, "nothing happened for 60 s");
            everyFrame?.Invoke();
            AssetSystem.UpdatePoll();
            Frame.Run(0.0);
        }
    }
}
