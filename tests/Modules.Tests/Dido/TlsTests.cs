/*
 * Tests TLS connections and servers against each other and against the openssl and Python
 * programs. The certificates come from a fixture that the tests of the class share, while the loop
 * and the event list are new for each test. Helpers build a client context that trusts the test
 * authority and a server context with one of its certificates. Handlers record results as text
 * while the test runs the loop, so an expected list also fixes their order. The synchronous tests
 * call the connections directly.
 */
using System.Globalization;
using System.Net;
using System.Net.Sockets;
using Modules.Dido;
using Tests;

namespace Modules.Tests.Dido;

public sealed class TlsTests(TestCertificates certificates) : IClassFixture<TestCertificates>
{
    const string VerificationError = "asio.ssl:337047686:certificate verify failed";

    readonly IOContext loop = new();
    readonly List<string> events = [];

    /// <summary>
    /// Sets no verification mode: the tests rely on certificate and host name being checked by
    /// default.
    /// </summary>
    TlsContext CreateClientContext()
    {
        var context = new TlsContext(TlsMethod.tls_client);
        context.LoadVerifyFile(certificates.Path("ca.pem"));
        return context;
    }

    /// <summary>
    /// The certificate is loaded before the key because the key is compared with it on loading.
    /// </summary>
    TlsContext CreateServerContext(string certificate = "good")
    {
        var context = new TlsContext(TlsMethod.tls_server);
        context.UseCertificateChainFile(certificates.Path(certificate + ".pem"));
        context.UsePrivateKeyFile(certificates.Path(certificate + ".key"), TlsFileFormat.pem);
        return context;
    }

    /// <summary>Starts the server of OpenSSL, which returns each line in reverse.</summary>
    Peer StartReversingServer(string certificate, out int port)
    {
        string[] files = ["-cert", certificates.Path(certificate + ".pem"), "-key", certificates.Path(certificate + ".key")];
        var peer = new Peer("openssl", ["s_server", "-accept", "127.0.0.1:0", "-rev", .. files]);
        string line;
        do line = peer.ReadLine();
        while (!line.StartsWith("ACCEPT ", StringComparison.Ordinal));
        port = int.Parse(line.Split(':')[^1], CultureInfo.InvariantCulture);
        return peer;
    }

    [Theory]
    [InlineData("good", "localhost", "system:0:ok")]
    [InlineData("good", "127.0.0.1", "system:0:ok")]
    [InlineData("expired", "localhost", VerificationError)]
    [InlineData("other", "localhost", VerificationError)]
    public void ClientVerifiesServerCertificate(string certificate, string host, string expected)
    {
        using Peer peer = StartReversingServer(certificate, out int port);
        var conn = new SslConn(loop, CreateClientContext());
        conn.SetRecvHandler((error, data) => events.Add(data.ToString()));
        conn.Connect(host, port, error => events.Add(error.ToString()));
        conn.Send("hello\n", (error, size) => events.Add($"sent {size}"));
        // A success gives three events: the connect, the six bytes sent and the reversed line. A
        // failed verification gives two, as the queued send ends with 0 bytes and no answer
        // follows.
        loop.RunUntil(() => events.Count >= (expected == VerificationError ? 2 : 3));
        Assert.Equal(expected == VerificationError ? [VerificationError, "sent 0"] : [expected, "sent 6", "olleh\n"], events);
    }

    [Fact]
    public void VerificationIsSkippedOnlyOnRequest()
    {
        using Peer peer = StartReversingServer("other", out int port);
        void TryConnect(SslConn conn)
        {
            // Waits for one more event than before, so the helper works for each attempt in turn.
            int initialCount = events.Count;
            conn.Connect("localhost", port, error => events.Add(error.ToString()));
            loop.RunUntil(() => events.Count > initialCount);
            conn.Close(); // the peer serves one client at a time
        }
        // The system does not trust the test authority.
        TryConnect(new(loop, new(TlsMethod.tls_client)));
        var unverifiedContext = new TlsContext(TlsMethod.tls_client);
        // Set on the context, the mode applies to the connection created from it afterwards.
        unverifiedContext.SetVerifyMode(0);
        TryConnect(new(loop, unverifiedContext));
        // This context trusts the authority, but the certificate names other.example. Only the
        // mode set on the connection itself lets the attempt succeed.
        var unverifiedConnection = new SslConn(loop, CreateClientContext());
        unverifiedConnection.SetVerifyMode(0);
        TryConnect(unverifiedConnection);
        Assert.Equal([VerificationError, "system:0:ok", "system:0:ok"], events);
    }

