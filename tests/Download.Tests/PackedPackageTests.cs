/*
 * Packs small content trees, offers the result on the test server and checks what the asset
 * system, the store and the server's request log show afterwards. WriteContent places source files
 * in the work directory, and Pack turns them into bundles, loads the new patch manifest and
 * refills the server, so both must run before a test creates its download. The patch manifest, the
 * asset system and the claimed main thread are static state shared by the tests, which Dispose
 * resets.
 */
using System.Text;
using Ambrix.AssetBundles;
using Engine;
using Interpreter.Binding;
using Kaldor;
using Packer;
using PyInjection;
using Tests.Scripts;

namespace Download.Tests;

/// <summary>Tests the complete path of a package: from the packer through the server and the store to the asset system.</summary>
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
    public void PackageAssetsAreFoundAfterDownload()
    {
        WriteContent("packages/shore/near/a.txt", "near");
        WriteContent("packages/shore/far/b.txt", "far");
        WriteContent("note.txt", "here");
        Pack();
        AssetSystem.SetResourceSimulation(false);
        AssetSystem.Initialize("Assets/Package", 3);
        // The manifest loaded by Pack already lists the bundle, so it has a location before
        // anything is downloaded.
        Assert.Equal(EAssetLocation.WEB, GetLocation("packages/shore/near"));

        PackageDownload package = CreatePackage("Label", name: "shore");
        // The second store replaces the first one, as after a new login.
        using var previousStore = new CppVirtualFileSystem(WorkDirectory["store"], WorkDirectory["store.npk"]);
        package.Downloader.SetFileSystem(previousStore);
        using var store = new CppVirtualFileSystem(WorkDirectory["store"], WorkDirectory["store.npk"]);
        package.Downloader.SetFileSystem(store);
        package.Wrapper.label = "near";
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        Assert.Equal((-3, "shore/near.bundle"), (package.BatchResults[0].Status, Assert.Single(package.BatchResults[0].Done)));
        AssetOperationHandle handle = AssetSystem.LoadAssetSync("packages/shore/near/a.txt", typeof(TextAsset));
        Assert.Equal("near", ((TextAsset)handle.AssetObject!).text);
        // Only the label "near" was requested, so "far" must still be on the server. The request
        // list below confirms it: the package list and one bundle.
        Assert.Equal(EAssetLocation.WEB, GetLocation("packages/shore/far"));
        handle.Release();
        // Assets that are part of the client need no server.
        Assert.Equal([PackageServer.ListPath, "shore/near.bundle"], Server.Requests.Select(request => request.Path));
    }

    /// <summary>
    /// Scripts cannot run on background threads. A script that replaces methods of the store must not break the download.
    /// </summary>
    [Fact]
    public void BackgroundDownloadDoesNotCallScripts() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            Server.AddBundle("bundle", GetRandomBytes(1, 1000));
            using var store = new CppVirtualFileSystem(WorkDirectory["store"], WorkDirectory["store.npk"]);
            using var builtins = PyObject.Import("builtins");
            using PyObject replacement = builtins.Get("print");
            // Both bounds are inclusive, so eight slots get the same Python function. A download
            // thread that reached one of them would enter the interpreter.
            for (int slot = 674; slot <= 681; slot++)
                PyInjectionStation.CacheInjectFunction(slot, replacement);
            PackageDownload package = CreatePackage();
            package.Downloader.SetFileSystem(store);
            package.Start();
            WaitUntil(() => package.BatchResults.Count == 1);
            // The replacements must be gone before the assertions, because Contains is called on
            // the same store and has to run its own code.
            PyInjectionStation.Clear();
            Assert.Equal(-3, package.BatchResults[0].Status);
            // The store is asked by the MD5 hash of the content. Equal arguments to GetRandomBytes
            // must give equal bytes for this to match the bundle added above.
            Assert.True(store.Contains(PackageServer.Md5(GetRandomBytes(1, 1000))));
        });

    [Fact]
    public void FilesKeepTheirIndicesBetweenVersions()
    {
        WriteContent("packages/shore/b/1.txt", "1");
        WriteContent("packages/shore/c/1.txt", "1");
        Pack();
        // The second Pack works in the same directories, so it meets the list of the first one.
        Directory.Delete(WorkDirectory["content/Assets/Package/packages/shore/b"], recursive: true);
        WriteContent("packages/shore/a/1.txt", "1");
        Pack();
        var list = PackageList.Read(File.ReadAllText(WorkDirectory["packages/shore.json"]));
        // The deleted b leaves an empty path at index 0, c stays at index 1, and the new a is
        // appended at index 2 although it sorts first.
        Assert.Equal(["", "shore/c.bundle", "shore/a.bundle"], list.files.Select(file => file.path));
        Assert.False(File.Exists(WorkDirectory["packages/shore/b.bundle"]));
    }

    static EAssetLocation GetLocation(string bundle) =>
        Patches.GetAssetBundleInfo("Assets/Package/" + bundle, out _, out _, out _);

    void WriteContent(string path, string text) =>
        WorkDirectory.WriteFile("content/Assets/Package/" + path, Encoding.UTF8.GetBytes(text));

    void Pack()
    {
        ContentPacker.Pack(WorkDirectory["packed"], WorkDirectory["content"]);
        Patches._localPatchManifest = PatchManifest.Deserialize(File.ReadAllText(WorkDirectory["packed/PatchManifest.bytes"]));
        string directory = WorkDirectory["packages"];
        // Without clearing, bundles of an earlier Pack would still be served after they vanished
        // from the directory.
        Server.Files.Clear();
        foreach (string path in Directory.GetFiles(directory, "*", SearchOption.AllDirectories))
            Server.Add(Path.GetRelativePath(directory, path), File.ReadAllBytes(path));
        // Replaces the list that the server would generate with the packed one. The name is fixed,
        // so content for the server has to lie under packages/shore.
        Server.TransformList = _ => File.ReadAllText(WorkDirectory["packages/shore.json"]);
    }
}
