/*
 * Runs whole package downloads against a local server and checks files, events, requests and the
 * bundle store. A test fills the server, creates a package and starts it. Callbacks arrive in the
 * background, so the test waits until the collected results reach a count before it asserts
 * anything. Restart continues with a new object whose results count from zero, while the files on
 * disk stay, which is how the tests imitate a later run of the game. Faults, blocked server
 * callbacks and long retry delays hold a transfer at a known point, so that pauses and overlapping
 * batches do not depend on luck.
 */
using System.Text;
using Ambrix.AssetBundles;
using Kaldor;
using Microsoft.Win32.SafeHandles;
using VOSKKaldor;

namespace Download.Tests;

/// <summary>
/// Results are compared as text or numbers. An init result names the added files after "+", the
/// removed ones after "-" and the changed ones after "*". A batch ends with -3 if it is complete,
/// with -2 if it was paused or released, and otherwise with an error code.
/// </summary>
public class PackageTests : DownloadTest
{
    [Fact]
    public void PackageIsDownloadedWithProgress()
    {
        // File i has i * 100 bytes, so the first one is empty and all 50 have 122,500 bytes
        // together. The space, "#" and "%" in the names only work if the client escapes them in
        // the URL.
        for (int i = 0; i < 50; i++)
            Server.Add($"many/file {i}#%.txt", GetRandomBytes(i, i * 100), i < 3 ? ["first"] : []);
        // The gap takes index 50 but is not a file, so "large" gets index 51 although the package
        // has 51 files.
        Server.Files.Add(null);
        Server.Add("large", GetRandomBytes(99, 3_000_000));
        PackageDownload package = CreatePackage();
        package.Downloader.SetThrottleNetSpeed(6_000_000);
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);

        Assert.Equal(["start 51", "end -3"], package.Events);
        Assert.Equal(51, package.BatchResults[0].Done.Length);
        AssertFilesMatchServer();
        Assert.NotEmpty(package.Progress);
        // Sorting must change nothing, which means that progress never runs backwards.
        Assert.Equal(package.Progress.Order(), package.Progress);
        Assert.All(package.Progress, progress => Assert.Equal(3_122_500, progress.Total));

        KVEXDownloader downloader = package.Downloader;
        Assert.True(downloader.IsAllFilesDownloaded());
        Assert.Equal(51, downloader.GetResCount());
        // Files 0, 1 and 2 have the label, with 0 + 100 + 200 bytes.
        Assert.Equal(300, downloader.GetDownloadedBytesByLabel("first"));
        KVEXResInfo large = downloader.GetResInfo("large");
        Assert.Equal(51, large.index);
        Assert.Equal(large.kvexId, KaldorManager.GetKvexID("package", WorkDirectory.Path + "/", ""));
        Assert.Equal(WorkDirectory["package/large"], large.absPath);
        // The entry at index 50 is the gap, so all its texts are empty, but describing it must not
        // fail.
        Assert.Equal("index:50; name:; md5:; savePath:; absPath:; resPath:", new KVEXResInfo(large.kvexId, 50).Description());

