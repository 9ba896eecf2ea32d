using System.Diagnostics;
using System.Security.Cryptography;
using System.Text;
using Ambrix.AssetBundles;
using Engine;
using Kaldor;
using VOSKKaldor;

namespace Benchmarks.Download;

/// <summary>
/// Measures downloads of many small files and of a large file, including verification and installation. The results are
/// compared to curl, which downloads the same files from the same server without verification.
/// </summary>
public sealed class PackageBenchmark : Benchmark
{
    const int Rounds = 7;

    readonly List<double> frames = [];

    public override void Run()
    {
        MainThread.Claim();
        KaldorManager.Init("benchmark", "", "", "CN", "");
        using var server = new MemoryServer();
        string folder = Directory.CreateTempSubdirectory("package-benchmark-").FullName;
        try
        {
            Compare(server, folder);
        }
        finally
        {
            Directory.Delete(folder, recursive: true);
        }
    }

    void Compare(MemoryServer server, string folder)
    {
        var small = new PackageList();
        for (int i = 0; i < MemoryServer.SmallFiles; i++)
            small.files.Add(Describe($"{i}", MemoryServer.SmallSize, [server.SmallFile(i)]));
        var large = new PackageList();
        large.files.Add(Describe("large", MemoryServer.LargeSize, server.LargeFile()));

        List<double> curl = [],
            plain = [],
            stored = [],
            curlLarge = [],
            plainLarge = [],
            hashed = [];
        // Alternate between all of them, so that other processes affect them equally. The first round is a warm-up.
        for (int round = -1; round < Rounds; round++)
        {
            string place = Path.Combine(folder, $"{round}");
            string files = $"[0-{MemoryServer.SmallFiles - 1}]";
            var times = (
                Curl(server.Url + files, Path.Combine(place, "curl")),
                Fetch(server, small, Path.Combine(place, "plain"), isStored: false),
                Fetch(server, small, Path.Combine(place, "stored"), isStored: true),
                Curl(server.Url + "{large}", Path.Combine(place, "curl")),
                Fetch(server, large, Path.Combine(place, "plain-large"), isStored: false),
                TimeOf(() => Describe("", 0, server.LargeFile()))
            );
            Directory.Delete(place, recursive: true);
            if (round < 0)
            {
                frames.Clear();
                continue;
            }
            curl.Add(times.Item1);
            plain.Add(times.Item2);
            stored.Add(times.Item3);
            curlLarge.Add(times.Item4);
            plainLarge.Add(times.Item5);
            hashed.Add(times.Item6);
        }
        Report($"time for {MemoryServer.SmallFiles:N0} files of 20 KB, curl without verification", Median(curl), "s");
        Report($"time for {MemoryServer.SmallFiles:N0} files of 20 KB", Median(plain), "s");
        Report("    relative to curl", Median(plain.Zip(curl, (own, other) => own / other)), "x", 2);
        Report($"time for {MemoryServer.SmallFiles:N0} files of 20 KB into a packed file", Median(stored), "s");
        Report("    relative to curl", Median(stored.Zip(curl, (own, other) => own / other)), "x", 2);
        Report("time for 512 MB, curl without verification", Median(curlLarge), "s");
        Report("time for 512 MB", Median(plainLarge), "s");
        Report(
            "    relative to the MD5 calculation alone",
            Median(plainLarge.Zip(hashed, (own, other) => own / other)),
            "x",
            1.3
        );
        Report("main thread time per frame, median", Median(frames) * 1000, "ms", 0.05);
        Report(
            "main thread time per frame, 99th percentile",
            frames.Order().ElementAt(frames.Count * 99 / 100) * 1000,
            "ms",
            0.05
        );
    }

    double Fetch(MemoryServer server, PackageList list, string place, bool isStored)
    {
        server.List = Encoding.UTF8.GetBytes(JsonUtility.ToJson(list));
        KaldorDownloaderWrapper package = KaldorManager.CreateDownloader("AllRes", 0, "package", place, "", false);
        Directory.CreateDirectory(place);
        using var store = isStored
            ? new CppVirtualFileSystem(Path.Combine(place, "store"), Path.Combine(place, "store.npk"))
            : null;
        package.downloader!.SetFileSystem(store);
        package.downloader.Init(new() { url = server.Url + "list" });
        while (!package.IsInit())
            Thread.Sleep(1);
        KaldorManager.SyncUpdate();
        int? status = null;
        package.SetProgressCB((_, _, _, _, _) => { });
        package.SetBatchEndCB((_, _, _, end, _) => status = end);
        double time = TimeOf(() =>
        {
            package.StartDownload();
            for (; status is null; Thread.Sleep(1))
                frames.Add(TimeOf(KaldorManager.SyncUpdate));
        });
        if (status != -3)
            throw new InvalidOperationException($"The download of the package failed with status {status}.");
        KaldorManager.ReleaseDownloader(package.kvexId);
        return time;
    }

    static double Curl(string urls, string place)
    {
        Directory.CreateDirectory(place);
        string[] arguments = ["-q", "--noproxy", "*", "--no-progress-meter", "--fail", "--parallel", "--parallel-max", "8"];
        return TimeOf(() =>
        {
            using var curl = Process.Start("curl", [.. arguments, "--output", Path.Combine(place, "#1"), urls]);
            curl.WaitForExit();
            if (curl.ExitCode != 0)
                throw new InvalidOperationException($"curl failed with exit code {curl.ExitCode}.");
        });
    }

    static PackageFile Describe(string path, long size, IEnumerable<byte[]> content)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
        foreach (byte[] piece in content)
            hash.AppendData(piece);
        string md5 = Convert.ToHexStringLower(hash.GetHashAndReset());
        return new()
        {
            path = path,
            size = size,
            md5 = md5,
            store = md5,
        };
    }
}
