using Ambrix.AssetBundles;
using Tests;

namespace Assets.Tests.Downloads;

public sealed class DownloadSystemTests : IDisposable
{
    readonly TempFolder folder = new();
    static readonly byte[] content = TestData.Bytes(200_000, 1);

    readonly FileServer server = new(_ => content);
    readonly List<string> told = [];
    readonly string hash;

    public DownloadSystemTests()
    {
        hash = HashUtility.BytesMD5(content);
        DownloadSystem.Dispose();
        DownloadSystem.SetMaxDownlaoder(1);
    }

    public void Dispose()
    {
        DownloadSystem.Dispose();
        server.Dispose();
        folder.Dispose();
    }

    [Theory]
    [InlineData(1)]
    [InlineData(3)]
    public void NoMoreFilesThanAllowedAreUnderWay(int most)
    {
        DownloadSystem.SetMaxDownlaoder(most);
        server.Gathers = most;
        string[] names = ["a", "b", "c", "d", "e", "f"];
        var files = names.Select((name, i) => Add(name, weight: names.Length - i)).ToList();
        Assert.Same(files[0], DownloadSystem.AddDownloaderFile(server.UrlOf("a"), "other", "other", 0, 5));
        RunUntil(() => told.Count == names.Length);
        Assert.Equal(names.Select(name => "finished " + name).Order(), told.Order());
        Assert.Equal(most, server.MostAtOnce);
        if (most == 1)
            Assert.Equal(names, server.Requests);
        Assert.All(names, name => Assert.Equal(content, File.ReadAllBytes(folder[name])));
        Assert.Equal(100, files[0].GetPct());
    }

    [Theory]
    [InlineData(Answer.HangUp)]
    [InlineData(Answer.StandStill)]
    [InlineData(Answer.NotFound)]
    public void AFileThatDoesNotArriveIsToldAndComesWhenItIsTriedAgain(Answer answer)
    {
        server.Answer = answer;
        DownloadFileInfo file = Add("a", timeout: answer == Answer.StandStill ? 1 : 60);
        RunUntil(() => told.Count == 1);
        Assert.Equal(["failed a"], told);
        Assert.Equal(WebTaskRequestStatus.WT_NETFaield, file.GetRet());
        Assert.False(File.Exists(folder["a"]));

        server.Answer = Answer.Whole;
        file.timeout = 0;
        file.Stop();
        Assert.True(DownloadSystem.RetryDownloadFile(file.file_no));
        Assert.False(DownloadSystem.RetryDownloadFile(file.file_no));
        RunUntil(() => told.Count == 2);
        Assert.Equal("finished a", told[1]);
        Assert.Equal(content, File.ReadAllBytes(folder["a"]));
    }

    [Fact]
    public void AnotherDigestThanExpectedIsAFailure()
    {
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server.UrlOf("a"), folder["a"], hash.ToUpperInvariant(), 0, 60);
        file.AddFailCb(_ => told.Add("failed"));
        RunUntil(() => told.Count == 1);
        Assert.Equal(WebTaskRequestStatus.WT_MD5, file.GetRet());
        Assert.False(File.Exists(folder["a"]));
    }

    /// <summary>A server may send any amount of data, so the size in the manifest is the limit.</summary>
    [Fact]
    public void AFileThatIsTooLargeIsCutOff()
    {
        PatchManager.Instance._localPatchManifest.BundleList = [new() { Hash = hash, SizeBytes = 1 }];
        server.Answer = Answer.StandStill;
        DownloadFileInfo file = Add("a");
        RunUntil(() => told.Count == 1);
        PatchManager.Instance._localPatchManifest = new();
        Assert.Equal(WebTaskRequestStatus.WT_NETFaield, file.GetRet());
        Assert.Empty(Directory.GetFiles(folder.Path));
    }

    [Fact]
    public void ARemovedFileIsCutOffAndLeavesNothing()
    {
        server.Answer = Answer.StandStill;
        DownloadFileInfo file = Add("a");
        RunUntil(() => file.GetSize() > 0);
        Assert.True(DownloadSystem.RemoveDownloadFile(file.file_no));
        Assert.False(DownloadSystem.RemoveDownloadFile(file.file_no));
        Assert.False(File.Exists(folder["a"]));
        Assert.Null(DownloadSystem.CheckDownloadInfo(file.file_no));

        // A new download can use the same slot and the same URL.
        server.Answer = Answer.Whole;
        Add("a");
        RunUntil(() => told.Count == 1);
        Assert.Equal(["finished a"], told);
    }

    [Fact]
    public void AFaultyCallbackStopsNoOther()
    {
        DownloadFileInfo file = Add("a");
        file.AddFinishCb((_, _, _) => throw new InvalidOperationException("expected"));
        file.AddFinishCb((_, _, _) => told.Add("second"));
        ulong faulty = DownloadSystem.AddCallback(() => throw new InvalidOperationException("expected"));
        int ticks = 0;
        ulong counting = DownloadSystem.AddCallback(() => ticks++);
        RunUntil(() => told.Count == 2);
        Assert.Equal(["finished a", "second"], told);

        DownloadSystem.RemoveCallback(faulty);
        DownloadSystem.RemoveCallback(counting);
        int before = ticks;
        DownloadSystem.Update();
        DownloadSystem.Update();
        Assert.Equal(before + 1, ticks);
    }

    [Fact]
    public void WhoeverIsToldCanHaveTheFileFetchedAnew()
    {
        DownloadFileInfo file = Add("a");
        file.AddFinishCb(
            (number, _, _) =>
            {
                file.Stop();
                file.AddFinishCb((_, _, _) => told.Add("again"));
                DownloadSystem.RetryDownloadFile(number);
            }
        );
        RunUntil(() => told.Count == 2);
        Assert.Equal(["finished a", "again"], told);
    }

    /// <summary>This happens when a callback loads an asset whose bundle must be downloaded first.</summary>
    [Fact]
    public void AnUpdateFromWithinACallbackLosesNothing()
    {
        DownloadSystem.SetMaxDownlaoder(2);
        DownloadFileInfo[] files = [Add("a"), Add("b")];
        files[0].AddFinishCb((_, _, _) => DownloadSystem.Update());
        DownloadSystem.Update();
        RunUntil(() => Array.TrueForAll(files, file => file.IsFinish()), () => Array.ForEach(files, file => file.Update()));
        DownloadSystem.AddCallback(() =>
        {
            DownloadSystem.Update();
            told.Add("tick");
        });
        DownloadSystem.Update();
        Assert.Equal(["finished a", "finished b", "tick"], told.Distinct().Order());
    }

    [Fact]
    public void AScriptFetchesATextForItself()
    {
        var request = new WebGetRequest(server.UrlOf("a"));
        Assert.Null(request.GetData());
        request.SendRequest(60);
        RunUntil(request.IsDone);
        request.Completed += done => told.Add(done.URL);
        Assert.Equal(content, request.GetData());
        Assert.Equal([server.UrlOf("a")], told);
        Assert.False(request.HasError());
    }

    DownloadFileInfo Add(string name, int weight = 0, int timeout = 60)
    {
        DownloadFileInfo file = DownloadSystem.AddDownloaderFile(server.UrlOf(name), folder[name], hash, weight, timeout);
        file.AddFinishCb((_, path, _) => told.Add("finished " + Path.GetFileName(path)));
        file.AddFailCb(_ => told.Add("failed " + name));
        return file;
    }

    static void RunUntil(Func<bool> condition, Action? update = null) =>
        Waiting.Until(condition, update ?? DownloadSystem.Update);
}
