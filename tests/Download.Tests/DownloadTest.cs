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
    private protected static readonly TimeSpan LongSilence = TimeSpan.FromSeconds(60);

    protected DownloadTest()
    {
        MainThread.Claim();
        Transfer.Pause = TimeSpan.FromMilliseconds(1);
        Transfer.Silence = LongSilence;
        KaldorManager.Init("tests", "", "", "CN", "");
        Log = new();
    }

    private protected TempFolder Folder { get; } = new();
    private protected PackageServer Server { get; } = new();
    private protected LogCapture Log { get; }

    public virtual void Dispose()
    {
        KVEX.Service.PauseAllKVEXDownloaders();
        KaldorManager.SyncUpdate();
        Log.Dispose();
        Server.Dispose();
        // Cancelled downloads end in the background and may write files until then.
        Until(() =>
        {
            try
            {
                Folder.Dispose();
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
    private protected static byte[] Bytes(int seed, int length)
    {
        byte[] bytes = new byte[length];
        new System.Random(seed).NextBytes(bytes);
        return bytes;
    }

    private protected PackageRun Package(
        string type = "AllRes",
        int priority = 0,
        string name = "package",
        bool sequential = false
    ) => new(KaldorManager.CreateDownloader(type, priority, name, Folder.Path, "", sequential), Server.ListUrl);

    private protected static void Until(Func<bool> condition) => Waiting.Until(condition, KaldorManager.SyncUpdate);

    /// <summary>Asserts that the package's directory contains exactly the files of the server.</summary>
    private protected void CheckFiles(string package = "package")
    {
        string folder = Folder[package];
        var wanted = Server.Files.Where(file => file is { IsBundle: false }).Select(file => file!.Value).ToArray();
        string[] found = Directory.Exists(folder) ? Directory.GetFiles(folder, "*", SearchOption.AllDirectories) : [];
        Assert.Equal(wanted.Select(file => file.Path).Order(), found.Select(path => Path.GetRelativePath(folder, path)).Order());
        foreach (var (path, content, _, _) in wanted)
            Assert.True(content.AsSpan().SequenceEqual(File.ReadAllBytes(Path.Combine(folder, path))), path);
    }
}

/// <summary>The downloader of a package, with a record of its events.</summary>
sealed class PackageRun
{
    readonly string url;

    public PackageRun(KaldorDownloaderWrapper wrapper, string url)
    {
        this.url = url;
        Wrapper = wrapper;
        wrapper.SetBatchStartCB((batch, infos) => Told.Add($"start {infos.Length}"));
        wrapper.SetProgressCB((batch, bytes, total, speed, done) => Progress.Add((bytes, total)));
        wrapper.SetBatchEndCB(
            (batch, done, unfinished, status, message) =>
            {
                Told.Add($"end {status}");
                Ends.Add((status, [.. done.Select(info => info.resPath)], [.. unfinished.Select(info => info.resPath)]));
            }
        );
        Downloader.OnInitSuccess += Succeed;
        Downloader.OnInitFail += Fail;
    }

    public KaldorDownloaderWrapper Wrapper { get; }
    public KVEXDownloader Downloader => Wrapper.downloader!;

    /// <summary>Gets the starts and ends of batches in order.</summary>
    public List<string> Told { get; } = [];
    public List<(long Bytes, long Total)> Progress { get; } = [];
    public List<(int Status, string[] Done, string[] Unfinished)> Ends { get; } = [];

    /// <summary>Gets the results of the initializations: the added, deleted and modified files, or an error code.</summary>
    public List<string> Inits { get; } = [];

    public PackageRun Start()
    {
        KaldorManager.StartDownload(Wrapper.kvexId, url, null, null, null);
        return this;
    }

    /// <summary>Creates a new downloader that loads the list again, like the next run of the client.</summary>
    public PackageRun StartAgain()
    {
        Downloader.PauseDownload(-1);
        KaldorManager.ReleaseDownloader(Wrapper.kvexId);
        Downloader.OnInitSuccess -= Succeed;
        Downloader.OnInitFail -= Fail;
        KaldorDownloaderWrapper next = KaldorManager.CreateDownloader(
            $"{Wrapper.type}",
            Wrapper.priority,
            Wrapper.kvexName,
            Wrapper.parentPath,
            Wrapper.subPath,
            Wrapper.isSequential
        );
        return new PackageRun(next, url).Start();
    }

    void Succeed(KVEXResInfo[] added, KVEXResInfo[] deleted, KVEXResInfo[] modified) =>
        Inits.Add($"+{Names(added)} -{Names(deleted)} *{Names(modified)}");

    void Fail(int code, string message) => Inits.Add($"{code}");

    static string Names(KVEXResInfo[] infos) => string.Join(",", infos.Select(info => info.resPath));
}
