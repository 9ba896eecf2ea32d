using Tests.Scripts;

namespace Modules.Tests.Dido;

/// <summary>Tests the network library with scripts.</summary>
public class ScriptTests
{
    /// <summary>
    /// LoopDriver.Script has to come first, because it imports "time" and "asio" and creates the
    /// loop that the test scripts use. The wildcard import supplies the clocks and durations, such
    /// as steady_clock and milliseconds. The blank line before the closing quotes is needed: a raw
    /// string drops its last line break, so without that line the first statement of a test would
    /// be joined to "from chrono import *". The position of the closing quotes removes the C#
    /// indentation, since Python accepts top-level statements only at column zero. Tests append
    /// their script directly, so it must also start at column zero.
    /// </summary>
    const string Setup =
        LoopDriver.Script
        + """
            import dido, gc, weakref
            from dido import asio, Stream, ErrorCode, ErrorCategory
            from chrono import *

            """;

    /// <summary>
    /// The last argument of add_timer is the number of calls: 3 gives three and leaves "repeat" at
    /// 0, 0 gives none, and -1 continues until cancel(). A timer whose result is not kept never
    /// fires. Missed intervals are not made up: with a start 99.5 s ago and an interval of 100 s,
    /// the first call is due in 0.5 s, so the remainder of its time is near 0; an immediate call
    /// would leave 99.5 and fail the limit of 90. A loop that ran out of work returns 0 from run()
    /// until restart(). In the case with three 5 ms handlers, poll() must return after one handler.
    /// </summary>
    [Theory]
    [InlineData("s = Stream(); assert s.take() == b'' == s.peek(10) and s.empty() and s.size() == 0")]
    [InlineData(
        "s = Stream(); s.append('ab'); s.append(b'cd'); assert s.peek(3) == b'abc' and s.size() == 4 and s.take(3) == b'abc' and bytes(s) == b'd'"
    )]
    [InlineData(
        "s = Stream(); s.append('ab'); s.append('cd'); s.ignore(2); assert s.get() == b'cd'; s.ignore(100); assert s.empty()"
    )]
    [InlineData(
        "s, o = Stream(), Stream(); o.append('ab'); o.append('cd'); s.set('x'); s.extand(o); s.consume(o); s.extand(s); assert bytes(s) == b'xabcdabcd' * 2 and o.size() == 4"
    )]
    [InlineData("s, o = Stream(), Stream(); o.set('ä'); s.set(o); s.set(s); assert s.size() == 2 and bytes(s).decode() == 'ä'")]
    [InlineData("ec = ErrorCode(); assert not ec and str(ec) == repr(ec) == 'system:0:ok' and ec.category().name() == 'system'")]
    [InlineData(
        "ec = ErrorCode(9, ErrorCode().category()); assert ec and ec.value() == 9 and ec.message() == 'Bad file descriptor'"
    )]
    [InlineData(
        "ec, same = (dido.http.make_error_code(dido.http.ClientError.Timeout) for _ in 'ab'); assert ec == same != ErrorCode() and len({ec, same}) == 1"
    )]
    [InlineData(
        "ec = ErrorCode(); c = asio.tcp.Conn(ioc); assert c.sync_send('text', ec) == 0 and ec.message() == 'Bad file descriptor'"
    )]
    [InlineData(
        "assert asio.concurrency_mode() == 0 and asio.tcp.Conn.Status is asio.ConnStatus and int(asio.ConnStatus.Closed) == 3"
    )]
    [InlineData(
        "import dido.asio.udp, dido.asio.tcp as t; assert issubclass(asio.IOContext, asio._IOContext) and t.Server is asio.tcp.Server"
    )]
    [InlineData(
        "assert asio.IOContext.run.__doc__.startswith(\"Don't call this function concurrently!\\nThis module is built with (DIDO_ASIO_CONCURRENCY_MODE == 0),\\nGIL is NEVER released.\\n\")"
    )]
    // Timers of the loop.
    [InlineData(
        "n = []; t = asio.add_timer(ioc, steady_clock.now(), milliseconds(1), n.append, 3); ioc.run(); assert len(n) == 3 and n[0].clock is steady_clock and t.repeat == 0"
    )]
    [InlineData(
        "n = []; t = asio.add_timer(ioc, system_clock.now(), 1, n.append, 2); ioc.run(); assert len(n) == 2 and type(t) is asio.SystemTimer"
    )]
    [InlineData("n = []; t = asio.add_timer(ioc, steady_clock.now(), 1, n.append, 0); assert ioc.run() == 0 and n == []")]
    [InlineData(
        "n = []; t = asio.add_timer(ioc, steady_clock.now(), 1, lambda now: (n.append(1), len(n) == 4 and t.cancel()), -1); ioc.run(); assert len(n) == 4"
    )]
    [InlineData(
        "n = []; start = steady_clock.now() - milliseconds(99500); t = asio.add_timer(ioc, start, 100000, n.append, 1); ioc.run(); assert (n[0] - start) % seconds(100) < seconds(90)"
    )]
    [InlineData("n = []; asio.add_timer(ioc, steady_clock.now(), 1, n.append, -1); ioc.run(); assert n == []")]
    [InlineData(
        "n = []; t = asio.add_timer(ioc, steady_clock.now(), 0, n.append, -1); ioc.poll(); ioc.poll(); assert len(n) <= 4"
    )]
    // The loop.
    [InlineData("n = []; ioc.post(lambda: n.append(1)); assert n == [] and ioc.poll_one() == 1 and n == [1] and ioc.stopped()")]
    [InlineData("n = []; ioc.poll(); ioc.post(lambda: n.append(1)); assert ioc.run() == 0; ioc.restart(); assert ioc.run() == 1")]
    [InlineData(
        "n = []; ioc.post(lambda: (n.append(1), ioc.stop())); ioc.post(lambda: n.append(2)); ioc.run(); assert n == [1]; ioc.restart(); ioc.run(); assert n == [1, 2]"
    )]
    // An object that only a posted call references is released after the call.
    [InlineData(
        "conn = asio.tcp.Conn(ioc); ended = weakref.ref(conn); ioc.post(lambda conn=conn: None); del conn; ioc.poll(); assert ended() is None"
    )]
    // A peer that sends faster than the handlers run must not block the frame.
    [InlineData(
        """
            n = []
            def work(i):
                n.append(i)
                end = time.monotonic() + 0.005
                while time.monotonic() < end: pass
            for i in range(3): ioc.post(lambda i=i: work(i))
            assert [ioc.poll() for _ in range(3)] == [1, 1, 1] and n == [0, 1, 2]
            """
    )]
    [InlineData(
        "n = []; t = asio.add_timer(ioc, steady_clock.now() + milliseconds(20), duration.max(), n.append, 2); ioc.run_for(60); assert len(n) < 2"
    )]
    [InlineData(
        "t = asio.add_timer(ioc, steady_clock.now() + hours(1), 1, print, 1); a = steady_clock.now(); ioc.run_for(milliseconds(30)); assert milliseconds(29) < steady_clock.now() - a < minutes(5)"
    )]
    public void ScriptUsesNetworkLibrary(string script) => Python.RunScript(Setup + script);

