using System.Diagnostics;
using Ambrix.AssetBundles;

namespace Download.Tests;

/// <summary>
/// Tests downloads by separate client processes: several at the same time, and processes that are killed during a download.
/// </summary>
public class ClientProcessTests : DownloadTest
{
    const int SeriesCount = 10;
    const int KillsPerSeries = 10;

    public ClientProcessTests()
    {
        int[] sizes = [1, 20_000, 20_000, 20_000, 20_000, 20_000, 70_000, 300_000, 1_500_000, 2_500_000];
        Server.AddBundle("empty", []);
        for (int i = 1; i < 3 * sizes.Length; i++)
        {
            if (i % 2 == 0)
                Server.AddBundle($"bundles/{i}", GetRandomBytes(i, sizes[i % sizes.Length]));
            else
                Server.Add($"files/{i}", GetRandomBytes(i, sizes[i % sizes.Length]));
        }
    }

    [Fact]
    public void TwoClientsDownloadSamePackageConcurrently()
    {
        Server.SelectFault = request =>
            request is { Path: "files/9", PreviousRequests: < 2 } ? new() { CutAfter = 1_000_000 } : ServerFault.None;
        using Process first = StartClient(WorkDirectory.Path, store: false);
        using Process second = StartClient(WorkDirectory.Path, store: false);
        foreach (var client in new[] { first, second })
        {
            Assert.Equal("-3", client.StandardOutput.ReadToEnd().Trim());
            client.WaitForExit();
        }
        foreach (var file in Server.Files)
            Assert.Equal(
                PackageServer.Md5(file!.Value.Content),
                PackageServer.Md5(File.ReadAllBytes(WorkDirectory["package/" + file.Value.Path]))
            );
        Assert.Empty(Directory.GetFiles(WorkDirectory["package.parts"]));
    }

    /// <summary>
    /// Kills are triggered by the number of sent bytes, not by time, so that they interrupt the same work on a slow computer.
    /// </summary>
    [Fact]
    public void KilledClientLeavesFilesCompleteOrResumable()
    {
        int interrupted = 0;
        int resumed = 0;
        Parallel.For(
            0,
            SeriesCount,
            new ParallelOptions { MaxDegreeOfParallelism = SeriesCount },
            series =>
            {
                using var server = new PackageServer();
                server.Files.AddRange(Server.Files);
                string directory = Directory.CreateDirectory(WorkDirectory[$"{series}"]).FullName;
                var random = new System.Random(series);
                HashSet<string> completeFiles = [];
                for (int kill = 0; kill < KillsPerSeries; kill++)
                {
                    long byteLimit = server.SentBytes + random.Next(2_000_000);
                    using Process client = StartClient(directory, store: true, server);
                    server.OnSent = sentBytes =>
                    {
                        if (sentBytes > byteLimit)
                            client.Kill();
                    };
                    client.WaitForExit();
                    server.OnSent = null;
                    if (client.ExitCode != 0)
                        Interlocked.Increment(ref interrupted);
                    Assert.DoesNotContain(server.Requests, request => completeFiles.Contains(request.Path));
                    completeFiles = FindCompleteFiles(directory);
                    Interlocked.Add(ref resumed, server.Requests.Count(request => request.RangeStart > 0));
                    server.Requests.Clear();
                }
                using Process finalClient = StartClient(directory, store: true, server);
                Assert.Equal("-3", finalClient.StandardOutput.ReadToEnd().Trim());
                Assert.Equal(server.Files.Count, FindCompleteFiles(directory).Count);
            }
        );
        Assert.True(interrupted > SeriesCount * KillsPerSeries / 2, $"Only {interrupted} kills interrupted a download.");
        Assert.True(resumed > 0, "No download was resumed.");
    }

    /// <summary>Returns the paths of the files that exist, and asserts that their content is correct.</summary>
    HashSet<string> FindCompleteFiles(string directory)
    {
        string storePath = Path.Combine(directory, "store");
        using var store = new CppVirtualFileSystem(storePath, storePath + ".npk");
        var completeFiles = new HashSet<string>();
        foreach (var file in Server.Files)
        {
            var (path, content, _, isBundle) = file!.Value;
            string filePath = Path.Combine(directory, "package", path);
            string name = PackageServer.Md5(content);
            if (isBundle ? !store.Contains(name) : !File.Exists(filePath))
                continue;
            byte[] actual = isBundle ? store.TryReadFile(name) ?? [] : File.ReadAllBytes(filePath);
            Assert.True(actual.AsSpan().SequenceEqual(content), $"{path} has wrong content in {directory}");
            completeFiles.Add(path);
        }
        return completeFiles;
    }

    Process StartClient(string directory, bool store, PackageServer? server = null) =>
        Process.Start(
            new ProcessStartInfo(
                "dotnet",
                [
                    Path.Combine(AppContext.BaseDirectory, "PackageFetcher.dll"),
                    (server ?? Server).ListUrl,
                    directory,
                    .. store ? [Path.Combine(directory, "store")] : Array.Empty<string>(),
                ]
            )
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            }
        )!;
}
