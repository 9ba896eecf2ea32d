using System.Net.Sockets;
using Modules.GameServer.Frames;

namespace Modules.GameServer.Connection;

/// <summary>
/// The connections to a game server: an encrypted TCP connection, and a KCP connection once it is confirmed. Each has separate
/// buffers, so that incomplete messages of one never mix with those of the other.
/// </summary>
sealed class ServerLink : IDisposable
{
    const int LeastRead = 8192;

    /// <summary>
    /// The maximum number of bytes that a step reads. Once this many bytes are unpacked, the step reads no further message.
    /// Otherwise a flood of messages, or a few small messages that decompress to a large size, could block the frame.
    /// </summary>
    const int MostRead = 1 << 20;

    readonly Socket tcp;
    readonly ConnectionLog log;
    readonly SecretStream crypto;
    readonly FrameCodec codec;
    readonly ByteBuffer toTcp = new();
    readonly ByteBuffer fromTcp = new();
    readonly ByteBuffer toKcp = new();
    readonly ByteBuffer fromKcp = new();
    KcpLink? kcp;
    int unpacked;

    public ServerLink(Socket tcp, ZKClientOptions options, ConnectionLog log)
    {
        (this.tcp, this.log) = (tcp, log);
        crypto = new(options.ServerPublicKey);
        codec = new(options.UseCrypto ? crypto : null, options.UseCompression, options.ServerPublicKey is not null);
        tcp.Blocking = false;
        // Send small messages immediately instead of collecting them.
        tcp.NoDelay = true;
        try
        {
            tcp.SendBufferSize = options.SocketSendBufferSize;
            tcp.ReceiveBufferSize = options.SocketReceiveBufferSize;
        }
        catch (Exception e) when (e is SocketException or ArgumentOutOfRangeException)
        {
            log.Write(ConnectionLogLevel.Error, $"setsockopt() failed, error: {e.Message}.");
        }
    }

    /// <summary>Starts the key exchange.</summary>
    public ZKClientError StartNegotiating() => SendRaw(crypto.Start());

    /// <summary>
    /// Continues the key exchange with the received bytes. Returns Ok when it is complete, or <see cref="ZKClientError.NoData"/>
    /// when more bytes are needed.
    /// </summary>
    public ZKClientError Negotiate()
    {
        while (!crypto.IsEstablished)
        {
            int awaited = crypto.Awaits;
            if (fromTcp.Unread.Length < awaited)
                return ZKClientError.NoData;
            if (!crypto.TryAdvance(fromTcp.Unread[..awaited], out byte[] answer))
                return ZKClientError.Crypto;
            fromTcp.Consume(awaited);
            if (SendRaw(answer) is not ZKClientError.Ok and var error)
                return error;
        }
        return ZKClientError.Ok;
    }

    public bool UsesKcp => kcp is not null;

    /// <summary>Sends all further messages over KCP.</summary>
    public void SwitchTo(KcpLink confirmed) => kcp = confirmed;

    public ZKClientError SendRaw(ReadOnlySpan<byte> data)
    {
        toTcp.Append(data);
        return FlushTcp();
    }

    /// <summary>Sends a message. If the system does not accept all of it, <see cref="Flush"/> sends the remainder.</summary>
    public ZKClientError Send(in FrameHeader header, ReadOnlySpan<byte> body, long now)
    {
        if (!codec.TryWrite(kcp is null ? toTcp : toKcp, header, body))
            return ZKClientError.Serializing;
        if (kcp is null)
            return FlushTcp();
        kcp.Send(toKcp.Unread, now);
        toKcp.Consume(toKcp.Unread.Length);
        return ZKClientError.Ok;
    }

    /// <summary>Gets the number of bytes that are still to be sent.</summary>
    public long Unsent => toTcp.Unread.Length + (kcp?.Waiting ?? 0);

    public void Flush(long now)
    {
        FlushTcp();
        kcp?.Flush(now);
        if (!toTcp.IsEmpty)
            log.Write(ConnectionLogLevel.Warn, $"there are still {toTcp.Unread.Length} bytes not sent.");
    }

