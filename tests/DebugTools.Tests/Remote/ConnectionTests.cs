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
        PellixClient.Pause = TimeSpan.FromMilliseconds(20);
        WebSocketProxy.Patience = TimeSpan.FromMinutes(1);
    }

    public void Dispose()
    {
        PellixClient? client = SceneObject.FindComponent<PellixClient>();
        Frame.End();
        // Wait until the client has written its last messages, so that the next test does not receive them.
        client?.WorkOff().Wait();
        log.Dispose();
    }

    static void FramesUntil(Func<bool> happened) => Waiting.Until(happened, () => Frame.Run(0.0));

    [Fact]
    public void ComesBackWhenItWasDropped()
    {
        using var desk = new Desk();
        API.Start(new TestSettings { Address = desk.Address }, null);
        FramesUntil(() => desk.Greetings.Count == 1);
        Assert.Matches("^GET /desk/Secret5Key/[0-9a-f]{32}\\?sdkVersion=3.0.0&deviceModel=", desk.Greetings.First());
        desk.Send("""{"method":"v1.directoryAction.request","requestId":1,"params":{"path":"~","action":"getFiles"}}""");
        FramesUntil(() => desk.Messages.Count == 1);
        desk.Drop();
        FramesUntil(() => desk.Greetings.Count == 2);
        desk.Send("""{"method":"v1.directoryAction.request","requestId":2,"params":{"path":"~","action":"getFiles"}}""");
        FramesUntil(() => desk.Messages.Count == 2);
        Assert.Equal("2", $"{desk.Messages.Last()["requestId"]}");
    }

    /// <summary>
    /// The end of a connection removes objects such as the text on the screen. This must not affect the next connection.
    /// </summary>
    [Fact]
    public void TheNextConnectionWaitsForTheEndOfTheFormer()
    {
        using var desk = new Desk { IsStubborn = true };
        API.Start(new TestSettings { Address = desk.Address }, null);
        FramesUntil(() => SceneObject.Find("Screen Text") is not null);
        PellixClient client = SceneObject.FindComponent<PellixClient>()!;
        client.OnApplicationPause(true);
        client.OnApplicationPause(false);
        FramesUntil(() => desk.Greetings.Count == 2);
        Assert.Contains(log.Errors, problem => problem.StartsWith("Pellix Exception(DISCONNECT)"));
        FramesUntil(() => SceneObject.Find("Screen Text") is not null);
    }

    /// <summary>A desk that hangs still accepts connections. The client must detect the timeout and connect again.</summary>
    [Fact]
    public void ComesBackWhenTheDeskHasHung()
    {
        WebSocketProxy.Patience = TimeSpan.FromSeconds(1);
        using var desk = new Desk { IsHung = true };
        API.Start(new TestSettings { Address = desk.Address }, null);
        ComesBackAfter("Pellix Exception(CONNECT)");

        string file = Path.Combine(Application.persistentDataPath, "large.log");
        File.WriteAllBytes(file, new byte[50_000_000]);
        // Set this before the request, as the client responds on other threads.
        desk.IsHung = true;
        desk.Send($$$"""{"method":"v1.logFileData.request","requestId":1,"params":{"path":"{{{file}}}"}}""");
        ComesBackAfter("Pellix disconnected");

        void ComesBackAfter(string complaint)
        {
            int before = Connections();
            FramesUntil(() => log.All.Any(line => line.StartsWith(complaint)));
            desk.IsHung = false;
            FramesUntil(() => Connections() > before && SceneObject.Find("Screen Text") is not null);
        }
        int Connections() => log.All.Count(line => line.StartsWith("Pellix successfully connected"));
    }

    [Fact]
    public void TheDeskFollowsTheLog()
    {
        using var desk = new Desk();
        LogManager.Start();
        API.Start(new TestSettings { Address = desk.Address }, null);
        FramesUntil(() => desk.Greetings.Count == 1);
        XLog.Info("before the request");
        XLog.Flush();
        desk.Send("""{"method":"v1.startUploadLog.request","requestId":1,"params":{}}""");
        FramesUntil(() => desk.Messages.Count == 1);
        XLog.Info("é \"quoted\"\t\\");
        // Each line is sent in a separate message.
        for (int i = 2; i <= 4; i++)
        {
            FramesUntil(() => Lines().Length == i - 1);
            XLog.Info($"line {i}");
        }
        FramesUntil(() => Lines().Length == 4);
        Assert.EndsWith("[dev] é \"quoted\"\t\\", Lines()[0]);
        XLog.Shutdown();

        string[] Lines() =>
            [
                .. desk
                    .Messages.Where(message => $"{message["method"]}" == "v1.log")
                    .SelectMany(message => message["params"]!["log"]!.AsArray())
                    .Select(line => $"{line}"),
            ];
    }

    [Fact]
    public void TheCertificateIsChecked()
    {
        using var desk = new Desk(isSecret: true);
        API.Start(new TestSettings { Address = desk.Address }, null);
        string? problem = null;
        FramesUntil(() =>
            (problem = log.Errors.FirstOrDefault(text => text.StartsWith("Pellix Exception(CONNECT)"))) is not null
        );
        Assert.Contains("certificate", problem);
        Assert.DoesNotContain("Secret5Key", problem);
        Assert.Empty(desk.Greetings);
    }

    [Theory]
    [InlineData("ws://village.example:8002/desk/")]
    [InlineData("http://localhost/")]
    [InlineData("localhost")]
    public void OthersCouldReadAlong(string address)
    {
        API.Start(new TestSettings { Address = address }, null);
        // Connections of earlier tests may still log messages.
        Assert.Single(log.All, problem => problem.Contains("Cannot connect to the debug desk " + address));
    }
}