        // A repeated start of a complete package must not send a single request, not even for the
        // list.
        int requestCount = Server.Requests.Count;
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 2);
        Assert.Equal(requestCount, Server.Requests.Count);

        // A damaged or deleted file is downloaded again.
        File.WriteAllBytes(large.absPath, new byte[3_000_000]);
        // The zeros have the correct length, so the damage only shows in the content.
        Assert.False(downloader.IsResFileCorrect(large));
        Assert.True(downloader.DeleteRes("many/file 7#%.txt"));
        Assert.Equal(0, downloader.GetListResDataDownloadedBytes(["many/file 7#%.txt"]));
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 3);
        // One request each for "large" and "many/file 7#%.txt". The list is not requested again.
        Assert.Equal(requestCount + 2, Server.Requests.Count);
        AssertFilesMatchServer();
    }

    /// <summary>
    /// The list of a package cannot be saved if the disk is full, for example. Here, a directory blocks its path.
    /// </summary>
    [Fact]
    public void DownloadedPackageIsUsableWithoutWritableDisk()
    {
        Server.Add("file", GetRandomBytes(1, 1000));
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        Directory.CreateDirectory(WorkDirectory["package.list.part"]);
        PackageDownload restarted = package.Restart();
        WaitUntil(() => restarted.BatchResults.Count == 1);
        // Without a saved list, the client still has the one in memory, so failing to save must
        // not fail the batch.
        Assert.Equal(-3, restarted.BatchResults[0].Status);
    }

    /// <summary>A client locks a partial file until the file is at its final path, and for a moment longer.</summary>
    [Theory]
    [InlineData("package.list")]
    [InlineData("package/file")]
    public void FileLockedByOtherClientIsAwaited(string name)
    {
        Server.Add("file", GetRandomBytes(1, 1000));
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        // Without the saved list, the client has to open the file itself to find out whether it is
        // correct, and so runs into the lock.
        if (name != "package.list")
            File.Delete(WorkDirectory["package.list"]);
        SafeFileHandle lockedFile = File.OpenHandle(WorkDirectory[name], access: FileAccess.ReadWrite, share: FileShare.None);
        // The lock ends in the background while the restarted client is already trying, so the
        // client has to try again instead of taking the file as missing.
        Task release = Task.Delay(100).ContinueWith(_ => lockedFile.Dispose(), TaskScheduler.Default);
        PackageDownload restarted = package.Restart();
        WaitUntil(() => restarted.InitResults.Count == 1);
        // A list that was given up as unreadable would report "+file" in the first case too. In
        // the second case "+file" is right, as there is no earlier list to compare with.
        Assert.Equal([name == "package.list" ? "+ - *" : "+file - *"], restarted.InitResults);
        // The handle must be closed before the test ends, or the file would stay locked.
        WaitUntil(() => release.IsCompleted);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void FailingFilesDoNotBlockOtherPackages(bool isSilent)
    {
        // A failed file waits for an hour, so the test can only pass if waiting files leave room
        // for others.
        Transfer.InitialRetryDelay = TimeSpan.FromHours(1);
        // Twice as many files as can download at once: they could take every place and still leave
        // as many in the queue.
        for (int i = 0; i < 2 * DownloadQueue.MaxConcurrentDownloads; i++)
            Server.Add($"bad/{i}", GetRandomBytes(i, 10), "bad");
        Server.Add("good", GetRandomBytes(99, 10), "good");
        // With StallAfter = 0, the server sends the header and then no body, so the connection
        // stays open. With 503, the request ends and the file waits for its retry. Neither may
        // hold up the good package.
        ServerFault fault = isSilent ? new() { StallAfter = 0 } : new() { Status = 503 };
        Server.SelectFault = request => request.Path.Contains("bad/") ? fault : ServerFault.None;
        foreach (string name in new[] { "bad", "worse" })
        {
            PackageDownload blocked = CreatePackage("Label", name: name);
            blocked.Wrapper.label = "bad";
            blocked.Start();
        }
        // The good package starts only after the bad files have had the chance to fill all places.
        // Otherwise it could simply be first.
        WaitUntil(() => Server.Requests.Count(request => request.Path.Contains("bad/")) >= DownloadQueue.MaxConcurrentDownloads);

        PackageDownload good = CreatePackage("Label", name: "good");
        good.Wrapper.label = "good";
        good.Start();
        WaitUntil(() => good.BatchResults.Count == 1);
        Assert.Equal("end -3", good.Events[^1]);
    }

    [Fact]
    public void PackageCanBeDownloadedPartially()
    {
        Server.Add("near/a", GetRandomBytes(1, 10), "first");
        Server.Add("near/b", GetRandomBytes(2, 10));
        // The name starts with "near" but lies outside that directory, so comparing only the start
        // of the path would wrongly include it.
        Server.Add("nearby", GetRandomBytes(3, 10), "first");
        foreach (
            var (type, target, expected) in new (string, Action<KaldorDownloaderWrapper>, string)[]
            {
                ("Label", wrapper => wrapper.label = "first", "near/a nearby"),
                ("Directory", wrapper => wrapper.directory = "near", "near/a near/b"),
                ("ResList", wrapper => wrapper.resList = ["nearby", "near/b"], "nearby near/b"),
            }
        )
        {
            // Each type gets its own package name and thus its own directory, so the count of two
            // files below is not affected by the earlier rounds.
            PackageDownload package = CreatePackage(type, name: type);
            target(package.Wrapper);
            package.Start();
            WaitUntil(() => package.BatchResults.Count == 1);
            // The finished files are sorted to be independent of the download order, which yields
            // "near/b nearby" for the last case. The replacement turns that pair into the order of
            // the expected text and leaves the other cases alone.
            Assert.Equal(
                (-3, expected),
                (
                    package.BatchResults[0].Status,
                    string.Join(' ', package.BatchResults[0].Done.Order()).Replace("near/b nearby", "nearby near/b")
                )
            );
            Assert.Equal(2, Directory.GetFiles(WorkDirectory[type], "*", SearchOption.AllDirectories).Length);
        }

        KVEXDownloader downloader = CreatePackage("Label", name: "Label").Downloader;
        // A selection without any match returns -1 instead of the id of an empty batch.
        Assert.Equal(-1, downloader.CreateBatchByLabel("unknown", false));
        Assert.Equal(-1, downloader.CreateBatchByResList(["unknown"], false));
        // Scripts pass on the empty list of a callback as null.
        Assert.Equal(0, downloader.GetListResDataTotalBytes((KVEXResInfo[])null!));
        int status = 0;
        // Null counts as an empty selection here: the batch has nothing to do and must still
        // report its end, or a waiting script would hang.
        downloader.DownloadResList((string[])null!, new() { OnBatchEndHandler = (_, _, _, end, _) => status = end }, false);
        WaitUntil(() => status == -3);
    }

    [Fact]
    public void OnlyFilesChangedByNewListAreDownloaded()
    {
        Server.Add("same", GetRandomBytes(1, 1000));
        Server.Add("changed", GetRandomBytes(2, 1000));
        Server.Add("gone/one", GetRandomBytes(3, 1000));
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        Assert.Equal(["+same,changed,gone/one - *"], package.InitResults);

        // The size stays the same, so that only the list shows the change.
        byte[] oldContent = Server.Files[1]!.Value.Content;
        Server.Replace("changed", GetRandomBytes(4, 1000));
        // The entry becomes null instead of being removed, so the later entries keep their index.
        Server.Files[2] = null;
        // The file replaces a directory.
        Server.Add("gone", GetRandomBytes(5, 1000));
        // The failure keeps "changed" outdated while the new list is already known, which the last
        // part of the test needs.
        Server.SelectFault = request => request.Path == "changed" ? new() { Status = 404 } : ServerFault.None;
        PackageDownload restarted = package.Restart();
        WaitUntil(() => restarted.BatchResults.Count == 1);
        Assert.Equal(["+gone -gone/one *changed"], restarted.InitResults);
        Assert.Equal(["changed"], restarted.BatchResults[0].Unfinished);
        Assert.Equal(KaldorDownloadErrorCode.kHttp404, restarted.BatchResults[0].Status);
        // The old file remains until the new one is complete.
        Assert.Equal(oldContent, File.ReadAllBytes(WorkDirectory["package/changed"]));

        // The next run also detects that the file is outdated.
        Server.SelectFault = _ => ServerFault.None;
        // Only the requests of the last run shall be left to compare.
        Server.Requests.Clear();
        PackageDownload finalRun = restarted.Restart();
        WaitUntil(() => finalRun.BatchResults.Count == 1);
        // The list no longer shows a change at this point, so "changed" can only be found by
        // checking the file itself. "same" and "gone" are correct and are not requested again.
        Assert.Equal([PackageServer.ListPath, "changed"], Server.Requests.Select(request => request.Path));
        AssertFilesMatchServer();
    }

    /// <summary>
    /// The package may have changed since the game loaded its list. A second start must then download the new version.
    /// </summary>
    [Fact]
    public void NewVersionIsDownloadedWithOutdatedList()
    {
        Server.Add("changed", GetRandomBytes(1, 1000));
        Server.Add("gone", GetRandomBytes(2, 1000));
        PackageDownload package = CreatePackage();
        package.Downloader.SetRetryTime(1);
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        WaitUntil(() => package.BatchResults.Count == 1);
        Assert.True(package.Downloader.DeleteRes("changed"));
        Assert.True(package.Downloader.DeleteRes("gone"));
        Server.Replace("changed", GetRandomBytes(3, 2000));
        Server.Files[1] = null;

        package.Start();
        WaitUntil(() => package.BatchResults.Count == 2);
        // The loaded list still describes 1000 old bytes of "changed", and the server answers 404
        // for "gone", so this batch cannot succeed.
        Assert.NotEqual(-3, package.BatchResults[^1].Status);
        package.Start();
        // Success is only possible with a newly loaded list, as the old one would fail in the same
        // way again.
        WaitUntil(() => package.BatchResults.Count == 3);
        Assert.Equal(-3, package.BatchResults[^1].Status);
        AssertFilesMatchServer();
    }

    /// <summary>A download can be started twice, for example if the player presses the button twice.</summary>
    [Fact]
    public void SecondStartDoesNotRepeatActiveDownloads()
    {
        for (int i = 0; i < 20; i++)
            Server.Add($"{i}", GetRandomBytes(i, 200_000));
        PackageDownload package = CreatePackage();
        package.Downloader.SetThrottleNetSpeed(4_000_000);
        package.Start();
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 2);
        // The second start finds nothing new, because the first one has already reported all 20
        // files, but it still gets its own init result and batch end.
        Assert.Equal(["+0,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19 - *", "+ - *"], package.InitResults);
        // Each start loads the list, and each of the 20 files is requested once, although both
        // batches contain it.
        Assert.Equal(2 + 20, Server.Requests.Count);
        AssertFilesMatchServer();
    }

    [Fact]
    public void LateOldVersionDoesNotReplaceNewVersion()
    {
        using var newVersionArrived = new ManualResetEventSlim();
        Server.Add("changed", GetRandomBytes(1, 20_000));
        const int firstFileChunk = 2; // The first chunk is the list.
        int chunks = 0;
        Server.OnSent = _ =>
        {
            // The callback runs after a chunk is sent and blocks that connection. Chunks have up
            // to 16,384 bytes, so 3,616 of the 20,000 old bytes are still missing. Later chunks
            // have higher numbers and pass, so the new version can overtake.
            if (Interlocked.Increment(ref chunks) == firstFileChunk)
                newVersionArrived.Wait();
        };
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => Volatile.Read(ref chunks) == firstFileChunk);
        // The id is kept because the next InitAndStart creates another batch.
        int first = package.Wrapper.batchId;

        Server.Replace("changed", GetRandomBytes(2, 20_000));
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        // The first batch now also has the new version.
        WaitUntil(() => package.BatchResults.Count == 2);
        // Only now may the rest of the old version arrive. Both batches have already ended, so it
        // is certainly late.
        newVersionArrived.Set();
        Assert.Equal([-3, -3], package.BatchResults.Select(end => end.Status));
        AssertFilesMatchServer();

        // The first batch was created with the first list. Starting it again after another change
        // shows that a batch follows the current list and not the one it was created with.
        Server.Replace("changed", GetRandomBytes(3, 30_000));
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        WaitUntil(() => package.BatchResults.Count == 3);
        package.Downloader.DeleteRes("changed");
        package.Downloader.StartDownload(first);
        WaitUntil(() => package.BatchResults.Count == 4);
        Assert.Equal(-3, package.BatchResults[^1].Status);
        AssertFilesMatchServer();
    }

    [Fact]
    public void OutdatedBundleFileIsReplacedWhenStoreIsRemoved()
    {
        Server.AddBundle("bundle", GetRandomBytes(1, 1000));
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        using var store = new CppVirtualFileSystem(WorkDirectory["store"], WorkDirectory["store.npk"]);
        package.Downloader.SetFileSystem(store);
        // The new version goes to the store, while the old one still lies in the package directory
        // from the first download.
        Server.Replace("bundle", GetRandomBytes(2, 1000));
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        WaitUntil(() => package.BatchResults.Count == 2);

        package.Downloader.SetFileSystem(null);
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 3);
        // Without the store, the client must notice that the file in the directory is the old
        // version, and not accept it because it exists.
        Assert.Equal(GetRandomBytes(2, 1000), File.ReadAllBytes(WorkDirectory["package/bundle"]));
        // PatchManager.Instance is shared, so entries left here would be visible to other tests.
        PatchManager.Instance._DlcVFS.Clear();
    }

    /// <summary>
    /// After a new version of a bundle was downloaded, the store must remove the old versions, even if the new version is
    /// downloaded in a later run than its list. Versions that the manifest names are kept.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void StoreRemovesOldVersionsUnlessManifestNamesThem(bool isInManifest)
    {
        byte[][] versions = [.. Enumerable.Range(0, 3).Select(i => GetRandomBytes(i, 1000))];
        Server.AddBundle("bundle", versions[0]);
        Server.AddBundle("other", GetRandomBytes(9, 1000));
        using var store = new CppVirtualFileSystem(WorkDirectory["store"], WorkDirectory["store.npk"]);
        // A version that the manifest names must survive, although no list of the package names it
        // any more.
        if (isInManifest)
            PatchManager.Instance._localPatchManifest.BundleList.Add(new() { Hash = PackageServer.Md5(versions[0]) });
        PackageDownload package = CreatePackage();
        package.Downloader.SetFileSystem(store);
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);

        // This version is only announced and never downloaded, as Init loads the list without
        // starting a batch. Version 0 is therefore still the newest one in the store and must
        // stay.
        Server.Replace("bundle", versions[1]);
        package.Downloader.Init(new() { url = Server.ListUrl });
        WaitUntil(() => package.InitResults.Count == 2);
        Assert.True(store.Contains(PackageServer.Md5(versions[0])));
        Server.Replace("bundle", versions[2]);
        package = package.Restart();
        // The wait covers both conditions because the old version may be removed only after the
        // batch has ended. By now two lists have passed since version 0 was current, so comparing
        // with the last list alone would not find it.
        WaitUntil(() => package.BatchResults.Count == 1 && store.Contains(PackageServer.Md5(versions[0])) == isInManifest);
        Assert.True(store.Contains(PackageServer.Md5(versions[2])));
        // An unchanged bundle must not be swept away with the old versions.
        Assert.True(store.Contains(PackageServer.Md5(GetRandomBytes(9, 1000))));
        // The manifest is shared as well, so it is replaced by an empty one.
        PatchManager.Instance._localPatchManifest = new();
        PatchManager.Instance._DlcVFS.Clear();
    }

    /// <summary>
    /// A downloaded file of a package must not be read as the list of another package. Otherwise, a server could make the client
    /// read any file into memory, and decide which bundles remain in the store.
    /// </summary>
    [Fact]
    public void PackageFileIsNotReadAsPackageList()
    {
        const string Name = "package with a list";
        byte[] oldContent = GetRandomBytes(1, 1000);
        Server.AddBundle("bundle", oldContent);
        // The content looks like a saved list and names the old bundle. If the client read it as
        // one, the old bundle would count as needed and stay in the store.
        Server.Add(
            "file.list",
            Encoding.UTF8.GetBytes($$"""{"version":1,"files":[{"store":"{{PackageServer.Md5(oldContent)}}"}]}""")
        );
        using var store = new CppVirtualFileSystem(WorkDirectory["store"], WorkDirectory["store.npk"]);
        // This package is saved below the persistent path instead of the work directory, so the
        // test has to delete it at its end.
        PackageDownload package = new(KaldorManager.CreateDownloader("AllRes", 0, Name, "", "", false), Server.ListUrl);
        package.Downloader.SetFileSystem(store);
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        // The bait must really be on disk, or the test would prove nothing.
        Assert.True(File.Exists(AssetPathHelper.MakePersistentLoadPath(Name + "/file.list")));

        Server.Replace("bundle", GetRandomBytes(2, 1000));
        package = package.Restart();
        WaitUntil(() => package.BatchResults.Count == 1 && !store.Contains(PackageServer.Md5(oldContent)));
        Directory.Delete(AssetPathHelper.MakePersistentLoadPath(Name), recursive: true);
        File.Delete(AssetPathHelper.MakePersistentLoadPath(Name + ".list"));
        PatchManager.Instance._DlcVFS.Clear();
    }

    [Fact]
    public void PartialFileCountsAsDownloadedBytes()
    {
        Server.Add("file", GetRandomBytes(1, 500_000));
        Server.SelectFault = request => request.Path == "file" ? new() { StallAfter = 200_000 } : ServerFault.None;
        PackageDownload package = CreatePackage().Start();
        // Bytes count as soon as they are received, before the file is complete. Every request for
        // the file stalls at 200,000, so the number cannot move on.
        WaitUntil(() => package.Downloader.GetAllResDataDownloadedBytes() == 200_000);
        KaldorManager.ReleaseDownloader(package.Wrapper.kvexId);

        PackageDownload restarted = CreatePackage();
        // Init does not start a download, so the 200,000 bytes can only come from the partial file
        // on disk.
        restarted.Downloader.Init(new() { url = Server.ListUrl });
        WaitUntil(() => restarted.InitResults.Count == 1);
        Assert.Equal(200_000, restarted.Downloader.GetAllResDataDownloadedBytes());
    }

    /// <summary>
    /// The downloader is released before its first start, so the start has to make it usable again.
    /// </summary>
    [Fact]
    public void ReleasedDownloaderCanStartAgain()
    {
        Server.Add("file", GetRandomBytes(1, 1000));
        PackageDownload package = CreatePackage();
        package.Downloader.Release();
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        AssertFilesMatchServer();
    }

    [Fact]
    public void FileThatWasNeverDownloadedCanLeaveList()
    {
        Server.Add("near", GetRandomBytes(1, 1000), "near");
        Server.Add("far/away", GetRandomBytes(2, 1000));
        PackageDownload package = CreatePackage("Label");
        package.Wrapper.label = "near";
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);

        Server.Files[1] = null;
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        WaitUntil(() => package.InitResults.Count == 2);
        // The file is reported as removed although it was never on disk. Deleting it must not
        // fail, and the batch that follows has to end.
        Assert.Equal("+ -far/away *", package.InitResults[1]);
        WaitUntil(() => package.BatchResults.Count == 2);
    }

    [Fact]
    public void ClearingRemovesOnlyFilesOutsideBatches()
    {
        Server.Add("a", GetRandomBytes(1, 10), "first");
        Server.Add("b", GetRandomBytes(2, 10));
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        package.Downloader.ClearResNotInBatch();
        AssertFilesMatchServer();
        // The first batch contains "b" and would protect it, so its downloader has to go before
        // the partial one is tested.
        KaldorManager.ReleaseDownloader(package.Wrapper.kvexId);

        PackageDownload partial = CreatePackage("Label");
        partial.Wrapper.label = "first";
        partial.Start();
        WaitUntil(() => partial.BatchResults.Count == 1);
        partial.Downloader.ClearResNotInBatch();
        Assert.Equal([WorkDirectory["package/a"]], Directory.GetFiles(WorkDirectory["package"]));
        partial.Downloader.DownloadResList(["b"], null, false);
        // No listener is passed, so the file itself is the only sign that the download is
        // complete.
        WaitUntil(() => File.Exists(WorkDirectory["package/b"]));
        AssertFilesMatchServer();
    }

    [Fact]
    public void PausedBatchResumesAndEndsOncePerStart()
    {
        Server.Add("large", GetRandomBytes(1, 4_000_000));
        Server.Add("small", GetRandomBytes(2, 1000));
        PackageDownload package = CreatePackage(sequential: true);
        // The transfer stalls in the middle, so it cannot complete before the pause.
        Server.SelectFault = request =>
            request is { Path: "large", PreviousRequests: 0 } ? new() { StallAfter = 2_000_000 } : ServerFault.None;
        package.Start();
        WaitUntil(() => Server.SentBytes >= 2_000_000 && package.Progress.Any(progress => progress.Bytes > 0));
        package.Downloader.PauseDownload(-1);
        package.Downloader.PauseDownload(-1);
        int batch = package.Wrapper.batchId;
        package.Downloader.StartDownload(batch);
        WaitUntil(() => package.BatchResults.Count == 2);
        // The second pause finds nothing active and must not report another end. Each start
        // therefore has exactly one end: -2 for the pause and -3 after resuming.
        Assert.Equal(["start 2", "end -2", "start 2", "end -3"], package.Events);
        // A range that starts above 0 shows that the download resumed and did not load the first
        // part again.
        Assert.Contains(Server.Requests, request => request is { Path: "large", RangeStart: > 0 });
        AssertFilesMatchServer();

        // Releasing the downloader also ends active downloads.
        package.Downloader.DeleteRes("large");
        // No body byte arrives any more, so the download is certainly still active when the
        // downloader is released.
        Server.SelectFault = _ => new() { StallAfter = 0 };
        package.Downloader.StartDownload(batch);
        KaldorManager.ReleaseDownloader(package.Wrapper.kvexId);
        WaitUntil(() => package.BatchResults.Count == 3);
        Assert.Equal("end -2", package.Events[^1]);
    }

    /// <summary>
    /// A pause must also stop waiting downloads: those that a speed limit delays, and those that wait for a retry.
    /// </summary>
    [Theory]
    [InlineData(50_000, 0)]
    [InlineData(0, 503)]
    public void PauseStopsWaitingDownloads(int limit, int status)
    {
        for (int i = 0; i < 30; i++)
            Server.Add($"{i}", GetRandomBytes(i, 100_000));
        // Status 0 stands for the normal response, so in the first case only the speed limit
        // delays the downloads. In the second case there is no limit, and each file waits five
        // seconds for its retry.
        Server.SelectFault = request => request.Path == PackageServer.ListPath ? ServerFault.None : new() { Status = status };
        Transfer.InitialRetryDelay = TimeSpan.FromSeconds(5);
        PackageDownload package = CreatePackage().Start();
        package.Downloader.SetThrottleNetSpeed(limit);
        // The list is the first request, so the count starts at 1. Each round waits for a new
        // request, which shows that the previous start really resumed work, then pauses and
        // expects exactly one more end.
        for (int end = 1, requestCount = 1; end <= 10; end++)
        {
            WaitUntil(() => Server.Requests.Count > requestCount);
            package.Downloader.PauseDownload(-1);
            WaitUntil(() => package.BatchResults.Count == end);
            requestCount = Server.Requests.Count;
            package.Downloader.StartDownload(-1);
        }
        // The last run shall neither wait for retries nor be throttled. The pause makes sure that
        // no download still runs with the old settings.
        Transfer.InitialRetryDelay = TimeSpan.FromMilliseconds(1);
        package.Downloader.PauseDownload(-1);
        package.Downloader.SetThrottleNetSpeed(0);
        Server.SelectFault = _ => ServerFault.None;
        package.Downloader.StartDownload(-1);
        // Ten ends come from the loop, the eleventh from the pause above and the twelfth from the
        // completed batch.
        WaitUntil(() => package.BatchResults.Count == 12);
        Assert.Equal(-3, package.BatchResults[^1].Status);
        AssertFilesMatchServer();
    }

    [Fact]
    public void UrgentBatchOvertakesOthersAndSharesDownloads()
    {
        for (int i = 0; i < 20; i++)
            Server.Add($"far/{i}", GetRandomBytes(i, 100_000));
        Server.Add("near", GetRandomBytes(50, 1000), "near");
        // The first downloads stall, so that the urgent one must overtake them.
        Server.SelectFault = request =>
            request is { Path: not "near" and not PackageServer.ListPath, PreviousRequests: 0 }
                ? new() { StallAfter = 50_000 }
                : ServerFault.None;
        PackageDownload all = CreatePackage();
        all.Start();
        // One request is for the list, the others occupy all places. They stall halfway through
        // their 100,000 bytes, so no place becomes free by itself.
        WaitUntil(() => Server.Requests.Count == 1 + DownloadQueue.MaxConcurrentDownloads);
        KVEXDownloader downloader = all.Downloader;
        int urgent = downloader.CreateBatchByLabel("near", false);
        // The priority is set before the start, so the batch is urgent from its first moment in
        // the queue.
        downloader.SetPriority(urgent, 1, PriorityPolicy.POLICY_FIFO);
        int? status = null;
        downloader.RegisterBatchListener(urgent, new() { OnBatchEndHandler = (_, _, _, end, _) => status = end });
        downloader.StartDownload(urgent);
        WaitUntil(() => status is not null);
        Assert.Equal(-3, status);
        // The large batch must still be running, or the urgent one would not have overtaken
        // anything.
        Assert.Empty(all.BatchResults);

        Server.SelectFault = _ => ServerFault.None;
        downloader.PauseDownload(all.Wrapper.batchId);
        downloader.StartDownload(all.Wrapper.batchId);
        // The pause causes the first end and the completed batch the second. Pausing also drops
        // the stalled connections, whose next requests are answered normally.
        WaitUntil(() => all.BatchResults.Count == 2);
        AssertFilesMatchServer();
        // Both batches contain "near", but the large one must use the file that the urgent one has
        // already downloaded.
        Assert.Single(Server.Requests, request => request.Path == "near");
    }

    [Fact]
    public void FileDownloadedByOtherBatchIsNotMissing()
    {
        using var fileArrived = new ManualResetEventSlim();
        Server.Add("wanted", GetRandomBytes(1, 10), "near");
        Server.Add("slow", GetRandomBytes(2, 10));
        Server.SelectFault = request =>
        {
            // The server holds back its answer for "slow", which keeps the first batch open until
            // the second one has downloaded "wanted".
            if (request.Path == "slow")
                fileArrived.Wait();
            return request is { Path: "wanted", PreviousRequests: 0 } ? new() { Status = 404 } : ServerFault.None;
        };
        // In sequence, "wanted" comes first and fails with 404, so a request for "slow" shows that
        // the batch has moved past it.
        PackageDownload all = CreatePackage(sequential: true).Start();
        WaitUntil(() => Server.Requests.Any(request => request.Path == "slow"));
        int? status = null;
        all.Downloader.DownloadByLabel("near", new() { OnBatchEndHandler = (_, _, _, end, _) => status = end }, false);
        WaitUntil(() => status == -3);
        fileArrived.Set();
        WaitUntil(() => all.BatchResults.Count == 1);
        // The batch looks again at its failed file when it ends. "wanted" is there by now, so the
        // earlier 404 no longer counts.
        Assert.Equal(["start 2", "end -3"], all.Events);
    }
}
