using System.Net.Sockets;
using Modules.GameServer.Frames;

namespace Modules.GameServer.Connection;

/// <summary>
/// The connections to a game server: an encrypted TCP connection, and a KCP connection once it is confirmed. Each has separate
/// buffers, so that incomplete messages of one never mix with those of the other.
/// </summary>
sealed class ServerLink : IDisposable
{
    const int MinReadSize = 8192;

    /// <summary>
    /// The number of bytes after which an update stops receiving data and stops unpacking messages. Without this limit, a flood
    /// of messages, or a few small messages that decompress to a large size, could block the game.
    /// </summary>
    const int MaxReadSize = 1 << 20;

    readonly Socket tcp;
    readonly ConnectionLog log;
    readonly SecretStream crypto;
    readonly FrameCodec codec;
    readonly ByteBuffer tcpSendBuffer = new();
    readonly ByteBuffer tcpReceiveBuffer = new();
    readonly ByteBuffer kcpSendBuffer = new();
    readonly ByteBuffer kcpReceiveBuffer = new();
    KcpLink? kcp;
    int unpackedBytes;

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
            int requiredBytes = crypto.RequiredBytes;
            if (tcpReceiveBuffer.Unread.Length < requiredBytes)
                return ZKClientError.NoData;
            if (!crypto.TryAdvance(tcpReceiveBuffer.Unread[..requiredBytes], out byte[] response))
                return ZKClientError.Crypto;
            tcpReceiveBuffer.Consume(requiredBytes);
            if (SendRaw(response) is not ZKClientError.Ok and var error)
                return error;
        }
        return ZKClientError.Ok;
    }

    public bool UsesKcp => kcp is not null;

    /// <summary>Sends all further messages over KCP.</summary>
    public void SwitchToKcp(KcpLink confirmedLink) => kcp = confirmedLink;

    public ZKClientError SendRaw(ReadOnlySpan<byte> data)
    {
        tcpSendBuffer.Append(data);
        return FlushTcp();
    }

    /// <summary>Sends a message. If the system does not accept all of it, <see cref="Flush"/> sends the remainder.</summary>
    public ZKClientError Send(in FrameHeader header, ReadOnlySpan<byte> body, long now)
    {
        if (!codec.TryWrite(kcp is null ? tcpSendBuffer : kcpSendBuffer, header, body))
            return ZKClientError.Serializing;
        if (kcp is null)
            return FlushTcp();
        kcp.Send(kcpSendBuffer.Unread, now);
        kcpSendBuffer.Consume(kcpSendBuffer.Unread.Length);
        return ZKClientError.Ok;
    }

    /// <summary>Gets the approximate number of bytes that are still to be sent.</summary>
    public long UnsentBytes => tcpSendBuffer.Unread.Length + (kcp?.PendingBytes ?? 0);

    public void Flush(long now)
    {
        FlushTcp();
        kcp?.Flush(now);
        if (!tcpSendBuffer.IsEmpty)
            log.Write(ConnectionLogLevel.Warn, $"there are still {tcpSendBuffer.Unread.Length} bytes not sent.");
    }

    ZKClientError FlushTcp()
    {
        if (tcpSendBuffer.IsEmpty)
            return ZKClientError.Ok;
        int sent = tcp.Send(tcpSendBuffer.Unread, SocketFlags.None, out SocketError error);
        if (error is SocketError.WouldBlock or SocketError.NoBufferSpaceAvailable)
            return ZKClientError.Ok;
        if (error != SocketError.Success)
        {
            log.Write(ConnectionLogLevel.Error, $"send() failed, len: {tcpSendBuffer.Unread.Length}, error: {error}.");
            return ZKClientError.SystemCall;
        }
        tcpSendBuffer.Consume(sent);
        return ZKClientError.Ok;
    }

    /// <summary>
    /// Gets whether the current update has unpacked its maximum number of bytes and leaves the other received messages to the
    /// next update. The end of the connection is reported only after these messages.
    /// </summary>
    public bool HasBacklog => unpackedBytes >= MaxReadSize;

    /// <summary>
    /// Reads the received data. Returns Ok if there is any. The end of the connection or an error may be reported by the next
    /// call.
    /// </summary>
    public ZKClientError Receive(long now)
    {
        bool hadBacklog = HasBacklog;
        unpackedBytes = 0;
        if (hadBacklog)
            return ZKClientError.Ok;
        ZKClientError tcpResult = ReceiveTcp();
        // Read KCP even after the end of the TCP connection: the server's last messages may have arrived over KCP.
        ZKClientError kcpResult = kcp?.Receive(kcpReceiveBuffer, now) ?? ZKClientError.NoData;
        return tcpResult is ZKClientError.Ok or ZKClientError.NoData && kcpResult != ZKClientError.NoData ? kcpResult : tcpResult;
    }

    ZKClientError ReceiveTcp()
    {
        int total = 0;
        while (total < MaxReadSize)
        {
            Span<byte> buffer = tcpReceiveBuffer.Prepare(MinReadSize);
            int length = tcp.Receive(buffer, SocketFlags.None, out SocketError error);
            if (error == SocketError.WouldBlock)
                break;
            if (error != SocketError.Success)
            {
                log.Write(ConnectionLogLevel.Error, $"recv() failed, error: {error}.");
                return ZKClientError.SystemCall;
            }
            if (length == 0)
                return ZKClientError.EndOfStream;
            tcpReceiveBuffer.Commit(length);
            total += length;
            if (length < buffer.Length)
                break;
        }
        return total > 0 ? ZKClientError.Ok : ZKClientError.NoData;
    }

    /// <summary>Reads a single byte, such as the response of a proxy.</summary>
    public bool TryReadByte(out byte value)
    {
        value = 0;
        if (tcpReceiveBuffer.IsEmpty)
            return false;
        value = tcpReceiveBuffer.Unread[0];
        tcpReceiveBuffer.Consume(1);
        return true;
    }

    /// <summary>Reads the next complete message. After an error, no further message can be read.</summary>
    public bool TryRead(out ServerFrame frame, out FrameError error)
    {
        if (HasBacklog)
        {
            frame = default;
            error = FrameError.None;
            return false;
        }
        // Read TCP first: most of its messages were sent before the switch to KCP.
        bool isRead = TryRead(tcpReceiveBuffer, out frame, out error);
        if (isRead || kcp is null || (error != FrameError.DecryptionFailed && !tcpReceiveBuffer.IsEmpty))
            return isRead;
        isRead = TryRead(kcpReceiveBuffer, out frame, out error);
        // The encryption numbers the messages of both connections together, so a message over KCP may have to wait for an earlier
        // one over TCP. If that message never arrives, the server counts as unresponsive.
        if (error == FrameError.DecryptionFailed)
            error = FrameError.None;
        return isRead;
    }

    bool TryRead(ByteBuffer source, out ServerFrame frame, out FrameError error)
    {
        int length = codec.Read(source.Unread, out frame, out error);
        source.Consume(length);
        unpackedBytes += frame.Body.Length;
        return length > 0;
    }

    public void Dispose()
    {
        tcp.Dispose();
        kcp?.Dispose();
        codec.Dispose();
    }
}
