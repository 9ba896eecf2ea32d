using Ambrix;
using Engine;
using Pellix;
using Tests;
using VoskEngine;

namespace DebugToolsTests.Remote;

/// <summary>The client complains from other threads whenever it loses a desk, so these tests do not count its complaints.</summary>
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
        // The next test would take its last complaints for its own.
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

    /// <summary>What ends with a connection, such as the line on the screen, must not end for the next one.</summary>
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

    /// <summary>One that hangs takes connections all the same. It is given up, and asked again.</summary>
    [Fact]
    public void ComesBackWhenTheDeskHasHung()
    {
        WebSocketProxy.Patience = TimeSpan.FromSeconds(1);
        using var desk = new Desk { IsHung = true };
        API.Start(new TestSettings { Address = desk.Address }, null);
        ComesBackAfter("Pellix Exception(CONNECT)");

        string file = Path.Combine(Application.persistentDataPath, "large.log");
        File.WriteAllBytes(file, new byte[50_000_000]);
        // The client answers on threads of its own, which need not wait for this one.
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
        XLog.Info("unseen");
        XLog.Flush();
        desk.Send("""{"method":"v1.startUploadLog.request","requestId":1,"params":{}}""");
        FramesUntil(() => desk.Messages.Count == 1);
        XLog.Info("é \"quoted\"\t\\");
        // Each goes in a message of its own.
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
        // Connections of earlier tests may still tell of their end.
        Assert.Single(log.All, problem => problem.Contains("Cannot connect to the debug desk " + address));
    }
}
