using System.Text;
using Ambrix.AssetBundles;
using Engine;
using EngineTests;
using Packer;
using Tests;

namespace Assets.Tests;

/// <summary>
/// The base class for tests that load assets on the main thread from a separate packed content directory. A logged error that
/// the test has not taken with <c>TakeProblem</c> fails the test.
/// </summary>
public abstract class AssetTest : EngineTest
{
    protected AssetTest() => AssetSystem.SetResourceSimulation(false);

    private protected TempDirectory Folder { get; } = new();

    private protected static PatchManager Patches => PatchManager.Instance;

    public override void Dispose()
    {
        AssetSystem.Dispose();
        Frame.End();
        (Patches._VFS as IDisposable)?.Dispose();
        Patches._VFS = null;
        Patches._localPatchManifest = new();
        ScriptDownloader.CallFunction = ScriptDownloader.CallScript;
        Folder.Dispose();
        base.Dispose();
    }

    /// <summary>Writes an asset to the directory that relative asset paths refer to.</summary>
    private protected void Write(string path, string text) =>
        Folder.WriteFile("content/Assets/Package/" + path, Encoding.UTF8.GetBytes(text));

    /// <summary>
    /// Packs the written assets, then the additional content directories, and starts the asset system with the result.
    /// </summary>
    private protected void PackAndStart(params string[] additionalFolders)
    {
        ContentPacker.Pack(Folder["packed"], [Folder["content"], .. additionalFolders.Select(name => Folder[name])]);
        Patches._VFS = new PackedFile(Folder["packed/hlres"]);
        Patches._localPatchManifest = PatchManifest.Deserialize(File.ReadAllText(Folder["packed/PatchManifest.bytes"]));
        AssetSystem.Initialize("Assets/Package", 3);
    }

    private protected static void RunUntil(Func<bool> condition) =>
        Waiting.Until(
            condition,
            () =>
            {
                AssetSystem.UpdatePoll();
                Frame.Run(0.01);
            }
        );
}

/// <summary>A test asset that can refer to another asset.</summary>
public sealed class Rock : SettingsAsset
{
    public float weight;
    public Rock? next;

    /// <summary>Returns the content of an asset file for a rock.</summary>
    public static string Text(float weight, string? next = null) =>
        next is null
            ? $$$"""{"Assets.Tests.Rock":{"weight":{{{weight}}}}}"""
            : $$$"""{"Assets.Tests.Rock":{"weight":{{{weight}}},"next":"{{{next}}}"}}""";
}
