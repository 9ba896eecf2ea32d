using GameServer;

// A game server for the sample and for trying out scripts: tests/GameServer [TCP-PORT [UDP-PORT]]
int tcpPort = args.Length > 0 ? int.Parse(args[0]) : 7000;
int udpPort = args.Length > 1 ? int.Parse(args[1]) : tcpPort + 1;
using var server = new Server(tcpPort, udpPort)
{
    Plays = true,
    OffersKcp = true,
    Report = Console.WriteLine,
};
Console.WriteLine($"listening on TCP port {server.TcpPort} and UDP port {server.UdpPort}");
while (true)
{
    try
    {
        server.Step();
    }
    catch (InvalidDataException fault)
    {
        Console.WriteLine($"a client is thrown out: {fault.Message}");
    }
    Thread.Sleep(1);
}
