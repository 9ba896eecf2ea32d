using System.Text;
using Ambrix.AssetBundles;
using Engine;
using Packer;
using Tests;

namespace GameTests;

/// <summary>Packs files with one bundle per folder and loads them through the asset system, as the client does.</summary>
sealed class PackedAssets : IDisposable
{
    readonly TempDirectory folder = new();

    /// <param name="files">The paths and texts of the files.</param>
    internal PackedAssets(params IEnumerable<(string Path, string Text)> files)
        : this(files.Select(file => (file.Path, Encoding.UTF8.GetBytes(file.Text)))) { }

    /// <param name="files">The paths and contents of the files.</param>
    internal PackedAssets(params IEnumerable<(string Path, byte[] Content)> files)
    {
        foreach (var (path, content) in files)
            folder.WriteFile("content/" + path, content);
        string packed = folder["packed"];
        ContentPacker.Pack(packed, folder["content"]);
        PatchManager.Instance._VFS = new PackedFile(Path.Combine(packed, "hlres"));
        PatchManager.Instance._localPatchManifest = PatchManifest.Deserialize(
            File.ReadAllText(Path.Combine(packed, "PatchManifest.bytes"))
        );
        AssetSystem.SetResourceSimulation(false);
        AssetSystem.Initialize("Assets/Package", 8);
    }

    public void Dispose()
    {
        MainThread.Claim();
        AssetSystem.Dispose();
        (PatchManager.Instance._VFS as IDisposable)?.Dispose();
        (PatchManager.Instance._VFS, PatchManager.Instance._localPatchManifest) = (null, new());
        folder.Dispose();
    }

    /// <summary>Runs frames without game time, and updates loads, until the condition is true.</summary>
    internal static void RunUntil(Func<bool> condition, Action? onFrame = null) =>
        Waiting.Until(
            condition,
            () =>
            {
                onFrame?.Invoke();
                AssetSystem.UpdatePoll();
                Frame.Run(0.0);
            }
        );
}
