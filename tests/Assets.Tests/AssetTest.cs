using System.Text;
using Ambrix.AssetBundles;
using Engine;
using EngineTests;
using Packer;
using Tests;

namespace Assets.Tests;

/// <summary>
/// Base of tests that load assets: on the main thread, out of a content folder of their own that is packed like that of the
/// client. An error in the log that the test has not taken fails it.
/// </summary>
public abstract class AssetTest : EngineTest
{
    protected AssetTest() => AssetSystem.SetResourceSimulation(false);

    private protected TempFolder Folder { get; } = new();

    private protected static PatchManager Patches => PatchManager.Instance;

    public override void Dispose()
    {
        AssetSystem.Dispose();
        Frame.End();
        (Patches._VFS as IDisposable)?.Dispose();
        Patches._VFS = null;
        Patches._localPatchManifest = new();
        ScriptCalls.Caller = ScriptCalls.CallScript;
        Folder.Dispose();
        base.Dispose();
    }

    /// <summary>Writes an asset below the folder in which loads look first.</summary>
    private protected void Write(string path, string text) =>
        Folder.File("content/Assets/Package/" + path, Encoding.UTF8.GetBytes(text));

    /// <summary>Packs what was written, and other folders after it, and starts the asset system on it.</summary>
    private protected void PackAndStart(params string[] more)
    {
        ContentPacker.Pack(Folder["packed"], [Folder["content"], .. more.Select(name => Folder[name])]);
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

/// <summary>An asset for tests, which can refer to another one.</summary>
public sealed class Rock : SettingsAsset
{
    public float weight;
    public Rock? next;

    /// <summary>The text of a file that holds one.</summary>
    public static string Text(float weight, string? next = null) =>
        next is null
            ? $$$"""{"Assets.Tests.Rock":{"weight":{{{weight}}}}}"""
            : $$$"""{"Assets.Tests.Rock":{"weight":{{{weight}}},"next":"{{{next}}}"}}""";
}
