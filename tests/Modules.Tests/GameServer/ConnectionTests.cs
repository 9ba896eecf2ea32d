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

    static void WithKcp(ZKClientOptions options) => options.UseKcp = true;

    /// <summary>Skips the seconds between two connection attempts.</summary>
    static void Hurry(Play play) =>
        play.OnEvent = what =>
        {
            if (what == "lost")
                play.Time.Skip(3);
        };

    [Fact]
    public void LogsInAndKeepsInTouch()
    {
        using var server = new Server { LogIdPrefix = new('x', 60) };
        using var play = new Play(options => options.GameServerId = 77, new CodeCredentials("code-1", "anonymous"), server);
        play.Expect("in");
        play.Until(() => play.Player.Received.Count == 2);
        Assert.Equal([0x1004, 0x100E], play.Player.Received.Select(message => message.Id));
        TarsFields login = play.Player.Received[0].Fields;
        Assert.Equal((7, 77), (login.Number(0), login.Number(5)));
        Assert.Equal("code-1", TarsFields.Parse(login.Blob(1)).Text(0));
        Assert.Equal((server.LogIdPrefix + play.Player.UserId)[..63], play.Player.Received[1].Fields.Text(5));

        play.Time.Skip(5);
        play.ExpectLine("IN ZK_SC_MSG_HEARTBEAT");
        play.Time.Skip(5);
        Assert.True(play.Until(() => play.Player.Received.Count(message => message.Id == 0x1002) == 2));
        Assert.InRange(play.Player.Received[^1].Fields.Number(2), 1, 5000); // duration of the first heartbeat

        play.Context.Stop();
        Assert.True(play.Until(() => play.Player.IsOver));
        Assert.Equal(0x1008, play.Player.Received[^1].Id);
    }

    [Fact]
    public void ARefusedLoginSaysWhy()
    {
        using var server = new Server { Refusal = 3 };
        using var play = new Play(server: server);
        play.Expect("login failed 3 Auth failed");
    }

    [Theory]
    [MemberData(nameof(Stages))]
    public void AFirstLoginFailsWithItsConnection(Stage stage)
    {
        using var server = new Server { ClosesAt = stage, OffersKcp = true };
        using var play = new Play(WithKcp, server: server);
        Assert.True(play.Until(() => play.Events.Count > 0));
        play.Until(() => false, seconds: 0.05);
        Assert.StartsWith("login failed -", Assert.Single(play.Events));
        Assert.Equal(ZKClientState.Stopped, play.Context.State);
    }

    /// <summary>A server that accepts connections but does not respond must not make the player wait forever.</summary>
    [Theory]
    [MemberData(nameof(Stages))]
    public void AFirstLoginFailsWhenTheServerFallsSilent(Stage stage)
    {
        using var server = new Server { SilentFrom = stage, OffersKcp = true };
        using var play = new Play(WithKcp, server: server);
        Assert.True(play.Until(() => server.Players is [{ IsSilent: true }]));
        play.Until(() => false, seconds: 0.1);
        Assert.Empty(play.Events);
        play.Time.Skip(4);
        play.Expect("login failed -10 Connection timeout");
    }

    /// <summary>A timeout of 0 seconds still includes the current second.</summary>
    [Fact]
    public void TheShortestPatienceIsEnoughForAServerThatAnswers()
    {
        using var play = new Play(options => options.ConnectTimeout = 0);
        play.Time.Skip(0.9);
        play.Expect("in");
    }

    /// <summary>A proxy can keep the connection alive although the server hangs.</summary>
    [Fact]
    public void HeartbeatsDoNotProlongALogin()
    {
        using var server = new Server { SilentFrom = Stage.LoginReceived };
        using var play = new Play(server: server);
        Assert.True(play.Until(() => server.Players is [{ IsSilent: true }]));
        for (int second = 0; second < 5 && play.Events.Count == 0; second++)
        {
            play.Time.Skip(1);
            play.Player.Send(0x1003, new TarsFields { [1] = 0 });
            play.Until(() => false, seconds: 0.01);
        }
        Assert.Equal(["login failed -10 Connection timeout"], play.Events);
    }

    [Theory]
    [MemberData(nameof(Stages))]
    [InlineData(Stage.LoggedIn)]
    public void ALostSessionIsResumedWhereverTheNextAttemptBreaks(Stage stage)
    {
        using var server = new Server { OffersKcp = true };
        using var play = new Play(WithKcp, server: server);
        play.Expect("in");
        long userId = play.Player.UserId;
        Hurry(play);
        server.ClosesAt = stage;
        play.Player.Close();
        Assert.True(play.Until(() => play.Events.Count(what => what == "lost") == 2));
        server.ClosesAt = null;
        Assert.True(play.Until(() => play.Events[^1] == "resumed"));
        Assert.Equal(userId, play.Player.UserId);
        play.Context.Send(0, 0, "still here"u8);
        Assert.True(play.Until(() => play.Player.Received[^1].Id == 0x1000));
    }

    [Fact]
    public void AResumeIsGivenUpAfterItsAttempts()
    {
        using var play = new Play();
        play.Expect("in");
        Hurry(play);
        play.Server.ClosesAt = Stage.Accepted;
        play.Player.Close();
        play.Expect("in", "lost", "lost", "lost", "resume failed -18 Relay login failure");
    }

    [Fact]
    public void ASessionThatTheServerForgotCannotBeResumed()
    {
        using var server = new Server();
        using var play = new Play(server: server);
        play.Expect("in");
        Hurry(play);
        server.Refusal = 8;
        play.Player.Close();
        play.Expect("in", "lost", "resume failed 8 Invalid session");
    }

    [Fact]
    public void ASilentServerIsLeftAfterTwoHeartbeats()
    {
        using var play = new Play();
        play.Expect("in");
        play.Server.SilentFrom = Stage.Accepted;
        for (int second = 0; second < 14; second++)
        {
            Assert.True(second > 8 || play.Events.Count == 1);
            play.Time.Skip(1);
            play.Until(() => false, seconds: 0.01);
        }
        Assert.Equal(["in", "lost"], play.Events.Take(2));
    }

    /// <summary>After a long pause of the client, for example while it loads, the connection is still intact.</summary>
    [Fact]
    public void APauseOfTheClientIsNoSilenceOfTheServer()
    {
        using var play = new Play();
        play.Expect("in");
        play.Time.Skip(60);
        play.ExpectLine("IN ZK_SC_MSG_HEARTBEAT");
        play.Time.Skip(2);
        play.Until(() => false, seconds: 0.2);
        Assert.Equal(["in"], play.Events);
    }

    [Fact]
    public void TheQueueLetsNothingThroughUntilItsEnd()
    {
        using var server = new Server { QueuePosition = 5 };
        using var play = new Play(server: server);
        play.Expect("in");
        play.Player.SendPacket(107, new() { [0] = 1 });
        play.Player.Send(0x100B, new TarsFields { [0] = 3, [1] = 42 });
        play.Expect("in", "queue 3 42");
        Assert.Empty(play.Packets);
        Assert.Equal(ZKClientError.Queued, play.Context.Send(0, 0, "x"u8));
        play.Time.Skip(10);
        Assert.True(play.Until(() => play.Player.Received.Any(message => message.Id == 0x100A)));
        Assert.Equal(3, play.Player.Received.Last(message => message.Id == 0x100A).Fields.Number(2));

        play.Player.Send(
            0x100B,
            new TarsFields
            {
                [0] = 2,
                [1] = 0,
                [2] = true,
            }
        );
        play.Expect("in", "queue 3 42", "queue 0 0");
        Assert.Equal(ZKClientError.Ok, play.Context.Send(0, 0, "x"u8));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void DeadHostsBeforeALivingOneDoNotMatter(int connectStrategy)
    {
        var strategy = (ConnectStrategy)connectStrategy;
        using var closed = new ClosedPort();
        ushort deadPort = (ushort)closed.Address.Port;
        using var play = new Play(options =>
        {
            options.ConnectStrategy = strategy;
            options.Hosts = [new("127.0.0.1", deadPort, 0), new("no such host", 80, 0), .. options.Hosts];
        });
        play.Expect("in");

        using var hopeless = new Play(options =>
        {
            options.ConnectStrategy = strategy;
            options.Hosts = [new("0.0.0.0", 80, 0), new("127.0.0.1", deadPort, 0)];
        });
        hopeless.Expect("login failed -6 Connection failure");
    }

    [Fact]
    public void HostListsAreRead()
    {
        using var play = new Play();
        var log = new ConnectionLog(play);
        Assert.Equal(
            [new("10.0.0.1", 7000, 7001), new("10.0.0.2", 7000, 0), new("::1", 7000, 7001)],
            ServerHost.ParseList("10.0.0.1:7000:7001;;10.0.0.2:7000;host;:7000;host:;host:x:7000;host:70000;::1:7000:7001", log)
        );
        Assert.Equal(5, play.Lines.Count(line => line.Contains("ZKClientSocketResolve parse adder failed, adder:")));
        Assert.Equal(10, ServerHost.ParseList(string.Concat(Enumerable.Repeat("a:1;", 11)), log).Count);
    }

    [Theory]
    [InlineData(0, "in")]
    [InlineData(9, "login failed 9 Kick timeout")]
    public void AProxyBeforeTheServerIsAskedFirst(byte answer, string expected)
    {
        using var server = new Server { ProxyAnswer = answer };
        using var play = new Play(options => options.ProxyAppId = "game-7", server: server);
        play.Expect(expected);
        Assert.Equal("game-7", play.Player.ProxyAppId);
    }

    [Fact]
    public void OnlyTheServerWithThePinnedKeyIsTrusted()
    {
        using var server = new Server();
        using var trusted = new Play(options => options.ServerPublicKey = server.PublicKey, server: server);
        trusted.Expect("in");
        // A server without this key cannot bypass the check by sending unencrypted messages.
        trusted.Player.SendFrame(0xA0, new byte[60]);
        trusted.Expect("in", "closed 0");
        using var deceived = new Play(options => options.ServerPublicKey = new byte[32], server: server);
        deceived.Expect("login failed -19 Crypto failure");
    }

    [Fact]
    public void ConnectionsWithDifferentSettingsDoNotDisturbEachOther()
    {
        using var server = new Server { OffersKcp = true };
        using var plain = new Play(options => options.UseCrypto = false, server: server);
        plain.Expect("in");
        using var secret = new Play(WithKcp, server: server);
        secret.Expect("in");
        for (int round = 0; round < 3; round++)
        {
            foreach (var (play, player) in new[] { (plain, server.Players[0]), (secret, server.Players[1]) })
            {
                play.Context.Send(0, 0, new byte[20000]);
                player.Send(0x1001, new byte[20000]);
                int received = player.Received.Count;
                Assert.True(play.Until(() => play.Packets.Count > round && player.Received[^1].Id == 0x1000));
            }
        }
        Assert.Equal((0xA0, 0xA3), (server.Players[0].LastMark, server.Players[1].LastMark));
        plain.Context.Stop();
        server.Players[1].Kick(7);
        secret.Expect("in", "closed 7");
        Assert.Equal(["in"], plain.Events);
    }

    /// <summary>
    /// Small messages that decompress to a lot of data must not block the frame. All of them arrive, even if the server then
    /// closes the connection.
    /// </summary>
    [Fact]
    public void AStepTakesOnlySoMuch()
    {
        using var play = new Play();
        play.Expect("in");
        // If the server closed the connection before it has read all data, the operating system would discard its own messages.
        play.Until(() => play.Player.Received.Count == 2);
        for (int i = 0; i < 5; i++)
            play.Player.Send(0x1001, new byte[2_000_000]);
        play.Player.Close();
        int most = 0;
        play.Until(() =>
        {
            int before = play.Packets.Count;
            play.Context.Run();
            most = Math.Max(most, play.Packets.Count - before);
            return play.Events.Count > 1;
        });
        Assert.Equal((5, 1, "lost"), (play.Packets.Count, most, play.Events[1]));
    }

    /// <summary>Such a server may still send heartbeats while the client's messages accumulate.</summary>
    [Fact]
    public void AServerThatTakesNothingIsLeft()
    {
        using var play = new Play();
        play.Expect("in");
        byte[] message = new byte[15_000_000];
        new Random(1).NextBytes(message);
        for (long sent = 0; sent <= 2 * Engine.Limits.UntakenMessages.Most; sent += message.Length)
            play.Context.Send(0, 0, message);
        play.Context.Run();
        Assert.Equal(["in", "lost"], play.Events);
    }

    /// <summary>Event handlers may stop the connection.</summary>
    [Theory]
    [InlineData("in")]
    [InlineData("lost")]
    [InlineData("resumed")]
    [InlineData("closed 1")]
    public void AnEventMayStopTheConnection(string when)
    {
        using var play = new Play();
        play.OnEvent = what =>
        {
            play.Time.Skip(3);
            if (what != when)
                return;
            play.Context.Run();
            play.Context.Stop();
        };
        play.Until(() => play.Events.Contains("in"));
        if (when is "lost" or "resumed")
            play.Player.Close();
        else if (!play.Player.IsOver)
            play.Player.Kick(1);
        Assert.True(play.Until(() => play.Events[^1] == when));
        int told = play.Events.Count;
        play.Until(() => false, seconds: 0.1);
        Assert.Equal((ZKClientState.Stopped, told), (play.Context.State, play.Events.Count));
    }

    /// <summary>Players notice garbage collections as stutter.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void MessagesLeaveNoGarbage(bool kcp)
    {
        using var server = new Server { OffersKcp = kcp };
        using var play = new Play(WithKcp, server: server);
        play.Expect("in");
        play.IsForgetful = true;
        byte[] packet = new byte[100];
        long garbage = long.MaxValue;
        for (int round = 0; round < 20; round++)
        {
            for (int i = 0; i < 100; i++)
                play.Player.Send(0x1001, packet);
            server.Step();
            long before = GC.GetAllocatedBytesForCurrentThread();
            for (int i = 0; i < 100; i++)
                play.Context.Send(1, 2, packet);
            play.Context.Run();
            garbage = Math.Min(garbage, GC.GetAllocatedBytesForCurrentThread() - before);
            play.Until(() => false, seconds: 0.02);
        }
        Assert.Equal(0, garbage); // after the buffers have grown to their final size
    }

    [Fact]
    public void NoSecretGetsIntoTheLog()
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
        foreach (Credentials each in credentials)
        {
            using var play = new Play(WithKcp, each, server);
            play.Expect("in");
            Hurry(play);
            play.Player.Close();
            play.Expect("in", "lost", "resumed");
            string log = string.Join('\n', play.Lines);
            Assert.Contains("relay logging in", log);
            Assert.DoesNotContain("SECRET", log);
            Assert.DoesNotContain("ticket-", log);
            Assert.DoesNotContain(play.Player.ConnectionId.ToString(), log);
        }
        string tooLong = string.Concat(Enumerable.Repeat("SECRET", 400));
        Assert.Equal("code *** too long.", new CodeCredentials(tooLong, "").FindFault());
        Assert.Equal("code or anonymous_code not set, auth_type: 2.", new CodeCredentials("", "").FindFault());
        Assert.Null(new CodeCredentials("", "x").FindFault());
    }
}