    /// <summary>
    /// The directory of the certificate authorities can also contain broken links and pipes. Reading a pipe without a writer
    /// would block the script forever.
    /// </summary>
    [Fact]
    public void AuthorityDirectoryCanContainOtherFiles()
    {
        using var directory = new TempDirectory();
        // The target is never created, so the link is broken.
        File.CreateSymbolicLink(directory["gone"], directory["nowhere"]);
        System.Diagnostics.Process.Start("mkfifo", directory["pipe"]).WaitForExit();
        // The authority must be found under a plain file name, whereas OpenSSL's own directory
        // lookup expects names made from a hash of the subject.
        File.Copy(certificates.Path("ca.pem"), directory["ca.pem"]);
        var context = new TlsContext(TlsMethod.tls_client);
        context.AddVerifyPath(directory.Path);
        using Peer peer = StartReversingServer("good", out int port);
        new SslConn(loop, context).Connect("localhost", port, error => events.Add(error.ToString()));
        loop.RunUntil(() => events.Count > 0);
        Assert.Equal(["system:0:ok"], events);
    }

    /// <summary>
    /// A private key that does not match the certificate must be reported when it is loaded. Otherwise, the peer would only see a
    /// broken connection.
    /// </summary>
    [Fact]
    public void PrivateKeyMustMatchCertificate()
    {
        TlsContext context = CreateServerContext();
        // This overload reports the failure in the argument, so the test can compare its text.
        ErrorCode error = default;
        context.UsePrivateKeyFile(certificates.Path("other.key"), TlsFileFormat.pem, ref error);
        Assert.Equal("asio.ssl:185073780:key values mismatch", error.ToString());
        // Another pair of certificate and key replaces the first.
        context.UseCertificateChainFile(certificates.Path("other.pem"));
        context.UsePrivateKeyFile(certificates.Path("other.key"), TlsFileFormat.pem);
    }

    [Fact]
    public void OpenSslClientReceivesResponse()
    {
        var server = new SslServer(loop, CreateServerContext());
        server.Open(
            new(IPAddress.Loopback, 0),
            (error, conn) =>
            {
                events.Add(error.ToString());
                conn.SetRecvHandler(
                    (receiveError, data) =>
                    {
                        if (receiveError.Failed)
                            return;
                        // Closing in the handler of the send makes sure that the response is
                        // written first. The close then ends the client program, for which the
                        // test waits.
                        conn.Send(data.ToString().ToUpperInvariant(), (_, _) => conn.Close());
                    }
                );
            }
        );
        // These options make the client check the chain and the host name and give up on an error,
        // so the response also proves that the certificate was accepted.
        string[] check = ["-CAfile", certificates.Path("ca.pem"), "-verify_return_error", "-verify_hostname", "localhost"];
        foreach (string version in (string[])["-tls1_2", "-tls1_3"])
        {
            using var peer = new Peer(
                "openssl",
                ["s_client", "-quiet", version, "-connect", server.LocalEndpoint().ToString(), .. check]
            );
            peer.Input.Write("hello\n");
            peer.Input.Flush();
            // The server lives in the loop of this test, so the loop has to run while the test
            // waits for the program.
            Assert.Contains("HELLO\n", peer.WaitForExit(loop), StringComparison.Ordinal);
        }
        Assert.Equal(["system:0:ok", "system:0:ok"], events);

        // Clients that do not use TLS or disconnect during the handshake are reported as errors.
        using (var plain = new TcpClient("127.0.0.1", server.LocalEndpoint().Port))
            plain.GetStream().Write("GET / HTTP/1.1\r\n\r\n"u8);
        // This client disconnects without sending a byte of the handshake.
        new TcpClient("127.0.0.1", server.LocalEndpoint().Port).Dispose();
        loop.RunUntil(() => events.Count == 4);
        // The first two events belong to the successful clients. Both broken handshakes must still
        // call the accept handler, with an error of a TLS category.
        Assert.All(events[2..], error => Assert.StartsWith("asio.ssl", error));
    }

    [Fact]
    public void TruncatedConnectionIsReportedAsError()
    {
        void RecordError(ErrorCode error, Slice _) => events.Add(error.ToString());
        var server = new SslServer(loop, CreateServerContext());
        // The first half shows the regular case: Close ends the TLS session properly, so the
        // client sees a plain end of file.
        server.Open(new(IPAddress.Loopback, 0), (_, conn) => conn.Close());
        var client = new SslConn(loop, CreateClientContext());
        client.SetRecvHandler(RecordError);
        client.Connect(server.LocalEndpoint(), null);
        loop.RunUntil(() => events.Count == 1);

        string[] files = [certificates.Path("good.pem"), certificates.Path("good.key")];
        // The script prints its port before it accepts, so the number can be read before the
        // client connects.
        using var peer = new Peer("python3", ["-c", TruncatingServerScript, .. files]);
        client = new SslConn(loop, CreateClientContext());
        client.SetRecvHandler(RecordError);
        client.Connect("localhost", peer.ReadNumber(), null);
        loop.RunUntil(() => events.Count == 2);
        Assert.Equal(["asio.misc:2:End of file", "asio.ssl.stream:1:stream truncated"], events);
    }

    /// <summary>
    /// Calling shutdown on Python's TLS socket ends the TCP stream without the closing message of
    /// TLS, which the client must tell apart from a regular end. Reading standard input afterwards
    /// keeps the process alive, so its exit does not interfere.
    /// </summary>
    const string TruncatingServerScript = """
        import socket, ssl, sys
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(*sys.argv[1:])
        server = socket.create_server(('127.0.0.1', 0))
        print(server.getsockname()[1], flush=True)
        context.wrap_socket(server.accept()[0], server_side=True).shutdown(socket.SHUT_WR)
        sys.stdin.read()
        """;

