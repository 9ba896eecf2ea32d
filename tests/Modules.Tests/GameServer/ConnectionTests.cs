/*
 * Drives the game client's connection against a test server and checks the events, messages and
 * states that result. A typical test configures a Server, creates a TestConnection to it, and
 * calls RunUntil or ExpectEvents to let both sides work until something has happened. Timeouts,
 * heartbeats and reconnect delays follow connection.Clock, which the tests advance by hand instead
 * of waiting. RunUntil with a condition that is always false gives unwanted events a short time to
 * appear. The event list grows over the whole life of a connection, so later expectations repeat
 * the earlier events.
 */
using GameServer;
using Modules.GameServer.Connection;
using Modules.GameServer.Protocol;
using Tests;

namespace Modules.Tests.GameServer;

public class ConnectionTests
{
    /// <summary>The stages at which a login can fail. Only a login with KCP reaches all of them.</summary>
    public static TheoryData<Stage> Stages =>
        [Stage.Accepted, Stage.KeyReceived, Stage.HeaderReceived, Stage.LoginReceived, Stage.KcpRequested];

    static void UseKcp(ZKClientOptions options) => options.UseKcp = true;

    /// <summary>Skips the seconds between two connection attempts.</summary>
    static void SkipReconnectDelay(TestConnection connection) =>
        connection.OnEvent = eventName =>
        {
            // Moving the clock on each loss makes the next attempt due at once. Install this only
            // after the first login, because it replaces the handler in OnEvent.
            if (eventName == "lost")
                connection.Clock.Advance(3);
        };

    [Fact]
    public void LoginIsFollowedByHeartbeats()
    {
        // The prefix is 60 characters long so that the log ID built from it exceeds 63 characters
        // and has to be cut.
        using var server = new Server { LogIdPrefix = new('x', 60) };
        using var connection = new TestConnection(
            options => options.GameServerId = 77,
            new CodeCredentials("code-1", "anonymous"),
            server
        );
        connection.ExpectEvents("in");
        connection.RunUntil(() => connection.Player.ReceivedMessages.Count == 2);
        Assert.Equal([0x1004, 0x100E], connection.Player.ReceivedMessages.Select(message => message.Id));
        TarsFields login = connection.Player.ReceivedMessages[0].Fields;
        // Field 5 carries the GameServerId set above. Field 1 is a blob that contains a structure
        // of its own, whose field 0 is the login code.
        Assert.Equal((7, 77), (login.Number(0), login.Number(5)));
        Assert.Equal("code-1", TarsFields.Parse(login.Blob(1)).Text(0));
        // Of the 63 characters that are kept, 60 come from the prefix, so only the first three
        // characters of the user ID remain.
        Assert.Equal((server.LogIdPrefix + connection.Player.UserId)[..63], connection.Player.ReceivedMessages[1].Fields.Text(5));

        // The reply to the first heartbeat must be logged before the clock moves on, because the
        // second heartbeat reports how long the first one took.
        connection.Clock.Advance(5);
        connection.ExpectLogLine("IN ZK_SC_MSG_HEARTBEAT");
        connection.Clock.Advance(5);
        Assert.True(connection.RunUntil(() => connection.Player.ReceivedMessages.Count(message => message.Id == 0x1002) == 2));
        Assert.InRange(connection.Player.ReceivedMessages[^1].Fields.Number(2), 1, 5000); // duration of the first heartbeat

        // Stopping sends a final message before the connection closes, so 0x1008 must be the last
        // message that the server has received.
        connection.Context.Stop();
        Assert.True(connection.RunUntil(() => connection.Player.IsClosed));
        Assert.Equal(0x1008, connection.Player.ReceivedMessages[^1].Id);
    }

    [Fact]
    public void RejectedLoginReportsReason()
    {
        using var server = new Server { RejectionCode = 3 };
        using var connection = new TestConnection(server: server);
        connection.ExpectEvents("login failed 3 Auth failed");
    }