    /// <summary>
    /// The second argument is the expected Python error, either the type alone or the type with its
    /// message. A timer start must be a time point of a supported clock, so both a
    /// manual_steady_clock value and the plain number 5 are refused. An address must be numeric, so
    /// 'localhost' is refused by connect itself and not reported to a callback. In the last case
    /// the first handler raises KeyError out of run(). The second run(), without restart(), must
    /// still return 1, which shows that the loop was not stopped and kept the other handler. If
    /// that assert failed, its AssertionError would replace the KeyError. That script needs line
    /// breaks because "try" cannot follow a semicolon.
    /// </summary>
    [Theory]
    [InlineData("Stream().append(5)", "TypeError")]
    [InlineData(
        "asio.add_timer(ioc, manual_steady_clock().now(), 1, print, 1)",
        "RuntimeError: Invalid argument start time point."
    )]
    [InlineData("asio.add_timer(ioc, 5, 1, print, 1)", "RuntimeError: Invalid argument start time point.")]
    [InlineData(
        "asio.tcp.Conn(ioc).connect({'addr': 'localhost', 'port': 1}, None)",
        "ValueError: 'localhost' is not a numeric address."
    )]
    [InlineData(
        "ioc.post(lambda: {}['x'])\nioc.post(lambda: None)\ntry: ioc.run()\nfinally: assert ioc.run() == 1",
        "KeyError: 'x'"
    )]
    public void InvalidCallRaisesError(string script, string error) => Python.AssertRaises(error, Setup + script);

