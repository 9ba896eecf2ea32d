using System.Text;
using Ambrix.AssetBundles;
using Kaldor;
using Microsoft.Win32.SafeHandles;
using VOSKKaldor;

namespace Download.Tests;

public class PackageTests : DownloadTest
{
    [Fact]
    public void APackageArrivesAndTellsHowFarItIs()
    {
        for (int i = 0; i < 50; i++)
            Server.Add($"many/file {i}#%.txt", Bytes(i, i * 100), i < 3 ? ["first"] : []);
        Server.Files.Add(null);
        Server.Add("large", Bytes(99, 3_000_000));
        PackageRun package = Package();
        package.Downloader.SetThrottleNetSpeed(6_000_000);
        package.Start();
        Until(() => package.Ends.Count == 1);

        Assert.Equal(["start 51", "end -3"], package.Told);
        Assert.Equal(51, package.Ends[0].Done.Length);
        CheckFiles();
        Assert.NotEmpty(package.Progress);
        Assert.Equal(package.Progress.Order(), package.Progress);
        Assert.All(package.Progress, told => Assert.Equal(3_122_500, told.Total));

        KVEXDownloader downloader = package.Downloader;
        Assert.True(downloader.IsAllFilesDownloaded());
        Assert.Equal(51, downloader.GetResCount());
        Assert.Equal(300, downloader.GetDownloadedBytesByLabel("first"));
        KVEXResInfo large = downloader.GetResInfo("large");
        Assert.Equal(51, large.index);
        Assert.Equal(large.kvexId, KaldorManager.GetKvexID("package", Folder.Path + "/", ""));
        Assert.Equal(Folder["package/large"], large.absPath);
        Assert.Equal("index:50; name:; md5:; savePath:; absPath:; resPath:", new KVEXResInfo(large.kvexId, 50).Description());

        int asked = Server.Requests.Count;
        package.Start();
        Until(() => package.Ends.Count == 2);
        Assert.Equal(asked, Server.Requests.Count);

        // A damaged or deleted file is downloaded again.
        File.WriteAllBytes(large.absPath, new byte[3_000_000]);
        Assert.False(downloader.IsResFileCorrect(large));
        Assert.True(downloader.DeleteRes("many/file 7#%.txt"));
        Assert.Equal(0, downloader.GetListResDataDownloadedBytes(["many/file 7#%.txt"]));
        package.Start();
        Until(() => package.Ends.Count == 3);
        Assert.Equal(asked + 2, Server.Requests.Count);
        CheckFiles();
    }

    /// <summary>For example when the disk is full. Here, a directory blocks the path of the list.</summary>
    [Fact]
    public void WhatIsHereCanBeUsedThoughTheDiskTakesNothing()
    {
        Server.Add("file", Bytes(1, 1000));
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        Directory.CreateDirectory(Folder["package.list.part"]);
        PackageRun next = package.StartAgain();
        Until(() => next.Ends.Count == 1);
        Assert.Equal(-3, next.Ends[0].Status);
    }

