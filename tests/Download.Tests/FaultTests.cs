/*
 * Makes a local server misbehave and checks that a package still arrives complete, or that its
 * download ends with the expected code. A test adds files, lets FaultOf choose the fault for each
 * request, starts the package and waits until results have been collected before it checks them.
 * Status -3 stands for a complete batch. FaultOf is set before the start because the server asks
 * it while requests come in.
 */
using System.Diagnostics;
using System.Text;
using Kaldor;
using Tests;
using static Kaldor.KaldorDownloadErrorCode;

namespace Download.Tests;

/// <summary>Tests downloads with faults of the server or the connection.</summary>
public class FaultTests : DownloadTest
{
    const int Size = 500_000;

    static readonly byte[] content = Bytes(1, Size);

    /// <summary>
    /// A cut after 200,000 of the 500,000 bytes leaves a partial file to resume. "wrong bytes" has
    /// the right length, so only the hash exposes it, while "empty" and "too long" already differ
    /// in length.
    /// </summary>
    static readonly Dictionary<string, Fault> faults = new()
    {
        ["cut"] = new() { CutAfter = 200_000 },
        ["silent"] = new() { SilentAfter = 200_000 },
        ["whole for range"] = new() { IgnoresRange = true },
        ["wrong range"] = new() { LiesAboutRange = true },
        ["other range"] = new() { GivesOtherRange = true },
        ["wrong bytes"] = new() { Instead = Bytes(2, Size) },
        ["empty"] = new() { Instead = [] },
        ["too long"] = new() { Instead = Bytes(2, Size + 1) },
        ["endless"] = new() { IsEndless = true },
        ["401"] = new() { Status = 401 },
        ["login page"] = new() { IgnoresRange = true, Instead = Bytes(3, 1000) },
        ["less of the range"] = new() { MostOfRange = 100_000 },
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
    public void AFileArrivesInSpiteOf(string first, int? lastFrom)
    {
        // Before counts earlier requests for the path, so it serves as the index here. With "cut,
        // cut", the second request starts at 200,000 and loses its connection after another
        // 200,000 bytes, so the third starts at 400,000.
        Fault[] order = [.. first.Split(", ").Select(name => faults[name])];
        Server.Add("file", content);
        Server.FaultOf = asked => asked.Path == "file" && asked.Before < order.Length ? order[asked.Before] : Fault.None;
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);

        Assert.Equal(-3, package.Ends[0].Status);
        CheckFiles();
        // Null means that the last request had no range, so the partial file was given up. After
        // "cut, login page" the value is still 200,000: the 1000 foreign bytes must not cost the
        // part that is already there.
        Assert.Equal(lastFrom, Server.Requests.Last().From);
    }

    [Theory]
    [InlineData(Size)]
    [InlineData(Size - 1)]
    public void AnOldVersionInACacheDoesNotMatter(int size)
    {
        Server.Add("file", content);
        // The path is not checked, so the list is outdated too. At full size, only the hash shows
        // that the file is old.
        Server.FaultOf = asked => asked.PassesCaches ? Fault.None : new() { Instead = Bytes(2, size) };
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        CheckFiles();
    }

    [Fact]
    public void AServerThatIsAskedTooOftenIsLeftAloneForAsLongAsItWants()
    {
        Server.Add("file", content);
        Server.FaultOf = asked => new() { Status = asked is { Path: "file", Before: 0 } ? 429 : 0 };
        long start = Stopwatch.GetTimestamp();
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        // The server sends "Retry-After: 1" with its empty responses. A shorter time would mean
        // that the client asked again without waiting.
        Assert.InRange(Stopwatch.GetElapsedTime(start).TotalSeconds, 0.9, 60);
        CheckFiles();
    }

    [Fact]
    public void AServerThatFallsSilentIsAskedAgain()
    {
        Server.Add("file", content);
        Server.FaultOf = asked =>
        {
            bool isFirst = asked is { Path: "file", Before: 0 };
            // The limit is set before the server answers, so it already applies to this response.
            // Only the first request for the file gets one second; a slow but healthy transfer
            // must not run into it.
            Transfer.Silence = isFirst ? TimeSpan.FromSeconds(1) : LongSilence;
            return isFirst ? faults["silent"] : Fault.None;
        };
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);

