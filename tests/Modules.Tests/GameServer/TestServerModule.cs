using GameServer;
using Interpreter.Binding;

namespace Modules.Tests.GameServer;

/// <summary>Provides scripts with a game server that runs on the thread of the script.</summary>
[PyModule("test_server")]
public static partial class TestServerModule;

[PyType("test_server.TestServer")]
public sealed partial class TestServer : IDisposable
{
    readonly Server server = new() { ProcessesPackets = true };

    [Py]
    public TestServer(bool kcp = false) => server.OffersKcp = kcp;

    [Py]
    public int TcpPort => server.TcpPort;

    [Py]
    public int UdpPort => server.UdpPort;

    [Py]
    public void Step() => server.Step();

    /// <summary>Sends a complete game packet to the player who connected last.</summary>
    [Py]
    public void Send(string hex) => server.Players[^1].Send(0x1001, Convert.FromHexString(hex));

    [Py]
    public void Kick(int reason) => server.Players[^1].Kick(reason);

    [Py]
    public void Cut() => server.Players[^1].Close();

    /// <summary>Returns the last message of the player who connected last: its ID, tags and body.</summary>
    [Py]
    public string Last()
    {
        Message last = server.Players[^1].ReceivedMessages[^1];
        return $"{last.Id:x} {last.Tag1} {last.Tag2} {Convert.ToHexString(last.Body)}";
    }

    public void Dispose() => server.Dispose();
}
