/*
 * Checks that web pages open in the desktop's browser, that bulletins are read from a local file,
 * and that experiments return their registered defaults. Page tests call WebviewService and run
 * frames until the browser command or the callbacks have been seen. Bulletin tests write
 * bulletins.json first and then fetch, each time with a new BulletinService, so results depend on
 * the file, the request and the language set through AppService.
 */
using Engine;
using QSDK;

namespace SdkTests.Desktop;

/// <summary>Tests web pages and the bulletins that link to them.</summary>
public sealed class PageTests : PlatformTest
{
    readonly WebviewService webview;

    public PageTests() => webview = new();

    /// <summary>
    /// A null address means that only the error code is checked. Accepted addresses are trimmed and
    /// normalized: spaces, double quotes and backticks are percent-encoded, while the other shell
    /// characters pass unchanged.
    /// </summary>
    [Theory]
    [InlineData("https://example.org/a b\"'$(touch x)`;&", 0, "https://example.org/a%20b%22'$(touch%20x)%60;&")]
    [InlineData(" http://example.org ", 0, "http://example.org/")]
    [InlineData("", ErrorCode.WebviewURLEmptyError, null)]
    [InlineData("file:///etc/passwd", ErrorCode.WebviewURLError, null)]
    [InlineData("--help", ErrorCode.WebviewURLError, null)]
    [InlineData("example.org", ErrorCode.WebviewURLError, null)]
    public void OnlyWebAddressesAreOpened(string address, int expected, string? expectedAddress)
    {
        Assert.Equal(expected, WaitForResult<int>(complete => webview.Open(new("", address), result => complete(result.Error))));
        // Open can report success before xdg-open has recorded its arguments, so frames run until
        // they appear. The brackets and line end make the whole address match.
        if (expectedAddress is not null)
            RunFramesUntil(() => TestDesktop.GetArguments("xdg-open").Contains($"[{expectedAddress}]\n"));
        webview.Close();
    }

    [Fact]
    public void ClosedPageIsReportedToItsCaller()
    {
        var events = new List<string>();
        void Open(string name) =>
            webview.Open(new("", "https://example.org"), _ => events.Add($"{name} opened"), () => events.Add($"{name} left"));
        Open("first");
        Open("second"); // replaces the first page
        webview.Close();
        // Closing again must add no second "left" event.
        webview.Close();
        RunFramesUntil(() => events.Count == 3);
        Assert.Equal(["first opened", "second opened", "second left"], events);

        Open("third");
        webview.Close();
        Open("fourth"); // is not notified of the end of the third page
        webview.Close();
        RunFramesUntil(() => events.Contains("fourth left"));
        // Skips the three events checked above.
        Assert.Equal(["third opened", "fourth opened", "fourth left"], events[3..]);
    }

    [Fact]
    public void BulletinsAreReadFromFile()
    {
        string file = Path.Combine(Application.persistentDataPath, "bulletins.json");
        long now = DateTimeOffset.UtcNow.ToUnixTimeSeconds();
        // With two dollar signs, only double braces insert values. Bulletin 5 expired five seconds
        // ago, given in milliseconds, and bulletin 6 starts in 5000 seconds, given in seconds.
        // Neither may appear, so both units have to be understood.
        File.WriteAllText(
            file,
            $$"""
            [
                // for all languages
                {"bID":1,"scene":"3","title":"All","badgeSwitch":1,"expireTime":null,"targetURL":"https://example.org"},
                {"bID":"2","scene":3,"language":"en","priority":5,"imageList":[{"imageLink":"a"}]},
                null,
                {"bID":"3","scene":3,"language":"zh"},
                {"bID":"4","scene":4},
                {"bID":"7","scene":3,"language":"zh_CN"},
                {"bID":"5","scene":3,"expireTime":{{(now - 5) * 1000}}},
                {"bID":"6","scene":3,"startTime":{{now + 5000}}}
            ]
            """
        );
        var (result, info) = Fetch(new(3) { Language = "en", ExtraInfo = "{}" });
        Assert.Equal((0, 1, "{}"), (result.Error, info!.TotalPage, info.Filters));
        // Bulletin 2 comes first for its priority of 5. Bulletin 1 names no language and so suits
        // all of them.
        Assert.Equal(["2", "1"], info.BulletinItems.Select(item => item.BID));
        Assert.Equal("a", info.BulletinItems[0].ImageList[0].imageLink);
        new AppService().SetLanguage("en");
        Assert.Equal(["2", "1"], Fetch(new(3)).Info!.BulletinItems.Select(item => item.BID));
        // A request for zh_CN also accepts the broader zh. Without priorities, the order of the
        // file remains.
        Assert.Equal(["1", "3", "7"], Fetch(new(3) { Language = "zh_CN" }).Info!.BulletinItems.Select(item => item.BID));
        Assert.Equal(ErrorCode.BulletinInvalidJsonString, Fetch(new(3) { ExtraInfo = "{" }).Result.Error);
        // A missing request throws at once instead of reporting an error to the callback.
        Assert.Throws<ArgumentNullException>(() => Fetch(null!));
        // The file is cut short to make it unreadable, which must yield an error and no info.
        File.WriteAllText(file, "[{]");
        (result, info) = Fetch(new(3));
        Assert.Equal((ErrorCode.BulletinServerError, null), (result.Error, info));
        File.Delete(file);
    }

    static (Result Result, BulletinInfo? Info) Fetch(BulletinConfig config) =>
        WaitForResult<(Result, BulletinInfo?)>(complete =>
            new BulletinService().FetchBulletins(config, (result, info) => complete((result, info)))
        );

    [Fact]
    public void ExperimentsReturnDefaultValues()
    {
        IABTestService experiments = ABTest.Service!;
        Assert.True(experiments.RegisterExperiment("colour", "blue", "", "", false));
        // An experiment that was not registered yields an empty string, not null.
        Assert.Equal(
            ("blue", ""),
            (experiments.GetExperimentValue("colour", true), experiments.GetExperimentValue("size", true))
        );
    }
}
