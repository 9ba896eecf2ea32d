using System.Diagnostics;
using Ambrix.AssetBundles;

namespace Download.Tests;

/// <summary>
/// Tests downloads by separate client processes: several at the same time, and processes that are killed during a download.
/// </summary>
public class ClientTests : DownloadTest
{
    const int Chains = 10;
    const int Kills = 10;

    public ClientTests()
    {
        int[] sizes = [1, 20_000, 20_000, 20_000, 20_000, 20_000, 70_000, 300_000, 1_500_000, 2_500_000];
        Server.AddBundle("empty", []);
        for (int i = 1; i < 3 * sizes.Length; i++)
        {
            if (i % 2 == 0)
                Server.AddBundle($"bundles/{i}", Bytes(i, sizes[i % sizes.Length]));
            else
                Server.Add($"files/{i}", Bytes(i, sizes[i % sizes.Length]));
        }
    }

    [Fact]
    public void TwoClientsFetchTheSamePackageSideBySide()
    {
        Server.FaultOf = asked => asked is { Path: "files/9", Before: < 2 } ? new() { CutAfter = 1_000_000 } : Fault.None;
        using Process first = StartClient(Folder.Path, store: false);
        using Process second = StartClient(Folder.Path, store: false);
        foreach (var client in new[] { first, second })
        {
            Assert.Equal("-3", client.StandardOutput.ReadToEnd().Trim());
            client.WaitForExit();
        }
        foreach (var file in Server.Files)
            Assert.Equal(
                PackageServer.Md5(file!.Value.Content),
                PackageServer.Md5(File.ReadAllBytes(Folder["package/" + file.Value.Path]))
            );
        Assert.Empty(Directory.GetFiles(Folder["package.parts"]));
    }

    /// <summary>
    /// Kills are triggered by the number of sent bytes, not by time, so that they interrupt the same work on a slow computer.
    /// </summary>
    [Fact]
    public void AfterAnyKillEachFileIsWholeOrAskedForAgain()
    {
        int cut = 0;
        int resumed = 0;
        Parallel.For(
            0,
            Chains,
            new ParallelOptions { MaxDegreeOfParallelism = Chains },
            chain =>
            {
                using var server = new PackageServer();
                server.Files.AddRange(Server.Files);
                string folder = Directory.CreateDirectory(Folder[$"{chain}"]).FullName;
                var random = new System.Random(chain);
                HashSet<string> whole = [];
                for (int kill = 0; kill < Kills; kill++)
                {
                    long until = server.SentBytes + random.Next(2_000_000);
                    using Process client = StartClient(folder, store: true, server);
                    server.Sent = sent =>
                    {
                        if (sent > until)
                            client.Kill();
                    };
                    client.WaitForExit();
                    server.Sent = null;
                    if (client.ExitCode != 0)
                        Interlocked.Increment(ref cut);
                    Assert.DoesNotContain(server.Requests, asked => whole.Contains(asked.Path));
                    whole = FindWhole(folder);
                    Interlocked.Add(ref resumed, server.Requests.Count(asked => asked.From > 0));
                    server.Requests.Clear();
                }
                using Process last = StartClient(folder, store: true, server);
                Assert.Equal("-3", last.StandardOutput.ReadToEnd().Trim());
                Assert.Equal(server.Files.Count, FindWhole(folder).Count);
            }
        );
        Assert.True(cut > Chains * Kills / 2, $"Only {cut} kills interrupted a download.");
        Assert.True(resumed > 0, "No download was resumed.");
    }

    /// <summary>Returns the paths of the files that exist, and asserts that their content is correct.</summary>
    HashSet<string> FindWhole(string folder)
    {
        string storePath = Path.Combine(folder, "store");
        using var store = new CppVirtualFileSystem(storePath, storePath + ".npk");
        var whole = new HashSet<string>();
        foreach (var file in Server.Files)
        {
            var (path, content, _, isBundle) = file!.Value;
            string place = Path.Combine(folder, "package", path);
            string name = PackageServer.Md5(content);
            if (isBundle ? !store.Contains(name) : !File.Exists(place))
                continue;
            byte[] found = isBundle ? store.TryReadFile(name) ?? [] : File.ReadAllBytes(place);
            Assert.True(found.AsSpan().SequenceEqual(content), $"{path} has wrong content in {folder}");
            whole.Add(path);
        }
        return whole;
    }

    Process StartClient(string folder, bool store, PackageServer? server = null) =>
        Process.Start(
            new ProcessStartInfo(
                "dotnet",
                [
                    Path.Combine(AppContext.BaseDirectory, "PackageFetcher.dll"),
                    (server ?? Server).ListUrl,
                    folder,
                    .. store ? [Path.Combine(folder, "store")] : Array.Empty<string>(),
                ]
            )
            {
                RedirectStandardOutput = true,
                RedirectStandardError = true,
            }
        )!;
}
