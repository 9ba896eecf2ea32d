using System.Net;
using System.Net.Sockets;
using QSDK;
using Sdk.Desktop;
using Tests;

namespace SdkTests.Desktop;

public sealed class ZoneTests : PlatformTest
{
    readonly RoleService roles;

    public ZoneTests() => roles = new();

    [Fact]
    public void OnlyAPlayerWhoIsLoggedInSeesTheZones()
    {
        var service = (AccountQuorvaneService)QSDK.Account.Service!;
        FramesUntilLoggedOut(service);
        Result? refused = null;
        roles.FetchZonesList("1", (result, zones) => refused = zones is null ? result : null);
        Assert.Equal(ErrorCode.AccountAccessTokenInvalid, refused?.Error);
        roles.FetchZonesAndRolesList("1", (result, zones, _) => refused = zones is null ? result : null);
        Assert.Equal(ErrorCode.RoleUnknownError, refused?.Error);
        TakeProblem();
        TakeProblem();

        service.LoginWithoutUI(AccountType.Guest);
        FramesUntil(() => service.HasLogined);
        var zones = Ask<List<ZoneInfo>?>(answer =>
            roles.FetchZonesAndRolesList("1", (_, zones, _) => answer(zones), timeout: 5, extraInfo: "x")
        );
        ServerInfo server = Assert.Single(Assert.Single(zones!).Servers);
        Assert.Equal(
            (ServerType.Formal, ServerStatus.Online, "127.0.0.1:7000"),
            (server.ServerType, server.ServerStatus, server.ServerEntry)
        );
        FramesUntilLoggedOut(service);
    }

    /// <summary>With this key, anybody could log in as any player.</summary>
    [Fact]
    public void OnlyTheOwnerReadsTheKeyOfTheTokens()
    {
        using var folder = new TempFolder();
        string path = folder["server/list.json"];
        Assert.NotEmpty(new ServerFile(path).TokenKey);
        Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, new FileInfo(path).UnixFileMode);
    }

    [Fact]
    public void TheFileMayBeWrittenByHand()
    {
        File.WriteAllText(
            Path.Combine(Path.GetDirectoryName(ProfilePath)!, "servers.json"),
            """
            {
                "tokenKey": "AAAA",
                "zones": [null, {"zoneId": "7", "servers": [
                    null,
                    {"tags": [null, {"tagName": "new"}], "isMerged": 1, "onlineLoad": null, "serverType": 2.0, "serverId": "",
                     "openTimestamp": 1735689600000, "extraInfo": {"a": true}, "extraKV": {"b": true}}
                ]}],
                "roles": [null, {"roleLevel": 30}, {"userId": "1", "roleLevel": 99}, {"loginTime": "yesterday"}]
            }
            """
        );
        var service = (AccountQuorvaneService)QSDK.Account.Service!;
        service.LoginWithoutUI(AccountType.Guest);
        FramesUntil(() => service.HasLogined);
        var (zones, roleList) = Ask<(List<ZoneInfo>?, List<RoleInfo>?)>(answer =>
            roles.FetchZonesAndRolesList("1", (_, zones, roles) => answer((zones, roles)))
        );
        Assert.Contains("yesterday", TakeProblem());
        ZoneInfo zone = Assert.Single(zones!);
        Assert.Equal((7, "new"), (zone.ZoneID, Assert.Single(Assert.Single(zone.Servers).Tags).TagName));
        Assert.Equal("30", Assert.Single(roleList!).RoleLevel);
        ServerInfo server = zone.Servers[0];
        Assert.Equal(
            (true, ServerType.Experience, """{"a":true}""", "true"),
            (server.IsMerged, server.ServerType, server.ExtraInfo, server.ExtraKV!["b"])
        );
        FramesUntilLoggedOut(service);
    }

    static void FramesUntilLoggedOut(AccountQuorvaneService service)
    {
        service.Logout();
        FramesUntil(() => service.GetLoginRecord().UserID is null);
    }

    [Fact]
    public void EveryServerIsTimedAndADeadOneIsNotTheNearest()
    {
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var closed = new ClosedPort();
        List<ServerInfo> servers =
        [
            new() { ServerId = 1, PingAddr = $"{closed.Address}" },
            new() { ServerId = 2, PingAddr = $"{listener.LocalEndpoint}" },
            new() { ServerId = 3, PingAddr = "nowhere" },
            new() { ServerId = 4, PingAddr = new string('x', 300) + ":80" },
        ];
        // Each of two simultaneous calls receives the results of its own servers.
        var first = new List<(int Id, int Error, int Time, bool Finished)>();
        var second = new List<(int Id, int Error, int Time, bool Finished)>();
        roles.PingServerList(
            servers,
            (result, server, last) => first.Add((server!.ServerId, result.Error, server.Time, last)),
            50
        );
        roles.PingServerList(
            [servers[1]],
            (result, server, last) => second.Add((server!.ServerId, result.Error, server.Time, last)),
            0 // as good as none
        );
        FramesUntil(() => first.Count == servers.Count && second.Count > 0);

        Assert.Equal([false, false, false, true], first.Select(ping => ping.Finished));
        Assert.Equal([1, 2, 3, 4], first.Select(ping => ping.Id).Order());
        foreach (var (id, error, time, _) in first)
            Assert.Equal(id == 2 ? (0, true) : (ErrorCode.RoleNetWorkError, false), (error, time < 50000));
        Assert.Equal((2, 0, true), (second[0].Id, second[0].Error, second[0].Finished));
        Assert.True(Ask<bool>(answer => roles.PingServerList(null, (_, server, last) => answer(server is null && last))));
    }
}
