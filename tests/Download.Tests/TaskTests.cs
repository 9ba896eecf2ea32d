/*
 * Tests download tasks that are created directly, without a package list: single tasks from
 * KaldorManager and a multi-task from the service. Most tests attach RecordEvents before the
 * start, so that no event is missed, and then wait until the recorded names show the expected
 * state. The server's faults hold a transfer at a known byte, which makes pausing, resuming and a
 * change of the file repeatable.
 */
using Kaldor;
using VOSKKaldor;
using static Kaldor.KaldorDownloadErrorCode;

namespace Download.Tests;

public class TaskTests : DownloadTest
{
    static readonly byte[] content = GetRandomBytes(1, 500_000);

    [Fact]
    public void FileDownloadIsPausedResumedAndCancelled()
    {
        Server.Add("file", content);
        // The first response stops after 200,000 bytes without ending, so the task is still
        // downloading when it is paused. The second request is served normally.
        Server.SelectFault = request => request.PreviousRequests == 0 ? new() { StallAfter = 200_000 } : ServerFault.None;
        DownloadTask task = KaldorManager.CreateSingleTask(Server.Url + "file", "own.bin", WorkDirectory["files"]);
        var events = RecordEvents(task);
        WorkDirectory.WriteFile("files/own.bin.part.1", [1, 2, 3]); // left by another client that was killed
        task.Start();
        // Waiting for exactly the stalled size fixes the point of the pause, and with it the range
        // start of 200,000 that is checked below.
        WaitUntil(() => task.QueryDownloadInfo().DownloadedSize == 200_000 && events.Contains("progress"));
        Assert.True(task.IsDownloading());
        task.Pause();
        task.Start();
        WaitUntil(() => events.Contains("success") || events.Contains("failed"));

        // The number of progress events depends on timing, so they are left out of the comparison.
        Assert.Equal(["start", "pause", "start", "success"], events.Where(name => name != "progress"));
        Assert.Equal(200_000, Server.Requests.Last().RangeStart);
        Assert.Equal(content, File.ReadAllBytes(WorkDirectory["files/own.bin"]));
        // The finished file must be the only one left. This covers the task's own temporary files
        // and the foreign part file written above.
        Assert.Equal([WorkDirectory["files/own.bin"]], Directory.GetFiles(WorkDirectory["files"]));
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
        // The event and the removal of the file are both awaited, so the test does not depend on
        // their order or on Cancel finishing them before it returns.
        WaitUntil(() => events[^1] == "delete" && !File.Exists(WorkDirectory["files/own.bin"]));
    }

    /// <summary>
    /// The MD5 hash is unknown, so only the server's version tag shows that the remainder belongs to another file.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void FileChangedDuringDownloadIsDownloadedAgain(bool ignoresCondition)
    {
        Server.Add("file", content);
        Server.SelectFault = request =>
        {
            // If the condition is ignored, the server sends the requested range of the new file,
            // and the client itself has to notice the other version. Joining 200,000 old bytes
            // with 300,000 new ones would give the correct length but mixed content.
            if (request.PreviousRequests > 0)
                return new() { IgnoresCondition = ignoresCondition };
            // This response still contains the old file.
            Server.Replace("file", GetRandomBytes(2, 500_000));
            return new() { CutAfter = 200_000 };
        };
        // With an empty name the file is saved under the last part of the URL, here "file".
        DownloadTask task = KaldorManager.CreateSingleTask(Server.Url + "file", "", WorkDirectory.Path);
        var events = RecordEvents(task);
        task.Start();
        WaitUntil(() => events.Contains("success"));
        Assert.Equal(GetRandomBytes(2, 500_000), File.ReadAllBytes(WorkDirectory["file"]));
    }

    /// <summary>
    /// A URL without a colon is a path on the test server. "../outside" would lead from the files
    /// directory to its parent, which is why the test looks for "outside" in the work directory.
    /// </summary>
    [Theory]
    [InlineData("ftp://server/file", "name", kUrlInvalid)]
    [InlineData("missing", "name", kHttp404)]
    [InlineData("file", "../outside", kSavePathCreateFailed)]
    [InlineData("file", "blocked", kNoStoragePermission)]
    public void FailedTaskReportsErrorCode(string url, string name, int code)
    {
        Server.Add("file", content);
        // A directory blocks the file in which the download stores the version.
        Directory.CreateDirectory(WorkDirectory["files/blocked.part.version"]);
        DownloadTask task = KaldorManager.CreateSingleTask(
            url.Contains(':') ? url : Server.Url + url,
            name,
            WorkDirectory["files"]
        );
        var events = RecordEvents(task);
        task.Start();
        WaitUntil(() => events.Contains("failed"));
        Assert.Equal((code, DownloadStatus.Failed), (task.downloadInfo.ErrorCode, task.downloadInfo.Status));
        Assert.False(File.Exists(WorkDirectory["outside"]));
        // A download that ended with 404 must not leave a partial file behind.
        Assert.False(File.Exists(WorkDirectory["files/name.part"]));
    }

