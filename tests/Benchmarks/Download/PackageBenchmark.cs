/*
 * Downloads the same files from a server in memory with curl and with the package downloader, and
 * reports the ratios of their times. Compare builds the package lists, runs one warm-up round and
 * seven measured rounds, and prints the medians. DownloadPackage also plays the main thread: it
 * calls SyncUpdate until the download ends and collects the duration of each call in frameTimes.
 * The MD5 calculation is timed separately as the reference for the large file.
 */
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
    /// <summary>
    /// With seven rounds, the median is the fourth of the sorted values.
    /// </summary>
    const int Rounds = 7;

    /// <summary>
    /// The seconds that each SyncUpdate took during downloads, for small, packed and large files
    /// together.
    /// </summary>
    readonly List<double> frameTimes = [];

    public override void Run()
    {
        MainThread.Claim();
        KaldorManager.Init("benchmark", "", "", "CN", "");
        using var server = new MemoryServer();
        string directory = Directory.CreateTempSubdirectory("package-benchmark-").FullName;
        try
        {
            Compare(server, directory);
        }
        finally
        {
            Directory.Delete(directory, recursive: true);
        }
    }

    void Compare(MemoryServer server, string directory)
    {
        var small = new PackageList();
        // The number is both the path in the package and the path that the server parses to build
        // the same content, so the hash matches what is sent.
        for (int i = 0; i < MemoryServer.SmallFileCount; i++)
            small.files.Add(CreatePackageFile($"{i}", MemoryServer.SmallFileSize, [server.GetSmallFile(i)]));
        var large = new PackageList();
        large.files.Add(CreatePackageFile("large", MemoryServer.LargeFileSize, server.GetLargeFile()));

        List<double> curl = [],
            unpacked = [],
            packed = [],
            curlLarge = [],
            unpackedLarge = [],
            hashing = [];
        // Alternate between all of them, so that other processes affect them equally. The first round is a warm-up.
        for (int round = -1; round < Rounds; round++)
        {
            string roundDirectory = Path.Combine(directory, $"{round}");
            // curl expands this range itself, so a single argument requests 3,000 files.
            string fileRange = $"[0-{MemoryServer.SmallFileCount - 1}]";
            // The elements of a tuple are evaluated from left to right, so the six measurements
            // run one after the other and do not compete.
            var times = (
                DownloadWithCurl(server.Url + fileRange, Path.Combine(roundDirectory, "curl")),
                DownloadPackage(server, small, Path.Combine(roundDirectory, "plain"), isPacked: false),
                DownloadPackage(server, small, Path.Combine(roundDirectory, "stored"), isPacked: true),
                DownloadWithCurl(server.Url + "{large}", Path.Combine(roundDirectory, "curl")),
                DownloadPackage(server, large, Path.Combine(roundDirectory, "plain-large"), isPacked: false),
                MeasureSeconds(() => CreatePackageFile("", 0, server.GetLargeFile()))
            );
            // Removes the files of the round, which keeps the disk usage to that of a single
            // round.
            Directory.Delete(roundDirectory, recursive: true);
            if (round < 0)
            {
                // The downloads of the warm-up have already added their times, which must not
                // enter the frame statistics.
                frameTimes.Clear();
                continue;
            }
            curl.Add(times.Item1);
            unpacked.Add(times.Item2);
            packed.Add(times.Item3);
            curlLarge.Add(times.Item4);
            unpackedLarge.Add(times.Item5);
            hashing.Add(times.Item6);
        }
        Report($"time for {MemoryServer.SmallFileCount:N0} files of 20 KB, curl without verification", GetMedian(curl), "s");
        Report($"time for {MemoryServer.SmallFileCount:N0} files of 20 KB", GetMedian(unpacked), "s");
        // Divides within each round before taking the median, so that a slow phase of the computer
        // affects both sides of a ratio. A round with 0.6 s against 0.4 s for curl counts as 1.5.
        Report("    relative to curl", GetMedian(unpacked.Zip(curl, (measured, reference) => measured / reference)), "x", 2);
        Report($"time for {MemoryServer.SmallFileCount:N0} files of 20 KB into a packed file", GetMedian(packed), "s");
        Report("    relative to curl", GetMedian(packed.Zip(curl, (measured, reference) => measured / reference)), "x", 2);
        Report("time for 512 MB, curl without verification", GetMedian(curlLarge), "s");
        Report("time for 512 MB", GetMedian(unpackedLarge), "s");
        Report(
            "    relative to the MD5 calculation alone",
            GetMedian(unpackedLarge.Zip(hashing, (measured, reference) => measured / reference)),
            "x",
            1.3
        );
        Report("main thread time per frame, median", GetMedian(frameTimes) * 1000, "ms", 0.05);
        // With 5,000 recorded frames this is index 4,950 of the sorted times, so 49 frames took at
        // least as long.
        Report(
            "main thread time per frame, 99th percentile",
            frameTimes.Order().ElementAt(frameTimes.Count * 99 / 100) * 1000,
            "ms",
            0.05
        );
    }

    double DownloadPackage(MemoryServer server, PackageList list, string directory, bool isPacked)
    {
        // The server has to know the list before Init passes its address to the downloader.
        server.List = Encoding.UTF8.GetBytes(JsonUtility.ToJson(list));
        KaldorDownloaderWrapper package = KaldorManager.CreateDownloader("AllRes", 0, "package", directory, "", false);
        Directory.CreateDirectory(directory);
        // Without a store the files stay separate. The store is disposed when the method returns,
        // which is after the downloader was released.
        using var store = isPacked
            ? new CppVirtualFileSystem(Path.Combine(directory, "store"), Path.Combine(directory, "store.npk"))
            : null;
        package.downloader!.SetFileSystem(store);
        package.downloader.Init(new() { url = server.Url + "list" });
        // Waits without calling SyncUpdate, and outside the measured time.
        while (!package.IsInit())
            Thread.Sleep(1);
        KaldorManager.SyncUpdate();
        // Stays null until the callback for the end of the batch sets it, which ends the loop
        // below.
        int? status = null;
        package.SetProgressCB((_, _, _, _, _) => { });
        package.SetBatchEndCB((_, _, _, endStatus, _) => status = endStatus);
        // The pause of 1 ms between updates stands for the rest of a frame. It counts toward the
        // download time but not toward the frame times.
        double time = MeasureSeconds(() =>
        {
            package.StartDownload();
            for (; status is null; Thread.Sleep(1))
                frameTimes.Add(MeasureSeconds(KaldorManager.SyncUpdate));
        });
        // Here -3 is the only status that counts as success.
        if (status != -3)
            throw new InvalidOperationException($"The download of the package failed with status {status}.");
        KaldorManager.ReleaseDownloader(package.kvexId);
        return time;
    }

    static double DownloadWithCurl(string urls, string directory)
    {
        Directory.CreateDirectory(directory);
        // Ignores the user's configuration and proxies, which could change the result. With
        // --fail, an HTTP error leads to an exit code other than 0 and so to the exception below.
        string[] arguments = ["-q", "--noproxy", "*", "--no-progress-meter", "--fail", "--parallel", "--parallel-max", "8"];
        return MeasureSeconds(() =>
        {
            // curl replaces #1 with the current value of the brackets or braces in the URL. This
            // is why the caller writes {large}, which gives a file named "large".
            using var curl = Process.Start("curl", [.. arguments, "--output", Path.Combine(directory, "#1"), urls]);
            curl.WaitForExit();
            if (curl.ExitCode != 0)
                throw new InvalidOperationException($"curl failed with exit code {curl.ExitCode}.");
        });
    }

    /// <summary>
    /// Hashes chunk by chunk, so the 512 MB never have to exist as one array. Compare also calls it
    /// with an empty path just to time the hashing, and ignores the result.
    /// </summary>
    static PackageFile CreatePackageFile(string path, long size, IEnumerable<byte[]> content)
    {
        using var hash = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
        foreach (byte[] chunk in content)
            hash.AppendData(chunk);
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
