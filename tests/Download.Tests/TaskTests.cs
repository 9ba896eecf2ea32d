using Kaldor;
using VOSKKaldor;
using static Kaldor.KaldorDownloadErrorCode;

namespace Download.Tests;

public class TaskTests : DownloadTest
{
    static readonly byte[] content = Bytes(1, 500_000);

    [Fact]
    public void AFileIsPausedResumedAndCancelled()
    {
        Server.Add("file", content);
        Server.FaultOf = asked => asked.Before == 0 ? new() { SilentAfter = 200_000 } : Fault.None;
        DownloadTask task = KaldorManager.CreateSingleTask(Server.Url + "file", "own.bin", Folder["files"]);
        var told = Listen(task);
        Folder.File("files/own.bin.part.1", [1, 2, 3]); // left by another client that was killed
        task.Start();
        Until(() => task.QueryDownloadInfo().DownloadedSize == 200_000 && told.Contains("progress"));
        Assert.True(task.IsDownloading());
        task.Pause();
        task.Start();
        Until(() => told.Contains("success") || told.Contains("failed"));

        Assert.Equal(["start", "pause", "start", "success"], told.Where(what => what != "progress"));
        Assert.Equal(200_000, Server.Requests.Last().From);
        Assert.Equal(content, File.ReadAllBytes(Folder["files/own.bin"]));
        Assert.Equal([Folder["files/own.bin"]], Directory.GetFiles(Folder["files"]));
        Assert.Equal(
            (content.Length, content.Length, (int)DownloadStatus.Succeed, "127.0.0.1"),
            (
                task.downloadInfo.DownloadedSize,
                task.downloadInfo.TotalSize,
                task.GetDownloadStatus(),
                task.downloadInfo.CurrentHost
            )
        );

        task.Cancel(deleteFile: true);
        Until(() => told[^1] == "delete" && !File.Exists(Folder["files/own.bin"]));
    }

    /// <summary>
    /// The MD5 hash is unknown, so only the server's version tag shows that the remainder belongs to another file.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void AFileThatChangesMeanwhileIsFetchedAnew(bool ignoresCondition)
    {
        Server.Add("file", content);
        Server.FaultOf = asked =>
        {
            if (asked.Before > 0)
                return new() { IgnoresCondition = ignoresCondition };
            // This response still contains the old file.
            Server.Replace("file", Bytes(2, 500_000));
            return new() { CutAfter = 200_000 };
        };
        DownloadTask task = KaldorManager.CreateSingleTask(Server.Url + "file", "", Folder.Path);
        var told = Listen(task);
        task.Start();
        Until(() => told.Contains("success"));
        Assert.Equal(Bytes(2, 500_000), File.ReadAllBytes(Folder["file"]));
    }

    [Theory]
    [InlineData("ftp://server/file", "name", kUrlInvalid)]
    [InlineData("missing", "name", kHttp404)]
    [InlineData("file", "../outside", kSavePathCreateFailed)]
    [InlineData("file", "blocked", kNoStoragePermission)]
    public void ATaskThatCannotEndWellSaysWhy(string url, string name, int code)
    {
        Server.Add("file", content);
        // A directory blocks the file in which the download stores the version.
        Directory.CreateDirectory(Folder["files/blocked.part.version"]);
        DownloadTask task = KaldorManager.CreateSingleTask(url.Contains(':') ? url : Server.Url + url, name, Folder["files"]);
        var told = Listen(task);
        task.Start();
        Until(() => told.Contains("failed"));
        Assert.Equal((code, DownloadStatus.Failed), (task.downloadInfo.ErrorCode, task.downloadInfo.Status));
        Assert.False(File.Exists(Folder["outside"]));
        Assert.False(File.Exists(Folder["files/name.part"]));
    }

    [Fact]
    public void ARightFileIsKeptAndAPartOfOneCanBeFetched()
    {
        Server.Add("file", content);
        Folder.File("file", content);
        Folder.File("part", [1, 2, 3]);
        DownloadService service = Kaldor.Download.Service;
        DownloadTaskConfig[] configs =
        [
            new()
            {
                URL = Server.Url + "file",
                SavePath = Folder.Path,
                Md5 = PackageServer.Md5(content).ToUpperInvariant(),
            },
            new()
            {
                URL = Server.Url + "file",
                SavePath = Folder["part"],
                Name = "part",
                StartOffset = 100,
                EndOffset = 299,
            },
        ];
        DownloadMultiTask both = service.CreateMultiTask(new() { TaskConfigs = [.. configs] });
        DownloadMultiInfo? end = null;
        both.DownloadMultiSuccessEvent += info => end = info;
        both.DownloadMultiFailedEvent += info => end = info;
        both.Start();
        Until(() => end is not null);
        Assert.Equal((DownloadStatus.Succeed, 2), (end!.Status, end.DownloadedFilesCount));
        Assert.Single(Server.Requests);
        Assert.Equal(content[100..300], File.ReadAllBytes(Folder["part"]));
    }

    [Fact]
    public void AServerThatDoesNotAnswerHoldsNoOtherOneUp()
    {
        Server.Add("file", content);
        Server.FaultOf = _ => new() { SilentAfter = 0 };
        using var other = new PackageServer();
        other.Add("file", content);
        List<DownloadTask> stuck =
        [
            .. Enumerable.Range(0, 20).Select(i => KaldorManager.CreateSingleTask(Server.Url + "file", $"{i}", Folder.Path)),
        ];
        stuck.ForEach(task => task.Start());
        Until(() => Server.Requests.Count == 8);
        DownloadTask task = KaldorManager.CreateSingleTask(other.Url + "file", "other", Folder.Path);
        var told = Listen(task);
        task.Start();
        Until(() => told.Contains("success"));
        stuck.ForEach(task => task.Cancel(deleteFile: true));
    }

    [Fact]
    public void ALimitHolds()
    {
        Server.Add("file", content[..100_000]);
        DownloadTask task = KaldorManager.CreateSingleTask(Server.Url + "file", "", Folder.Path);
        var told = Listen(task);
        task.SetThrottleNetSpeed(100_000, 0, false);
        long start = System.Diagnostics.Stopwatch.GetTimestamp();
        task.Start();
        Until(() => told.Contains("success"));
        Assert.InRange(System.Diagnostics.Stopwatch.GetElapsedTime(start).TotalSeconds, 0.8, 60);
        Assert.InRange(told.Count(what => what == "progress"), 1, 600);
    }

    static List<string> Listen(DownloadTask task)
    {
        var told = new List<string>();
        task.DownloadStartEvent += _ => told.Add("start");
        task.DownloadPauseEvent += _ => told.Add("pause");
        task.DownloadDeleteEvent += _ => told.Add("delete");
        task.DownloadProgressEvent += _ => told.Add("progress");
        task.DownloadSuccessEvent += _ => told.Add("success");
        task.DownloadFailedEvent += _ => told.Add("failed");
        return told;
    }
}
