using GameServer;

// A game server for the sample and for testing scripts: tests/GameServer [TCP-PORT [UDP-PORT [SERVERS-FILE]]]
// SERVERS-FILE is the client's "account.servers". The default is the file in the client's data directory.
int tcpPort = args.Length > 0 ? int.Parse(args[0]) : 7000;
int udpPort = args.Length > 1 ? int.Parse(args[1]) : tcpPort + 1;
string dataDirectory = Environment.GetFolderPath(Environment.SpecialFolder.LocalApplicationData);
string serversFile = args.Length > 2 ? args[2] : Path.Combine(dataDirectory, "vosk-client", "Account", "servers.json");
using var server = new Server(tcpPort, udpPort)
{
    ProcessesPackets = true,
    OffersKcp = true,
    Tokens = new(serversFile),
    Report = Console.WriteLine,
};
Console.WriteLine($"Listening on TCP port {server.TcpPort} and UDP port {server.UdpPort}");
while (true)
{
    try
    {
        server.Step();
    }
    catch (InvalidDataException exception)
    {
        Console.WriteLine($"Client disconnected: {exception.Message}");
    }
    Thread.Sleep(1);
}
