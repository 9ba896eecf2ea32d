using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using System.Text;
using ZstdSharp;

namespace GameServer;

/// <summary>One client's connection, from the first byte on.</summary>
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

    /// <summary>How the client introduced itself to the proxy before the server, if it did.</summary>
    public string? ProxyAppId { get; private set; }
    public long UserId { get; internal set; }
    public ulong SessionId { get; internal set; }
    public long ConnectionId { get; internal set; }

    /// <summary>Where the client's datagrams come from, once it has asked for KCP.</summary>
    public IPEndPoint? Address { get; private set; }

    /// <summary>The first byte of the last frame, which says how its message was packed.</summary>
    public byte LastMark { get; private set; }

    /// <summary>Everything that this client has sent, in its order.</summary>
    public List<Message> Received { get; } = [];

    internal void Step() =>
        Attend(() =>
        {
            Read();
            if (!IsOver)
                kcp?.Step(Environment.TickCount64);
        });

    /// <summary>Does what the client's data asks for. A client that makes no sense is thrown out, and the caller hears why.</summary>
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

    /// <summary>Whether it has got to where the server stops answering.</summary>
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

    /// <summary>Notes the progress; the server's faults happen here.</summary>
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
            throw new InvalidDataException("no frame begins here");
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

    /// <summary>Sends any payload as if it belonged to the flags; how tests make broken frames.</summary>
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

    /// <summary>Encrypts as the next message of the stream, whatever it is.</summary>
    public byte[] Encrypt(byte[] payload) => encryption.Encrypt(payload);

    /// <summary>A message of the login protocol.</summary>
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
            Close(); // the client has gone, which is no fault of whoever sends it something
        }
    }

    public void Kick(int reason)
    {
        Send(0x100D, new TarsFields { [0] = reason });
        kcp?.Step(Environment.TickCount64);
    }

    /// <summary>Answers the client's wish for KCP. It may come again when the answer was lost.</summary>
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
            // What came by TCP was sent before it.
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

    /// <summary>Ends the connection without a word.</summary>
    public void Close()
    {
        IsOver = true;
        socket.Dispose();
    }
}
