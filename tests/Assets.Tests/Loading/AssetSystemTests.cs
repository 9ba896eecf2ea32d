/*
 * Drives the static asset system as scripts would. A test writes source files, lets PackAndStart
 * bundle them and start the system, then loads through handles and checks which objects, loaders
 * and logged problems remain. Handles count references: Release lowers the count, UpdatePoll
 * invalidates a handle without references, and UnloadUnusedAssets then destroys what nothing uses.
 * Objects that code still references stay loaded as well, so some tests load in methods that are
 * not inlined and call GC.Collect before they check.
 */
using System.Runtime.CompilerServices;
using System.Text;
using Ambrix.AssetBundles;
using Engine;
using Packer;
using Tests;
using VoskEngine;

namespace Assets.Tests.Loading;

public sealed class AssetSystemTests : AssetTest
{
    [Fact]
    public void AssetLoadsWithDependenciesAndUnloadsWhenReleased()
    {
        // Pebble refers to peak and peak to grain, each in a folder of its own. One load therefore
        // needs three bundles, which is the loader count expected below.
        Write("stones/pebble.json", Rock.Text(1, "Assets/Package/mountains/peak.json"));
        Write("mountains/peak.json", Rock.Text(9, "Assets/Package/sand/grain"));
        Write("sand/grain.json", Rock.Text(0.1f));
        PackAndStart();

        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("stones/pebble.json", typeof(Rock));
        // The same path and type share one handle, and each call adds a reference, so two releases
        // are needed later.
        Assert.Same(handle, AssetSystem.LoadAssetAsync("stones/pebble.json", typeof(Rock)));
        AssetOperationHandle? completed = null;
        handle.Completed += done => completed = done;
        RunUntil(() => handle.IsDone);
        Assert.Same(handle, completed);
        Assert.True(handle.IsOk);
        var pebble = (Rock)handle.AssetObject!;
        Assert.Equal(0.1f, pebble.next!.next!.weight);
        Assert.Equal(3, AssetSystem.GetLoaderCount());

        // The first release lowers the count from 2 to 1, so neither the poll nor the unloading
        // may touch the asset.
        handle.Release();
        AssetSystem.UpdatePoll();
        AssetSystem.UnloadUnusedAssets();
        Assert.Equal((true, true), (handle.IsValid, pebble.Exists()));

        handle.Release();
        // At a count of 0 the poll invalidates the handle, but the object itself lives until
        // UnloadUnusedAssets runs.
        AssetSystem.UpdatePoll();
        Assert.False(handle.IsValid);
        Assert.True(pebble.Exists());
        AssetSystem.UnloadUnusedAssets();
        Assert.False(pebble.Exists());
        Assert.Equal(0, AssetSystem.GetLoaderCount());

        // A handle that is no longer valid returns null and logs a problem. A further release is
        // ignored, a waiting coroutine ends, and only subscribing throws.
        Assert.Null(handle.AssetObject);
        Assert.StartsWith("资源加载异常，已经失效 Assets/Package/stones/pebble.json, 0", TakeProblem());
        handle.Release();
        Assert.False(handle.MoveNext(), "a coroutine would wait forever");
        Assert.Throws<InvalidOperationException>(() => handle.Completed += _ => { });
    }

