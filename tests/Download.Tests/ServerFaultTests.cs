/*
 * Runs package downloads against a test server that misbehaves on purpose, and checks the reported
 * status, the files on disk and the requests made. A test registers files, sets SelectFault or
 * TransformList to decide what each request receives, starts the package and waits for a result.
 * Problems with the package list show up in InitResults, those with its files in BatchResults. The
 * hooks must be set before the start, and some tests replace them later to show that the same
 * package can recover.
 */
using System.Diagnostics;
using System.Text;
using Kaldor;
using Tests;
using static Kaldor.KaldorDownloadErrorCode;

namespace Download.Tests;

/// <summary>Tests downloads with faults of the server or the connection.</summary>
public class ServerFaultTests : DownloadTest
{
    /// <summary>
    /// Must stay above 400,000, because two cuts of 200,000 bytes each have to leave a remainder to
    /// request.
    /// </summary>
    const int Size = 500_000;

    /// <summary>
    /// The replacements below use other first arguments than 1, so they differ from this content
    /// even where the length is equal.
    /// </summary>
    static readonly byte[] content = GetRandomBytes(1, Size);

    /// <summary>
    /// The keys appear in the test data, where several are joined by a comma and a space, so no key
    /// may contain that separator. "wrong bytes" has the correct length and can only be noticed by
    /// its hash, while "empty" and "too long" already differ in length.
    /// </summary>
    static readonly Dictionary<string, ServerFault> faults = new()
    {
        ["cut"] = new() { CutAfter = 200_000 },
        ["silent"] = new() { StallAfter = 200_000 },
        ["whole for range"] = new() { IgnoresRange = true },
        ["wrong range"] = new() { DeclaresWrongRange = true },
        ["other range"] = new() { SendsOtherRange = true },
        ["wrong bytes"] = new() { Replacement = GetRandomBytes(2, Size) },
        ["empty"] = new() { Replacement = [] },
        ["too long"] = new() { Replacement = GetRandomBytes(2, Size + 1) },
        ["endless"] = new() { IsEndless = true },
        ["401"] = new() { Status = 401 },
        ["login page"] = new() { IgnoresRange = true, Replacement = GetRandomBytes(3, 1000) },
        ["less of the range"] = new() { MaxRangeLength = 100_000 },
        ["204"] = new() { Status = 204 },
        ["404"] = new() { Status = 404 },
        ["416"] = new() { Status = 416 },
        ["500"] = new() { Status = 500 },
        ["503"] = new() { Status = 503 },
    };

    /// <summary>Each case has the faults of the first requests, then the first byte that the last request asks for.</summary>
    [Theory]
    [InlineData("cut", 200_000)]
    [InlineData("cut, cut", 400_000)]
    [InlineData("cut, 503, 500", 200_000)]
    [InlineData("cut, whole for range", 200_000)]
    [InlineData("cut, login page", 200_000)]
    [InlineData("cut, less of the range", 300_000)]
    [InlineData("cut, wrong range", null)]
    [InlineData("cut, other range", null)]
    [InlineData("cut, 416", null)]
    [InlineData("wrong bytes", null)]
    [InlineData("empty", null)]
    [InlineData("endless, too long, wrong bytes", null)]
    public void FileIsDownloadedDespiteFaults(string faultNames, int? lastRangeStart)
    {
        // For "cut, cut", the first request delivers bytes 0 to 199,999, the second starts at
        // 200,000 and is cut after another 200,000, and the third asks for the rest from 400,000.
        // For "cut, less of the range", the second response has only 100,000 bytes, so the third
        // request starts at 300,000.
        ServerFault[] requestFaults = [.. faultNames.Split(", ").Select(name => faults[name])];
        Server.Add("file", content);
        // PreviousRequests serves as the index into the faults, so the first request for the file
        // gets the first one. Requests after the last fault, and those for the package list, are
        // answered normally.
        Server.SelectFault = request =>
            request.Path == "file" && request.PreviousRequests < requestFaults.Length
                ? requestFaults[request.PreviousRequests]
                : ServerFault.None;
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);

