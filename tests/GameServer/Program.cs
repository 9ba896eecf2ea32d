using GameServer;

// A game server for the sample and for trying out scripts: tests/GameServer [TCP-PORT [UDP-PORT [SERVERS-FILE]]]
// The file is the client's "account.servers", by default the one in its data folder.
int tcpPort = args.Length > 0 ? int.Parse(args[0]) : 7000;
int udpPort = args.Length > 1 ? int.Parse(args[1]) : tcpPort + 1;
string data = Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData);
string servers = args.Length > 2 ? args[2] : Path.Combine(data, "vosk-client", "Account", "servers.json");
using var server = new Server(tcpPort, udpPort)
{
    Plays = true,
    OffersKcp = true,
    Tokens = new(servers),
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