    [Fact]
    public void SynchronousLoadReturnsRequestedTypeOrFails()
    {
        Write("stones/a.json", Rock.Text(1));
        Write("stones/b.json", Rock.Text(2));
        Write("stones/lamp.json", """{"name":"lamp"}""");
        Write("scenes/town.json", """{"objects":[{"name":"well"}]}""");
        PackAndStart();

        AssetOperationHandle rock = AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock));
        Assert.Equal(1, ((Rock)rock.AssetObject!).weight);
        // The same file can also be loaded as text, which gives its JSON source instead of a Rock.
        Assert.Contains("weight", ((TextAsset)AssetSystem.LoadAssetSync("stones/a.json", typeof(TextAsset)).AssetObject!).text);
        Assert.IsType<SceneObject>(AssetSystem.LoadAssetSyncWithObj("stones/lamp.json", typeof(SceneObject), true));

        AssetOperationHandle allRocks = AssetSystem.LoadAllAssetsAsync("stones/a.json", typeof(Rock));
        allRocks.WaitForAsyncComplete();
        // Loading all assets covers the bundle of the given path but keeps only the requested
        // type: both rocks are returned, while the lamp beside them is left out.
        Assert.Equal([1, 2], allRocks.AllAssets!.Select(asset => ((Rock)asset).weight));
        // AssetObject is the asset at the given path, and it is the same instance that the single
        // load returned.
        Assert.Same(rock.AssetObject, allRocks.AssetObject);

        // A wrong type finishes the load as failed, and the message names both types.
        AssetOperationHandle mismatched = AssetSystem.LoadAssetSync("stones/a.json", typeof(SceneObject));
        Assert.Equal((true, false, null), (mismatched.IsDone, mismatched.IsOk, mismatched.AssetObject));
        Assert.Equal(
            "Failed to load asset : a from bundle : Assets/Package/stones. It is a Rock, not a SceneObject",
            TakeProblem()
        );
        // Rock comes again after SceneObject, so a load that has failed before must fail afresh
        // with the same single message.
        foreach (Type type in (Type[])[typeof(Rock), typeof(SceneObject), typeof(Rock)])
        {
            AssetSystem.LoadAssetSync("scenes/town.json", type).Release();
            Assert.Equal(
                ["Failed to load asset : town from bundle : Assets/Package/scenes. It is a scene, which LoadSceneAsync loads"],
                TakeProblems()
            );
            // The poll removes the released load, so that the next round cannot reuse it.
            AssetSystem.UpdatePoll();
        }
        Assert.Equal(EAssetStates.Fail, AssetSystem.LoadAssetSync("unknown", typeof(Rock)).States);
        Assert.Equal("Not found asset path in patch manifest : unknown", TakeProblem());
    }

    [Fact]
    public void PackerAcceptsByteOrderMarkAndIgnoresEditorLocks()
    {
        // The byte order mark precedes the JSON and must be skipped before parsing.
        Write("stones/a.json", "\uFEFF" + Rock.Text(1));
        // The link ends in .json but points to nothing, so packing would fail if it tried to read
        // it.
        File.CreateSymbolicLink(Folder["content/Assets/Package/stones/.#a.json"], "user@host");
        PackAndStart();
        Assert.Equal(1, ((Rock)AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock)).AssetObject!).weight);
    }

    /// <summary>
    /// One asset of a bundle stays loaded while another asset and its dependencies are loaded, released and loaded again.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void DependenciesStayLoadedWhileBundleIsInUse(bool all)
    {
        Write("stones/pebble.json", Rock.Text(1));
        Write("stones/boulder.json", Rock.Text(2, "Assets/Package/mountains/peak.json"));
        Write("mountains/peak.json", Rock.Text(9, "Assets/Package/sand/grain.json"));
        Write("mountains/hill.json", Rock.Text(8));
        Write("sand/grain.json", Rock.Text(0.1f));
        PackAndStart();
        PatchAsset pebble = Patches._localPatchManifest.Assets["Assets/Package/stones/pebble.json"];
        // Pebble itself refers to nothing. The two entries come from boulder in the same bundle,
        // which needs mountains and, through peak, sand.
        Assert.Equal(2, pebble.DependIDs.Length);
        // Other packers record only the direct dependencies of the asset itself.
        pebble.DependIDs = [];

        // Both ways of loading pebble have to keep its bundle in use, so the test runs with each.
        AssetOperationHandle pebbleHandle = all
            ? AssetSystem.LoadAllAssetsAsync("stones/pebble.json", typeof(Rock))
            : AssetSystem.LoadAssetSync("stones/pebble.json", typeof(Rock));
        pebbleHandle.WaitForAsyncComplete();
        for (int iteration = 0; iteration < 2; iteration++)
        {
            AssetOperationHandle boulder = AssetSystem.LoadAssetSync("stones/boulder.json", typeof(Rock));
            // Grain is reached through two references. In the second round it must exist again,
            // although boulder was released and unused assets were unloaded in between.
            Assert.True(((Rock)boulder.AssetObject!).next!.next.Exists());
            boulder.Release();
            AssetSystem.UpdatePoll();
            AssetSystem.UnloadUnusedAssets();
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void KeptAssetStaysLoadedWhileReferenced(bool isKept)
    {
        Write("stones/pebble.json", Rock.Text(1, "Assets/Package/mountains/peak.json"));
        Write("mountains/peak.json", Rock.Text(9));
        PackAndStart();
        // The peak is referenced only inside this call. After it returns, a collection can free
        // the peak, and the last loader must go.
        KeepDependencyOnly(isKept);
        GC.Collect();
        AssetSystem.UnloadUnusedAssets();
        Assert.Equal(0, AssetSystem.GetLoaderCount());

        // Without inlining, the local reference to the peak ends with this method and cannot
        // linger in the frame of the test.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static void KeepDependencyOnly(bool isKept)
        {
            Rock peak = LoadPebbleAndReturnPeak(isKept);
            // Pebble is unreachable by now and peak is not, so the bundle of pebble is unloaded
            // while that of peak stays.
            GC.Collect();
            AssetSystem.UnloadUnusedAssets();
            Assert.True(peak.Exists());
            Assert.Equal(["Assets/Package/mountains"], AssetSystem.GetAllLoaders().Select(loader => loader.BundleName));
        }

        // Pebble must live only in this frame, or the caller could not collect it while holding on
        // to peak.
        [MethodImpl(MethodImplOptions.NoInlining)]
        static Rock LoadPebbleAndReturnPeak(bool isKept)
        {
            Rock pebble = isKept ? LoadAndKeepPebble() : Resources.Load<Rock>("stones/pebble")!;
            // Neither normal nor forced unloading may destroy pebble or peak while this method
            // still references pebble.
            AssetSystem.UnloadUnusedAssets();
            AssetSystem.ForceUnloadAllAssets();
            AssetSystem.UnloadUnusedAssets();
            Assert.True(pebble.next.Exists());
            return pebble.next;
        }

        static Rock LoadAndKeepPebble()
        {
            AssetOperationHandle handle = AssetSystem.LoadAssetSync("stones/pebble.json", typeof(Rock));
            // KeepAsset is called while the handle is valid. After the release, only the reference
            // to the returned object keeps the asset loaded.
            var pebble = (Rock)handle.KeepAsset()!;
            handle.Release();
            AssetSystem.UpdatePoll();
            return pebble;
        }
    }

    /// <summary>
    /// Scripts may unload all assets while other code still keeps its dictionary of loaded assets. Loading an asset again with
    /// this dictionary must work.
    /// </summary>
    [Fact]
    public void AssetReloadsAfterForcedUnload()
    {
        Write("stones/a.json", Rock.Text(1));
        PackAndStart();
        Dictionary<string, AssetOperationHandle> loads = [];
        int loadedCount = 0;
        for (int iteration = 1; iteration <= 2; iteration++)
        {
            // A destroyed asset adds 100 instead of 1, so the count jumps past the awaited number
            // and the wait cannot succeed by mistake.
            loads.Load("stones/a.json", typeof(Rock), load => loadedCount += load.AssetObject.Exists() ? 1 : 100);
            RunUntil(() => loadedCount == iteration);
            // This invalidates the handle that the dictionary still holds, so the next Load with
            // the same key has to start a new one.
            AssetSystem.ForceUnloadAllAssets();
            AssetSystem.UnloadUnusedAssets();
        }
        // ReleaseAll follows before any update, so this load never gets to report its result.
        loads.Load("stones/a.json", typeof(Rock), _ => Assert.Fail("the callback of a released load was called"));
        AssetOperationHandle last = loads["stones/a.json"];
        loads.ReleaseAll();
        // The updates run until the handle is invalid, which gives a callback called by mistake
        // the time to show up.
        RunUntil(() => !last.IsValid);
        Assert.Empty(loads);
    }

    /// <summary>
    /// The dependencies of a bundle must stay loaded while the bundle is in use. Otherwise, the next load could return an asset
    /// whose dependency is destroyed.
    /// </summary>
    [Fact]
    public void BundleInUseKeepsItsDependencies()
    {
        Write("stones/pebble.json", Rock.Text(1, "Assets/Package/mountains/peak.json"));
        Write("stones/a.txt", "a");
        Write("stones/b.txt", "b");
        Write("mountains/peak.json", Rock.Text(9));
        PackAndStart();
        // Loads a first text and drops it at once, so that the bundle has been used before the
        // load under test.
        FindAndDiscardText();
        AssetOperationHandle handle = AssetSystem.LoadAssetSync("stones/b.txt", typeof(TextAsset));
        var text = handle.AssetObject;
        handle.Release();
        AssetSystem.UpdatePoll();
        GC.Collect();
        AssetSystem.UnloadUnusedAssets();
        // The loaders are those of stones and mountains. The text refers to nothing, but pebble
        // lies in the same bundle and needs peak.
        Assert.Equal(2, AssetSystem.GetLoaderCount());
        // Keeps the text reachable up to here. Otherwise the collection above could already take
        // it, and its bundle with it.
        GC.KeepAlive(text);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static void FindAndDiscardText() => Assert.True(Resources.Load<TextAsset>("stones/a").Exists());
    }

    [Fact]
    public void ReleasedHandleDoesNotKeepAssetInMemory()
    {
        Write("stones/a.json", Rock.Text(1));
        PackAndStart();
        // The asset is loaded twice, by Resources.Load and through a handle, and only the handle
        // leaves the method.
        AssetOperationHandle handle = FindAndLoad();
        handle.Release();
        AssetSystem.UpdatePoll();
        GC.Collect();
        AssetSystem.UnloadUnusedAssets();
        Assert.Equal(0, AssetSystem.GetLoaderCount());
        // The handle stays reachable during the collection, so a count of 0 shows that it gave up
        // its reference to the asset when it was released.
        GC.KeepAlive(handle);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static AssetOperationHandle FindAndLoad()
        {
            Assert.True(Resources.Load<Rock>("stones/a").Exists());
            return AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock));
        }
    }

    [Fact]
    public void ExtraReleaseDoesNotAffectNextLoad()
    {
        Write("stones/a.json", Rock.Text(1));
        PackAndStart();
        AssetOperationHandle handle = AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock));
        handle.Release();
        // The count must stop at 0. If it went from 1 to 0 to -1, the next load would only bring
        // it back to 0, and the poll would remove an asset in use.
        handle.Release();
        AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock));
        AssetSystem.UpdatePoll();
        Assert.True(handle.IsValid);
    }

    [Fact]
    public void ConcurrentBundleLoadsAreLimited()
    {
        // Each folder becomes a bundle of its own, so the five assets need five loaders.
        for (int i = 0; i < 5; i++)
            Write($"folder{i}/a.json", Rock.Text(i));
        PackAndStart();
        var handles = Enumerable.Range(0, 5).Select(i => AssetSystem.LoadAssetAsync($"folder{i}/a.json", typeof(Rock))).ToList();
        AssetSystem.UpdateLoader();
        // One pass starts three loaders and leaves two waiting. The wait below shows that these
        // get their turn once others are done.
        Assert.Equal(
            [true, true, true, false, false],
            AssetSystem.GetAllLoaders().Select(loader => loader.States != ELoaderStates.None)
        );
        RunUntil(() => handles.All(handle => handle.IsOk));
    }

    [Fact]
    public void DamagedBundleFailsItsAssetsAndIsLoggedByDependents()
    {
        Write("stones/a.json", Rock.Text(1, "Assets/Package/mountains/peak.json"));
        Write("mountains/peak.json", Rock.Text(9));
        PackAndStart();
        var store = (PackedFile)Patches._VFS!;
        string hash = Patches._localPatchManifest.FindBundle("Assets/Package/mountains")!.Hash;
        // The store now holds nine bytes under the hash of the mountains bundle, while the
        // manifest still describes the intact one.
        store.AddFile(hash, Folder.WriteFile("broken", "no bundle"u8));

        Assert.False(AssetSystem.LoadAssetSync("mountains/peak.json", typeof(Rock)).IsOk);
        Assert.Contains("The bundle is too short to read 20 bytes", TakeProblem());
        AssetOperationHandle stone = AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock));
        // A broken dependency does not fail the asset that needs it. The reference becomes null,
        // and two problems are logged: one for the bundle and one for the missing Rock.
        Assert.True(stone.IsOk);
        Assert.Null(((Rock)stone.AssetObject!).next);
        Assert.Contains("needs the bundle Assets/Package/mountains, which could not be opened", TakeProblem());
        Assert.Contains("there is no Rock at \"Assets/Package/mountains/peak.json\"", TakeProblem());
    }

    [Fact]
    public void PersistentAssetSurvivesForcedUnload()
    {
        Write("a/a.json", Rock.Text(1));
        Write("b/b.json", Rock.Text(2));
        PackAndStart();
        // These calls return the object without a handle, so the flag alone decides whether a
        // forced unload spares it.
        var persistent = AssetSystem.LoadAssetSyncWithObj("a/a.json", typeof(Rock), DontDestroyOnLoad: true);
        var temporary = AssetSystem.LoadAssetSyncWithObj("b/b.json", typeof(Rock), DontDestroyOnLoad: false);
        AssetSystem.ForceUnloadAllAssets();
        AssetSystem.UnloadUnusedAssets();
        Assert.True(persistent.Exists());
        Assert.False(temporary.Exists());
        Assert.Equal(["Assets/Package/a"], AssetSystem.GetAllLoaders().Select(loader => loader.BundleName));
        // The persistent load keeps its single reference, so the forced unload neither dropped nor
        // added one.
        Assert.Equal(1, AssetSystem.GetAllLoaders()[0].RefCount);

        // An image on the screen must remain after the asset system stops, because scripts may start the system again.
        AssetSystem.Dispose();
        Assert.True(persistent.Exists());
    }

    [Fact]
    public void CompletedCallbackMayLoadAndUnloadAssets()
    {
        for (int i = 0; i < 4; i++)
            Write($"a/{i}.json", Rock.Text(i));
        PackAndStart();
        var handles = Enumerable.Range(0, 4).Select(i => AssetSystem.LoadAssetAsync($"a/{i}.json", typeof(Rock))).ToList();
        int completedCount = 0;
        // Each callback changes the set of loads while the system is reporting completions, and
        // then throws. All four must still be called once.
        foreach (var handle in handles)
            handle.Completed += done =>
            {
                completedCount++;
                AssetSystem.ForceUnloadAllAssets();
                // The text type makes this a different load from that of the Rock at the same
                // path.
                AssetSystem.LoadAssetSync("a/0.json", typeof(TextAsset));
                throw new InvalidOperationException("expected");
            };
        RunUntil(() => completedCount == 4);
        // The only problems are the exceptions thrown above, so the unloading and loading inside
        // the callbacks caused none of their own.
        Assert.All(TakeProblems(), problem => Assert.Contains("expected", problem));
    }

    [Fact]
    public void BuiltInStoreIsFoundInStreamingAssets()
    {
        Write("stones/a.json", Rock.Text(1));
        PackAndStart();
        string name = Path.GetRandomFileName();
        // The store is packed into the real streaming assets folder, under a random name that
        // cannot clash with existing content, and is removed again at the end.
        string directory = Path.Combine(Application.streamingAssetsPath, name);
        ContentPacker.Pack(directory, Folder["content"]);
        try
        {
            // Without the first store, the asset can come only from the built-in one, whose path
            // is relative to the streaming assets folder.
            Patches._VFS = null;
            Patches._BuildInVFS = new ReadOnlyFile($"{name}/hlres");
            Assert.True(AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock)).IsOk);
        }
        finally
        {
            ((ReadOnlyFile)Patches._BuildInVFS!).Dispose();
            // The built-in store is closed before its directory is deleted, and the static field
            // is cleared so that later tests do not use it.
            Patches._BuildInVFS = null;
            Directory.Delete(directory, recursive: true);
        }
    }

    [Fact]
    public void FirstContentFolderOverridesLaterOnes()
    {
        // The path of "a" exists in both folders with weights 1 and 2, and the first folder wins.
        // "b" exists only in the second and is added with weight 3.
        Write("stones/a.json", Rock.Text(1));
        Folder.WriteFile("more/Assets/Package/stones/a.json", Encoding.UTF8.GetBytes(Rock.Text(2)));
        Folder.WriteFile("more/Assets/Package/stones/b.json", Encoding.UTF8.GetBytes(Rock.Text(3)));
        PackAndStart("more");
        Assert.Equal(1, ((Rock)AssetSystem.LoadAssetSync("stones/a.json", typeof(Rock)).AssetObject!).weight);
        Assert.Equal(3, ((Rock)AssetSystem.LoadAssetSync("stones/b.json", typeof(Rock)).AssetObject!).weight);
    }

    [Fact]
    public void ScenesLoadAddedOrReplacingOthers()
    {
        Write("scenes/town.json", """{"objects":[{"name":"well","components":[]}]}""");
        Write("scenes/cave.json", """{"objects":[]}""");
        Write("scenes/hill.json", """{"objects":[]}""");
        PackAndStart();
        Assert.True(AssetSystem.CheckSceneIsValid("scenes/town.json"));
        AssetOperationHandle handle = AssetSystem.LoadSceneAsync("scenes/town.json", add: true);
        // The mode 1 stands for a scene that is added to the open ones.
        Assert.Equal(1, handle.SceneMode);
        // A scene opens only during a frame, so waiting for it synchronously is refused.
        Assert.Throws<NotSupportedException>(handle.WaitForAsyncComplete);
        RunUntil(() => SceneManager.GetSceneByName("town") is not null);
        // The load completes as soon as the scene is open: releasing an unfinished load always prevents the opening.
        Assert.True(handle.IsOk);
        Assert.Equal("well", SceneManager.GetSceneByName("town")!.GetRootObjects().Single().name);

        // The scene is loaded again, although the first load has not been removed yet.
        handle.Release();
        // The released load is still known, as no poll has run since. It must not be returned as
        // finished, since a further scene is expected.
        handle = AssetSystem.LoadSceneAsync("scenes/town.json", add: true);
        Assert.False(handle.IsDone);
        int previousCount = SceneManager.sceneCount;
        RunUntil(() => handle.IsDone);
        Assert.Equal(previousCount + 1, SceneManager.sceneCount);

        // Another scene replaces the town, whose load has not been released.
        handle = AssetSystem.LoadSceneAsync("scenes/cave.json", add: false);
        RunUntil(() => handle.IsDone);
        Assert.Null(SceneManager.GetSceneByName("town"));
        handle = AssetSystem.LoadSceneAsync("scenes/town.json", add: false);
        RunUntil(() => handle.IsDone);
        Assert.Equal("town", SceneManager.activeScene.name);

        // The player turns back while the next scene is still loading.
        AssetOperationHandle cave = AssetSystem.LoadSceneAsync("scenes/cave.json", add: false);
        handle = AssetSystem.LoadSceneAsync("scenes/town.json", add: false);
        RunUntil(() => cave.IsDone && handle.IsDone);
        Assert.Equal("town", SceneManager.activeScene.name);

        // A scene that is requested after a replacing one is added to it.
        AssetSystem.LoadSceneAsync("scenes/cave.json", add: false);
        handle = AssetSystem.LoadSceneAsync("scenes/hill.json", add: true);
        RunUntil(() => handle.IsDone);
        Assert.Equal(["cave", "hill"], [SceneManager.GetSceneAt(0).name, SceneManager.GetSceneAt(1).name]);

        // A scene that was added to others replaces them, once.
        AssetOperationHandle replacingHill = AssetSystem.LoadSceneAsync("scenes/hill.json", add: false);
        RunUntil(() => replacingHill.IsDone);
        Assert.Equal("hill", Enumerable.Range(0, SceneManager.sceneCount).Select(SceneManager.GetSceneAt).Single().name);
        // The older handle, which added the hill, stays valid and successful. Asking again for the
        // same replacement returns the handle that has already done it.
        Assert.True(handle.IsOk);
        Assert.Same(replacingHill, AssetSystem.LoadSceneAsync("scenes/hill.json", add: false));

        // A script unloads the scene and loads it again in the same frame.
        SceneManager.UnloadSceneAsync(SceneManager.activeScene);
        handle = AssetSystem.LoadSceneAsync("scenes/hill.json", add: true);
        // The old hill is about to close, so the new load must not count it as already open.
        Assert.False(handle.IsDone);
        RunUntil(() => handle.IsDone);
        Assert.NotNull(SceneManager.GetSceneByName("hill"));
    }

    /// <summary>
    /// Loads and releases scenes in addition to "base". "+" adds a scene, "=" replaces the open scenes by it, "-" releases it.
    /// Each step follows the previous one immediately, or after all requested scenes were read but before a frame opens them.
    /// </summary>
    [Theory]
    [InlineData("+town -town", "base")]
    [InlineData("=town -town", "base")]
    [InlineData("=town -town -town", "base")]
    [InlineData("+town +town -town", "base town")]
    [InlineData("+town -town +town", "base town")]
    [InlineData("=town -town +town", "base town")]
    [InlineData("+town -town =town", "town")]
    [InlineData("=town -town +base", "base")]
    [InlineData("=town =cave -cave", "town")]
    [InlineData("=town =cave -town", "cave")]
    [InlineData("+town =cave -cave", "base town")]
    [InlineData("+town =cave +town", "cave town")]
    [InlineData("=town +cave =town", "town")]
    public void ReleasedSceneDoesNotOpen(string steps, string expectedScenes)
    {
        // The three scenes are empty, since only their names and order are compared.
        foreach (string name in (string[])["base", "town", "cave"])
            Write($"scenes/{name}.json", """{"objects":[]}""");
        PackAndStart();
        foreach (bool isOpening in (bool[])[false, true])
        {
            // Base replaces whatever the previous pass left open, so both passes start from the
            // same single scene.
            AssetOperationHandle first = AssetSystem.LoadSceneAsync("scenes/base.json", add: false);
            RunUntil(() => first.IsDone);
            List<AssetOperationHandle> handles = [];
            // Maps a scene name to its newest handle, which is the one that "-" releases. In
            // "+town +town -town", two loads less one release leave the town open.
            Dictionary<string, AssetOperationHandle> latest = [];
            int completed = 0;
            foreach (string step in steps.Split(' '))
            {
                string name = step[1..];
                if (step[0] == '-')
                    latest[name].Release();
                else
                {
                    AssetOperationHandle handle = latest[name] = AssetSystem.LoadSceneAsync(
                        $"scenes/{name}.json",
                        step[0] == '+'
                    );
                    handle.Completed += _ => completed++;
                    handles.Add(handle);
                }
                if (isOpening)
                    Waiting.Until(
                        () => handles.TrueForAll(load => !load.IsValid || load.States >= EAssetStates.Checking),
                        AssetSystem.UpdatePoll
                    );
            }
            RunUntil(() => handles.TrueForAll(load => !load.IsValid || load.IsDone));
            var names = Enumerable.Range(0, SceneManager.sceneCount).Select(i => SceneManager.GetSceneAt(i).name);
            // In "=town =cave -cave" the cave is released before it opens, so the town still
            // replaces base. The completion count equals the number of loads, so released ones
            // report too, and no replacement may remain pending.
            Assert.Equal((expectedScenes, handles.Count, false), (string.Join(' ', names), completed, SceneManager.IsReplacing));
            // Some handles were already released by the steps. The extra release has no effect on
            // them.
            handles.ForEach(load => load.Release());
            first.Release();
            // The second pass must not find loads of the first, so the updates go on until no
            // provider is left.
            RunUntil(() => AssetSystem.GetAllProvider().Length == 0);
        }
    }

    /// <summary>
    /// Scripts may also open scenes by name with the methods of the engine. These must override earlier loads by the asset
    /// system.
    /// </summary>
    [Fact]
    public void SceneOpenedByNameOverridesEarlierLoads()
    {
        foreach (string name in (string[])["town", "cave", "hill"])
            Write($"scenes/{name}.json", """{"objects":[]}""");
        PackAndStart();
        AssetOperationHandle town = AssetSystem.LoadSceneAsync("scenes/town.json", add: false);
        RunUntil(() => town.IsDone);

        // Opening a scene by name overrides an earlier load, whatever the state of that load.
        foreach (bool isBeingRead in (bool[])[false, true])
        {
            AssetOperationHandle cave = AssetSystem.LoadSceneAsync("scenes/cave.json", add: false);
            // The scene is read without a frame, which could open it.
            if (isBeingRead)
                Waiting.Until(() => cave.States == EAssetStates.Checking, AssetSystem.UpdatePoll);
            // The request by name comes after that of the cave and wins, whether the cave is still
            // waiting or has been read.
            SceneManager.LoadScene("hill");
            RunUntil(() => cave.IsDone);
            // The overridden load ends as failed instead of staying unfinished, so code that waits
            // for it can go on.
            Assert.Equal((false, "hill", 1), (cave.IsOk, SceneManager.activeScene.name, SceneManager.sceneCount));
            // Releasing the failed load lets the second round start a new one for the same scene.
            cave.Release();
        }

        // If the next scene replaces an open one, the open one can be loaded again in addition to it.
        town = AssetSystem.LoadSceneAsync("scenes/town.json", add: false);
        RunUntil(() => town.IsDone);
        AsyncOperation hill = SceneManager.LoadSceneAsync("hill")!;
        // The town is still open at this moment but will be closed by the hill, so this load has
        // to open it once more after that.
        town = AssetSystem.LoadSceneAsync("scenes/town.json", add: true);
        RunUntil(() => hill.isDone && town.IsDone);
        Assert.Equal(["hill", "town"], [SceneManager.GetSceneAt(0).name, SceneManager.GetSceneAt(1).name]);
    }

    [Fact]
    public void DamagedSceneDoesNotBlockOtherLoads()
    {
        Write("scenes/town.json", """{"objects":[]}""");
        Write("stones/a.json", Rock.Text(1));
        PackAndStart();
        const string Path = "Assets/Package/scenes/town.json";
        // The bundle is well formed and holds one file of three bytes. Raising the recorded length
        // to 99 makes it claim more data than there is.
        byte[] bundle = BundleFile.Write([(Path, [1, 2, 3])]);
        // The length of the scene file is the last field of the file list.
        bundle[^4] = 99;
        string hash = Patches._localPatchManifest.FindBundle("Assets/Package/scenes")!.Hash;
        // The store keeps the damaged bundle under the hash of the intact one, so the scene load
        // picks it up.
        Patches._VFS!.AddFile(hash, Folder.WriteFile("broken", bundle));

        // The intact asset is requested together with the damaged scene, so a load that got stuck
        // would show up as a wait that never ends.
        AssetOperationHandle stone = AssetSystem.LoadAssetAsync("stones/a.json", typeof(Rock));
        AssetOperationHandle town = AssetSystem.LoadSceneAsync("scenes/town.json", add: true);
        RunUntil(() => stone.IsDone && town.IsDone);
        Assert.Equal((true, false), (stone.IsOk, town.IsOk));
        Assert.StartsWith(Path + " cannot be loaded: The bundle is too short", TakeProblem());
        // The reading error has been taken already, so just this one message may remain.
        Assert.Equal(["Failed to load scene : town"], TakeProblems());
    }

    [Fact]
    public void ScenesWithSameNameAreDistinguishedByFolder()
    {
        string[] sides = ["north", "south"];
        // The double braces insert the side and single ones are plain JSON. Each town thus holds
        // an object named after its folder.
        foreach (string side in sides)
            Write($"{side}/scenes/town.json", $$"""{"objects":[{"name":"{{side}}","components":[]}]}""");
        PackAndStart();
        var towns = sides.Select(side => AssetSystem.LoadSceneAsync($"{side}/scenes/town.json", add: true)).ToList();
        RunUntil(() => towns.TrueForAll(town => town.IsDone));
        // Finding both objects shows that two different scenes were opened, and not the same town
        // twice.
        Assert.All(sides, side => Assert.NotNull(SceneObject.Find(side)));
    }

    [Fact]
    public void SystemInitializesOnceWithMinimumLoadingCount()
    {
        // The backslash is turned into a slash, and the limit of 2 is raised to the minimum of 3
        // with a logged message.
        AssetSystem.Initialize("Assets\\Package", 2);
        Assert.Equal(("Assets/Package", 3), (AssetSystem.LocationRoot, AssetSystem.RuntimeMaxLoadingCount));
        Assert.Equal("AssetSystem RuntimeMaxLoadingCount minimum is 3", TakeProblem());
        Assert.Throws<InvalidOperationException>(() => AssetSystem.Initialize("Assets/Package", 3));
    }

    [Fact]
    public void SimulatedLoadOnlyCallsScripts()
    {
        var calls = new List<object>();
        // Records the function name and then its arguments in one flat list, in place of a real
        // call into the scripts.
        ScriptDownloader.CallFunction = (_, function, arguments) => calls.AddRange([function, .. arguments]);
        AssetSystem.SimulationOnEditor = true;
        AssetOperationHandle handle = AssetSystem.LoadAssetAsync("a/b.json", typeof(Rock));
        AssetSystem.UpdatePoll();
        // No content was packed. The load only passes the path to CheckAsset and stays unfinished.
        Assert.False(handle.IsDone);
        Assert.Equal(["CheckAsset", "a/b.json"], calls);
    }
}
