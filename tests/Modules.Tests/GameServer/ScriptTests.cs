using Tests.Scripts;

namespace Modules.Tests.GameServer;

/// <summary>Tests the client's module for game servers with scripts.</summary>
public class ScriptTests
{
    const string Setup = """
        import gc, time, weakref
        from test_server import TestServer
        from vosk_brindle_mesh_client import BrindleMeshClient
        # Prevents timeouts on slow computers.
        patient = {'connect_timeout_sec': 3600, 'heartbeat_interval_sec': 3600, 'Kcp_init_interval_sec': 0}
        class Handler:
            def __init__(self):
                self.calls = []
            def __getattr__(self, name):
                if not name.startswith(('On', 'Handle')):
                    raise AttributeError(name)
                return lambda *arguments: self.calls.append((name,) + arguments)
        def make():
            client = BrindleMeshClient()
            handler = Handler()
            client.SetHandler(handler)
            return client, handler
        def until(happened, server, *clients):
            end = time.monotonic() + 60
            while not happened() and time.monotonic() < end:
                server.Step()
                for client in clients:
                    assert client.Update() == 0
                time.sleep(0.001)
        def wait(server, handler, count, *clients):
            until(lambda: len(handler.calls) >= count, server, *clients)
            assert len(handler.calls) == count, handler.calls
            return handler.calls[-1]


        """;

    /// <summary>Two players exchange messages, one of them loses and resumes the connection, and is finally kicked.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ClientsCommunicateThroughServer(bool kcp) =>
        Python.RunScript(
            Setup
                + $$"""
                server = TestServer({{(kcp ? "True" : "False")}})
                ann, anns = make()
                bob, bobs = make()
                where = ('127.0.0.1', server.tcp_port, server.udp_port, {**patient, 'use_kcp': True})
                assert ann.LoginWithFakeOpenId('ann', *where) == 1
                name, ann_id = wait(server, anns, 1, ann)
                assert name == 'OnConnectSuccess'
                assert bob.LoginWithAccessToken('channel', 'bob', 'token', *where) == 1
                assert wait(server, bobs, 1, ann, bob) == ('OnConnectSuccess', ann_id + (2 if {{(
                    kcp ? "True" : "False"
                )}} else 1))

                # The server answers an entity message and sends it to the other player.
                ann.SendEntityMsgToServer(5, 1, 70000, 2, 2**64 - 1, 9, 'Walk', b'\x01\x02', 'more')
                assert wait(server, anns, 2, ann, bob) == ('HandleServerEntityResponseMsg', 5, b'\x01\x02')
                assert wait(server, bobs, 2, ann, bob) == ('HandleServerBroadcastMsg', 9, 'Walk', b'\x01\x02', b'')
                server.Send('00681D00000700011D00000107')
                assert wait(server, bobs, 3, ann, bob) == ('HandleServerFieldMsg', 1, b'\x07')

                server.Cut()
                assert wait(server, bobs, 4, ann, bob) == ('OnDisconnect',)
                assert wait(server, bobs, 5, ann, bob) == ('OnReconnectSuccess', bobs.calls[0][1])
                server.Kick(4)
                assert wait(server, bobs, 6, ann, bob) == ('OnCloseByServer', 4)
                bob.SendEntityMsgResponseToServer(1, b'')
                bob.Update()
                bob.Stop()
                assert len(anns.calls) == 2 and len(bobs.calls) == 6
                ann.SendEntityMsgToServer(6, 1, 0, 2, 0, 9, b'Walk', '', b'')
                assert wait(server, anns, 3, ann) == ('HandleServerEntityResponseMsg', 6, b'')
                """
        );

    /// <summary>The expected packets are those of the protocol's own library.</summary>
    [Fact]
    public void EachPacketCallsItsHandlerMethod() =>
        Python.RunScript(
            Setup
                + """
                server = TestServer()
                client, handler = make()
                client.LoginWithCode('code', '', '127.0.0.1', server.tcp_port, 0, patient)
                wait(server, handler, 1, client)
                for packet, call in {
                    '00651D00002900051A000112000111700B2A000210FF0B3A060457616C6B10090B40035D0000030102036D00000104':
                        ('HandleServerEntityMsg', 5, 1, 70000, 2, 2**64 - 1, 9, 'Walk', b'\1\2\3', b'\4'),
                    '00651D00001600051A000112000111700B2A000210FF0B3A0B5D000C':
                        ('HandleServerEntityMsg', 5, 1, 70000, 2, 2**64 - 1, 0, '', b'', b''),
                    '00671D0000090100801D0000020908': ('HandleServerEntityResponseMsg', 128, b'\t\b'),
                    '00671D000003010080': ('HandleServerEntityResponseMsg', 128, b''),
                    '00681D00000700011D00000107': ('HandleServerFieldMsg', 1, b'\7'),
                    '00691D0000051D00000107': ('HandleServerBatchFieldMsg', b'\7'),
                    '006A1D00000D06045472656510022D00000106': ('HandleServerCreateEntity', 'Tree', 2, b'\6'),
                    '006B1D0000020002': ('HandleServerDestoryEntity', 2),
                    '006C1D0000140A060457616C6B10090B1D000001052D00000104': ('HandleServerBroadcastMsg', 9, 'Walk', b'\5', b'\4'),
                    '006D1D0000050D00000103': ('HandleSyncServerInfo', b'\3'),
                    '006E1D0000050D00000102': ('HandleUpdateServiceInfo', b'\2'),
                }.items():
                    # Unknown packets, packets that only clients send, and invalid packets are ignored.
                    for dropped in '0103E71D00000100', '00661D000003010080', '00691D0000020001':
                        server.Send(dropped)
                    server.Send(packet)
                    assert wait(server, handler, len(handler.calls) + 1, client) == call, (packet, handler.calls[-1])

                client.SendEntityMsgToServer(5, 2**32 + 1, 70000, 2, -1, 9, 'Walk', b'\1\2\3', b'\4')
                wait(server, handler, len(handler.calls) + 1, client)
                assert server.Last() == (
                    '1000 4294967297 70000 '
                    '00641D00002800051A000112000111700B2A000210FF0B3A060457616C6B10090B4C5D0000030102036D00000104'
                )
                """
        );

