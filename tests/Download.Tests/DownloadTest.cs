using Engine;
using Kaldor;
using Tests;
using VOSKKaldor;

namespace Download.Tests;

/// <summary>
/// The base class for tests that download on the main thread. Each test has a separate server and target directory.
/// </summary>
public abstract class DownloadTest : IDisposable
{
    /// <summary>A timeout that is long enough for a busy computer.</summary>
    private protected static readonly TimeSpan LongSilenceTimeout = TimeSpan.FromSeconds(60);

    protected DownloadTest()
    {
        MainThread.Claim();
        Transfer.InitialRetryDelay = TimeSpan.FromMilliseconds(1);
        Transfer.ReceiveTimeout = LongSilenceTimeout;
        KaldorManager.Init("tests", "", "", "CN", "");
        Log = new();
    }

    private protected TempDirectory WorkDirectory { get; } = new();
    private protected PackageServer Server { get; } = new();
    private protected LogCapture Log { get; }

    public virtual void Dispose()
    {
        KVEX.Service.PauseAllKVEXDownloaders();
        KaldorManager.SyncUpdate();
        Log.Dispose();
        Server.Dispose();
        // Cancelled downloads end in the background and may write files until then.
        WaitUntil(() =>
        {
            try
            {
                WorkDirectory.Dispose();
                return true;
            }
            catch (IOException)
            {
                return false;
            }
        });
        GC.SuppressFinalize(this);
    }

    /// <summary>Returns random bytes, which are always the same for a seed.</summary>
    private protected static byte[] GetRandomBytes(int seed, int length)
    {
        byte[] bytes = new byte[length];
        new System.Random(seed).NextBytes(bytes);
        return bytes;
    }

    private protected PackageDownload CreatePackage(
        string type = "AllRes",
        int priority = 0,
        string name = "package",
        bool sequential = false
    ) => new(KaldorManager.CreateDownloader(type, priority, name, WorkDirectory.Path, "", sequential), Server.ListUrl);

    private protected static void WaitUntil(Func<bool> condition) => Waiting.Until(condition, KaldorManager.SyncUpdate);

    /// <summary>Asserts that the package's directory contains exactly the files of the server.</summary>
    private protected void AssertFilesMatchServer(string package = "package")
    {
        string directory = WorkDirectory[package];
        var expected = Server.Files.Where(file => file is { IsBundle: false }).Select(file => file!.Value).ToArray();
        string[] actualPaths = Directory.Exists(directory) ? Directory.GetFiles(directory, "*", SearchOption.AllDirectories) : [];
        Assert.Equal(
            expected.Select(file => file.Path).Order(),
            actualPaths.Select(path => Path.GetRelativePath(directory, path)).Order()
        );
        foreach (var (path, content, _, _) in expected)
            Assert.True(content.AsSpan().SequenceEqual(File.ReadAllBytes(Path.Combine(directory, path))), path);
    }
}

/// <summary>The downloader of a package, with a record of its events.</summary>
sealed class PackageDownload
{
    readonly string url;

    public PackageDownload(KaldorDownloaderWrapper wrapper, string url)
    {
        this.url = url;
        Wrapper = wrapper;
        wrapper.SetBatchStartCB((batch, infos) => Events.Add($"start {infos.Length}"));
        wrapper.SetProgressCB((batch, bytes, total, speed, downloaded) => Progress.Add((bytes, total)));
        wrapper.SetBatchEndCB(
            (batch, downloaded, unfinished, status, message) =>
            {
                Events.Add($"end {status}");
                BatchResults.Add(
                    (status, [.. downloaded.Select(info => info.resPath)], [.. unfinished.Select(info => info.resPath)])
                );
            }
        );
        Downloader.OnInitSuccess += OnInitSuccess;
        Downloader.OnInitFail += OnInitFail;
    }

    public KaldorDownloaderWrapper Wrapper { get; }
    public KVEXDownloader Downloader => Wrapper.downloader!;

    /// <summary>Gets the starts and ends of batches in order.</summary>
    public List<string> Events { get; } = [];
    public List<(long Bytes, long Total)> Progress { get; } = [];
    public List<(int Status, string[] Done, string[] Unfinished)> BatchResults { get; } = [];

    /// <summary>Gets the results of the initializations: the added, deleted and modified files, or an error code.</summary>
    public List<string> InitResults { get; } = [];

    public PackageDownload Start()
    {
        KaldorManager.StartDownload(Wrapper.kvexId, url, null, null, null);
        return this;
    }

    /// <summary>Creates a new downloader that loads the list again, like the next run of the client.</summary>
    public PackageDownload Restart()
    {
        Downloader.PauseDownload(-1);
        KaldorManager.ReleaseDownloader(Wrapper.kvexId);
        Downloader.OnInitSuccess -= OnInitSuccess;
        Downloader.OnInitFail -= OnInitFail;
        KaldorDownloaderWrapper wrapper = KaldorManager.CreateDownloader(
            $"{Wrapper.type}",
            Wrapper.priority,
            Wrapper.kvexName,
            Wrapper.parentPath,
            Wrapper.subPath,
            Wrapper.isSequential
        );
        return new PackageDownload(wrapper, url).Start();
    }

    void OnInitSuccess(KVEXResInfo[] added, KVEXResInfo[] deleted, KVEXResInfo[] modified) =>
        InitResults.Add($"+{JoinPaths(added)} -{JoinPaths(deleted)} *{JoinPaths(modified)}");

    void OnInitFail(int code, string message) => InitResults.Add($"{code}");

    static string JoinPaths(KVEXResInfo[] infos) => string.Join(",", infos.Select(info => info.resPath));
}