    [Fact]
    public void CorrectFileIsKeptAndByteRangeIsDownloaded()
    {
        Server.Add("file", content);
        // This file already has the expected content, so its task must succeed without a request.
        WorkDirectory.WriteFile("file", content);
        // These three bytes are not the requested range and have to be replaced.
        WorkDirectory.WriteFile("part", [1, 2, 3]);
        DownloadService service = Kaldor.Download.Service;
        DownloadTaskConfig[] configs =
        [
            new()
            {
                // The hash is given in upper case. If the comparison were sensitive to case, the
                // correct file would be downloaded again and the count of requests below would be
                // two.
                URL = Server.Url + "file",
                SavePath = WorkDirectory.Path,
                Md5 = PackageServer.Md5(content).ToUpperInvariant(),
            },
            new()
            {
                URL = Server.Url + "file",
                SavePath = WorkDirectory["part"],
                Name = "part",
                StartOffset = 100,
                EndOffset = 299,
            },
        ];
        DownloadMultiTask task = service.CreateMultiTask(new() { TaskConfigs = [.. configs] });
        DownloadMultiInfo? result = null;
        task.DownloadMultiSuccessEvent += info => result = info;
        // Failure also sets the result, so it ends the wait at once and shows up in the status
        // instead of as a timeout.
        task.DownloadMultiFailedEvent += info => result = info;
        task.Start();
        WaitUntil(() => result is not null);
        Assert.Equal((DownloadStatus.Succeed, 2), (result!.Status, result.DownloadedFilesCount));
        Assert.Single(Server.Requests);
        // EndOffset is inclusive and the end of a C# range is exclusive: offsets 100 to 299 are
        // 200 bytes, the same as [100..300].
        Assert.Equal(content[100..300], File.ReadAllBytes(WorkDirectory["part"]));
    }

    [Fact]
    public void StalledServerDoesNotBlockOtherServers()
    {
        Server.Add("file", content);
        // Each response stalls before its first byte, so these tasks keep their connections
        // occupied until they are cancelled.
        Server.SelectFault = _ => new() { StallAfter = 0 };
        using var other = new PackageServer();
        other.Add("file", content);
        List<DownloadTask> stalledTasks =
        [
            .. Enumerable
                .Range(0, 20)
                .Select(i => KaldorManager.CreateSingleTask(Server.Url + "file", $"{i}", WorkDirectory.Path)),
        ];
        stalledTasks.ForEach(task => task.Start());
        // Eight of the twenty tasks have reached the server and the other twelve are waiting. A
        // task for another server must not have to queue behind them.
        WaitUntil(() => Server.Requests.Count == 8);
        DownloadTask task = KaldorManager.CreateSingleTask(other.Url + "file", "other", WorkDirectory.Path);
        var events = RecordEvents(task);
        task.Start();
        WaitUntil(() => events.Contains("success"));
        // The stalled tasks would never finish by themselves, so they are cancelled before the
        // test ends.
        stalledTasks.ForEach(task => task.Cancel(deleteFile: true));
    }

    [Fact]
    public void SpeedLimitIsRespected()
    {
        Server.Add("file", content[..100_000]);
        DownloadTask task = KaldorManager.CreateSingleTask(Server.Url + "file", "", WorkDirectory.Path);
        var events = RecordEvents(task);
        task.SetThrottleNetSpeed(100_000, 0, false);
        long start = System.Diagnostics.Stopwatch.GetTimestamp();
        task.Start();
        WaitUntil(() => events.Contains("success"));
        // 100,000 bytes at a limit of 100,000 per second take about one second. The lower bound of
        // 0.8 leaves some tolerance, but an unlimited local transfer would be far below it.
        Assert.InRange(System.Diagnostics.Stopwatch.GetElapsedTime(start).TotalSeconds, 0.8, 60);
        // Progress must be reported at least once, but not for every few bytes received.
        Assert.InRange(events.Count(name => name == "progress"), 1, 600);
    }

    /// <summary>
    /// Returns a live list: the handlers keep adding names in the order in which the events are
    /// raised, so callers can poll it after the start.
    /// </summary>
    static List<string> RecordEvents(DownloadTask task)
    {
        var events = new List<string>();
        task.DownloadStartEvent += _ => events.Add("start");
        task.DownloadPauseEvent += _ => events.Add("pause");
        task.DownloadDeleteEvent += _ => events.Add("delete");
        task.DownloadProgressEvent += _ => events.Add("progress");
        task.DownloadSuccessEvent += _ => events.Add("success");
        task.DownloadFailedEvent += _ => events.Add("failed");
        return events;
    }
}
