using System.Net;
using System.Net.Sockets;

namespace GameServer;

/// <summary>
/// A small game server. It is implemented from the description of the protocol and shares no code with the client, so that
/// tests detect errors on either side. It only works during <see cref="Step"/>.
/// </summary>
public sealed class Server : IDisposable
{
    /// <summary>The ID of the login method with an access token.</summary>
    const int AccessToken = 8;

    /// <summary>The error code for an invalid access token.</summary>
    const int WrongToken = 3;

    static readonly byte[] kcpRequest = [0xF1, 0x0F, 0xF0, 0x0F, 1, 0, 1, 0];

    readonly Socket listener = new(AddressFamily.InterNetwork, SocketType.Stream, ProtocolType.Tcp);
    readonly Socket udpSocket = new(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
    readonly Dictionary<ulong, (long UserId, string Ticket)> sessions = [];
    int lastId = 1000;

    public Server(int tcpPort = 0, int udpPort = 0)
    {
        listener.Bind(new IPEndPoint(IPAddress.Loopback, tcpPort));
        listener.Listen();
        udpSocket.Bind(new IPEndPoint(IPAddress.Loopback, udpPort));
    }

    public int TcpPort => ((IPEndPoint)listener.LocalEndPoint!).Port;
    public int UdpPort => ((IPEndPoint)udpSocket.LocalEndPoint!).Port;
    public Action<string> Report { get; init; } = _ => { };

    internal (byte[] Public, byte[] Secret) Keys { get; } = Encryption.CreateKeys();

    public byte[] PublicKey => Keys.Public;

    public List<Player> Players { get; } = [];

    /// <summary>
    /// Gets or sets whether the server processes entity messages: it returns them to the sender as a response and broadcasts
    /// them to all other players. Tests whose messages are not game packets leave this disabled.
    /// </summary>
    public bool ProcessesPackets { get; set; }

    /// <summary>Gets or sets whether the server offers KCP to players who log in.</summary>
    public bool OffersKcp { get; set; }

    /// <summary>Gets or sets the position in the queue for players who log in.</summary>
    public int QueuePosition { get; set; }

    /// <summary>Gets or sets the prefix of the ID under which the server logs a login. Clients send this ID back.</summary>
    public string LogIdPrefix { get; set; } = "log-";

    /// <summary>Gets or sets the response to clients that expect a proxy. 0 accepts the clients.</summary>
    public byte ProxyResponse { get; set; }

    /// <summary>
    /// Gets or sets the validator of access tokens. Null accepts every token. Players without a token are always accepted.
    /// </summary>
    public TokenValidator? Tokens { get; set; }

    /// <summary>Gets or sets the error code with which the server rejects logins, or 0 to accept them.</summary>
    public int RejectionCode { get; set; }

    /// <summary>Gets or sets the stage at which the server closes every connection.</summary>
    public Stage? ClosesAt { get; set; }

    /// <summary>Gets or sets the stage from which the server no longer responds.</summary>
    public Stage? SilentFrom { get; set; }

    /// <summary>
    /// Gets or sets the simulation of the network. The function receives each datagram and whether it is sent to the client. It
    /// returns the datagrams that arrive: none, one or several.
    /// </summary>
    public Func<byte[], bool, IEnumerable<byte[]>> SimulateNetwork { get; set; } = (datagram, toClient) => [datagram];

    public void Step()
    {
        while (listener.Poll(0, SelectMode.SelectRead))
            Players.Add(new(this, listener.Accept()));
        foreach (Player player in Players.ToList())
            player.Step();
        while (udpSocket.Available > 0)
            ReceiveDatagram();
    }

    void ReceiveDatagram()
    {
        byte[] buffer = new byte[65536];
        EndPoint sender = new IPEndPoint(IPAddress.Any, 0);
        int length = udpSocket.ReceiveFrom(buffer, ref sender);
        foreach (byte[] datagram in SimulateNetwork(buffer[..length], false))
        {
            if (datagram.Length == 16 && datagram.AsSpan(0, 8).SequenceEqual(kcpRequest))
                Players.Find(player => player.ConnectionId == BitConverter.ToInt64(datagram, 8))?.StartKcp((IPEndPoint)sender);
            else
                Players.FindLast(player => sender.Equals(player.Address))?.ReceiveDatagram(datagram);
        }
    }

    internal void SendDatagram(byte[] datagram, IPEndPoint receiver)
    {
        foreach (byte[] result in SimulateNetwork(datagram, true))
            udpSocket.SendTo(result, receiver);
    }

    internal void Handle(Player player, Message message)
    {
        Report($"{player.UserId}: 0x{message.Id:x}");
        switch (message.Id)
        {
            case 0x1000 when ProcessesPackets:
                HandlePacket(player, message);
                break;
            case 0x1002:
                player.Send(0x1003, new TarsFields { [1] = message.Fields.Number(1) });
                break;
            case 0x1004:
                LogIn(player, message.Fields);
                break;
            case 0x1006:
                Resume(player, message.Fields);
                break;
            case 0x1008:
                player.Close();
                break;
        }
    }

    void LogIn(Player player, TarsFields request)
    {
        player.EnterStage(Stage.LoginReceived);
        if (player.IsClosed || SilentFrom <= Stage.LoginReceived)
            return;
        long? authenticatedUserId =
            Tokens is null || request.Number(0) != AccessToken ? ++lastId : Tokens.GetUser(GetToken(request));
        int errorCode = authenticatedUserId is null ? WrongToken : RejectionCode;
        long userId = authenticatedUserId ?? 0;
        ulong sessionId = ulong.MaxValue - (ulong)userId;
        string ticket = $"ticket-{Guid.NewGuid()}";
        var session = new TarsFields
        {
            [0] = userId,
            [1] = sessionId,
            [2] = ticket,
            [3] = 0,
            [4] = Array.Empty<byte>(),
        };
        var response = new TarsFields
        {
            [0] = session,
            [1] = $"{LogIdPrefix}{userId}",
            [2] = errorCode == 0 ? "" : "refused",
            [3] = QueuePosition,
        };
        OfferKcp(player, response, 4);
        player.Send(0x1005, response, errorCode);
        if (errorCode != 0)
            return;
        sessions[sessionId] = (userId, ticket);
        (player.UserId, player.SessionId) = (userId, sessionId);
        player.EnterStage(Stage.LoggedIn);
    }

    static string GetToken(TarsFields request) => TarsFields.Parse(request.Blob(1)).Text(2);

    void Resume(Player player, TarsFields request)
    {
        player.EnterStage(Stage.LoginReceived);
        if (player.IsClosed || SilentFrom <= Stage.LoginReceived)
            return;
        ulong sessionId = (ulong)request.Number(1);
        bool isKnown = sessions.TryGetValue(sessionId, out var session) && session == (request.Number(0), request.Text(2));
        var response = new TarsFields { [1] = $"{LogIdPrefix}{request.Number(0)}", [2] = QueuePosition };
        OfferKcp(player, response, 3);
        player.Send(0x1007, response, isKnown ? RejectionCode : 8);
        (player.UserId, player.SessionId) = (session.UserId, sessionId);
        player.EnterStage(Stage.LoggedIn);
    }

    void OfferKcp(Player player, TarsFields response, int tag)
    {
        if (!OffersKcp)
            return;
        player.ConnectionId = 0x0102030405060000 + ++lastId;
        (response[tag], response[tag + 1]) = (player.ConnectionId, UdpPort);
    }

    void HandlePacket(Player player, Message message)
    {
        var (id, fields) = message.Packet;
        if (id != 100)
            return;
        player.SendPacket(103, new() { [0] = fields.Number(0), [1] = fields.Blob(5) });
        foreach (Player other in Players.Where(other => other != player && !other.IsClosed && other.UserId != 0))
            other.SendPacket(108, new() { [0] = fields.Struct(3), [1] = fields.Blob(5) });
    }

    public void Dispose()
    {
        listener.Dispose();
        udpSocket.Dispose();
        foreach (Player player in Players)
            player.Close();
    }
}
