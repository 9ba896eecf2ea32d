using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Text;
using ZstdSharp;

namespace GameServer;

/// <summary>The connection of one client.</summary>
public sealed class Player
{
    const uint Conversation = 0x11223344;
    const int CompressAbove = 10240;

    static readonly byte[] proxyMark = [0xC0, 0xDE, 0xFE, 0xED];

    readonly Server server;
    readonly Socket socket;
    readonly Encryption encryption;
    readonly List<byte> received = [];
    readonly List<byte> fromKcp = [];
    Stage stage;
    bool encrypts;
    KcpEnd? kcp;

    internal Player(Server server, Socket socket)
    {
        (this.server, this.socket, encryption) = (server, socket, new(server.Keys));
        Reach(Stage.Accepted);
    }

    public bool IsOver { get; private set; }

    /// <summary>Gets the application ID that the client sent to the proxy in front of the server, or null.</summary>
    public string? ProxyAppId { get; private set; }
    public long UserId { get; internal set; }
    public ulong SessionId { get; internal set; }
    public long ConnectionId { get; internal set; }

    /// <summary>Gets the address of the client's datagrams, or null if the client has not requested KCP.</summary>
    public IPEndPoint? Address { get; private set; }

    /// <summary>Gets the first byte of the last frame, which specifies compression and encryption.</summary>
    public byte LastMark { get; private set; }

    /// <summary>Gets all messages of the client in order.</summary>
    public List<Message> Received { get; } = [];

    internal void Step() =>
        Attend(() =>
        {
            Read();
            if (!IsOver)
                kcp?.Step(Environment.TickCount64);
        });

    /// <summary>
    /// Runs an action that processes data of the client. Invalid data closes the connection and throws an exception with the
    /// reason.
    /// </summary>
    void Attend(Action work)
    {
        try
        {
            work();
        }
        catch (SocketException)
        {
            Close();
        }
        catch (Exception fault)
        {
            Close();
            throw new InvalidDataException(fault.Message, fault);
        }
    }

    void Read()
    {
        if (IsOver || !socket.Poll(0, SelectMode.SelectRead))
            return;
        byte[] chunk = new byte[65536];
        int length = socket.Receive(chunk);
        if (length == 0)
        {
            Close();
            return;
        }
        received.AddRange(chunk.AsSpan(0, length));
        while (!IsOver && !IsSilent && ReadStep()) { }
    }

    /// <summary>Gets whether the client has reached the stage from which the server no longer responds.</summary>
    public bool IsSilent => stage >= server.SilentFrom;

    bool ReadStep()
    {
        switch (stage)
        {
            case Stage.Accepted when received.Count >= 4 && received[..4].SequenceEqual(proxyMark):
                if (Take(64) is not { } preamble)
                    return false;
                ProxyAppId = Encoding.UTF8.GetString(preamble.AsSpan(4)).TrimEnd('\0');
                SendRaw([server.ProxyAnswer]);
                return true;
            case Stage.Accepted:
                if (Take(32) is not { } key)
                    return false;
                byte[] header = encryption.TakeKey(key);
                Reach(Stage.KeyReceived);
                if (!IsSilent)
                    SendRaw([.. encryption.PublicKey, .. header]);
                return true;
            case Stage.KeyReceived:
                if (Take(24) is not { } clientHeader)
                    return false;
                encryption.TakeHeader(clientHeader);
                Reach(Stage.HeaderReceived);
                return true;
            default:
                return TakeFrame(received) is { } message && Handle(message);
        }
    }

    /// <summary>Sets the stage, and closes the connection if <see cref="Server.ClosesAt"/> specifies this stage.</summary>
    internal void Reach(Stage reached)
    {
        stage = reached;
        if (server.ClosesAt == reached)
            Close();
    }

    byte[]? Take(int count)
    {
        if (received.Count < count)
            return null;
        byte[] taken = [.. received.Take(count)];
        received.RemoveRange(0, count);
        return taken;
    }

