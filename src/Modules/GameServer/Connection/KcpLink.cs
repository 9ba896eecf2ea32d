using System.Buffers.Binary;
using System.Net;
using System.Net.Sockets;
using Modules.GameServer.Frames;
using Modules.GameServer.Kcp;

namespace Modules.GameServer.Connection;

/// <summary>
/// The UDP connection to the server, which uses the KCP protocol. Before KCP starts, client and server exchange greetings with
/// the connection ID that the server assigned at the login.
/// </summary>
sealed class KcpLink : IDisposable
{
    const uint Conversation = 0x11223344;
    const ulong StartMagic = 0x0001_0001_0FF0_0FF1;
    const ulong ConfirmationMagic = 0x0001_0001_0FF0_0FF2;
    const int GreetingSize = 16;

    /// <summary>
    /// The maximum number of datagrams that one call reads, so that a flood of datagrams cannot block the game.
    /// </summary>
    const int MaxDatagrams = 1024;

    /// <summary>The interval in milliseconds at which the greeting is repeated, because datagrams can get lost.</summary>
    const long GreetingInterval = 500;

    readonly Socket socket;
    readonly KcpSession session;
    readonly ConnectionLog log;
    readonly long connectionId;
    readonly byte[] datagram = new byte[KcpSettings.MaxMtu];
    long lastGreetingTime;

    /// <exception cref="SocketException">The system has no route to the server.</exception>
    public KcpLink(IPEndPoint server, KcpSettings settings, long connectionId, long now, ConnectionLog log)
    {
        (this.connectionId, this.log) = (connectionId, log);
        session = new(Conversation, settings, (uint)now, SendDatagram);
        socket = new(server.AddressFamily, SocketType.Dgram, ProtocolType.Udp) { Blocking = false };
        try
        {
            // A connected socket receives datagrams only from the server.
            socket.Connect(server);
            if (SendGreeting(now) is var error and not SocketError.Success)
                throw new SocketException((int)error);
        }
        catch
        {
            socket.Dispose();
            throw;
        }
    }

    SocketError SendGreeting(long now)
    {
        Span<byte> greeting = stackalloc byte[GreetingSize];
        BinaryPrimitives.WriteUInt64LittleEndian(greeting, StartMagic);
        BinaryPrimitives.WriteInt64LittleEndian(greeting[8..], connectionId);
        int sentBytes = socket.Send(greeting, SocketFlags.None, out SocketError error);
        if (error == SocketError.Success)
            log.Write(ConnectionLogLevel.Debug, $"Client send start packet suc, send size={sentBytes}");
        else
            log.Write(ConnectionLogLevel.Error, $"Client falied sending start packet, sendto failed, ret={error}");
        lastGreetingTime = now;
        return error;
    }

    /// <summary>
    /// Waits for the confirmation of the server without blocking, and repeats the greeting if necessary. Returns Ok after the
    /// confirmation, <see cref="ZKClientError.NoData"/> if the caller must try again later, or an error.
    /// </summary>
    public ZKClientError ReadConfirmation(long now)
    {
        for (int count = 0; count < MaxDatagrams; count++)
        {
            int length = socket.Receive(datagram, SocketFlags.None, out SocketError error);
            if (error == SocketError.WouldBlock)
                break;
            if (error != SocketError.Success)
            {
                log.Write(ConnectionLogLevel.Error, $"Client failed recv udp data, error={error}");
                return ZKClientError.EndOfStream;
            }
            ReadOnlySpan<byte> data = datagram.AsSpan(0, length);
            if (IsConfirmation(data))
                return ZKClientError.Ok;
            // The server's first messages can arrive before its confirmation. The server will send them again.
            if (!KcpHeader.TryRead(ref data, out KcpHeader header, out _) || header.Conversation != Conversation)
                log.Write(ConnectionLogLevel.Error, $"Client recv error data");
        }
        if (now - lastGreetingTime >= GreetingInterval)
            SendGreeting(now);
        return ZKClientError.NoData;
    }

    bool IsConfirmation(ReadOnlySpan<byte> data) =>
        data.Length == GreetingSize
        && BinaryPrimitives.ReadUInt64LittleEndian(data) == ConfirmationMagic
        && BinaryPrimitives.ReadInt64LittleEndian(data[8..]) == connectionId;

    /// <inheritdoc cref="KcpSender.PendingBytes"/>
    public long PendingBytes => session.PendingBytes;

    public void Send(ReadOnlySpan<byte> data, long now)
    {
        session.Send(data);
        session.Update((uint)now);
    }

    public void Flush(long now) => session.Flush((uint)now);

    /// <summary>
    /// Reads the received datagrams. Returns Ok if there were any, <see cref="ZKClientError.NoData"/> if there were none, or an
    /// error.
    /// </summary>
    public ZKClientError Receive(ByteBuffer receivedData, long now)
    {
        for (int count = 0; count < MaxDatagrams; count++)
        {
            int length = socket.Receive(datagram, SocketFlags.None, out SocketError error);
            if (error == SocketError.WouldBlock)
                return count > 0 ? ZKClientError.Ok : ZKClientError.NoData;
            if (error != SocketError.Success)
            {
                log.Write(ConnectionLogLevel.Error, $"Client failed recv udp data, error={error}");
                return ZKClientError.EndOfStream;
            }
            if (!session.ProcessDatagram(datagram.AsSpan(0, length), (uint)now, receivedData))
                log.Write(ConnectionLogLevel.Debug, $"Client recv error data");
        }
        return ZKClientError.Ok;
    }

    /// <summary>Sends a datagram. If the system does not accept it, it is treated like a datagram that got lost.</summary>
    void SendDatagram(ReadOnlySpan<byte> data)
    {
        socket.Send(data, SocketFlags.None, out SocketError error);
        if (error is not (SocketError.Success or SocketError.WouldBlock))
            log.Write(ConnectionLogLevel.Error, $"Client failed sending udp data, ret code:{error}");
    }

    public void Dispose() => socket.Dispose();
}