        Assert.Equal(-3, package.BatchResults[0].Status);
        AssertFilesMatchServer();
        // Null means that the last request had no range, so the partial file was given up and the
        // download began again. After "cut, login page" the value is still 200,000: the useless
        // page of 1,000 bytes must not cost the part already received.
        Assert.Equal(lastRangeStart, Server.Requests.Last().RangeStart);
    }

    /// <summary>
    /// With the full size only the hash reveals the outdated content, with one byte less the length
    /// does too.
    /// </summary>
    [Theory]
    [InlineData(Size)]
    [InlineData(Size - 1)]
    public void OutdatedCacheIsBypassed(int size)
    {
        Server.Add("file", content);
        // The condition does not look at the path, so the package list also arrives intact only if
        // its request bypasses caches.
        Server.SelectFault = request =>
            request.BypassesCaches ? ServerFault.None : new() { Replacement = GetRandomBytes(2, size) };
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        AssertFilesMatchServer();
    }

    [Fact]
    public void RetryAfterHeaderIsRespected()
    {
        Server.Add("file", content);
        // Only the first request for the file gets status 429. Status 0 leaves the other responses
        // unchanged.
        Server.SelectFault = request => new() { Status = request is { Path: "file", PreviousRequests: 0 } ? 429 : 0 };
        long start = Stopwatch.GetTimestamp();
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        // An immediate retry would finish below 0.9 seconds. The upper bound is wide, so a slow
        // machine does not fail the test.
        Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0.9, 60);
        AssertFilesMatchServer();
    }

    [Fact]
    public void StalledDownloadIsRetried()
    {
        Server.Add("file", content);
        Server.SelectFault = request =>
        {
            bool isFirst = request is { Path: "file", PreviousRequests: 0 };
            // The hook runs for each request before its response, so it can choose the timeout for
            // it. One second ends the stalled response soon, while the long timeout keeps the list
            // and the retry from being aborted on a slow machine.
            Transfer.ReceiveTimeout = isFirst ? TimeSpan.FromSeconds(1) : LongSilenceTimeout;
            return isFirst ? faults["silent"] : ServerFault.None;
        };
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);

        Assert.Equal(-3, package.BatchResults[0].Status);
        AssertFilesMatchServer();
    }

    /// <summary>
    /// A wrong length gives kUnknownCheck, whereas "wrong bytes" has the right length and fails
    /// only at the hash. Of the server errors, 500 has a code of its own and 503 shares the general
    /// one with 204.
    /// </summary>
    [Theory]
    [InlineData("204", kHttpUnknownError)]
    [InlineData("401", kHttp401)]
    [InlineData("404", kHttp404)]
    [InlineData("500", kHttp500)]
    [InlineData("503", kHttpUnknownError)]
    [InlineData("wrong bytes", kMd5Invalid)]
    [InlineData("empty", kUnknownCheck)]
    [InlineData("too long", kUnknownCheck)]
    [InlineData("endless", kUnknownCheck)]
    public void PersistentFaultEndsDownloadAndRestartCompletesIt(string name, int status)
    {
        Server.Add("file", content);
        // A second, intact file shows that one bad file does not hold up the rest: only "file" may
        // remain unfinished.
        Server.Add("other", content[..1000]);
        Server.SelectFault = request => request.Path == "file" ? faults[name] : ServerFault.None;
        PackageDownload package = CreatePackage();
        package.Downloader.SetRetryTime(2);
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        Assert.Equal((status, "file"), (package.BatchResults[0].Status, string.Join(' ', package.BatchResults[0].Unfinished)));
        // Content that failed its check must not appear under the final name.
        Assert.False(File.Exists(WorkDirectory["package/file"]));

        Server.SelectFault = _ => ServerFault.None;
        package.Start();
        // Results accumulate over restarts of the same package, so the second run is at index 1.
        WaitUntil(() => package.BatchResults.Count == 2);
        Assert.Equal(-3, package.BatchResults[1].Status);
        AssertFilesMatchServer();
    }

    [Fact]
    public void InsufficientDiskSpaceEndsDownloadImmediately()
    {
        for (int i = 0; i < 20; i++)
            Server.Add($"{i}", content);
        // Replaces the digits 500000 in the list text, so each of the 20 files claims 2^55 bytes.
        // Their sum, about 7.2 * 10^17, still fits into a long.
        Server.TransformList = text => text.Replace($"{Size}", $"{1L << 55}");
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        Assert.Equal(kInsufficientSpace, package.BatchResults[0].Status);
        // The space is checked before the first file is requested, so only the list was fetched.
        Assert.Equal([PackageServer.ListPath], Server.Requests.Select(request => request.Path));
    }

    /// <summary>
    /// The path is inserted into the raw JSON text. The four backslashes in the source therefore
    /// become two in the JSON and one in the path. "second" creates a duplicate of an existing
    /// entry, and the quotation mark ends the string early, which makes the JSON invalid.
    /// </summary>
    [Theory]
    [InlineData("../outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("a/../../outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("..\\\\outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("/outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("second", KaldorKvexErrorCode.kFileCountError)]
    [InlineData("\"", KaldorKvexErrorCode.kIsNotKvexFile)]
    public void InvalidPackageListIsRejected(string path, int code)
    {
        Server.Add("first", content);
        Server.Add("second", content);
        Server.TransformList = text => text.Replace("first", path);
        PackageDownload package = CreatePackage().Start();
        WaitUntil(() => package.InitResults.Count == 1);
        Assert.Equal([$"{code}"], package.InitResults);
        Assert.False(package.Wrapper.IsInit());
        // The list may be requested repeatedly, but no file may be requested on the basis of a
        // rejected list.
        Assert.All(Server.Requests, request => Assert.Equal(PackageServer.ListPath, request.Path));

        Server.TransformList = text => text;
        package.Start();
        WaitUntil(() => package.BatchResults.Count == 1);
        AssertFilesMatchServer();
    }

    /// <summary>
    /// A server can return something else instead of the list of a package, for example during maintenance. The next server is
    /// then used.
    /// </summary>
    [Theory]
    [InlineData("<html>Come back later</html>")]
    [InlineData("{\"error\":\"come back later\"}")]
    [InlineData("{\"files\":null}")]
    [InlineData("{\"files\":[null]}")]
    public void HostWithInvalidListIsSkipped(string response)
    {
        // Every request to this server gets the given response. The cases go from text that is not
        // JSON to a valid list with a null entry.
        using var other = new PackageServer { SelectFault = _ => new() { Replacement = Encoding.UTF8.GetBytes(response) } };
        Server.Add("file", content);
        PackageDownload package = CreatePackage();
        package.Wrapper.InitAndStart(other.ListUrl, [new Uri(Server.Url).Authority], null, null);
        WaitUntil(() => package.BatchResults.Count == 1);
        AssertFilesMatchServer();
    }

    /// <summary>Each entry uses three bytes in the response, but about a hundred in memory.</summary>
    [Fact]
    public void ListWithTooManyEntriesIsRejected()
    {
        // The final {} below follows the repeated entries, so the list has one entry more than the
        // maximum: 1,048,576 + 1 = 1,048,577.
        string entries = string.Concat(Enumerable.Repeat("{},", (int)Engine.Limits.ListEntries.Maximum));
        var exception = Assert.Throws<DownloadException>(() => PackageList.Read($"{{\"files\":[{entries}{{}}]}}"));
        Assert.Contains("1,048,577 entries of a list", exception.Message);
    }

    [Fact]
    public void UnreachableServerFailsWithoutBackupHost()
    {
        using var closedPort = new ClosedPort();
        Server.Add("file", content);
        // Without a backup host the failure is final and is reported through InitResults. The same
        // package is then started again with a backup host.
        PackageDownload package = CreatePackage();
        package.Wrapper.InitAndStart($"http://{closedPort.Address}/{PackageServer.ListPath}", null, null, null);
        WaitUntil(() => package.InitResults.Count == 1);
        Assert.Equal([$"{kUnknownNetworkError}"], package.InitResults);

        // No file may wait for the unreachable host first.
        Transfer.InitialRetryDelay = TimeSpan.FromHours(1);
        string server = new Uri(Server.Url).Authority;
        package.Wrapper.InitAndStart($"http://{closedPort.Address}//{PackageServer.ListPath}", [server], null, null);
        WaitUntil(() => package.BatchResults.Count == 1);
        AssertFilesMatchServer();
    }
}
