using System.Net.Sockets;
using Modules.GameServer.Frames;

namespace Modules.GameServer.Connection;

/// <summary>
/// The ways to one server: the TCP connection with its encryption, and beside it KCP, once that is confirmed. Each has buffers
/// of its own, so that what is half sent or half received on one never mixes with the other.
/// </summary>
sealed class ServerLink : IDisposable
{
    const int LeastRead = 8192;

    /// <summary>
    /// One step reads no more than this from the connection, and takes no further message once so much is unpacked: a flood of messages, or
    /// a few small ones that unpack to a lot, cannot stop the frame.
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
        // Small messages must not wait for each other.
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

    /// <summary>Opens the key exchange.</summary>
    public ZKClientError StartNegotiating() => SendRaw(crypto.Start());

    /// <summary>
    /// Takes the key exchange as far as the received bytes allow: Ok when it is complete,
    /// <see cref="ZKClientError.NoData"/> when more must come.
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

    /// <summary>From now on messages go by KCP.</summary>
    public void SwitchTo(KcpLink confirmed) => kcp = confirmed;

    public ZKClientError SendRaw(ReadOnlySpan<byte> data)
    {
        toTcp.Append(data);
        return FlushTcp();
    }

    /// <summary>Sends a message, or as much of it as the system takes now; the rest follows with <see cref="Flush"/>.</summary>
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

    /// <summary>How many bytes the server has yet to take.</summary>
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

    /// <summary>Messages are left for the next step. An end of the connection comes after them.</summary>
    public bool IsBehind => unpacked >= MostRead;

    /// <summary>Reads what has arrived. Ok means that there was something; an end or a fault may come after it.</summary>
    public ZKClientError Receive(long now)
    {
        bool wasBehind = IsBehind;
        unpacked = 0;
        if (wasBehind)
            return ZKClientError.Ok;
        ZKClientError byTcp = ReceiveTcp();
        // Also after the end of the TCP connection: the server's last words may have come by KCP.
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

    /// <summary>Takes a single byte, as a proxy answers with.</summary>
    public bool TryReadByte(out byte value)
    {
        value = 0;
        if (fromTcp.IsEmpty)
            return false;
        value = fromTcp.Unread[0];
        fromTcp.Consume(1);
        return true;
    }

    /// <summary>Takes the next complete message. With a fault the stream cannot be read any further.</summary>
    public bool TryRead(out ServerFrame frame, out FrameFault fault)
    {
        if (IsBehind)
        {
            frame = default;
            fault = FrameFault.None;
            return false;
        }
        // What comes by TCP was mostly sent before the change to KCP.
        bool isRead = TryRead(fromTcp, out frame, out fault);
        if (isRead || kcp is null || (fault != FrameFault.NotOpened && !fromTcp.IsEmpty))
            return isRead;
        isRead = TryRead(fromKcp, out frame, out fault);
        // The encryption counts the messages of both ways together, and one can overtake another that went the other way. It
        // waits for that. Should it never come, the server counts as silent.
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
