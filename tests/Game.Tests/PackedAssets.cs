using Ambrix.AssetBundles;
using Engine;
using Packer;

namespace GameTests;

/// <summary>Assets of a test's own, packed and opened as the client has them.</summary>
public sealed class PackedAssets : IDisposable
{
    readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("packed-");

    /// <param name="files">Paths below the content folder, with what the files hold; null for that of the client's own.</param>
    public PackedAssets(params (string Path, byte[]? Content)[] files)
    {
        foreach (var (path, content) in files)
        {
            string file = Path.Combine(folder.FullName, "content", path);
            Directory.CreateDirectory(Path.GetDirectoryName(file)!);
            File.WriteAllBytes(file, content ?? ContentFolder.ReadBytes(path));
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
        MainThread.Claim();
        AssetSystem.Dispose();
        (PatchManager.Instance._VFS as IDisposable)?.Dispose();
        (PatchManager.Instance._VFS, PatchManager.Instance._localPatchManifest) = (null, new());
        folder.Delete(recursive: true);
    }
}