    /// <summary>In most scripts, an accepted connection is only referenced by its own handler.</summary>
    [Fact]
    public void ConnectionStaysAliveWhileHandlerCanBeCalled() =>
        Python.RunScript(
            Setup
                + """
                alive = []
                def on_accept(ec, conn):
                    alive.append(weakref.ref(conn))
                    def on_recv(ec, data):
                        if not ec:
                            conn.send(b'echo ' + data, lambda ec, size: None)
                    conn.set_recv_handler(on_recv)
                server = asio.tcp.Server(ioc)
                assert not server.open({'addr': '127.0.0.1', 'port': 0}, on_accept)

                got = []
                client = asio.tcp.Conn(ioc)
                client.set_recv_handler(lambda ec, data: got.append((str(ec), data)))
                client.connect('127.0.0.1', server.local_endpoint()['port'], None)
                client.send('a', None)
                until(lambda: got)
                gc.collect()
                client.send(b'b', None)
                until(lambda: len(got) == 2)
                assert got == [('system:0:ok', b'echo a'), ('system:0:ok', b'echo b')]
                assert alive[0]().remote() == client.local() and alive[0]().ioc() is ioc

                client.close()
                until(lambda: alive[0]() is None)

                # A connection that its script releases is closed immediately.
                server.close()
                server.open({'addr': '127.0.0.1', 'port': 0}, lambda ec, conn: None)
                client = asio.tcp.Conn(ioc)
                client.set_recv_handler(lambda ec, data: got.append((str(ec), data)))
                client.connect(server.local_endpoint(), None)
                until(lambda: len(got) == 3)
                assert got[2] == ('asio.misc:2:End of file', b'')
                """
        );

    /// <summary>A pending connect keeps the connection alive, but a pending read does not.</summary>
    [Fact]
    public void UnreferencedConnectionsAreClosed() =>
        Python.RunScript(
            Setup
                + """
                server = asio.tcp.Server(ioc)
                accepted = []
                server.open({'addr': '127.0.0.1', 'port': 0}, lambda ec, conn: accepted.append(conn))
                events = []
                conn = asio.tcp.Conn(ioc)
                conn.set_recv_handler(lambda ec, data: events.append('received'))
                conn.connect(server.local_endpoint(), lambda ec: events.append(str(ec)))
                ended = weakref.ref(conn)
                del conn
                until(lambda: events)
                assert events == ['system:0:ok'] and ended() is None
                accepted[0].set_recv_handler(lambda ec, data: events.append(str(ec)))
                until(lambda: len(events) == 2)
                assert events[1] == 'asio.misc:2:End of file'
                """
        );

    /// <summary>
    /// A loop that its script has released never runs again, so the sockets of its operations must be closed.
    /// </summary>
    /// <param name="work">Connects to "server" with the loop "own".</param>
    [Theory]
    [InlineData("http.get(own, server, '/', None, 3600000)")]
    [InlineData("http.get(own, server, '/', lambda ec, response: own.stop(), 3600000)")]
    [InlineData("conn = asio.tcp.Conn(own); conn.set_recv_handler(lambda ec, data: conn); conn.connect(server, None)")]
    [InlineData("conn = asio.tcp.Conn(own); conn.set_recv_handler(lambda ec, data: own); conn.connect(server, lambda ec: conn)")]
    public void SocketsOfReleasedLoopAreClosed(string work) =>
        Python.RunScript(
            Setup
                + $$"""
                from dido import http
                accepted, events = [], []
                def on_accept(ec, conn):
                    accepted.append(conn)
                    conn.set_recv_handler(lambda ec, data: events.append(str(ec)))
                listener = asio.tcp.Server(ioc)
                listener.open({'addr': '127.0.0.1', 'port': 0}, on_accept)
                server = listener.local_endpoint()
                def begin():
                    own = asio.IOContext()
                    {{work}}
                    own.run_for(50)
                begin()
                gc.collect()
                until(lambda: events and events[-1] == 'asio.misc:2:End of file')
                """
        );