    [Fact]
    public void LargeTransferWorksInBothDirections()
    {
        var server = new SslServer(loop, CreateServerContext());
        // Echoes each chunk from within the receive handler, so data flows back while the client
        // is still sending.
        server.Open(new(IPAddress.Loopback, 0), (_, conn) => conn.SetRecvHandler((error, data) => conn.Send(data.Span, null)));
        var client = new SslConn(loop, CreateClientContext()) { BufferSize = 16 * 1024 };
        var sent = new byte[5_000_000];
        // Random content reveals lost, repeated or swapped chunks, which equal bytes would hide.
        Random.Shared.NextBytes(sent);
        var received = new MemoryStream();
        client.SetRecvHandler((error, data) => received.Write(data.Span));
        client.Connect(server.LocalEndpoint(), null);
        client.Send(sent, null);
        loop.RunUntil(() => received.Length == sent.Length);
        Assert.True(received.ToArray().AsSpan().SequenceEqual(sent));
    }

    /// <summary>Tests synchronous calls before the loop serves the connection and during a handler.</summary>
    [Theory]
    [InlineData("tcp")]
    [InlineData("ssl")]
    [InlineData("udp")]
    public async Task AcceptedConnectionsSupportSynchronousMethods(string kind)
    {
        Modules.Dido.Server server = kind switch
        {
            "tcp" => new TcpServer(loop),
            "ssl" => new SslServer(loop, CreateServerContext()),
            _ => new UdpServer(loop),
        };
        ErrorCode error = default;
        Conn? accepted = null;
        server.Open(
            new(IPAddress.Loopback, 0),
            (_, conn) =>
            {
                accepted = conn;
                // The handler itself is called by the loop, so this synchronous call must work
                // while the loop is busy.
                events.Add(conn.SyncRecv(4, ref error).ToString());
                conn.SyncSend("pong", ref error);
            }
        );
        // Holds back the peer's second message until the loop has been polled.
        using var isServed = new ManualResetEventSlim();
        // The peer blocks in its calls and therefore needs its own thread. Its loop is never run,
        // because it uses only synchronous methods.
        var peer = Task.Run(() =>
        {
            Conn conn = kind switch
            {
                "tcp" => new TcpConn(new IOContext()),
                "ssl" => new SslConn(new IOContext(), CreateClientContext()),
                _ => new UdpConn(new IOContext()),
            };
            ErrorCode peerError = conn.SyncConnect(server.LocalEndpoint());
            conn.SyncSend("ping", ref peerError);
            string response = conn.SyncRecv(4, ref peerError).ToString();
            isServed.Wait();
            conn.SyncSend("more", ref peerError);
            response += conn.SyncRecv(4, ref peerError);
            conn.Close();
            return response + peerError;
        });
        loop.RunUntil(() => accepted is not null);
        // Run the loop before the peer sends more: it would discard data, as the connection has no handler.
        loop.Poll();
        isServed.Set();
        // A datagram must be read in one call, as the remainder would be lost.
        events.Add(accepted!.SyncRecv(kind == "udp" ? 4 : 1, ref error).ToString());
        // For a stream, "more" is read as 1 + 3 bytes, so the first call must not lose what
        // follows.
        if (kind != "udp")
            events[^1] += accepted.SyncRecv(3, ref error);
        accepted.SyncSend("done", ref error);
        // Awaiting the peer also means that it has closed its connection, which the last receive
        // relies on.
        Assert.Equal("pongdonesystem:0:ok", await peer);
        Assert.Equal(["ping", "more"], events);
        Assert.False(error.Failed);
        // UDP does not signal the end of a connection, so there is nothing more to receive.
        if (kind == "udp")
            return;
        accepted.SyncRecv(1, ref error);
        Assert.Equal(("asio.misc:2:End of file", ConnStatus.Closed), (error.ToString(), accepted.Status()));
    }

    [Fact]
    public void SynchronousMethodsNeedNoLoop()
    {
        using Peer peer = StartReversingServer("good", out int port);
        TlsContext context = CreateClientContext();
        // The system's authorities are trusted in addition to those of the context.
        context.SetDefaultVerifyPaths();
        var conn = new SslConn(loop, context);
        Assert.Equal("system:0:ok", conn.SyncConnect("localhost", port).ToString());
        ErrorCode error = default;
        Assert.Equal(4, conn.SyncSend("abc\n"u8, ref error));
        Assert.Equal("cba\n", conn.SyncRecv(4, ref error).ToString());
        // The openssl server handles one client at a time, so the next attempt needs this one to
        // end.
        conn.Close();
        // A context without the test authority must be rejected by the synchronous connect as
        // well.
        Assert.Equal(VerificationError, new SslConn(loop, new(TlsMethod.tls_client)).SyncConnect("localhost", port).ToString());
    }
}
