/*
 * Runs the static download system against a local file server and records each outcome as a string
 * in one event list. Since the system is static, the constructor and Dispose both reset it. A test
 * queues files with AddDownload, whose callbacks append "finished" or "failed" entries, and then
 * calls RunUntil, which keeps updating the system until the awaited condition holds. The tests
 * then compare the event list, the status of the file and what lies in the temporary folder.
 */
using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Downloads;

public sealed class DownloadSystemTests : IDisposable
{
    readonly TempDirectory folder = new();
    static readonly byte[] content = TestData.Bytes(200_000, 1);

    readonly FileServer server = new(_ => content);
    readonly List<string> events = [];
    readonly string hash;

    public DownloadSystemTests()
    {
        // The expected hash comes from the same bytes that the server sends, so a complete
        // download passes the check by default.
        hash = HashUtility.BytesMD5(content);
        // Downloads and callbacks of an earlier test would still be in the static system, so they
        // are dropped before the limit is set. One download at a time is the starting point for
        // each test here.
        DownloadSystem.Dispose();
        DownloadSystem.SetMaxDownlaoder(1);
    }

    public void Dispose()
    {
        // The system goes first, so that no running download loses its server or its target folder
        // while it is still in use.
        DownloadSystem.Dispose();
        server.Dispose();
        folder.Dispose();
    }

    [Theory]
    [InlineData(1)]
    [InlineData(3)]
    public void ConcurrentDownloadsAreLimited(int maxDownloads)
    {
        DownloadSystem.SetMaxDownlaoder(maxDownloads);
        server.RequiredConcurrency = maxDownloads;
        string[] names = ["a", "b", "c", "d", "e", "f"];
        // The weights fall from 6 for "a" to 1 for "f", so the order by weight is also the order
        // of adding, and a single download slot must request the files in just that order.
        var files = names.Select((name, i) => AddDownload(name, weight: names.Length - i)).ToList();
        // The URL of "a" is already queued, so the existing entry comes back and the other path,
        // hash, weight and timeout are ignored.
        Assert.Same(files[0], DownloadSystem.AddDownloaderFile(server.GetUrl("a"), "other", "other", 0, 5));
        RunUntil(() => events.Count == names.Length);
        // Both sides are sorted because parallel downloads may finish in any order.
        Assert.Equal(names.Select(name => "finished " + name).Order(), events.Order());
        Assert.Equal(maxDownloads, server.MaxConcurrency);
        if (maxDownloads == 1)
            Assert.Equal(names, server.Requests);
        Assert.All(names, name => Assert.Equal(content, File.ReadAllBytes(folder[name])));
        Assert.Equal(100, files[0].GetPct());
    }

    [Theory]
    [InlineData(FileResponse.Disconnect)]
    [InlineData(FileResponse.Stall)]
    [InlineData(FileResponse.NotFound)]
    public void FailedDownloadIsReportedAndCanBeRetried(FileResponse response)
    {
        server.Response = response;
        // Only the stalled response has to run into the timeout, so it alone gets a short one.
        DownloadFileInfo file = AddDownload("a", timeout: response == FileResponse.Stall ? 1 : 60);
        RunUntil(() => events.Count == 1);
        Assert.Equal(["failed a"], events);
        Assert.Equal(WebTaskRequestStatus.WT_NETFaield, file.GetRet());
        // A failed download must not leave a partial file under the final name.
        Assert.False(File.Exists(folder["a"]));

        server.Response = FileResponse.Complete;
        file.timeout = 0;
        file.Stop();
        // The first retry restarts the stopped file. The second is refused, because the file is
        // then no longer waiting for a retry.
        Assert.True(DownloadSystem.RetryDownloadFile(file.file_no));
        Assert.False(DownloadSystem.RetryDownloadFile(file.file_no));
        RunUntil(() => events.Count == 2);
        // The finish callback was added before the failure, so it has to survive both Stop and the
        // retry.
        Assert.Equal("finished a", events[1]);
        Assert.Equal(content, File.ReadAllBytes(folder["a"]));
    }

