using GameServer;
using Modules.GameServer.Connection;
using Modules.GameServer.Protocol;

namespace Modules.Tests.GameServer;

/// <summary>
/// The connection of one client to a test server. The test thread runs both sides. The events of the client are collected.
/// </summary>
sealed class TestConnection : IConnectionEvents, IDisposable
{
    readonly Server server;
    readonly bool ownsServer;

    public TestConnection(Action<ZKClientOptions>? configure = null, Credentials? credentials = null, Server? server = null)
    {
        ownsServer = server is null;
        this.server = server ?? new();
        var options = new ZKClientOptions { Credentials = credentials ?? new FakeOpenIdCredentials("somebody") };
        options.Hosts = [new("127.0.0.1", (ushort)Server.TcpPort, (ushort)Server.UdpPort)];
        configure?.Invoke(options);
        Context = new(options, this, Clock);
        Context.Start();
    }

    public Server Server => server;
    public TestClock Clock { get; } = new();
    public ZKClientContext Context { get; }
    public List<string> Events { get; } = [];
    public List<byte[]> Packets { get; } = [];
    public List<string> LogLines { get; } = [];

    /// <summary>Gets or sets whether packets and log lines are discarded.</summary>
    public bool DiscardsMessages { get; set; }

    /// <summary>Gets or sets the action that runs inside every event, like a script's handler.</summary>
    public Action<string>? OnEvent { get; set; }

    public Player Player => server.Players[^1];

    /// <summary>
    /// Runs both sides until a condition is met, and returns false if it is not met in time. Each step advances the test clock
    /// by a millisecond and takes at least as long in real time. While other threads establish a connection, the test clock
    /// stops, so that they may take as long as they need.
    /// </summary>
    public bool RunUntil(Func<bool> condition, double seconds = 60)
    {
        for (int step = 0; !condition(); step++)
        {
            if (step >= seconds * 1000)
                return false;
            server.Step();
            Context.Run();
            Thread.Sleep(1);
            if (Context.State != ZKClientState.Connecting)
                Clock.Advance(0.001);
        }
        return true;
    }

    /// <summary>Waits until the client's log has a line that contains the text.</summary>
    public void ExpectLogLine(string text) => Assert.True(RunUntil(() => LogLines.Any(line => line.Contains(text))), text);

    /// <summary>Waits for the next events and compares all events so far.</summary>
    public void ExpectEvents(params string[] events)
    {
        RunUntil(() => Events.Count >= events.Length);
        Assert.Equal(events, Events);
    }

    void AddEvent(string eventName)
    {
        Events.Add(eventName);
        OnEvent?.Invoke(eventName);
    }

    void IConnectionEvents.OnLoginSuccess(bool resumed, ulong userId) => AddEvent(resumed ? "resumed" : "in");

    void IConnectionEvents.OnLoginFailed(bool resumed, int code, string text) =>
        AddEvent($"{(resumed ? "resume" : "login")} failed {code} {text}");

    void IConnectionEvents.OnQueueNotify(int position, long value) => AddEvent($"queue {position} {value}");

    void IConnectionEvents.OnMessage(ReadOnlySpan<byte> packet)
    {
        if (!DiscardsMessages)
            Packets.Add(packet.ToArray());
    }

    void IConnectionEvents.OnClose(int reason) => AddEvent($"closed {reason}");

    void IConnectionEvents.OnDisconnect() => AddEvent("lost");

    bool IConnectionEvents.IsLogEnabled => !DiscardsMessages;

    void IConnectionEvents.OnLog(ConnectionLogLevel level, ReadOnlySpan<char> line) => LogLines.Add($"{level} {line}");

    public void Dispose()
    {
        Context.Stop();
        if (ownsServer)
            server.Dispose();
    }
}