    [Theory]
    [MemberData(nameof(Stages))]
    public void FirstLoginFailsWhenConnectionCloses(Stage stage)
    {
        using var server = new Server { ClosesAt = stage, OffersKcp = true };
        using var connection = new TestConnection(UseKcp, server: server);
        // Any event ends the wait. The short run after it would reveal a second attempt or a
        // duplicate event, which Assert.Single then rejects.
        Assert.True(connection.RunUntil(() => connection.Events.Count > 0));
        connection.RunUntil(() => false, seconds: 0.05);
        // Only the text up to the minus sign is compared, so the error code may differ between the
        // stages but must be negative.
        Assert.StartsWith("login failed -", Assert.Single(connection.Events));
        Assert.Equal(ZKClientState.Stopped, connection.Context.State);
    }

    /// <summary>A server that accepts connections but does not respond must not make the player wait forever.</summary>
    [Theory]
    [MemberData(nameof(Stages))]
    public void FirstLoginTimesOutWhenServerStopsResponding(Stage stage)
    {
        using var server = new Server { SilentFrom = stage, OffersKcp = true };
        using var connection = new TestConnection(UseKcp, server: server);
        // The clock may advance only after the server has reached the silent stage. Otherwise the
        // login could time out at an earlier stage than the one under test.
        Assert.True(connection.RunUntil(() => server.Players is [{ IsSilent: true }]));
        // Silence alone must not end the login; the timeout has to come from the four seconds
        // added below.
        connection.RunUntil(() => false, seconds: 0.1);
        Assert.Empty(connection.Events);
        connection.Clock.Advance(4);
        connection.ExpectEvents("login failed -10 Connection timeout");
    }

    /// <summary>A timeout of 0 seconds still includes the current second.</summary>
    [Fact]
    public void ZeroTimeoutIsSufficientForResponsiveServer()
    {
        using var connection = new TestConnection(options => options.ConnectTimeout = 0);
        // Advancing by 0.9 seconds before the login has run uses up most of the current second, so
        // a timeout that counted fractions of a second would fail here.
        connection.Clock.Advance(0.9);
        connection.ExpectEvents("in");
    }

    /// <summary>A proxy can keep the connection alive although the server hangs.</summary>
    [Fact]
    public void HeartbeatsDoNotExtendLoginTimeout()
    {
        using var server = new Server { SilentFrom = Stage.LoginReceived };
        using var connection = new TestConnection(server: server);
        Assert.True(connection.RunUntil(() => server.Players is [{ IsSilent: true }]));
        // The loop ends at the first event or after five seconds. If the messages sent here
        // extended the timeout, the event list would still be empty and the final comparison would
        // fail.
        for (int second = 0; second < 5 && connection.Events.Count == 0; second++)
        {
            connection.Clock.Advance(1);
            connection.Player.Send(0x1003, new TarsFields { [1] = 0 });
            connection.RunUntil(() => false, seconds: 0.01);
        }
        Assert.Equal(["login failed -10 Connection timeout"], connection.Events);
    }

    /// <summary>
    /// LoggedIn is added to the shared stages because a connection that closes just after a
    /// completed login is also a lost session, whereas it would not be a failed first login.
    /// </summary>
    [Theory]
    [MemberData(nameof(Stages))]
    [InlineData(Stage.LoggedIn)]
    public void LostSessionIsResumedAfterFailedAttempt(Stage stage)
    {
        using var server = new Server { OffersKcp = true };
        using var connection = new TestConnection(UseKcp, server: server);
        connection.ExpectEvents("in");
        // The ID is saved before the connection closes, to prove later that the same user has
        // returned rather than a new login.
        long userId = connection.Player.UserId;
        SkipReconnectDelay(connection);
        // The fault is set only after the first login has succeeded, so it affects just the
        // attempts to resume.
        server.ClosesAt = stage;
        connection.Player.Close();
        // The first loss comes from closing the player and the second from the failed attempt.
        // Counting them, instead of comparing the whole list, tolerates a resumed event in
        // between, as can happen at stage LoggedIn.
        Assert.True(connection.RunUntil(() => connection.Events.Count(eventName => eventName == "lost") == 2));
        server.ClosesAt = null;
        Assert.True(connection.RunUntil(() => connection.Events[^1] == "resumed"));
        Assert.Equal(userId, connection.Player.UserId);
        // The event alone does not prove that the session works, so a message must also reach the
        // server after the resumption.
        connection.Context.Send(0, 0, "still here"u8);
        Assert.True(connection.RunUntil(() => connection.Player.ReceivedMessages[^1].Id == 0x1000));
    }

