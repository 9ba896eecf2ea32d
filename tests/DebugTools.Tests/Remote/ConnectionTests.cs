using Ambrix;
using Engine;
using Pellix;
using Tests;
using VoskEngine;

namespace DebugToolsTests.Remote;

/// <summary>
/// Tests the connection to the debug desk. The client logs errors from other threads whenever it loses the connection, so these
/// tests do not use <see cref="EngineTest"/>, which would fail.
/// </summary>
public sealed class ConnectionTests : IDisposable
{
    readonly LogCapture log = new();

    public ConnectionTests()
    {
        MainThread.Claim();
        PellixClient.CheckInterval = TimeSpan.FromMilliseconds(20);
        WebSocketProxy.Timeout = TimeSpan.FromMinutes(1);
    }

    public void Dispose()
    {
        PellixClient? client = SceneObject.FindComponent<PellixClient>();
        Frame.End();
        // Wait until the client has written its last messages, so that the next test does not receive them.
        client?.WaitForTasks().Wait();
        log.Dispose();
    }

    static void RunFramesUntil(Func<bool> condition) => Waiting.Until(condition, () => Frame.Run(0.0));

    [Fact]
    public void ClientReconnectsAfterDroppedConnection()
    {
        using var desk = new Desk();
        API.Start(new TestSettings { Address = desk.Address }, null);
        RunFramesUntil(() => desk.RequestLines.Count == 1);
        Assert.Matches("^GET /desk/Secret5Key/[0-9a-f]{32}\\?sdkVersion=3.0.0&deviceModel=", desk.RequestLines.First());
        desk.Send("""{"method":"v1.directoryAction.request","requestId":1,"params":{"path":"~","action":"getFiles"}}""");
        RunFramesUntil(() => desk.Messages.Count == 1);
        desk.Abort();
        RunFramesUntil(() => desk.RequestLines.Count == 2);
        desk.Send("""{"method":"v1.directoryAction.request","requestId":2,"params":{"path":"~","action":"getFiles"}}""");
        RunFramesUntil(() => desk.Messages.Count == 2);
        Assert.Equal("2", $"{desk.Messages.Last()["requestId"]}");
    }

    /// <summary>
    /// The end of a connection removes objects such as the text on the screen. This must not affect the next connection.
    /// </summary>
    [Fact]
    public void NewConnectionWaitsForEndOfPreviousOne()
    {
        using var desk = new Desk { IgnoresClose = true };
        API.Start(new TestSettings { Address = desk.Address }, null);
        RunFramesUntil(() => SceneObject.Find("Screen Text") is not null);
        PellixClient client = SceneObject.FindComponent<PellixClient>()!;
        client.OnApplicationPause(true);
        client.OnApplicationPause(false);
        RunFramesUntil(() => desk.RequestLines.Count == 2);
        Assert.Contains(log.Errors, problem => problem.StartsWith("Pellix Exception(DISCONNECT)"));
        RunFramesUntil(() => SceneObject.Find("Screen Text") is not null);
    }

    /// <summary>A desk that hangs still accepts connections. The client must detect the timeout and connect again.</summary>
    [Fact]
    public void ClientReconnectsAfterDeskHangs()
    {
        WebSocketProxy.Timeout = TimeSpan.FromSeconds(1);
        using var desk = new Desk { IsHung = true };
        API.Start(new TestSettings { Address = desk.Address }, null);
        AssertReconnectsAfter("Pellix Exception(CONNECT)");

        string file = Path.Combine(Application.persistentDataPath, "large.log");
        File.WriteAllBytes(file, new byte[50_000_000]);
        // Set this before the request, as the client responds on other threads.
        desk.IsHung = true;
        desk.Send($$$"""{"method":"v1.logFileData.request","requestId":1,"params":{"path":"{{{file}}}"}}""");
        AssertReconnectsAfter("Pellix disconnected");

        void AssertReconnectsAfter(string logMessage)
        {
            int initialCount = CountConnections();
            RunFramesUntil(() => log.All.Any(line => line.StartsWith(logMessage)));
            desk.IsHung = false;
            RunFramesUntil(() => CountConnections() > initialCount && SceneObject.Find("Screen Text") is not null);
        }
        int CountConnections() => log.All.Count(line => line.StartsWith("Pellix successfully connected"));
    }

    [Fact]
    public void DeskReceivesNewLogLines()
    {
        using var desk = new Desk();
        LogManager.Start();
        API.Start(new TestSettings { Address = desk.Address }, null);
        RunFramesUntil(() => desk.RequestLines.Count == 1);
        XLog.Info("before the request");
        XLog.Flush();
        desk.Send("""{"method":"v1.startUploadLog.request","requestId":1,"params":{}}""");
        RunFramesUntil(() => desk.Messages.Count == 1);
        XLog.Info("é \"quoted\"\t\\");
        // Each line is sent in a separate message.
        for (int i = 2; i <= 4; i++)
        {
            RunFramesUntil(() => GetLogLines().Length == i - 1);
            XLog.Info($"line {i}");
        }
        RunFramesUntil(() => GetLogLines().Length == 4);
        Assert.EndsWith("[dev] é \"quoted\"\t\\", GetLogLines()[0]);
        XLog.Shutdown();

        string[] GetLogLines() =>
            [
                .. desk
                    .Messages.Where(message => $"{message["method"]}" == "v1.log")
                    .SelectMany(message => message["params"]!["log"]!.AsArray())
                    .Select(line => $"{line}"),
            ];
    }

    [Fact]
    public void UntrustedCertificateIsRejected()
    {
        using var desk = new Desk(isEncrypted: true);
        API.Start(new TestSettings { Address = desk.Address }, null);
        string? error = null;
        RunFramesUntil(() =>
            (error = log.Errors.FirstOrDefault(text => text.StartsWith("Pellix Exception(CONNECT)"))) is not null
        );
        Assert.Contains("certificate", error);
        Assert.DoesNotContain("Secret5Key", error);
        Assert.Empty(desk.RequestLines);
    }

    [Theory]
    [InlineData("ws://village.example:8002/desk/")]
    [InlineData("http://localhost/")]
    [InlineData("localhost")]
    public void InvalidOrUnencryptedAddressIsRejected(string address)
    {
        API.Start(new TestSettings { Address = address }, null);
        // Connections of earlier tests may still log messages.
        Assert.Single(log.All, problem => problem.Contains("Cannot connect to the debug desk " + address));
    }
}
