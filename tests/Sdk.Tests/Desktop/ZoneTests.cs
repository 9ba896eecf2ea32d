/*
 * Tests how RoleService delivers zones, roles and ping times on the desktop. The zone tests log in
 * as a guest, fetch through callbacks while frames run, and end with LogOutAndWait, so that no
 * login is left over. One of them first writes a servers.json beside the profile, which the
 * service then reads. The test of the key file uses ServerFile directly, and the ping test needs
 * no login, just local ports.
 */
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
    public void ZonesRequireLogin()
    {
        var service = (AccountQuorvaneService)QSDK.Account.Service!;
        LogOutAndWait(service);
        // The error is checked right after each call without running a frame, so the rejection
        // must reach the callback before the method returns. If zones came back, the variable
        // would be null and the check would fail.
        Result? rejection = null;
        roles.FetchZonesList("1", (result, zones) => rejection = zones is null ? result : null);
        Assert.Equal(ErrorCode.AccountAccessTokenInvalid, rejection?.Error);
        // The same missing login gives a different error code here than in FetchZonesList.
        roles.FetchZonesAndRolesList("1", (result, zones, _) => rejection = zones is null ? result : null);
        Assert.Equal(ErrorCode.RoleUnknownError, rejection?.Error);
        // Two rejected calls have logged two problems, and each TakeProblem takes one of them.
        TakeProblem();
        TakeProblem();

        service.LoginWithoutUI(AccountType.Guest);
        RunFramesUntil(() => service.HasLogined);
        var zones = WaitForResult<List<ZoneInfo>?>(complete =>
            roles.FetchZonesAndRolesList("1", (_, zones, _) => complete(zones), timeout: 5, extraInfo: "x")
        );
        // This test writes no servers.json, so these are the values that the service supplies by
        // itself.
        ServerInfo server = Assert.Single(Assert.Single(zones!).Servers);
        Assert.Equal(
            (ServerType.Formal, ServerStatus.Online, "127.0.0.1:7000"),
            (server.ServerType, server.ServerStatus, server.ServerEntry)
        );
        LogOutAndWait(service);
    }

    /// <summary>
    /// Only the owner may read the file with the token key, because anybody could log in as any player with this key.
    /// </summary>
    [Fact]
    public void TokenKeyFileIsReadableOnlyByOwner()
    {
        using var directory = new TempDirectory();
        string path = directory["server/list.json"];
        // The test writes no key, so a key that isn't empty was made by ServerFile, which also has
        // to store it for the next check.
        Assert.NotEmpty(new ServerFile(path).TokenKey);
        // The modes are compared as a whole, so one more bit, such as reading by the group, fails
        // the test.
        Assert.Equal(UnixFileMode.UserRead | UnixFileMode.UserWrite, new FileInfo(path).UnixFileMode);
    }

    [Fact]
    public void HandwrittenServerFileIsRead()
    {
        // The file has the mistakes of handwriting. Null entries are skipped, and values of
        // another type are converted: the zone ID "7" becomes 7, isMerged 1 becomes true,
        // serverType 2.0 becomes Experience, roleLevel 30 becomes "30", and the object in
        // extraInfo becomes its JSON text.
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
        RunFramesUntil(() => service.HasLogined);
        var (zones, roleList) = WaitForResult<(List<ZoneInfo>?, List<RoleInfo>?)>(complete =>
            roles.FetchZonesAndRolesList("1", (_, zones, roles) => complete((zones, roles)))
        );
        Assert.Contains("yesterday", TakeProblem());
        ZoneInfo zone = Assert.Single(zones!);
        Assert.Equal((7, "new"), (zone.ZoneID, Assert.Single(Assert.Single(zone.Servers).Tags).TagName));
        // Of the roles, the one of user 1 and the one with the unreadable login time are left out.
        // The role with level 30, which names no user, remains.
        Assert.Equal("30", Assert.Single(roleList!).RoleLevel);
        ServerInfo server = zone.Servers[0];
        Assert.Equal(
            (true, ServerType.Experience, """{"a":true}""", "true"),
            (server.IsMerged, server.ServerType, server.ExtraInfo, server.ExtraKV!["b"])
        );
        LogOutAndWait(service);
    }

    /// <summary>
    /// A logout counts as finished when the login record has no user ID any more.
    /// </summary>
    static void LogOutAndWait(AccountQuorvaneService service)
    {
        service.Logout();
        RunFramesUntil(() => service.GetLoginRecord().UserID is null);
    }

    [Fact]
    public void PingReportsTimeOrErrorOfEachServer()
    {
        // Port 0 lets the system choose a free port. The system completes connections to a
        // listening socket by itself, so the test needn't accept them.
        using var listener = new TcpListener(IPAddress.Loopback, 0);
        listener.Start();
        using var closedPort = new ClosedPort();
        // Server 2 can be reached. The others fail in different ways: a closed port, an address
        // without a port, and a host name of 300 characters, which is longer than DNS permits.
        List<ServerInfo> servers =
        [
            new() { ServerId = 1, PingAddr = $"{closedPort.Address}" },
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
        RunFramesUntil(() => first.Count == servers.Count && second.Count > 0);

        // The flag marks the last result to arrive, not the last server in the list. The order of
        // arrival isn't fixed, so the IDs are sorted before they are compared.
        Assert.Equal([false, false, false, true], first.Select(ping => ping.Finished));
        Assert.Equal([1, 2, 3, 4], first.Select(ping => ping.Id).Order());
        // A failed server must also report a time of 50000 or more, so that it can't pass for a
        // fast one.
        foreach (var (id, error, time, _) in first)
            Assert.Equal(id == 2 ? (0, true) : (ErrorCode.RoleNetWorkError, false), (error, time < 50000));
        Assert.Equal((2, 0, true), (second[0].Id, second[0].Error, second[0].Finished));
        // Without a list, the callback still runs with no server and the flag set, so a caller
        // that waits for the last result isn't left waiting.
        Assert.True(
            WaitForResult<bool>(complete => roles.PingServerList(null, (_, server, last) => complete(server is null && last)))
        );
    }
}
