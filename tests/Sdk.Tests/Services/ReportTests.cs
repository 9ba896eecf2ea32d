/*
 * Tests the conversions between text and the values of reports and results: splitting a logged
 * exception into name, reason and stack, hiding secrets in messages, and reading results from
 * JSON. They are mostly static methods that need no platform, so a test passes text in and
 * compares what comes out. Unreadable input must give an error or null and also log a problem,
 * which the test then takes.
 */
using QMSDK;
using QSDK;
using UNBridgeLib;

namespace SdkTests.Services;

public sealed class ReportTests : SdkTest
{
    [Theory]
    [InlineData("System.ArgumentException: bad \nthing ", "System.ArgumentException", "bad \nthing")]
    [InlineData("Something failed: badly", "Pallad0", "Something failed: badly")]
    public void LoggedExceptionIsSplitIntoNameAndReason(string condition, string expectedName, string expectedReason)
    {
        // The part before the colon is used as the name if it looks like an exception type;
        // otherwise the whole text is the reason and the name is a fixed one. Spaces at the ends
        // are cut, the line break inside stays, and an empty stack becomes "Empty".
        SdkUtil.ExceptionReportFormat(condition, "", out string name, out string reason, out string stack);
        Assert.Equal((expectedName, expectedReason, "Empty"), (name, reason, stack));
    }

    [Fact]
    public void UnhandledExceptionContainsItsOwnStack()
    {
        // The message carries a stack of its own after the reason. It must be separated from the
        // reason and follow the logged stack, without offsets and unknown file names. Colons
        // before methods become dots, the path is cut before /Assets, and the ShimEnumerator line
        // is dropped.
        SdkUtil.ErrorReportFormat(
            "Unhandled Exception: Vosk.Net.LostException: gone at Vosk.Net:Read () [0x00000] in <filename unknown>:0 at Vosk.Main ()",
            "Vosk.Net:Wait () (at /home/me/Assets/Net.cs:12)\n\nShimEnumerator x",
            out string name,
            out string reason,
            out string stack
        );
        Assert.Equal(("LostException", "gone"), (name, reason));
        Assert.Equal("Vosk.Net.Wait () (at /Assets/Net.cs:12)\nVosk.Net.Read ()\nVosk.Main ()\n", stack.Replace("  ", ""));
    }

    /// <summary>
    /// Strings under keys such as token, code and smsCode are hidden, also in links and in JSON
    /// within a string, but error_code, countryCode and the number 5 are kept. Text that resembles
    /// JSON with a secret but can't be parsed is replaced by its length: {'token': 1} has 12
    /// characters.
    /// </summary>
    [Theory]
    [InlineData("""{"token":"x","name":"[Ann]"}""", """{"token":"***","name":"[Ann]"}""")]
    [InlineData("""{"guild":"{XX}Ann: hi","info":"{'token': 1}"}""", """{"guild":"{XX}Ann: hi","info":"(12 characters)"}""")]
    [InlineData(
        """{"code":"x","error_code":"404","countryCode":"FR"}""",
        """{"code":"***","error_code":"404","countryCode":"FR"}"""
    )]
    [InlineData("""{"link":"a://b?token=x&c=5, see?"}""", """{"link":"a://b?token=***&c=5, see?"}""")]
    [InlineData("""{"param":"[{\"smsCode\":\"5\",\"code\":5}]"}""", """{"param":"[{\"smsCode\":\"***\",\"code\":5}]"}""")]
    [InlineData("""{"param":"{\"token\":\"x"}""", """{"param":"(11 characters)"}""")]
    public void OnlySecretsAreRedacted(string message, string expected) => Assert.Equal(expected, Secrets.Redact(message));

    [Fact]
    public void UnreadableResponseIsNotSuccess()
    {
        var zones = SdkUtil.ToObject<ZonesListResult>("""{"code":0,"zoneList":5}""");
        // The text says code 0, but the list has the wrong type, so the code must become -1 or the
        // caller would take it for success.
        Assert.Equal(-1, zones!.code);
        Assert.Contains("zoneList", zones.message);
        Assert.Contains("zoneList", TakeProblem());
        Assert.Null(SdkUtil.ToObject<QMLocationModel>(""));
    }

    [Fact]
    public void ResultsDescribeErrors()
    {
        Result result = Result.ResultFromJson("""{"code":"-100001","message":"stopped"}""")!;
        Assert.Equal(
            "ErrorCode:-100001[AccountUserCancel], Message:stopped, ExtraCode:0, ExtraMessage:, AddtionalInfo:",
            result.ToDetailedString()
        );
        Assert.Equal("ExtraCode2: 7, ExtraMessage2: m", new Result(5, 6, 7, "a", "b", "m").AddtionalInfo);
        // A result without a message is refused as a whole, even though its code is 0.
        Assert.Null(Result.ResultFromJson("""{"code":0}"""));
        Assert.Contains("don't contain", TakeProblem());
        Assert.Null(InnerTools.ConvertJsonToResult(System.Text.Json.Nodes.JsonNode.Parse("""{"code":"x","message":""}""")));
        Assert.Contains("isn't Integer", TakeProblem());
    }

    [Fact]
    public void CallbackExceptionIsLoggedWithoutSecrets()
    {
        string token = "hunter2";
        Action<string>? missing = null;
        // The delegate is null, so the call throws inside SafeInvoke, which must log this and not
        // pass it on. The lambda captures the token, whose name may appear in the log but not its
        // value.
        InnerTools.SafeInvoke(() => missing!(token));
        // Several problems may be logged, so they are taken until the expected one appears.
        while (!TakeProblem().Contains("A null delegate exists")) { }
        Assert.Contains(Log.All, line => line.Contains("Name: token"));
        Assert.DoesNotContain(Log.All, line => line.Contains(token));
    }
}
