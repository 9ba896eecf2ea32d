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

    static readonly byte[] proxyMagic = [0xC0, 0xDE, 0xFE, 0xED];

    readonly Server server;
    readonly Socket socket;
    readonly Encryption encryption;
    readonly List<byte> receiveBuffer = [];
    readonly List<byte> kcpBuffer = [];
    Stage stage;
    bool isEncrypted;
    KcpEndpoint? kcp;

    internal Player(Server server, Socket socket)
    {
        (this.server, this.socket, encryption) = (server, socket, new(server.Keys));
        EnterStage(Stage.Accepted);
    }

    public bool IsClosed { get; private set; }

    /// <summary>Gets the application ID that the client sent to the proxy in front of the server, or null.</summary>
    public string? ProxyAppId { get; private set; }
    public long UserId { get; internal set; }
    public ulong SessionId { get; internal set; }
    public long ConnectionId { get; internal set; }

    /// <summary>Gets the address of the client's datagrams, or null if the client has not requested KCP.</summary>
    public IPEndPoint? Address { get; private set; }

    /// <summary>Gets the first byte of the last frame, which specifies compression and encryption.</summary>
    public byte LastFrameType { get; private set; }

    /// <summary>Gets all messages of the client in order.</summary>
    public List<Message> ReceivedMessages { get; } = [];

    internal void Step() =>
        Process(() =>
        {
            Read();
            if (!IsClosed)
                kcp?.Step(Environment.TickCount64);
        });

    /// <summary>
    /// Runs an action that processes data of the client. Invalid data closes the connection and throws an exception with the
    /// reason.
    /// </summary>
    void Process(Action action)
    {
        try
        {
            action();
        }
        catch (SocketException)
        {
            Close();
        }
        catch (Exception exception)
        {
            Close();
            throw new InvalidDataException(exception.Message, exception);
        }
    }

    void Read()
    {
        if (IsClosed || !socket.Poll(0, SelectMode.SelectRead))
            return;
        byte[] chunk = new byte[65536];
        int length = socket.Receive(chunk);
        if (length == 0)
        {
            Close();
            return;
        }
        receiveBuffer.AddRange(chunk.AsSpan(0, length));
        while (!IsClosed && !IsSilent && ProcessNextItem()) { }
    }

    /// <summary>Gets whether the client has reached the stage from which the server no longer responds.</summary>
    public bool IsSilent => stage >= server.SilentFrom;

    bool ProcessNextItem()
    {
        switch (stage)
        {
            case Stage.Accepted when receiveBuffer.Count >= 4 && receiveBuffer[..4].SequenceEqual(proxyMagic):
                if (TakeBytes(64) is not { } preamble)
                    return false;
                ProxyAppId = Encoding.UTF8.GetString(preamble.AsSpan(4)).TrimEnd('\0');
                SendRaw([server.ProxyResponse]);
                return true;
            case Stage.Accepted:
                if (TakeBytes(32) is not { } key)
                    return false;
                byte[] header = encryption.AcceptKey(key);
                EnterStage(Stage.KeyReceived);
                if (!IsSilent)
                    SendRaw([.. encryption.PublicKey, .. header]);
                return true;
            case Stage.KeyReceived:
                if (TakeBytes(24) is not { } clientHeader)
                    return false;
                encryption.AcceptHeader(clientHeader);
                EnterStage(Stage.HeaderReceived);
                return true;
            default:
                return ReadFrame(receiveBuffer) is { } message && Handle(message);
        }
    }

    /// <summary>Sets the stage, and closes the connection if <see cref="Server.ClosesAt"/> specifies this stage.</summary>
    internal void EnterStage(Stage newStage)
    {
        stage = newStage;
        if (server.ClosesAt == newStage)
            Close();
    }

    byte[]? TakeBytes(int count)
    {
        if (receiveBuffer.Count < count)
            return null;
        byte[] bytes = [.. receiveBuffer.Take(count)];
        receiveBuffer.RemoveRange(0, count);
        return bytes;
    }

    Message? ReadFrame(List<byte> source)
    {
        if (source.Count < 4 || source.Count - 4 < (source[1] << 16 | source[2] << 8 | source[3]))
            return null;
        int length = source[1] << 16 | source[2] << 8 | source[3];
        int flags = (LastFrameType = source[0]) - 0xA0;
        byte[] payload = [.. source.Skip(4).Take(length)];
        source.RemoveRange(0, 4 + length);
        if (flags is < 0 or > 3)
            throw new InvalidDataException("The data does not start with a valid frame.");
        isEncrypted = (flags & 1) != 0;
        if (isEncrypted)
            payload = encryption.Decrypt(payload);
        if ((flags & 2) != 0)
            payload = new Decompressor().Unwrap(payload).ToArray();
        return Message.Parse(payload);
    }

    bool Handle(Message message)
    {
        ReceivedMessages.Add(message);
        server.Handle(this, message);
        return true;
    }

    public void Send(int id, byte[] body)
    {
        byte[] payload = new Message(id, 0, 0, SessionId, body).ToBytes();
        int flags = 0;
        if (isEncrypted && payload.Length > CompressAbove)
        {
            payload = new Compressor().Wrap(payload).ToArray();
            flags = 2;
        }
        if (isEncrypted)
            payload = encryption.Encrypt(payload);
        SendFrame((byte)(0xA0 + flags + (isEncrypted ? 1 : 0)), payload);
    }

    /// <summary>Sends a payload in a frame with any first byte. Tests can create invalid frames this way.</summary>
    public void SendFrame(byte frameType, byte[] payload)
    {
        byte[] frame = [frameType, 0, 0, 0, .. payload];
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
        if (IsClosed)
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
        EnterStage(Stage.KcpRequested);
        if (IsClosed || IsSilent)
            return;
        kcp ??= new(Conversation, 1200, datagram => server.SendDatagram(datagram, Address));
        byte[] confirmation = [0xF2, 0x0F, 0xF0, 0x0F, 1, 0, 1, 0, .. BitConverter.GetBytes(ConnectionId)];
        server.SendDatagram(confirmation, Address);
    }

    internal void ReceiveDatagram(byte[] datagram) =>
        Process(() =>
        {
            // Data that arrived by TCP was sent before the datagram.
            Read();
            if (kcp is null || IsClosed || IsSilent)
                return;
            kcp.Input(datagram);
            while (kcp.Messages.TryDequeue(out byte[]? data))
            {
                kcpBuffer.AddRange(data);
                while (!IsClosed && ReadFrame(kcpBuffer) is { } message)
                    Handle(message);
            }
        });

    /// <summary>Closes the connection without a message.</summary>
    public void Close()
    {
        IsClosed = true;
        socket.Dispose();
    }
}