        Assert.Equal(-3, package.Ends[0].Status);
        CheckFiles();
    }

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
    public void ALastingFaultEndsTheDownloadAndTheNextOneStartsWhereItCan(string name, int status)
    {
        Server.Add("file", content);
        Server.Add("other", content[..1000]);
        Server.FaultOf = asked => asked.Path == "file" ? faults[name] : Fault.None;
        PackageRun package = Package();
        package.Downloader.SetRetryTime(2);
        package.Start();
        Until(() => package.Ends.Count == 1);
        // The healthy file "other" must not be listed as unfinished, as one failing file does not
        // stop the rest.
        Assert.Equal((status, "file"), (package.Ends[0].Status, string.Join(' ', package.Ends[0].Unfinished)));
        Assert.False(File.Exists(Folder["package/file"]));

        // The same package object starts again, so nothing left over from the failure may spoil
        // the second attempt.
        Server.FaultOf = _ => Fault.None;
        package.Start();
        Until(() => package.Ends.Count == 2);
        Assert.Equal(-3, package.Ends[1].Status);
        CheckFiles();
    }

    [Fact]
    public void AFullDiskEndsTheDownloadAtOnce()
    {
        for (int i = 0; i < 20; i++)
            Server.Add($"{i}", content);
        // Each size becomes 2^55 bytes, more than a disk holds. The sum of all 20 is about 7.2 *
        // 10^17 and still fits into a long.
        Server.ListText = text => text.Replace($"{Size}", $"{1L << 55}");
        PackageRun package = Package().Start();
        Until(() => package.Ends.Count == 1);
        Assert.Equal(kInsufficientSpace, package.Ends[0].Status);
        // The space is checked before any file is requested, so the list is the only request.
        Assert.Equal([PackageServer.ListPath], Server.Requests.Select(asked => asked.Path));
    }

    [Theory]
    [InlineData("../outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("a/../../outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("..\\\\outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("/outside", KaldorKvexErrorCode.kKvexHeaderError)]
    [InlineData("second", KaldorKvexErrorCode.kFileCountError)]
    [InlineData("\"", KaldorKvexErrorCode.kIsNotKvexFile)]
    public void AListThatCannotBeTrueIsRefused(string path, int code)
    {
        Server.Add("first", content);
        Server.Add("second", content);
        // The path goes into the raw JSON. The four backslashes of the C# literal thus end up as
        // one in the path, "second" creates a duplicate path, and a lone quote breaks the syntax.
        Server.ListText = text => text.Replace("first", path);
        PackageRun package = Package().Start();
        Until(() => package.Inits.Count == 1);
        Assert.Equal([$"{code}"], package.Inits);
        Assert.False(package.Wrapper.IsInit());
        Assert.All(Server.Requests, asked => Assert.Equal(PackageServer.ListPath, asked.Path));

        Server.ListText = text => text;
        package.Start();
        Until(() => package.Ends.Count == 1);
        CheckFiles();
    }

    /// <summary>For example during maintenance.</summary>
    [Theory]
    [InlineData("<html>Come back later</html>")]
    [InlineData("{\"error\":\"come back later\"}")]
    [InlineData("{\"files\":null}")]
    [InlineData("{\"files\":[null]}")]
    public void AHostThatAnswersEverythingWithAnExcuseIsPassedOver(string excuse)
    {
        using var other = new PackageServer { FaultOf = _ => new() { Instead = Encoding.UTF8.GetBytes(excuse) } };
        Server.Add("file", content);
        PackageRun package = Package();
        package.Wrapper.InitAndStart(other.ListUrl, [new Uri(Server.Url).Authority], null, null);
        Until(() => package.Ends.Count == 1);
        CheckFiles();
    }

    /// <summary>Each entry uses three bytes in the response, but about a hundred in memory.</summary>
    [Fact]
    public void ListWithTooManyEntriesIsRefused()
    {
        // The final {} in the list below makes this one entry more than the limit.
        string entries = string.Concat(Enumerable.Repeat("{},", (int)Engine.Limits.ListEntries.Most));
        var fault = Assert.Throws<DownloadFault>(() => PackageList.Read($"{{\"files\":[{entries}{{}}]}}"));
        Assert.Contains("1,048,577 entries of a list", fault.Message);
    }

    [Fact]
    public void WithoutANetworkTheStartFailsAndABackupHostHelps()
    {
        using var closed = new ClosedPort();
        Server.Add("file", content);
        PackageRun package = Package();
        package.Wrapper.InitAndStart($"http://{closed.Address}/{PackageServer.ListPath}", null, null, null);
        Until(() => package.Inits.Count == 1);
        Assert.Equal([$"{kUnknownNetworkError}"], package.Inits);

        // No file may wait for the unreachable host first.
        Transfer.Pause = TimeSpan.FromHours(1);
        // With a pause of an hour, one retry at the closed port would outlast the test. The server
        // strips leading slashes, so the doubled one does no harm.
        string server = new Uri(Server.Url).Authority;
        package.Wrapper.InitAndStart($"http://{closed.Address}//{PackageServer.ListPath}", [server], null, null);
        Until(() => package.Ends.Count == 1);
        CheckFiles();
    }
}
