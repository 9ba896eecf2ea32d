using System.Diagnostics;
using Ambrix.AssetBundles;
using Tests;

namespace ClientTests;

/// <summary>Tests clients whose content is damaged, incomplete or provided by a server.</summary>
public sealed class ContentTests : IDisposable
{
    const string Sample = "Assets/Package/sample/";
    const string OutdatedHash = "former";

    /// <summary>
    /// The directory with the copy of the client. Its name has special characters, because players can install the client in any
    /// directory.
    /// </summary>
    readonly TempDirectory directory = new("a player's; 100%20 ü#");
    readonly string content;

    public ContentTests()
    {
        Process.Start("cp", ["-r", ClientProcess.ProgramDirectory + ".", directory.Path]).WaitForExit();
        content = directory["content"];
    }

    public void Dispose()
    {
        directory.Dispose();
        PatchHelper.ClearSandbox();
    }

    [Theory]
    [InlineData("builtin.ab", 1, "The client's content is missing or damaged: ")]
    [InlineData("hlres.npk", 0, "hlres.npk is damaged. Incomplete members: ")]
    public void DamagedContentIsReportedWithoutCrash(string name, int exitCode, string message)
    {
        using (FileStream file = File.OpenWrite(Path.Combine(content, name)))
            file.SetLength(file.Length / 2);
        using var client = ClientProcess.StartOffscreen(directory.Path, "--frames", "3");
        var (code, output) = client.WaitForExit();
        Assert.Equal(exitCode, code);
        Assert.Contains(message, output);
    }

    [Fact]
    public void ScriptsDownloadMissingContent()
    {
        var bundles = TakeBundles();
        using var server = new FileServer(path => bundles.GetValueOrDefault(path) ?? new byte[1000])
        {
            // The first transfer of each bundle is interrupted in the middle.
            SelectResponse = (path, attempt) =>
                path == "stuck" ? FileResponse.Stall
                : attempt == 1 ? FileResponse.Disconnect
                : FileResponse.Complete,
        };
        string output = RunSample(server.GetUrl(""));
        Assert.Contains("cancelled, file exists: False\n", output);
        Assert.Contains("scene loaded: True\n", output);
        Assert.Equal(
            bundles.Keys.Concat(bundles.Keys).Order(),
            server.Requests.Where(path => path is not ("stuck" or OutdatedHash)).Order()
        );
        Assert.InRange(server.MaxConcurrency, 1, 2);

        // The downloaded bundles are kept.
        Assert.Contains("scene loaded: True\n", RunSample(""));
    }

    /// <summary>
    /// The store of downloaded content cannot be written if the disk is full or the files belong to another user, for example.
    /// Here, a directory blocks the path of the store.
    /// </summary>
    [Fact]
    public void SampleRunsWithoutWritableStore()
    {
        Directory.CreateDirectory(AssetPathHelper.MakePersistentLoadPath(AssetPathHelper.VFS_INFO));
        Assert.Contains("scene loaded: True\n", RunSample(""));
    }

    /// <summary>Both clients download the same bundles. Only one of them can change the store of downloaded content.</summary>
    [Fact]
    public void TwoClientsDownloadSameContentConcurrently()
    {
        var bundles = TakeBundles();
        using var server = new FileServer(path => bundles.GetValueOrDefault(path) ?? new byte[1000]) { RequiredConcurrency = 2 };
        Task<string>[] clients = [.. Enumerable.Range(0, 2).Select(_ => Task.Run(() => RunSample(server.GetUrl(""))))];
        Assert.All(clients, client => Assert.Contains("scene loaded: True\n", client.Result));
        Assert.Single(clients, client => client.Result.Contains("hlres is in use by another client"));
        Assert.Contains("scene loaded: True\n", RunSample(""));
    }

    /// <summary>
    /// Removes the bundles of the sample scene, except videos, from the client's store and returns them by their hashes.
    /// </summary>
    Dictionary<string, byte[]> TakeBundles()
    {
        var manifest = PatchManifest.Deserialize(File.ReadAllText(Path.Combine(content, PatchHelper.ManifestName)));
        using var store = new PackedFile(Path.Combine(content, AssetPathHelper.VFS_INFO));
        var bundles = manifest
            .BundleList.Where(bundle =>
                bundle.BundleName.StartsWith(Sample, StringComparison.Ordinal) && !bundle.BundleName.EndsWith(".mp4")
            )
            .ToDictionary(bundle => bundle.Hash, bundle => store.TryReadFile(bundle.Hash)!);
        Assert.NotEmpty(bundles);
        foreach (string hash in bundles.Keys)
            store.RemoveFile(hash);
        return bundles;
    }

    /// <summary>Runs the packaged boot script until its scene is loaded, and returns the output of the client.</summary>
    string RunSample(string url)
    {
        string boot = directory[$"{Guid.NewGuid()}.py"];
        File.WriteAllText(
            boot,
            $$"""
            import os
            import StartGame, sample, vosk_dlc
            from Ambrix.AssetBundles import DownloadSystem
            from Engine import Application

            vosk_dlc.SERVER = "{{url}}"
            vosk_dlc.RETRY_DELAY = 0.1
            vosk_dlc.MAX_DOWNLOADS = 2

            path = "{{directory.Path}}/stuck"
            stuck = DownloadSystem.AddDownloaderFile("{{url}}stuck", path, "", 0, 60)
            def cancel():
                if stuck.GetSize() > 0:
                    DownloadSystem.RemoveDownloadFile(stuck.file_no)
                    DownloadSystem.RemoveCallback(cancelling)
                    print("cancelled, file exists:", os.path.exists(path))
            cancelling = DownloadSystem.AddCallback(cancel)

            # The patch arrives after the client has requested an outdated bundle, which the server no longer has.
            bundle = next(b for b in vosk_dlc.patches._localPatchManifest.GetAllBundles() if b.BundleName.startswith("{{Sample}}"))
            def patch():
                if any(task[1].args[0] == bundle.BundleName for task in vosk_dlc.retries):
                    bundle.Hash = patched
            if vosk_dlc.SERVER:
                patched, bundle.Hash = bundle.Hash, "{{OutdatedHash}}"
                DownloadSystem.AddCallback(patch)

            def end(scene):
                print("scene loaded:", scene.IsOk)
                Application.Quit()
            sample.scene.Completed += end
            """
        );
        using var client = ClientProcess.StartOffscreen(directory.Path, "--boot", boot);
        var (code, output) = client.WaitForExit();
        Assert.Equal(0, code);
        return output;
    }
}