    /// <summary>A script can run the loop of a connection even without another reference to the loop.</summary>
    [Fact]
    public void ConnectionKeepsItsLoopAlive() =>
        Python.RunScript(
            Setup
                + """
                server = asio.tcp.Server(ioc)
                server.open({'addr': '127.0.0.1', 'port': 0}, lambda ec, conn: conn.send('hello', lambda ec, size: conn))
                got = []
                def begin():
                    own = asio.IOContext()
                    conn = asio.tcp.Conn(own)
                    conn.set_recv_handler(lambda ec, data: got.append((own, data)))
                    conn.connect(server.local_endpoint(), None)
                    return conn
                conn = begin()
                gc.collect()
                until(lambda: conn.ioc().run_one_for(1) or got)
                assert got[0] == (conn.ioc(), b'hello')
                """
        );

    /// <summary>
    /// Objects that only their own callbacks reference must stay alive while they have work, and be released afterwards.
    /// </summary>
    /// <param name="work">
    /// Creates the object "it", whose callbacks set "done". The callback "call" references the object, "free" does not.
    /// </param>
    /// <param name="end">Ends the work of the object.</param>
    [Theory]
    [InlineData("it = asio.tcp.Conn(ioc); it.set_recv_handler(call); done.append(1)", "")]
    [InlineData("it = asio.tcp.Conn(ioc); it.set_recv_handler(call); it.connect(echo, None); it.send('a', None)", "it.close()")]
    [InlineData("it = asio.tcp.Server(ioc); it.open(local, free); peer.connect(it.local_endpoint(), None)", "it.close()")]
    [InlineData("it = asio.udp.Server(ioc); it.open(local, call); datagram(it.local_endpoint())", "it.close()")]
    [InlineData("it = asio.add_timer(ioc, steady_clock.now() + milliseconds(50), 1, call, 2)", "until(lambda: len(done) == 2)")]
    [InlineData("it = asio.add_timer(ioc, steady_clock.now(), 1, call, -1)", "it.cancel(); it.set_handler(call)")]
    [InlineData(
        "it = http.Server(ioc); it.set_request_handler(call); it.open('127.0.0.1', 0); http.get(ioc, it.local_endpoint(), '/', None, 60000)",
        "it.close()"
    )]
    [InlineData("it = http.Client(ioc); it.connect(web, None); it.request(http.Request(), free, 60000)", "")]
    [InlineData("it = http.Client(ioc); it.conn().set_recv_handler(call); done.append(1)", "")]
    [InlineData("it = https.Client(ioc, context); context.set_verify_callback(call); done.append(1)", "")]
    [InlineData("it = https.Server(ioc, context); context.set_password_callback(call); done.append(1)", "")]
    [InlineData("it = asio.ssl.Conn(ioc, context); it.set_verify_callback(call); done.append(1)", "")]
    public void ObjectsAreReleasedWhenTheirWorkEnds(string work, string end) =>
        Python.RunScript(
            Setup
                + $$"""
                from dido import http, https
                local = {'addr': '127.0.0.1', 'port': 0}
                kept = []
                def on_accept(ec, conn):
                    kept.append(conn)
                    conn.set_recv_handler(lambda ec, data: ec or conn.send(data, None))
                echo_server = asio.tcp.Server(ioc)
                echo_server.open(local, on_accept)
                echo = echo_server.local_endpoint()
                web_server = http.Server(ioc)
                web_server.set_request_handler(lambda request, respond: respond(http.Response(http.Status.OK)))
                web_server.open('127.0.0.1', 0)
                web = web_server.local_endpoint()
                peer = asio.tcp.Conn(ioc)
                def datagram(remote):
                    conn = asio.udp.Conn(ioc)
                    conn.connect(remote, None)
                    conn.send('a', None)
                    kept.append(conn)

                done = []
                free = lambda *arguments: done.append(1)
                def begin():
                    context = asio.ssl.Context(asio.ssl.Context.tls)
                    def call(*arguments):
                        assert it
                        done.append(1)
                    {{work}}
                    return weakref.ref(it)
                ref = begin()
                if not done:
                    gc.collect()
                    until(lambda: done)
                def finish():
                    it = ref()
                    if it:
                        call = lambda *arguments: it
                        {{(end == "" ? "pass" : end)}}
                finish()
                until(lambda: gc.collect() is None or ref() is None)
                """
        );
}
