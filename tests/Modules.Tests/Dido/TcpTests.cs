/*
 * Drives TCP connections and servers over real loopback sockets. Each test gets a new loop and a
 * started listener, since xUnit creates an instance per test. Calls such as Connect and Send only
 * queue work; their handlers add text to the shared event list once the test runs the loop, and
 * the test compares that list with the expected order. Connect returns an established pair for
 * tests that start in the middle of a connection, while the synchronous methods are tested without
 * running the loop.
 */
using System.Net;
using System.Net.Sockets;
using System.Text;
using Modules.Dido;
using Tests;

namespace Modules.Tests.Dido;

public sealed class TcpTests : IDisposable
{
    readonly IOContext loop = new();
    /// <summary>
    /// Port 0 lets the system pick a free port, so tests cannot collide on a fixed one.
    /// </summary>
    readonly TcpListener listener = new(IPAddress.Loopback, 0);
    readonly List<Socket> accepted = [];
    readonly List<string> events = [];

    public TcpTests() => listener.Start();

    public void Dispose()
    {
        accepted.ForEach(socket => socket.Dispose());
        listener.Dispose();
    }

    /// <summary>
    /// The chosen port is known only after Start, which the constructor has called by the time a
    /// test reads this.
    /// </summary>
    IPEndPoint PeerAddress => (IPEndPoint)listener.LocalEndpoint;

    /// <summary>
    /// Gives entries such as "system:0:ok 0123": category, value and message of the error, then the
    /// received data.
    /// </summary>
    void RecordEvent(ErrorCode error, Slice data) => events.Add($"{error} {data}");

    /// <summary>Returns a connection of the library and the socket at its other end.</summary>
    (TcpConn Conn, Socket Peer) Connect()
    {
        var conn = new TcpConn(loop);
        conn.SetRecvHandler(RecordEvent);
        conn.Connect(PeerAddress, null);
        // Once the connection is established it waits in the listener's queue, so the blocking
        // AcceptSocket below returns without the loop running.
        loop.RunUntil(() => conn.Status() == ConnStatus.Established);
        // Keep a reference, because a garbage-collected socket closes its connection.
        accepted.Add(listener.AcceptSocket());
        return (conn, accepted[^1]);
    }

    /// <summary>Reads the specified number of bytes and returns them as text.</summary>
    static string Read(Socket socket, int size)
    {
        var received = new byte[size];
        // This stream does not own the socket, so disposing it leaves the socket open for further
        // calls.
        using var stream = new NetworkStream(socket);
        // One receive can return fewer bytes than requested. ReadExactly continues until the array
        // is full and throws if the peer closes earlier.
        stream.ReadExactly(received);
        return Encoding.UTF8.GetString(received);
    }

    [Fact]
    public void DataSentBeforeConnectArrivesInOrder()
    {
        var conn = new TcpConn(loop);
        conn.Connect(PeerAddress, error => events.Add($"connected {error}"));
        conn.Send("ab"u8, (error, size) => events.Add($"first {size} {error}"));
        conn.Send("cde"u8, (error, size) => events.Add($"second {size} {error}"));
        // No handler may run inside Connect or Send, only from the loop.
        Assert.Empty(events);

        loop.RunUntil(() => events.Count == 3);

        Assert.Equal(["connected system:0:ok", "first 2 system:0:ok", "second 3 system:0:ok"], events);
        using Socket accepted = listener.AcceptSocket();
        // Both sends were queued before the connection existed, so 2 + 3 bytes must arrive joined
        // in call order.
        Assert.Equal("abcde", Read(accepted, 5));
    }

