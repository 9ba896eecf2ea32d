using Engine;
using QMSDK;

namespace QSDK;

public delegate void FetchZonesListDelegate(Result result, List<ZoneInfo>? zones);

public delegate void FetchRolesListDelegate(Result result, List<RoleInfo>? roles);

public delegate void FetchZonesAndRolesListDelegate(Result result, List<ZoneInfo>? zones, List<RoleInfo>? roles);

public delegate void PingServerListDelegate(Result result, ServerInfo? serverInfo, bool isFinished);

[ScriptApi(WithoutMembers = true)]
public interface IRoleService : IService
{
    void FetchZonesList(string gameVersion, FetchZonesListDelegate? callback, double timeout, string? extraInfo);
    void FetchRolesList(FetchRolesListDelegate? callback, double timeout);
    void FetchZonesAndRolesList(string gameVersion, FetchZonesAndRolesListDelegate? callback, double timeout, string? extraInfo);
    void PingServerList(List<ServerInfo> servers, PingServerListDelegate? callback, double timeout);
}

/// <summary>Provides access to zones, servers and roles. Scripts call <c>Role.get_Service()</c>.</summary>
[ScriptApi]
public static class Role
{
    public static IRoleService? Service => ServiceProvider.Instance.GetService(ServiceType.Role, "") as IRoleService;
}

/// <summary>
/// Provides the zones of the game with their servers, the player's roles, and the connection times of servers. All methods except
/// <see cref="PingServerList"/> require a login. Timeouts are in seconds.
/// </summary>
[ScriptApi]
public sealed class RoleService : IRoleService
{
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    public void FetchZonesList(
        string gameVersion,
        FetchZonesListDelegate? fetchZonesListCallback,
        double timeout = double.NaN,
        string? extraInfo = ""
    )
    {
        if (GetToken(ErrorCode.AccountAccessTokenInvalid, error => fetchZonesListCallback?.Invoke(error, null)) is { } token)
            qsdk.SdkGetZonesList(
                token,
                gameVersion,
                ret =>
                    InnerTools.SafeInvoke(() =>
                        fetchZonesListCallback?.Invoke(ret.ConvertToPlainResult(), ConvertZones(ret.zoneList))
                    ),
                timeout,
                extraInfo
            );
    }

    public void FetchRolesList(FetchRolesListDelegate? fetchRolesListCallback, double timeout = double.NaN)
    {
        if (GetToken(ErrorCode.AccountAccessTokenInvalid, error => fetchRolesListCallback?.Invoke(error, null)) is { } token)
            qsdk.SdkGetRolesList(
                token,
                ret =>
                    InnerTools.SafeInvoke(() =>
                        fetchRolesListCallback?.Invoke(ret.ConvertToPlainResult(), ConvertRoles(ret.roleList))
                    ),
                timeout
            );
    }

    public void FetchZonesAndRolesList(
        string gameVersion,
        FetchZonesAndRolesListDelegate? fetchZonesAndRolesListCallback,
        double timeout = double.NaN,
        string? extraInfo = ""
    )
    {
        if (GetToken(ErrorCode.RoleUnknownError, error => fetchZonesAndRolesListCallback?.Invoke(error, null, null)) is { } token)
            qsdk.SdkGetServersAndRolesList(
                token,
                gameVersion,
                ret =>
                    InnerTools.SafeInvoke(() =>
                        fetchZonesAndRolesListCallback?.Invoke(
                            ret.ConvertToPlainResult(),
                            ConvertZones(ret.serverAndRole?.zones),
                            ConvertRoles(ret.serverAndRole?.roles)
                        )
                    ),
                timeout,
                extraInfo
            );
    }

    /// <summary>
    /// Calls the callback with each server and its connection time in milliseconds. The last call reports that the measurement is
    /// finished.
    /// </summary>
    public void PingServerList(
        List<ServerInfo>? servers,
        PingServerListDelegate? pingServerListCallback,
        double timeout = double.NaN
    ) =>
        qsdk.SdkPingServerList(
            [.. (servers ?? []).Select(server => server.ToModel())],
            ret =>
                InnerTools.SafeInvoke(() =>
                    pingServerListCallback?.Invoke(
                        ret.ConvertToPlainResult(),
                        ret.server is { } server ? new ServerInfo(server) : null,
                        ret.finish
                    )
                ),
            timeout
        );

    /// <summary>
    /// Returns the token of the current login. If no user is logged in, passes an error to <paramref name="onError"/> and returns
    /// null.
    /// </summary>
    static string? GetToken(int code, Action<Result> onError)
    {
        const string MissingTokenMessage = "AccessToken is null or empty in RoleService";
        if (Account.Service?.GetLoginRecord().Token is { Length: > 0 } token)
            return token;
        GLog.LogError(MissingTokenMessage);
        InnerTools.SafeInvoke(() => onError(new(code, MissingTokenMessage, "")));
        return null;
    }

    // Lists that were edited by hand may contain null entries, which are skipped.
    static List<ZoneInfo> ConvertZones(List<QMZoneModel>? zones) =>
        [.. (zones ?? []).OfType<QMZoneModel>().Select(zone => new ZoneInfo(zone))];

    static List<RoleInfo> ConvertRoles(List<QMRoleModel>? roles) =>
        [.. (roles ?? []).OfType<QMRoleModel>().Select(role => new RoleInfo(role))];
}