    [Fact]
    public void ResumeFailsAfterMaximumNumberOfAttempts()
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        SkipReconnectDelay(connection);
        connection.Server.ClosesAt = Stage.Accepted;
        connection.Player.Close();
        // The first lost event reports the closed session and the next two report failed attempts.
        // The failure after that ends the session with resume failed instead of another lost
        // event.
        connection.ExpectEvents("in", "lost", "lost", "lost", "resume failed -18 Relay login failure");
    }

    [Fact]
    public void UnknownSessionCannotBeResumed()
    {
        using var server = new Server();
        using var connection = new TestConnection(server: server);
        connection.ExpectEvents("in");
        SkipReconnectDelay(connection);
        // The first login must succeed before the server starts to reject. Unlike a closed
        // connection, a rejection is final: one lost event is followed directly by the failure,
        // with no further attempts.
        server.RejectionCode = 8;
        connection.Player.Close();
        connection.ExpectEvents("in", "lost", "resume failed 8 Invalid session");
    }

    [Fact]
    public void UnresponsiveServerIsLostAfterTwoHeartbeats()
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        connection.Server.SilentFrom = Stage.Accepted;
        for (int second = 0; second < 14; second++)
        {
            // The check runs before the clock advances. In the round with second = 8, eight
            // seconds have passed and only the in event may exist; a loss is accepted from the
            // ninth second on.
            Assert.True(second > 8 || connection.Events.Count == 1);
            connection.Clock.Advance(1);
            connection.RunUntil(() => false, seconds: 0.01);
        }
        // Only two events are compared because the server stays silent, so attempts to resume may
        // already have added more.
        Assert.Equal(["in", "lost"], connection.Events.Take(2));
    }

    /// <summary>After a long pause of the client, for example while it loads, the connection is still intact.</summary>
    [Fact]
    public void ClientPauseDoesNotLoseConnection()
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        // The clock jumps over many heartbeat intervals at once. Once a reply has arrived, two
        // more seconds must not bring a delayed loss.
        connection.Clock.Advance(60);
        connection.ExpectLogLine("IN ZK_SC_MSG_HEARTBEAT");
        connection.Clock.Advance(2);
        connection.RunUntil(() => false, seconds: 0.2);
        Assert.Equal(["in"], connection.Events);
    }

    [Fact]
    public void NoMessagesAreExchangedWhileQueued()
    {
        using var server = new Server { QueuePosition = 5 };
        using var connection = new TestConnection(server: server);
        connection.ExpectEvents("in");
        // The packet is sent before the queue message. When the queue event has arrived, an empty
        // packet list therefore shows that the packet was withheld and is not merely still on its
        // way.
        connection.Player.SendPacket(107, new() { [0] = 1 });
        connection.Player.Send(0x100B, new TarsFields { [0] = 3, [1] = 42 });
        connection.ExpectEvents("in", "queue 3 42");
        Assert.Empty(connection.Packets);
        Assert.Equal(ZKClientError.Queued, connection.Context.Send(0, 0, "x"u8));
        // While queued, the client sends 0x100A within ten seconds. Its field 2 must be 3, the
        // position from the latest queue message, not the 5 that the server was configured with.
        connection.Clock.Advance(10);
        Assert.True(connection.RunUntil(() => connection.Player.ReceivedMessages.Any(message => message.Id == 0x100A)));
        Assert.Equal(3, connection.Player.ReceivedMessages.Last(message => message.Id == 0x100A).Fields.Number(2));

        // With field 2 set to true the wait is over: the event reports position 0 although field 0
        // still says 2, and Send succeeds again.
        connection.Player.Send(
            0x100B,
            new TarsFields
            {
                [0] = 2,
                [1] = 0,
                [2] = true,
            }
        );
        connection.ExpectEvents("in", "queue 3 42", "queue 0 0");
        Assert.Equal(ZKClientError.Ok, connection.Context.Send(0, 0, "x"u8));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void UnreachableHostsAreSkipped(int connectStrategy)
    {
        var strategy = (ConnectStrategy)connectStrategy;
        using var closedPort = new ClosedPort();
        ushort deadPort = (ushort)closedPort.Address.Port;
        using var connection = new TestConnection(options =>
        {
            options.ConnectStrategy = strategy;
            // The unusable hosts, a closed port and a name that cannot be resolved, are placed
            // before the server's own entry, so a login succeeds only if the client moves on to a
            // later host.
            options.Hosts = [new("127.0.0.1", deadPort, 0), new("no such host", 80, 0), .. options.Hosts];
        });
        connection.ExpectEvents("in");

        // With no usable host left, the first login must end with an error instead of trying
        // forever.
        using var unreachable = new TestConnection(options =>
        {
            options.ConnectStrategy = strategy;
            options.Hosts = [new("0.0.0.0", 80, 0), new("127.0.0.1", deadPort, 0)];
        });
        unreachable.ExpectEvents("login failed -6 Connection failure");
    }

    [Fact]
    public void HostListIsParsed()
    {
        using var connection = new TestConnection();
        var log = new ConnectionLog(connection);
        // Ports are taken from the end of an entry, so ::1:7000:7001 yields the address ::1. A
        // missing second port becomes 0.
        Assert.Equal(
            [new("10.0.0.1", 7000, 7001), new("10.0.0.2", 7000, 0), new("::1", 7000, 7001)],
            ServerHost.ParseList("10.0.0.1:7000:7001;;10.0.0.2:7000;host;:7000;host:;host:x:7000;host:70000;::1:7000:7001", log)
        );
        // The five faulty entries are host, :7000, host:, host:x:7000 and host:70000, whose port
        // exceeds 65535. The empty entry between two semicolons is skipped without a log line.
        Assert.Equal(5, connection.LogLines.Count(line => line.Contains("ZKClientSocketResolve parse adder failed, adder:")));
        // Eleven equal entries yield ten hosts: the list is limited to ten, and duplicates are
        // kept.
        Assert.Equal(10, ServerHost.ParseList(string.Concat(Enumerable.Repeat("a:1;", 11)), log).Count);
    }

    /// <summary>
    /// Response 0 lets the login continue, while another value ends it and becomes the error code.
    /// The proxy has received the app ID in both cases.
    /// </summary>
    [Theory]
    [InlineData(0, "in")]
    [InlineData(9, "login failed 9 Kick timeout")]
    public void ProxyIsContactedBeforeServer(byte response, string expected)
    {
        using var server = new Server { ProxyResponse = response };
        using var connection = new TestConnection(options => options.ProxyAppId = "game-7", server: server);
        connection.ExpectEvents(expected);
        Assert.Equal("game-7", connection.Player.ProxyAppId);
    }

    [Fact]
    public void OnlyServerWithPinnedKeyIsTrusted()
    {
        using var server = new Server();
        using var trusted = new TestConnection(options => options.ServerPublicKey = server.PublicKey, server: server);
        trusted.ExpectEvents("in");
        // A server without this key cannot bypass the check by sending unencrypted messages.
        trusted.Player.SendFrame(0xA0, new byte[60]);
        trusted.ExpectEvents("in", "closed 0");
        // A pinned key that differs from the server's ends the login before an in event can occur.
        using var rejected = new TestConnection(options => options.ServerPublicKey = new byte[32], server: server);
        rejected.ExpectEvents("login failed -19 Crypto failure");
    }

    [Fact]
    public void ConnectionsWithDifferentSettingsAreIndependent()
    {
        using var server = new Server { OffersKcp = true };
        using var unencrypted = new TestConnection(options => options.UseCrypto = false, server: server);
        // The second connection is created only after the first has logged in. This fixes the
        // order in server.Players, which the test later accesses by index.
        unencrypted.ExpectEvents("in");
        using var encrypted = new TestConnection(UseKcp, server: server);
        encrypted.ExpectEvents("in");
        for (int iteration = 0; iteration < 3; iteration++)
        {
            foreach (var (connection, player) in new[] { (unencrypted, server.Players[0]), (encrypted, server.Players[1]) })
            {
                // Both directions carry 20000 bytes in each round, with the two connections taking
                // turns, so state shared between them would corrupt one of the streams.
                connection.Context.Send(0, 0, new byte[20000]);
                player.Send(0x1001, new byte[20000]);
                int received = player.ReceivedMessages.Count;
                Assert.True(
                    connection.RunUntil(() => connection.Packets.Count > iteration && player.ReceivedMessages[^1].Id == 0x1000)
                );
            }
        }
        // The frame types show that each connection kept its own settings: 0xA0 is unencrypted,
        // and 0xA3 is encrypted and compressed.
        Assert.Equal((0xA0, 0xA3), (server.Players[0].LastFrameType, server.Players[1].LastFrameType));
        // Ending one connection must not reach the other. Stopping raises no event, so the first
        // list still contains only in, while the second also records the kick.
        unencrypted.Context.Stop();
        server.Players[1].Kick(7);
        encrypted.ExpectEvents("in", "closed 7");
        Assert.Equal(["in"], unencrypted.Events);
    }

    /// <summary>
    /// Small messages that decompress to a lot of data must not block the frame. All of them arrive, even if the server then
    /// closes the connection.
    /// </summary>
    [Fact]
    public void StepProcessesLimitedAmountOfData()
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        // If the server closed the connection before it has read all data, the operating system would discard its own messages.
        connection.RunUntil(() => connection.Player.ReceivedMessages.Count == 2);
        // Two million zero bytes compress to very little, so the five messages can arrive together
        // and tempt the client to unpack them in one step.
        for (int i = 0; i < 5; i++)
            connection.Player.Send(0x1001, new byte[2_000_000]);
        connection.Player.Close();
        int maxPackets = 0;
        // The condition calls Run itself so that the packets added by a single call can be
        // counted.
        connection.RunUntil(() =>
        {
            int previousCount = connection.Packets.Count;
            connection.Context.Run();
            maxPackets = Math.Max(maxPackets, connection.Packets.Count - previousCount);
            return connection.Events.Count > 1;
        });
        // All five packets must arrive, at most one per call, and the loss is reported although
        // the server closed the connection right after sending.
        Assert.Equal((5, 1, "lost"), (connection.Packets.Count, maxPackets, connection.Events[1]));
    }

    /// <summary>
    /// A connection must end if the server no longer receives data. Such a server may still send heartbeats while the client's
    /// messages accumulate.
    /// </summary>
    [Fact]
    public void ServerThatReceivesNothingIsLost()
    {
        using var connection = new TestConnection();
        connection.ExpectEvents("in");
        // Random bytes hardly compress, so each message takes up nearly its full size in the send
        // buffer. The fixed seed makes the data repeatable.
        byte[] message = new byte[15_000_000];
        new Random(1).NextBytes(message);
        // The total exceeds twice the limit. The server is not run in between, so the data has to
        // accumulate on the client's side.
        for (long sentBytes = 0; sentBytes <= 2 * Engine.Limits.UnreceivedMessages.Maximum; sentBytes += message.Length)
            connection.Context.Send(0, 0, message);
        connection.Context.Run();
        Assert.Equal(["in", "lost"], connection.Events);
    }

    /// <summary>Event handlers may stop the connection.</summary>
    [Theory]
    [InlineData("in")]
    [InlineData("lost")]
    [InlineData("resumed")]
    [InlineData("closed 1")]
    public void ConnectionCanBeStoppedInEveryEvent(string stopEvent)
    {
        using var connection = new TestConnection();
        connection.OnEvent = eventName =>
        {
            // The advance makes a reconnect due at once, so the lost and resumed cases do not have
            // to wait.
            connection.Clock.Advance(3);
            if (eventName != stopEvent)
                return;
            // The handler calls Run before Stop, so the client has to cope with a nested step and
            // with being stopped before the handler returns.
            connection.Context.Run();
            connection.Context.Stop();
        };
        connection.RunUntil(() => connection.Events.Contains("in"));
        // A closed connection leads to lost and then resumed, whereas a kick leads to closed 1. In
        // the in case the client has already stopped, so the player may be closed, and a kick that
        // still gets through must not raise an event.
        if (stopEvent is "lost" or "resumed")
            connection.Player.Close();
        else if (!connection.Player.IsClosed)
            connection.Player.Kick(1);
        Assert.True(connection.RunUntil(() => connection.Events[^1] == stopEvent));
        int eventCount = connection.Events.Count;
        connection.RunUntil(() => false, seconds: 0.1);
        Assert.Equal((ZKClientState.Stopped, eventCount), (connection.Context.State, connection.Events.Count));
    }

    /// <summary>Messages must not allocate memory, because players notice garbage collections as stutter.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void MessagesAllocateNoMemory(bool kcp)
    {
        using var server = new Server { OffersKcp = kcp };
        // The client requests KCP in both cases; whether the server offers it decides if it is
        // used.
        using var connection = new TestConnection(UseKcp, server: server);
        connection.ExpectEvents("in");
        // Recording the received packets would allocate memory in the test itself and spoil the
        // measurement.
        connection.DiscardsMessages = true;
        byte[] packet = new byte[100];
        long allocatedBytes = long.MaxValue;
        for (int iteration = 0; iteration < 20; iteration++)
        {
            for (int i = 0; i < 100; i++)
                connection.Player.Send(0x1001, packet);
            // The server's work is done before the counter is read, because allocations on this
            // thread would otherwise be attributed to the client.
            server.Step();
            long initialBytes = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < 100; i++)
                connection.Context.Send(1, 2, packet);
            connection.Context.Run();
            // Keeping the minimum means that one round without allocations is enough, so the early
            // rounds may still enlarge buffers.
            allocatedBytes = Math.Min(allocatedBytes, GC.GetAllocatedBytesForCurrentThread() - initialBytes);
            connection.RunUntil(() => false, seconds: 0.02);
        }
        Assert.Equal(0, allocatedBytes); // after the buffers have grown to their final size
    }

    [Fact]
    public void SecretsAreNotLogged()
    {
        using var server = new Server { OffersKcp = true };
        var credentials = new Credentials[]
        {
            new FakeOpenIdCredentials("SECRET"),
            new CodeCredentials("SECRET", "SECRET"),
            new AccessTokenCredentials("SECRET", "SECRET"),
            new PassportCredentials("SECRET", "SECRET"),
            new CustomizedCredentials("SECRET"u8.ToArray()),
        };
        foreach (Credentials loginCredentials in credentials)
        {
            using var connection = new TestConnection(UseKcp, loginCredentials, server);
            connection.ExpectEvents("in");
            // The reconnect makes the client log a second login, so the log is also checked for
            // what resuming a session writes.
            SkipReconnectDelay(connection);
            connection.Player.Close();
            connection.ExpectEvents("in", "lost", "resumed");
            string log = string.Join('\n', connection.LogLines);
            // This line must be present; otherwise an empty log would pass the checks below.
            Assert.Contains("relay logging in", log);
            Assert.DoesNotContain("SECRET", log);
            Assert.DoesNotContain("ticket-", log);
            Assert.DoesNotContain(connection.Player.ConnectionId.ToString(), log);
        }
        // The code has 6 * 400 = 2400 characters. Even the message that rejects it must mask the
        // value.
        string tooLong = string.Concat(Enumerable.Repeat("SECRET", 400));
        Assert.Equal("code *** too long.", new CodeCredentials(tooLong, "").GetValidationError());
        // Only the absence of both codes is an error, as the next line shows with just the second
        // one set.
        Assert.Equal("code or anonymous_code not set, auth_type: 2.", new CodeCredentials("", "").GetValidationError());
        Assert.Null(new CodeCredentials("", "x").GetValidationError());
    }
}