    /// <summary>A client locks a partial file until the file is at its final path, and for a moment longer.</summary>
    [Theory]
    [InlineData("package.list")]
    [InlineData("package/file")]
    public void WhatAnotherClientHasJustPutInPlaceIsWaitedFor(string name)
    {
        Server.Add("file", Bytes(1, 1000));
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        if (name != "package.list")
            File.Delete(Folder["package.list"]);
        SafeFileHandle locked = File.OpenHandle(Folder[name], access: FileAccess.ReadWrite, share: FileShare.None);
        Task unlocked = Task.Delay(100).ContinueWith(_ => locked.Dispose(), TaskScheduler.Default);
        PackageRun next = package.StartAgain();
        Until(() => next.Inits.Count == 1);
        Assert.Equal([name == "package.list" ? "+ - *" : "+file - *"], next.Inits);
        Until(() => unlocked.IsCompleted);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ABadServerHoldsNoOtherPackageUp(bool isSilent)
    {
        Transfer.Pause = TimeSpan.FromHours(1);
        for (int i = 0; i < 2 * DownloadQueue.MostAtOnce; i++)
            Server.Add($"bad/{i}", Bytes(i, 10), "bad");
        Server.Add("good", Bytes(99, 10), "good");
        Fault fault = isSilent ? new() { SilentAfter = 0 } : new() { Status = 503 };
        Server.FaultOf = asked => asked.Path.Contains("bad/") ? fault : Fault.None;
        foreach (string name in new[] { "bad", "worse" })
        {
            PackageRun resting = Package("Label", name: name);
            resting.Wrapper.label = "bad";
            resting.Start();
        }
        Until(() => Server.Requests.Count(asked => asked.Path.Contains("bad/")) >= DownloadQueue.MostAtOnce);

        PackageRun good = Package("Label", name: "good");
        good.Wrapper.label = "good";
        good.Start();
        Until(() => good.Ends.Count == 1);
        Assert.Equal("end -3", good.Told[^1]);
    }

    [Fact]
    public void PartsOfAPackageArriveAlone()
    {
        Server.Add("near/a", Bytes(1, 10), "first");
        Server.Add("near/b", Bytes(2, 10));
        Server.Add("nearby", Bytes(3, 10), "first");
        foreach (
            var (type, target, expected) in new (string, Action<KaldorDownloaderWrapper>, string)[]
            {
                ("Label", wrapper => wrapper.label = "first", "near/a nearby"),
                ("Directory", wrapper => wrapper.directory = "near", "near/a near/b"),
                ("ResList", wrapper => wrapper.resList = ["nearby", "near/b"], "nearby near/b"),
            }
        )
        {
            PackageRun package = Package(type, name: type);
            target(package.Wrapper);
            package.Start();
            Until(() => package.Ends.Count == 1);
            Assert.Equal(
                (-3, expected),
                (package.Ends[0].Status, string.Join(' ', package.Ends[0].Done.Order()).Replace("near/b nearby", "nearby near/b"))
            );
            Assert.Equal(2, Directory.GetFiles(Folder[type], "*", SearchOption.AllDirectories).Length);
        }

        KVEXDownloader downloader = Package("Label", name: "Label").Downloader;
        Assert.Equal(-1, downloader.CreateBatchByLabel("unknown", false));
        Assert.Equal(-1, downloader.CreateBatchByResList(["unknown"], false));
        // Scripts pass on the empty list of a callback as null.
        Assert.Equal(0, downloader.GetListResDataTotalBytes((KVEXResInfo[])null!));
        int status = 0;
        downloader.DownloadResList((string[])null!, new() { OnBatchEndHandler = (_, _, _, end, _) => status = end }, false);
        Until(() => status == -3);
    }

    [Fact]
    public void WhatANewListChangesIsFetchedAndNothingElse()
    {
        Server.Add("same", Bytes(1, 1000));
        Server.Add("changed", Bytes(2, 1000));
        Server.Add("gone/one", Bytes(3, 1000));
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        Assert.Equal(["+same,changed,gone/one - *"], package.Inits);

        // The size stays the same, so that only the list shows the change.
        byte[] former = Server.Files[1]!.Value.Content;
        Server.Replace("changed", Bytes(4, 1000));
        Server.Files[2] = null;
        // The file replaces a directory.
        Server.Add("gone", Bytes(5, 1000));
        Server.FaultOf = asked => asked.Path == "changed" ? new() { Status = 404 } : Fault.None;
        PackageRun next = package.StartAgain();
        Until(() => next.Ends.Count == 1);
        Assert.Equal(["+gone -gone/one *changed"], next.Inits);
        Assert.Equal(["changed"], next.Ends[0].Unfinished);
        Assert.Equal(KaldorDownloadErrorCode.kHttp404, next.Ends[0].Status);
        // The old file remains until the new one is complete.
        Assert.Equal(former, File.ReadAllBytes(Folder["package/changed"]));

        // The next run also detects that the file is outdated.
        Server.FaultOf = _ => Fault.None;
        Server.Requests.Clear();
        PackageRun last = next.StartAgain();
        Until(() => last.Ends.Count == 1);
        Assert.Equal([PackageServer.ListPath, "changed"], Server.Requests.Select(asked => asked.Path));
        CheckFiles();
    }

    /// <summary>The game may have loaded the list long before.</summary>
    [Fact]
    public void ANewVersionArrivesThoughTheListIsOlder()
    {
        Server.Add("changed", Bytes(1, 1000));
        Server.Add("gone", Bytes(2, 1000));
        PackageRun package = Package();
        package.Downloader.SetRetryTime(1);
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        Until(() => package.Ends.Count == 1);
        Assert.True(package.Downloader.DeleteRes("changed"));
        Assert.True(package.Downloader.DeleteRes("gone"));
        Server.Replace("changed", Bytes(3, 2000));
        Server.Files[1] = null;

        package.Start();
        Until(() => package.Ends.Count == 2);
        Assert.NotEqual(-3, package.Ends[^1].Status);
        package.Start();
        Until(() => package.Ends.Count == 3);
        Assert.Equal(-3, package.Ends[^1].Status);
        CheckFiles();
    }

    /// <summary>For example when a player presses the button twice.</summary>
    [Fact]
    public void WhatIsOnItsWayIsNotFetchedAgainForANewStart()
    {
        for (int i = 0; i < 20; i++)
            Server.Add($"{i}", Bytes(i, 200_000));
        PackageRun package = Package();
        package.Downloader.SetThrottleNetSpeed(4_000_000);
        package.Start();
        package.Start();
        Until(() => package.Ends.Count == 2);
        Assert.Equal(["+0,1,2,3,4,5,6,7,8,9,10,11,12,13,14,15,16,17,18,19 - *", "+ - *"], package.Inits);
        Assert.Equal(2 + 20, Server.Requests.Count);
        CheckFiles();
    }

    [Fact]
    public void AnOldVersionThatComesLateDoesNotReplaceTheNewOne()
    {
        using var newIsHere = new ManualResetEventSlim();
        Server.Add("changed", Bytes(1, 20_000));
        const int begun = 2; // The first chunk is the list.
        int pieces = 0;
        Server.Sent = _ =>
        {
            if (Interlocked.Increment(ref pieces) == begun)
                newIsHere.Wait();
        };
        PackageRun package = Package().Start();
        Until(() => Volatile.Read(ref pieces) == begun);
        int first = package.Wrapper.batchId;

        Server.Replace("changed", Bytes(2, 20_000));
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        // The first batch now also has the new version.
        Until(() => package.Ends.Count == 2);
        newIsHere.Set();
        Assert.Equal([-3, -3], package.Ends.Select(end => end.Status));
        CheckFiles();

        Server.Replace("changed", Bytes(3, 30_000));
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        Until(() => package.Ends.Count == 3);
        package.Downloader.DeleteRes("changed");
        package.Downloader.StartDownload(first);
        Until(() => package.Ends.Count == 4);
        Assert.Equal(-3, package.Ends[^1].Status);
        CheckFiles();
    }

    [Fact]
    public void AnOldBundleBesideTheStoreIsKnownAsSuchWhenTheStoreIsGone()
    {
        Server.AddBundle("bundle", Bytes(1, 1000));
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        using var store = new CppVirtualFileSystem(Folder["store"], Folder["store.npk"]);
        package.Downloader.SetFileSystem(store);
        Server.Replace("bundle", Bytes(2, 1000));
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        Until(() => package.Ends.Count == 2);

        package.Downloader.SetFileSystem(null);
        package.Start();
        Until(() => package.Ends.Count == 3);
        Assert.Equal(Bytes(2, 1000), File.ReadAllBytes(Folder["package/bundle"]));
        PatchManager.Instance._DlcVFS.Clear();
    }

    /// <summary>
    /// This also applies if the new version is downloaded in a later run than its list. Versions that the manifest names are
    /// kept.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AStoreKeepsNoFormerVersions(bool isNamed)
    {
        byte[][] versions = [.. Enumerable.Range(0, 3).Select(i => Bytes(i, 1000))];
        Server.AddBundle("bundle", versions[0]);
        Server.AddBundle("other", Bytes(9, 1000));
        using var store = new CppVirtualFileSystem(Folder["store"], Folder["store.npk"]);
        if (isNamed)
            PatchManager.Instance._localPatchManifest.BundleList.Add(new() { Hash = PackageServer.Md5(versions[0]) });
        PackageRun package = Package();
        package.Downloader.SetFileSystem(store);
        package.Start();
        Until(() => package.Ends.Count == 1);

        Server.Replace("bundle", versions[1]);
        package.Downloader.Init(new() { url = Server.ListUrl });
        Until(() => package.Inits.Count == 2);
        Assert.True(store.Contains(PackageServer.Md5(versions[0])));
        Server.Replace("bundle", versions[2]);
        package = package.StartAgain();
        Until(() => package.Ends.Count == 1 && store.Contains(PackageServer.Md5(versions[0])) == isNamed);
        Assert.True(store.Contains(PackageServer.Md5(versions[2])));
        Assert.True(store.Contains(PackageServer.Md5(Bytes(9, 1000))));
        PatchManager.Instance._localPatchManifest = new();
        PatchManager.Instance._DlcVFS.Clear();
    }

    /// <summary>
    /// Otherwise, a server could make the client read any file into memory, and decide which bundles remain in the store.
    /// </summary>
    [Fact]
    public void FileOfAPackageIsNoListOfAPackage()
    {
        const string Name = "package with a list";
        byte[] former = Bytes(1, 1000);
        Server.AddBundle("bundle", former);
        Server.Add(
            "file.list",
            Encoding.UTF8.GetBytes($$"""{"version":1,"files":[{"store":"{{PackageServer.Md5(former)}}"}]}""")
        );
        using var store = new CppVirtualFileSystem(Folder["store"], Folder["store.npk"]);
        PackageRun package = new(KaldorManager.CreateDownloader("AllRes", 0, Name, "", "", false), Server.ListUrl);
        package.Downloader.SetFileSystem(store);
        package.Start();
        Until(() => package.Ends.Count == 1);
        Assert.True(File.Exists(AssetPathHelper.MakePersistentLoadPath(Name + "/file.list")));

        Server.Replace("bundle", Bytes(2, 1000));
        package = package.StartAgain();
        Until(() => package.Ends.Count == 1 && !store.Contains(PackageServer.Md5(former)));
        Directory.Delete(AssetPathHelper.MakePersistentLoadPath(Name), recursive: true);
        File.Delete(AssetPathHelper.MakePersistentLoadPath(Name + ".list"));
        PatchManager.Instance._DlcVFS.Clear();
    }

    [Fact]
    public void HalvesCountFromTheStart()
    {
        Server.Add("file", Bytes(1, 500_000));
        Server.FaultOf = asked => asked.Path == "file" ? new() { SilentAfter = 200_000 } : Fault.None;
        PackageRun package = Package().Start();
        Until(() => package.Downloader.GetAllResDataDownloadedBytes() == 200_000);
        KaldorManager.ReleaseDownloader(package.Wrapper.kvexId);

        PackageRun next = Package();
        next.Downloader.Init(new() { url = Server.ListUrl });
        Until(() => next.Inits.Count == 1);
        Assert.Equal(200_000, next.Downloader.GetAllResDataDownloadedBytes());
    }

    [Fact]
    public void WhatWasReleasedCanStartAgain()
    {
        Server.Add("file", Bytes(1, 1000));
        PackageRun package = Package();
        package.Downloader.Release();
        package.Start();
        Until(() => package.Ends.Count == 1);
        CheckFiles();
    }

    [Fact]
    public void WhatNeverArrivedCanLeaveTheList()
    {
        Server.Add("near", Bytes(1, 1000), "near");
        Server.Add("far/away", Bytes(2, 1000));
        PackageRun package = Package("Label");
        package.Wrapper.label = "near";
        package.Start();
        Until(() => package.Ends.Count == 1);

        Server.Files[1] = null;
        package.Wrapper.InitAndStart(Server.ListUrl, null, null, null);
        Until(() => package.Inits.Count == 2);
        Assert.Equal("+ -far/away *", package.Inits[1]);
        Until(() => package.Ends.Count == 2);
    }

    [Fact]
    public void OnlyWhatNoBatchAsksForIsClearedAndItCanComeAgain()
    {
        Server.Add("a", Bytes(1, 10), "first");
        Server.Add("b", Bytes(2, 10));
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        package.Downloader.ClearResNotInBatch();
        CheckFiles();
        KaldorManager.ReleaseDownloader(package.Wrapper.kvexId);

        PackageRun less = Package("Label");
        less.Wrapper.label = "first";
        less.Start();
        Until(() => less.Ends.Count == 1);
        less.Downloader.ClearResNotInBatch();
        Assert.Equal([Folder["package/a"]], Directory.GetFiles(Folder["package"]));
        less.Downloader.DownloadResList(["b"], null, false);
        Until(() => File.Exists(Folder["package/b"]));
        CheckFiles();
    }

    [Fact]
    public void ABatchPausesAndGoesOnAndEndsOnceForEachStart()
    {
        Server.Add("large", Bytes(1, 4_000_000));
        Server.Add("small", Bytes(2, 1000));
        PackageRun package = Package(sequential: true);
        // The transfer stalls in the middle, so it cannot complete before the pause.
        Server.FaultOf = asked => asked is { Path: "large", Before: 0 } ? new() { SilentAfter = 2_000_000 } : Fault.None;
        package.Start();
        Until(() => Server.SentBytes >= 2_000_000 && package.Progress.Any(told => told.Bytes > 0));
        package.Downloader.PauseDownload(-1);
        package.Downloader.PauseDownload(-1);
        int batch = package.Wrapper.batchId;
        package.Downloader.StartDownload(batch);
        Until(() => package.Ends.Count == 2);
        Assert.Equal(["start 2", "end -2", "start 2", "end -3"], package.Told);
        Assert.Contains(Server.Requests, asked => asked is { Path: "large", From: > 0 });
        CheckFiles();

        // Releasing the downloader also ends active downloads.
        package.Downloader.DeleteRes("large");
        Server.FaultOf = _ => new() { SilentAfter = 0 };
        package.Downloader.StartDownload(batch);
        KaldorManager.ReleaseDownloader(package.Wrapper.kvexId);
        Until(() => package.Ends.Count == 3);
        Assert.Equal("end -2", package.Told[^1]);
    }

    /// <summary>
    /// A pause must also stop waiting downloads: those that a speed limit delays, and those that wait for a retry.
    /// </summary>
    [Theory]
    [InlineData(50_000, 0)]
    [InlineData(0, 503)]
    public void WhatWaitsIsPausedAsWell(int limit, int status)
    {
        for (int i = 0; i < 30; i++)
            Server.Add($"{i}", Bytes(i, 100_000));
        Server.FaultOf = asked => asked.Path == PackageServer.ListPath ? Fault.None : new() { Status = status };
        Transfer.Pause = TimeSpan.FromSeconds(5);
        PackageRun package = Package().Start();
        package.Downloader.SetThrottleNetSpeed(limit);
        for (int end = 1, requestCount = 1; end <= 10; end++)
        {
            Until(() => Server.Requests.Count > requestCount);
            package.Downloader.PauseDownload(-1);
            Until(() => package.Ends.Count == end);
            requestCount = Server.Requests.Count;
            package.Downloader.StartDownload(-1);
        }
        Transfer.Pause = TimeSpan.FromMilliseconds(1);
        package.Downloader.PauseDownload(-1);
        package.Downloader.SetThrottleNetSpeed(0);
        Server.FaultOf = _ => Fault.None;
        package.Downloader.StartDownload(-1);
        Until(() => package.Ends.Count == 12);
        Assert.Equal(-3, package.Ends[^1].Status);
        CheckFiles();
    }

    [Fact]
    public void WhatMattersMoreComesFirstAndWhatTwoWantIsFetchedOnce()
    {
        for (int i = 0; i < 20; i++)
            Server.Add($"far/{i}", Bytes(i, 100_000));
        Server.Add("near", Bytes(50, 1000), "near");
        // The first downloads stall, so that the urgent one must overtake them.
        Server.FaultOf = asked =>
            asked is { Path: not "near" and not PackageServer.ListPath, Before: 0 } ? new() { SilentAfter = 50_000 } : Fault.None;
        PackageRun all = Package();
        all.Start();
        Until(() => Server.Requests.Count == 1 + DownloadQueue.MostAtOnce);
        KVEXDownloader downloader = all.Downloader;
        int urgent = downloader.CreateBatchByLabel("near", false);
        downloader.SetPriority(urgent, 1, PriorityPolicy.POLICY_FIFO);
        int? status = null;
        downloader.RegisterBatchListener(urgent, new() { OnBatchEndHandler = (_, _, _, end, _) => status = end });
        downloader.StartDownload(urgent);
        Until(() => status is not null);
        Assert.Equal(-3, status);
        Assert.Empty(all.Ends);

        Server.FaultOf = _ => Fault.None;
        downloader.PauseDownload(all.Wrapper.batchId);
        downloader.StartDownload(all.Wrapper.batchId);
        Until(() => all.Ends.Count == 2);
        CheckFiles();
        Assert.Single(Server.Requests, asked => asked.Path == "near");
    }

    [Fact]
    public void WhatHasArrivedForAnotherBatchIsNotMissing()
    {
        using var isHere = new ManualResetEventSlim();
        Server.Add("wanted", Bytes(1, 10), "near");
        Server.Add("slow", Bytes(2, 10));
        Server.FaultOf = asked =>
        {
            if (asked.Path == "slow")
                isHere.Wait();
            return asked is { Path: "wanted", Before: 0 } ? new() { Status = 404 } : Fault.None;
        };
        PackageRun all = Package(sequential: true).Start();
        Until(() => Server.Requests.Any(asked => asked.Path == "slow"));
        int? status = null;
        all.Downloader.DownloadByLabel("near", new() { OnBatchEndHandler = (_, _, _, end, _) => status = end }, false);
        Until(() => status == -3);
        isHere.Set();
        Until(() => all.Ends.Count == 1);
        Assert.Equal(["start 2", "end -3"], all.Told);
    }
}