    ZKClientError FlushTcp()
    {
        if (toTcp.IsEmpty)
            return ZKClientError.Ok;
        int sent = tcp.Send(toTcp.Unread, SocketFlags.None, out SocketError error);
        if (error is SocketError.WouldBlock or SocketError.NoBufferSpaceAvailable)
            return ZKClientError.Ok;
        if (error != SocketError.Success)
        {
            log.Write(ConnectionLogLevel.Error, $"send() failed, len: {toTcp.Unread.Length}, error: {error}.");
            return ZKClientError.SystemCall;
        }
        toTcp.Consume(sent);
        return ZKClientError.Ok;
    }

    /// <summary>
    /// Gets whether received messages are left for the next step. The end of the connection is reported only after them.
    /// </summary>
    public bool IsBehind => unpacked >= MostRead;

    /// <summary>
    /// Reads the received data. Returns Ok if there is any. The end of the connection or an error may be reported by the next
    /// call.
    /// </summary>
    public ZKClientError Receive(long now)
    {
        bool wasBehind = IsBehind;
        unpacked = 0;
        if (wasBehind)
            return ZKClientError.Ok;
        ZKClientError byTcp = ReceiveTcp();
        // Read KCP even after the end of the TCP connection: the server's last messages may have arrived over KCP.
        ZKClientError byKcp = kcp?.Receive(fromKcp, now) ?? ZKClientError.NoData;
        return byTcp is ZKClientError.Ok or ZKClientError.NoData && byKcp != ZKClientError.NoData ? byKcp : byTcp;
    }

    ZKClientError ReceiveTcp()
    {
        int total = 0;
        while (total < MostRead)
        {
            Span<byte> room = fromTcp.Prepare(LeastRead);
            int length = tcp.Receive(room, SocketFlags.None, out SocketError error);
            if (error == SocketError.WouldBlock)
                break;
            if (error != SocketError.Success)
            {
                log.Write(ConnectionLogLevel.Error, $"recv() failed, error: {error}.");
                return ZKClientError.SystemCall;
            }
            if (length == 0)
                return ZKClientError.EndOfStream;
            fromTcp.Commit(length);
            total += length;
            if (length < room.Length)
                break;
        }
        return total > 0 ? ZKClientError.Ok : ZKClientError.NoData;
    }

    /// <summary>Reads a single byte, such as the response of a proxy.</summary>
    public bool TryReadByte(out byte value)
    {
        value = 0;
        if (fromTcp.IsEmpty)
            return false;
        value = fromTcp.Unread[0];
        fromTcp.Consume(1);
        return true;
    }

    /// <summary>Reads the next complete message. After a fault no further message can be read.</summary>
    public bool TryRead(out ServerFrame frame, out FrameFault fault)
    {
        if (IsBehind)
        {
            frame = default;
            fault = FrameFault.None;
            return false;
        }
        // Read TCP first: most of its messages were sent before the switch to KCP.
        bool isRead = TryRead(fromTcp, out frame, out fault);
        if (isRead || kcp is null || (fault != FrameFault.NotOpened && !fromTcp.IsEmpty))
            return isRead;
        isRead = TryRead(fromKcp, out frame, out fault);
        // The encryption numbers the messages of both connections together, so a message over KCP may have to wait for an earlier
        // one over TCP. If that message never arrives, the server counts as unresponsive.
        if (fault == FrameFault.NotOpened)
            fault = FrameFault.None;
        return isRead;
    }

    bool TryRead(ByteBuffer source, out ServerFrame frame, out FrameFault fault)
    {
        int length = codec.Read(source.Unread, out frame, out fault);
        source.Consume(length);
        unpacked += frame.Body.Length;
        return length > 0;
    }

    public void Dispose()
    {
        tcp.Dispose();
        kcp?.Dispose();
        codec.Dispose();
    }
}