    [Fact]
    public void FailedConnectFirstFailsPendingSends()
    {
        var conn = new TcpConn(loop);
        using var closedPort = new ClosedPort();
        conn.Connect(closedPort.Address, error => events.Add($"connect {error}"));
        conn.Send("ab"u8, (error, size) => events.Add($"send {size} {error}"));

        loop.RunUntil(() => events.Count == 2);

        // The queued send is reported first, with 0 bytes and the error of the connect. The
        // handler of the connect comes last. 111 is the Linux code for a refused connection.
        Assert.Equal(["send 0 system:111:Connection refused", "connect system:111:Connection refused"], events);
        Assert.Equal(ConnStatus.Closed, conn.Status());
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void CloseDuringConnectCancelsConnection(bool byName)
    {
        var conn = new TcpConn(loop);
        // A name must first be resolved, so the two cases cancel different stages of connecting.
        if (byName)
            conn.Connect("localhost", PeerAddress.Port, error => events.Add($"connect {error}"));
        else
            conn.Connect(PeerAddress, error => events.Add($"connect {error}"));
        conn.Close();
        Assert.Empty(events);

        loop.Run();
        // A late result, for example of the name lookup, gets time to arrive. Restart then allows
        // a second run after the loop has run out of work, which would reveal a second call of the
        // handler.
        Thread.Sleep(100);
        loop.Restart();
        loop.Run();

        Assert.Equal(["connect system:125:Operation canceled"], events);
        Assert.Equal(ConnStatus.Closed, conn.Status());
    }

    [Fact]
    public void UnresolvableNamesAreReported()
    {
        new TcpConn(loop).Connect("no such host", 80, error => events.Add(error.Category().Name()));
        new TcpConn(loop).Connect("localhost", "no-such-service", error => events.Add(error.Category().Name()));
        new TcpConn(loop).Connect("http://", error => events.Add(error.Category().Name()));

        loop.RunUntil(() => events.Count == 3);

        // The three attempts are independent and can finish in any order, so the categories are
        // sorted before the comparison.
        events.Sort(StringComparer.Ordinal);
        Assert.Equal(["asio.addrinfo", "asio.netdb", "system"], events);
    }

    [Fact]
    public void UnavailableLocalAddressFailsConnect()
    {
        var conn = new TcpConn(loop);
        // The listener already occupies this address. The test reads no error from Bind; the
        // failure reaches the handler of Connect.
        conn.Bind(PeerAddress);
        conn.Connect(PeerAddress, error => events.Add(error.ToString()));
        loop.RunUntil(() => events.Count == 1);
        Assert.Equal(["system:98:Address already in use"], events);
    }

    [Fact]
    public void SendWithoutConnectionIsReportedByLoop()
    {
        var conn = new TcpConn(loop);
        conn.Send("x"u8, (error, size) => events.Add($"{size} {error}"));
        Assert.Empty(events);
        loop.Run();
        Assert.Equal(["0 system:9:Bad file descriptor"], events);
    }

    [Fact]
    public void WatermarkSplitsReceivedDataIntoEqualChunks()
    {
        var (conn, socket) = Connect();
        conn.Watermark = 4;
        // That read was started before the watermark was set, so "x" is delivered alone although
        // it is shorter than 4 bytes.
        socket.Send("x"u8); // completes the read that is already pending
        loop.RunUntil(() => events.Count == 1);
        socket.Send("0123456789"u8);
        // Of the ten bytes, "0123" and "4567" fill the watermark. The remaining "89" is held back
        // until the end of the stream delivers it together with the error.
        loop.RunUntil(() => events.Count == 3);
        socket.Shutdown(SocketShutdown.Send);
        loop.RunUntil(() => events.Count == 4);
        Assert.Equal(["system:0:ok x", "system:0:ok 0123", "system:0:ok 4567", "asio.misc:2:End of file 89"], events);
        Assert.Equal(ConnStatus.Closed, conn.Status());
    }

    [Fact]
    public void HandlerCanReplaceItselfThrowOrClose()
    {
        var (conn, socket) = Connect();
        // The first call only installs a handler that throws, so "1" passes without an exception
        // and "2" raises one.
        conn.SetRecvHandler(
            (_, _) => conn.SetRecvHandler((_, _) => throw new InvalidOperationException("thrown by the handler"))
        );
        socket.Send("1"u8);
        loop.RunOne();
        socket.Send("2"u8);
        // The exception leaves through Run. The connection must survive it, because "3" is still
        // received by the next handler.
        Assert.Throws<InvalidOperationException>(() => loop.Run());

        conn.SetRecvHandler(
            (error, data) =>
            {
                RecordEvent(error, data);
                conn.Close();
            }
        );
        socket.Send("3"u8);
        // Run returns because the handler closed the connection and left no work. The peer then
        // reads 0 bytes, the sign of an orderly close.
        loop.Run();
        Assert.Equal(["system:0:ok 3"], events);
        Assert.Equal(0, socket.Receive(new byte[1]));
    }

    [Fact]
    public void CloseCancelsPendingWrites()
    {
        var (conn, _) = Connect();
        // The peer never reads, so this has to be more than the socket buffers can take. Otherwise
        // the first send would complete and not be cancelled.
        var large = new byte[50_000_000];
        conn.Send(large, (error, size) => events.Add($"{size > 0 && size < large.Length} {error}"));
        conn.Send("x"u8, (error, size) => events.Add($"{size} {error}"));
        // Writes what fits without blocking. Neither send is complete, so no handler has run yet.
        loop.Poll();
        Assert.Empty(events);

        conn.Close();
        loop.Run();

        // The first send reports the part that was already written, the second one 0 bytes.
        Assert.Equal(["True system:125:Operation canceled", "0 system:125:Operation canceled"], events);
    }

    [Fact]
    public void AcceptedConnectionsSurviveCloseOfServer()
    {
        var server = new TcpServer(loop);
        var accepted = new List<Conn>();
        Assert.False(
            server
                .Open(
                    new(IPAddress.Loopback, 0),
                    (_, conn) =>
                    {
                        accepted.Add(conn);
                        conn.SetRecvHandler((error, data) => conn.Send("echo " + data, null));
                    }
                )
                .Failed
        );
        // A second server on the same address fails at once through the return value of Open. 98
        // is the Linux code for an address in use.
        ErrorCode openError = new TcpServer(loop).Open(server.LocalEndpoint(), null);
        Assert.Equal(98, openError.Value());

        var client = new TcpConn(loop);
        client.SetRecvHandler(RecordEvent);
        client.Connect(server.LocalEndpoint(), null);
        client.Send("a"u8, null);
        loop.RunUntil(() => events.Count == 1);
        // Only the listener goes away: "b" must still be echoed by the connection accepted
        // earlier.
        server.Close();
        client.Send("b"u8, null);
        loop.RunUntil(() => events.Count == 2);

        Assert.Equal(["system:0:ok echo a", "system:0:ok echo b"], events);
        Assert.Equal(client.Local(), accepted.Single().Remote());

        // The old connection must not block the address for the next server. However, a process that another test starts at
        // this moment has a copy of the closed listener until it runs.
        Waiting.Until(() => !server.Open(server.LocalEndpoint(), null).Failed, () => { });
    }

    [Fact]
    public void SynchronousMethodsNeedNoLoop()
    {
        var conn = new TcpConn(loop);
        // The system completes the connection in the listener's queue, so accepting it afterwards
        // is enough.
        Assert.False(conn.SyncConnect("localhost", PeerAddress.Port).Failed);
        using Socket socket = listener.AcceptSocket();
        ErrorCode error = default;
        var stream = new Modules.Dido.Stream();
        stream.Append("hello ");
        stream.Append("world");

        Assert.Equal(11, conn.SyncSend(stream, ref error));
        // The send consumes the stream: after 6 + 5 bytes nothing is left in it.
        Assert.True(stream.Empty() && !error.Failed);
        Assert.Equal("hello world", Read(socket, 11));

        socket.Send("12345"u8);
        socket.Shutdown(SocketShutdown.Send);
        // Of five bytes, the call with a size takes three. The call without one returns the rest,
        // and the next returns no data and the end of file.
        Assert.Equal("123", conn.SyncRecv(3, ref error).ToString());
        Assert.Equal("45", conn.SyncRecv(ref error).ToString());
        Assert.Equal(0, conn.SyncRecv(ref error).Size);
        Assert.Equal("asio.misc:2:End of file", error.ToString());
    }

    [Fact]
    public async Task SynchronousSendFollowsPendingSends()
    {
        var (conn, socket) = Connect();
        var large = new byte[20_000_000];
        conn.Send(large, (error, size) => events.Add($"{size} {error}"));
        conn.Send("ab"u8, (error, size) => events.Add($"{size} {error}"));
        // The synchronous send has to write the 20 MB queued before it, which would block unless
        // another thread reads meanwhile.
        var received = Task.Run(() => Read(socket, large.Length + 4));
        ErrorCode error = default;
        Assert.Equal(2, conn.SyncSend("cd", ref error));
        // The last two zeros of the large array are followed by the queued "ab" and then "cd".
        Assert.Equal("\0\0abcd", (await received)[^6..]);

        // The earlier sends are already written, yet their handlers still wait for the loop.
        Assert.Empty(events);
        loop.RunUntil(() => events.Count == 2);
        Assert.Equal([$"{large.Length} system:0:ok", "2 system:0:ok"], events);
    }

    [Fact]
    public void LargeTransferUsesConstantMemory()
    {
        const int Size = 100_000_000;
        var (conn, socket) = Connect();
        conn.BufferSize = 64 * 1024;
        long received = 0;
        conn.SetRecvHandler((_, data) => received += data.Size);
        // The sender has its own thread, so its allocations stay out of the measurement, which
        // covers the thread that runs the loop.
        var sender = new Thread(() =>
        {
            var chunk = new byte[1_000_000];
            for (int i = 0; i < Size / chunk.Length; i++)
                socket.Send(chunk);
        });
        sender.Start();
        long initialBytes = GC.GetAllocatedBytesForCurrentThread();
        loop.RunUntil(() => received == Size);
        // The counter sums up all allocations, even collected ones. Less than 1 MB for 100 MB
        // received means that buffers are reused.
        Assert.InRange(GC.GetAllocatedBytesForCurrentThread() - initialBytes, 0, 1_000_000);
    }
}
