using System.Text;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using Kaldor;
using Packer;
using PyInjection;
using Tests.Scripts;

namespace Download.Tests;

/// <summary>Tests packages from the packer over the server and the store to the asset system.</summary>
public sealed class PackedPackageTests : DownloadTest
{
    static PatchManager Patches => PatchManager.Instance;

    public override void Dispose()
    {
        // One test claims the main thread for the interpreter's thread.
        MainThread.Claim();
        AssetSystem.Dispose();
        Patches._DlcVFS.Clear();
        Patches._localPatchManifest = new();
        Frame.End();
        base.Dispose();
    }

    [Fact]
    public void AssetsOfAPackageAreFoundOnceItIsInTheStore()
    {
        Write("packages/shore/near/a.txt", "near");
        Write("packages/shore/far/b.txt", "far");
        Write("note.txt", "here");
        Pack();
        AssetSystem.SetResourceSimulation(false);
        AssetSystem.Initialize("Assets/Package", 3);
        Assert.Equal(EAssetLocation.WEB, LocationOf("packages/shore/near"));

        PackageRun package = Package("Label", name: "shore");
        // The second store replaces the first one, as after a new login.
        using var former = new CppVirtualFileSystem(Folder["store"], Folder["store.npk"]);
        package.Downloader.SetFileSystem(former);
        using var store = new CppVirtualFileSystem(Folder["store"], Folder["store.npk"]);
        package.Downloader.SetFileSystem(store);
        package.Wrapper.label = "near";
        package.Start();
        Until(() => package.Ends.Count == 1);
        Assert.Equal((-3, "shore/near.bundle"), (package.Ends[0].Status, Assert.Single(package.Ends[0].Done)));
        AssetOperationHandle handle = AssetSystem.LoadAssetSync("packages/shore/near/a.txt", typeof(TextAsset));
        Assert.Equal("near", ((TextAsset)handle.AssetObject!).text);
        Assert.Equal(EAssetLocation.WEB, LocationOf("packages/shore/far"));
        handle.Release();
        // Assets that are part of the client need no server.
        Assert.Equal([PackageServer.ListPath, "shore/near.bundle"], Server.Requests.Select(asked => asked.Path));
    }

    /// <summary>
    /// Scripts cannot run on background threads. A script that replaces methods of the store must not break the download.
    /// </summary>
    [Fact]
    public void TheBackgroundCallsNoScript() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            Server.AddBundle("bundle", Bytes(1, 1000));
            using var store = new CppVirtualFileSystem(Folder["store"], Folder["store.npk"]);
            using var builtins = PyObject.Import("builtins");
            using PyObject replacement = builtins.Get("print");
            for (int slot = 674; slot <= 681; slot++)
                PyInjectionStation.CacheInjectFunction(slot, replacement);
            PackageRun package = Package();
            package.Downloader.SetFileSystem(store);
            package.Start();
            Until(() => package.Ends.Count == 1);
            PyInjectionStation.Clear();
            Assert.Equal(-3, package.Ends[0].Status);
            Assert.True(store.Contains(PackageServer.Md5(Bytes(1, 1000))));
        });

    [Fact]
    public void FilesKeepTheirNumbersFromVersionToVersion()
    {
        Write("packages/shore/b/1.txt", "1");
        Write("packages/shore/c/1.txt", "1");
        Pack();
        Directory.Delete(Folder["content/Assets/Package/packages/shore/b"], recursive: true);
        Write("packages/shore/a/1.txt", "1");
        Pack();
        var list = PackageList.Read(File.ReadAllText(Folder["packages/shore.json"]));
        Assert.Equal(["", "shore/c.bundle", "shore/a.bundle"], list.files.Select(file => file.path));
        Assert.False(File.Exists(Folder["packages/shore/b.bundle"]));
    }

    static EAssetLocation LocationOf(string bundle) =>
        Patches.GetAssetBundleInfo("Assets/Package/" + bundle, out _, out _, out _);

    void Write(string path, string text) => Folder.File("content/Assets/Package/" + path, Encoding.UTF8.GetBytes(text));

    void Pack()
    {
        ContentPacker.Pack(Folder["packed"], Folder["content"]);
        Patches._localPatchManifest = PatchManifest.Deserialize(File.ReadAllText(Folder["packed/PatchManifest.bytes"]));
        string folder = Folder["packages"];
        Server.Files.Clear();
        foreach (string path in Directory.GetFiles(folder, "*", SearchOption.AllDirectories))
            Server.Add(Path.GetRelativePath(folder, path), File.ReadAllBytes(path));
        Server.ListText = _ => File.ReadAllText(Folder["packages/shore.json"]);
    }
}