    Message? TakeFrame(List<byte> source)
    {
        if (source.Count < 4 || source.Count - 4 < (source[1] << 16 | source[2] << 8 | source[3]))
            return null;
        int length = source[1] << 16 | source[2] << 8 | source[3];
        int flags = (LastMark = source[0]) - 0xA0;
        byte[] payload = [.. source.Skip(4).Take(length)];
        source.RemoveRange(0, 4 + length);
        if (flags is < 0 or > 3)
            throw new InvalidDataException("The data does not start with a valid frame.");
        encrypts = (flags & 1) != 0;
        if (encrypts)
            payload = encryption.Decrypt(payload);
        if ((flags & 2) != 0)
            payload = new Decompressor().Unwrap(payload).ToArray();
        return Message.Parse(payload);
    }

    bool Handle(Message message)
    {
        Received.Add(message);
        server.Handle(this, message);
        return true;
    }

    public void Send(int id, byte[] body)
    {
        byte[] payload = new Message(id, 0, 0, SessionId, body).ToBytes();
        int flags = 0;
        if (encrypts && payload.Length > CompressAbove)
        {
            payload = new Compressor().Wrap(payload).ToArray();
            flags = 2;
        }
        if (encrypts)
            payload = encryption.Encrypt(payload);
        SendFrame((byte)(0xA0 + flags + (encrypts ? 1 : 0)), payload);
    }

    /// <summary>Sends a payload in a frame with any first byte. Tests can create invalid frames this way.</summary>
    public void SendFrame(byte first, byte[] payload)
    {
        byte[] frame = [first, 0, 0, 0, .. payload];
        BinaryPrimitives.WriteUInt16BigEndian(frame.AsSpan(2), (ushort)payload.Length);
        frame[1] = (byte)(payload.Length >> 16);
        if (kcp is null)
            SendRaw(frame);
        else
            kcp.Send(frame);
    }

    /// <summary>Encrypts any payload as the next message of the stream.</summary>
    public byte[] Encrypt(byte[] payload) => encryption.Encrypt(payload);

    /// <summary>Sends a message of the login protocol.</summary>
    public void Send(int id, TarsFields fields, int code = 0) =>
        Send(id, new TarsFields { [0] = fields.ToBytes(), [1] = code }.ToBytes());

    public void SendPacket(int id, TarsFields fields) =>
        Send(0x1001, new TarsFields { [0] = id, [1] = fields.ToBytes() }.ToBytes());

    public void SendRaw(byte[] data)
    {
        if (IsOver)
            return;
        try
        {
            socket.Send(data);
        }
        catch (SocketException)
        {
            Close(); // The client has disconnected, which is not an error of the sender.
        }
    }

    public void Kick(int reason)
    {
        Send(0x100D, new TarsFields { [0] = reason });
        kcp?.Step(Environment.TickCount64);
    }

    /// <summary>Responds to the client's request for KCP. The client repeats its request if the response is lost.</summary>
    internal void StartKcp(IPEndPoint address)
    {
        Address = address;
        Reach(Stage.KcpRequested);
        if (IsOver || IsSilent)
            return;
        kcp ??= new(Conversation, 1200, datagram => server.SendDatagram(datagram, Address));
        byte[] confirmation = [0xF2, 0x0F, 0xF0, 0x0F, 1, 0, 1, 0, .. BitConverter.GetBytes(ConnectionId)];
        server.SendDatagram(confirmation, Address);
    }

    internal void TakeDatagram(byte[] datagram) =>
        Attend(() =>
        {
            // Data that arrived by TCP was sent before the datagram.
            Read();
            if (kcp is null || IsOver || IsSilent)
                return;
            kcp.Input(datagram);
            while (kcp.Messages.TryDequeue(out byte[]? data))
            {
                fromKcp.AddRange(data);
                while (!IsOver && TakeFrame(fromKcp) is { } message)
                    Handle(message);
            }
        });

    /// <summary>Closes the connection without a message.</summary>
    public void Close()
    {
        IsOver = true;
        socket.Dispose();
    }
}
