using Ambrix.AssetBundles;
using Engine;
using Packer;
using Tests;

namespace Assets.Tests.Loading;

/// <summary>
/// Tests bundles that are not stored locally. The tests replace the scripts that download such bundles from a server.
/// </summary>
public sealed class MissingBundleTests : AssetTest
{
    readonly List<string> requestedBundles = [];
    readonly Dictionary<string, byte[]> bundles = [];
    FileServer? server;
    Action? onTick;
    Action<string>? onStored;

    public MissingBundleTests()
    {
        ScriptDownloader.CallFunction = HandleScriptCall;
        BundleFileLoader.DownloadTimeout = 60;
    }

    public override void Dispose()
    {
        BundleFileLoader.DownloadTimeout = 1;
        DownloadSystem.Dispose();
        server?.Dispose();
        base.Dispose();
    }

    [Theory]
    [InlineData(FileResponse.Complete)]
    [InlineData(FileResponse.Disconnect)]
    public void MissingBundleIsDownloadedAndOpened(FileResponse firstResponse)
    {
        PackWithout("stones");
        server!.Response = firstResponse;
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("stones/a.json", typeof(Rock));
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return handle.IsDone;
        });
        Assert.True(handle.IsOk);
        Assert.Equal(["Assets/Package/stones"], requestedBundles);
    }

    [Fact]
    public void SynchronousLoadWaitsForMissingBundle()
    {
        PackWithout("stones");
        Assert.Equal(1, ((Rock)AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock)).AssetObject!).weight);
    }

    [Fact]
    public void SynchronousLoadTimesOutButLoadContinues()
    {
        PackWithout("stones");
        server!.Response = FileResponse.Stall;
        onTick = () =>
        {
            // The time limit expires when the server has received the request.
            if (!server.Requests.IsEmpty)
                BundleFileLoader.DownloadTimeout = 0;
        };
        TimeoutException error = Assert.Throws<TimeoutException>(() => AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock)));
        Assert.Equal(
            "WaitForAsyncComplete download progress failed ! BundleName : Assets/Package/stones States : CheckDownload",
            error.Message
        );

        // The load continues without blocking a caller, and completes if the bundle arrives after all.
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("stones/a.json", typeof(Rock));
        onTick = () => Assert.Fail("a caller waits for the bundle");
        AssetSystem.UpdatePoll();
        server.Response = FileResponse.Complete;
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server.GetUrl(server.Requests.Single()), "", "", 0, 0);
        file.Stop();
        file.Start();
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return handle.IsOk;
        });
    }

    [Fact]
    public void StalledDownloadsDoNotBlockLocalBundles()
    {
        PackWithout("stones", "b", "c", "d");
        server!.Response = FileResponse.Stall;
        foreach (string folder in new[] { "stones", "b", "c", "d" })
            AssetSystem.LoadAssetAsync($"{folder}/a.json", typeof(Rock));
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("here/a.json", typeof(Rock));
        RunUntil(() => handle.IsOk);
    }

    /// <summary>
    /// A downloaded bundle can be removed, alone or with its whole store, before the loader opens it. It must then be downloaded
    /// again.
    /// </summary>
    [Fact]
    public void BundleRemovedAfterDownloadIsDownloadedAgain()
    {
        PackWithout("stones");
        bool isRemoved = false;
        onStored = hash => isRemoved = isRemoved || Patches._VFS!.RemoveFile(hash);
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("stones/a.json", typeof(Rock));
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return handle.IsOk;
        });
        Assert.Equal(2, requestedBundles.Count);
    }

    /// <summary>Tests a store whose files were replaced by another client while this client has them open.</summary>
    [Fact]
    public void ReplacedStoreDoesNotOpenWrongBundle()
    {
        PackWithout();
        Write("here/b.json", Rock.Text(2));
        ContentPacker.Pack(Folder["other"], Folder["content"]);
        bundles.Add(HashOf("here"), Patches._VFS!.TryReadFile(HashOf("here"))!);
        foreach (string extension in new[] { "", ".npk" })
            File.Move(Folder["other/hlres" + extension], Folder["packed/hlres" + extension], overwrite: true);
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("here/a.json", typeof(Rock));
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return handle.IsOk;
        });
        Assert.Single(requestedBundles);
    }

    /// <summary>
    /// Loading an asset only by its name, as for sounds, returns null until the bundle has been downloaded, and does not block
    /// the game.
    /// </summary>
    [Fact]
    public void LoadByNameDoesNotWaitForDownload()
    {
        PackWithout("stones");
        onTick = () => Assert.Fail("a caller waits for the bundle");
        Assert.Null(Resources.Load<Rock>("stones/a.json"));
        Assert.True(Resources.IsDownloading("stones/a.json"));
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return Resources.Load<Rock>("stones/a.json") is not null;
        });
        Assert.False(Resources.IsDownloading("stones/a.json"));
    }

    /// <summary>
    /// An asset is not available before the bundles of its dependencies, even if its own bundle is already open, because the
    /// asset is created only once.
    /// </summary>
    [Fact]
    public void AssetIsUnavailableUntilDependenciesAreDownloaded()
    {
        Write("rocks/a.json", Rock.Text(2, "Assets/Package/stones/a.json"));
        PackWithout("stones");
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("rocks/a.json", typeof(Rock));
        RunUntil(AssetSystem.TryGetLoader("Assets/Package/rocks")!.IsDone);
        Assert.Null(Resources.Load<Rock>("rocks/a.json"));
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return handle.IsDone;
        });
        Assert.True(((Rock)handle.AssetObject!).next.Exists());
    }

    /// <summary>
    /// The first scene must be downloaded, the second is stored locally. Before the download ends, the first load can be
    /// released, requested again or both, or the second load can be released.
    /// </summary>
    [Theory]
    [InlineData("", "second")]
    [InlineData("release", "second")]
    [InlineData("request again", "first")]
    [InlineData("release, request again", "first")]
    [InlineData("cancel the second", "first")]
    public void LastRequestedSceneStaysOpen(string action, string expectedScene)
    {
        const string Empty = """{"objects":[]}""";
        Write("one/scenes/first.json", Empty);
        Write("here/scenes/second.json", Empty);
        PackWithout("one/scenes");
        server!.Response = FileResponse.Stall;
        int completedCount = 0;
        AssetOperationHandle first = AssetSystem.LoadSceneAsync("one/scenes/first.json", add: false);
        first.Completed += _ => completedCount++;
        AssetOperationHandle second = AssetSystem.LoadSceneAsync("here/scenes/second.json", add: false);
        if (action == "cancel the second")
        {
            // The next frame could open it.
            Waiting.Until(
                () => second.States == EAssetStates.Checking,
                () =>
                {
                    Frame.Run(0.01);
                    AssetSystem.UpdatePoll();
                }
            );
            second.Release();
        }
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return (second.IsOk || !second.IsValid) && !server.Requests.IsEmpty;
        });
        if (action.Contains("release"))
            first.Release();
        if (action.Contains("again"))
            Assert.Same(first, AssetSystem.LoadSceneAsync("one/scenes/first.json", add: false));
        server.Response = FileResponse.Complete;
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server.GetUrl(server.Requests.First()), "", "", 0, 0);
        file.Stop();
        file.Start();
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return completedCount > 0;
        });
        Assert.Equal((expectedScene, 1), (SceneManager.activeScene.name, completedCount));
        Assert.Equal(expectedScene == "first", first.IsOk);
    }

    /// <summary>
    /// A patch arrives before or after the bundle that a load waits for. The new version of the asset refers to another bundle,
    /// or the asset no longer exists.
    /// </summary>
    [Theory]
    [InlineData(false, false)]
    [InlineData(false, true)]
    [InlineData(true, false)]
    [InlineData(true, true)]
    public void PatchDuringLoadDoesNotBlockIt(bool isDownloaded, bool isAssetRemoved)
    {
        const string Stones = "Assets/Package/stones";
        Write("moss/a.json", Rock.Text(3));
        Write("stones/a.json", Rock.Text(2, "Assets/Package/moss/a.json"));
        ContentPacker.Pack(Folder["patch"], Folder["content"]);
        var patch = PatchManifest.Deserialize(File.ReadAllText(Folder["patch/PatchManifest.bytes"]));
        string hash = patch.FindBundle(Stones)!.Hash;
        using (var store = new PackedFile(Folder["patch/hlres"]))
            bundles.Add(hash, store.TryReadFile(hash)!);

        PackWithout("stones");
        string previousHash = Patches._localPatchManifest.FindBundle(Stones)!.Hash;
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("stones/a.json", typeof(Rock));
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return isDownloaded ? Patches._VFS!.Contains(previousHash) : requestedBundles.Count > 0;
        });

        Patches._localPatchManifest = isAssetRemoved ? new() : patch;
        RunUntil(() =>
        {
            DownloadSystem.Update();
            return handle.IsDone;
        });
        Assert.Equal(isAssetRemoved ? null : 3, (handle.AssetObject as Rock)?.next?.weight);
    }

    /// <summary>
    /// Packs a rock in each directory and one in "here". Only the server has the bundles of the given directories.
    /// </summary>
    void PackWithout(params string[] folders)
    {
        foreach (string folder in folders.Append("here"))
            Write($"{folder}/a.json", Rock.Text(1));
        PackAndStart();
        foreach (string folder in folders)
        {
            string hash = HashOf(folder);
            bundles[hash] = Patches._VFS!.TryReadFile(hash)!;
            Patches._VFS!.RemoveFile(hash);
        }
        server = new(hash => bundles[hash]);
    }

    static string HashOf(string folder) => Patches._localPatchManifest.FindBundle("Assets/Package/" + folder)!.Hash;

    /// <summary>Handles the calls to the game's scripts, which download missing bundles.</summary>
    void HandleScriptCall(string module, string function, object[] arguments)
    {
        Assert.Equal("vosk_dlc", module);
        if (function == "DownloaderTick")
        {
            DownloadSystem.Update();
            onTick?.Invoke();
            return;
        }
        requestedBundles.Add((string)arguments[0]);
        string hash = Patches._localPatchManifest.FindBundle((string)arguments[0])!.Hash;
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server!.GetUrl(hash), Folder[hash], hash, 0, 60);
        file.AddFinishCb(
            (number, path, name) =>
            {
                DownloadSystem.RemoveDownloadFile(number);
                Patches._VFS!.AddFile(name, path);
                onStored?.Invoke(name);
            }
        );
        file.AddFailCb(number =>
        {
            server.Response = FileResponse.Complete;
            file.Stop();
            DownloadSystem.RetryDownloadFile(number);
        });
    }
}