    [Fact]
    public void DownloadFailsIfHashDiffers()
    {
        // The hash has the right digits but upper-case letters. The check compares letter case
        // too, so this counts as a different hash.
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server.GetUrl("a"), folder["a"], hash.ToUpperInvariant(), 0, 60);
        file.AddFailCb(_ => events.Add("failed"));
        RunUntil(() => events.Count == 1);
        Assert.Equal(WebTaskRequestStatus.WT_MD5, file.GetRet());
        Assert.False(File.Exists(folder["a"]));
    }

    /// <summary>A server may send any amount of data, so the size in the manifest is the limit.</summary>
    [Fact]
    public void DownloadFailsIfFileExceedsManifestSize()
    {
        // The manifest entry is matched to the download by its hash. It allows 1 byte, while the
        // server has 200,000.
        PatchManager.Instance._localPatchManifest.BundleList = [new() { Hash = hash, SizeBytes = 1 }];
        // A stalled response never completes, and the timeout is long, so the failure has to come
        // from the size check while data arrives.
        server.Response = FileResponse.Stall;
        DownloadFileInfo file = AddDownload("a");
        RunUntil(() => events.Count == 1);
        // The manifest belongs to a singleton, so the limit is taken away before the assertions,
        // which may throw.
        PatchManager.Instance._localPatchManifest = new();
        Assert.Equal(WebTaskRequestStatus.WT_NETFaield, file.GetRet());
        // The whole folder is checked, which also covers partial data under another name.
        Assert.Empty(Directory.GetFiles(folder.Path));
    }

    [Fact]
    public void RemovedDownloadStopsAndDeletesItsFile()
    {
        server.Response = FileResponse.Stall;
        DownloadFileInfo file = AddDownload("a");
        // Waiting for the first bytes makes sure that the removal hits a download in progress and
        // not one that is still queued.
        RunUntil(() => file.GetSize() > 0);
        Assert.True(DownloadSystem.RemoveDownloadFile(file.file_no));
        Assert.False(DownloadSystem.RemoveDownloadFile(file.file_no));
        Assert.False(File.Exists(folder["a"]));
        Assert.Null(DownloadSystem.CheckDownloadInfo(file.file_no));

        // A new download can use the same slot and the same URL.
        server.Response = FileResponse.Complete;
        AddDownload("a");
        RunUntil(() => events.Count == 1);
        // The only event comes from the second download, so the removed one reported neither
        // success nor failure.
        Assert.Equal(["finished a"], events);
    }

    [Fact]
    public void ThrowingCallbackDoesNotStopOthers()
    {
        DownloadFileInfo file = AddDownload("a");
        // This callback sits between the one from AddDownload and the one that adds "second", so
        // its exception must not end the round of callbacks.
        file.AddFinishCb((_, _, _) => throw new InvalidOperationException("expected"));
        file.AddFinishCb((_, _, _) => events.Add("second"));
        ulong throwingCallback = DownloadSystem.AddCallback(() => throw new InvalidOperationException("expected"));
        int ticks = 0;
        ulong countingCallback = DownloadSystem.AddCallback(() => ticks++);
        RunUntil(() => events.Count == 2);
        Assert.Equal(["finished a", "second"], events);

        DownloadSystem.RemoveCallback(throwingCallback);
        DownloadSystem.RemoveCallback(countingCallback);
        // A removed callback still runs once: the two updates together raise the count by 1, not
        // by 0 or 2.
        int previousTicks = ticks;
        DownloadSystem.Update();
        DownloadSystem.Update();
        Assert.Equal(previousTicks + 1, ticks);
    }

    [Fact]
    public void FinishCallbackCanRestartDownload()
    {
        DownloadFileInfo file = AddDownload("a");
        file.AddFinishCb(
            (number, _, _) =>
            {
                file.Stop();
                // The second event must come from this new callback and not from a repeated call
                // of the one that AddDownload registered.
                file.AddFinishCb((_, _, _) => events.Add("again"));
                DownloadSystem.RetryDownloadFile(number);
            }
        );
        RunUntil(() => events.Count == 2);
        Assert.Equal(["finished a", "again"], events);
    }

    /// <summary>
    /// A callback of the download system can update the system again, for example if it loads an asset whose bundle must be
    /// downloaded first.
    /// </summary>
    [Fact]
    public void NestedUpdateInCallbackKeepsAllEvents()
    {
        DownloadSystem.SetMaxDownlaoder(2);
        DownloadFileInfo[] files = [AddDownload("a"), AddDownload("b")];
        files[0].AddFinishCb((_, _, _) => DownloadSystem.Update());
        DownloadSystem.Update();
        // After one update has started both downloads, only the files themselves are updated. The
        // system therefore finds both finished in one later pass, in which the callback of "a"
        // updates it again.
        RunUntil(() => Array.TrueForAll(files, file => file.IsFinish()), () => Array.ForEach(files, file => file.Update()));
        DownloadSystem.AddCallback(() =>
        {
            DownloadSystem.Update();
            events.Add("tick");
        });
        DownloadSystem.Update();
        // Nested updates may repeat an event, so duplicates are merged. What counts is that none
        // is lost.
        Assert.Equal(["finished a", "finished b", "tick"], events.Distinct().Order());
    }

    [Fact]
    public void WebRequestReturnsResponseAndNotifiesLateSubscriber()
    {
        var request = new WebGetRequest(server.GetUrl("a"));
        Assert.Null(request.GetData());
        request.SendRequest(60);
        RunUntil(request.IsDone);
        // The request is already done here. The handler has to run at once, as no update follows
        // before the check.
        request.Completed += done => events.Add(done.URL);
        Assert.Equal(content, request.GetData());
        Assert.Equal([server.GetUrl("a")], events);
        Assert.False(request.HasError());
    }

    DownloadFileInfo AddDownload(string name, int weight = 0, int timeout = 60)
    {
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server.GetUrl(name), folder[name], hash, weight, timeout);
        file.AddFinishCb((_, path, _) => events.Add("finished " + Path.GetFileName(path)));
        file.AddFailCb(_ => events.Add("failed " + name));
        return file;
    }

    /// <summary>
    /// Updates the whole download system between checks unless the caller passes a narrower step.
    /// </summary>
    static void RunUntil(Func<bool> condition, Action? update = null) =>
        Waiting.Until(condition, update ?? DownloadSystem.Update);
}