    [Theory]
    [InlineData("c.LoginWithFakeOpenId('a', 'h', 1, 2)", "PyBrindleMeshClient_LoginWithFakeOpenId param error")]
    [InlineData("c.LoginWithFakeOpenId('a', 'h', 2**40, 2, {})", "PyBrindleMeshClient_LoginWithFakeOpenId param error")]
    [InlineData("c.LoginWithCode('a', 'a\\0b', 'h', 1, 2, {})", "PyBrindleMeshClient_LoginWithCode param error")]
    [InlineData("c.LoginWithCode('a', '\\ud800', 'h', 1, 2, {})", "PyBrindleMeshClient_LoginWithCode param error")]
    [InlineData("c.LoginWithAccessToken(None, 'a', 'b', 'h', 1, 2, {})", "PyBrindleMeshClient_LoginWithAccessToken param error")]
    [InlineData("c.LoginWithCustomized(b'a', 'h', 1, 2, [])", "PyBrindleMeshClient_LoginWithCustomized login_config is not dict")]
    [InlineData("c.LoginWithCode('a', 'b', 'h', 1, 2, {'use_crypto': 1})", "login_context use_crypto type error:int")]
    [InlineData("c.LoginWithCode('a', 'b', 'h', 1, 2, {'kcp_mtu': 1.5})", "login_context kcp_mtu type error:float")]
    [InlineData(
        "c.SendEntityMsgToServer(1, 2, 3, 4, 5, 6, 'a', 'b', 7)",
        "PyBrindleMeshClient_SendEntityMsgToServer param error"
    )]
    [InlineData("c.SendEntityMsgResponseToServer('1', 'b')", "PyBrindleMeshClient_SendEntityMsgResponseToServer param error")]
    public void InvalidArgumentsRaiseTypeError(string call, string text) =>
        Python.AssertRaises($"TypeError: {text}", $"{Setup}c = BrindleMeshClient()\n{call}");

    [Theory]
    [InlineData("''", "'127.0.0.1'", "{}", 0)]
    [InlineData("'a' * 512", "'127.0.0.1'", "{}", 0)]
    [InlineData("'a'", "''", "{}", 0)]
    [InlineData("'a'", "'127.0.0.1'", "{'kcp_mtu': True, 5: 1, 'other': 'x', 'socket_send_buf_size': -1}", 1)]
    [InlineData("'a'", "'127.0.0.1'", "{'kcp_mtu': 70000, 'use_kcp': True}", 0)]
    [InlineData("'a'", "'127.0.0.1:1:1;127.0.0.1'", "{'game_svr_id': 2**64 - 1, 'use_sigpipe': False}", 1)]
    public void LoginReturnsWhetherItHasStarted(string openId, string host, string config, int result) =>
        Python.RunScript(
            Setup
                + $"""
                server = TestServer()
                client, handler = make()
                patient.update({config})
                assert client.LoginWithFakeOpenId({openId}, {host}, server.tcp_port, 0, patient) == {result}
                assert client.Update() == 0
                if {result}:
                    assert wait(server, handler, 1, client)[0] == 'OnConnectSuccess'
                """
        );

    /// <summary>
    /// Exceptions and missing methods of a handler are reported and have no other effect. A handler may replace its connection.
    /// </summary>
    [Fact]
    public void HandlerCanFailAndReplaceItsConnection() =>
        Python.RunScript(
            Setup
                + """
                import io, sys
                server = TestServer()
                client, other = make()
                where = ('127.0.0.1', server.tcp_port, 0, patient)
                class Failing:
                    def OnConnectSuccess(self, user):
                        client.SetHandler(other)
                        client.LoginWithFakeOpenId('again', *where)
                        raise ValueError('mine')
                client.SetHandler(Failing())
                client.LoginWithFakeOpenId('a', *where)
                errors, sys.stderr = sys.stderr, io.StringIO()
                try:
                    assert wait(server, other, 1, client)[0] == 'OnConnectSuccess'
                    client.SetHandler(object())
                    server.Send('006B1D0000020002')
                    until(lambda: 'HandleServerDestoryEntity' in sys.stderr.getvalue(), server, client)
                    shown = sys.stderr.getvalue()
                finally:
                    sys.stderr = errors
                assert 'ValueError: mine' in shown and 'HandleServerDestoryEntity' in shown, shown
                client.SetHandler(None)
                server.Kick(1)
                for _ in range(50):
                    server.Step(); client.Update(); time.sleep(0.001)
                """
        );

    [Fact]
    public void ClientAndHandlerAreReleasedWithLastReference() =>
        Python.RunScript(
            Setup
                + """
                server = TestServer()
                client, handler = make()
                client.LoginWithFakeOpenId('a', '127.0.0.1', server.tcp_port, 0, patient)
                wait(server, handler, 1, client)
                gone = weakref.ref(handler)
                del client, handler
                assert gone() is None
                until(lambda: server.Last().startswith('1008 '), server)
                assert server.Last().startswith('1008 '), server.Last()
                # The garbage collector releases a handler that references its client.
                client, handler = make()
                handler.client = client
                gone = weakref.ref(handler)
                del client, handler
                gc.collect()
                assert gone() is None
                """
        );
}
