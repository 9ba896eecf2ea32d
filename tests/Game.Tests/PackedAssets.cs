using System.Text;
using Ambrix.AssetBundles;
using Engine;
using Packer;
using Tests;

namespace GameTests;

/// <summary>Files that a test has packed and then loads like the client, one bundle for each folder.</summary>
sealed class PackedAssets : IDisposable
{
    readonly TempFolder folder = new();

    /// <param name="files">Their paths and texts.</param>
    internal PackedAssets(params IEnumerable<(string Path, string Text)> files)
        : this(files.Select(file => (file.Path, Encoding.UTF8.GetBytes(file.Text)))) { }

    /// <param name="files">Their paths and contents.</param>
    internal PackedAssets(params IEnumerable<(string Path, byte[] Content)> files)
    {
        foreach (var (path, content) in files)
            folder.File("content/" + path, content);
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

    /// <summary>Runs frames of no length, with their loads, until something has happened.</summary>
    internal static void RunUntil(Func<bool> condition, Action? everyFrame = null) =>
        Waiting.Until(
            condition,
            () =>
            {
                everyFrame?.Invoke();
                AssetSystem.UpdatePoll();
                Frame.Run(0.0);
            }
        );
}
