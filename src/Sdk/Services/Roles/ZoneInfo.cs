using Engine;
using QMSDK;

namespace QSDK;

/// <summary>A zone of the game with its servers.</summary>
[ScriptApi]
public sealed class ZoneInfo
{
    public string? ZoneName;
    public int ZoneID;
    public string? ChannelID;
    public string? ExtraInfo;
    public Dictionary<string, string>? ExtraKV;
    public List<ServerInfo> Servers = [];

    public ZoneInfo() { }

    internal ZoneInfo(QMZoneModel zone)
    {
        (ZoneName, ZoneID, ChannelID) = (zone.zoneName, zone.zoneId, zone.channelId);
        (ExtraInfo, ExtraKV) = (zone.extraInfo, zone.extraKV);
        Servers = [.. (zone.servers ?? []).OfType<QMServerModel>().Select(server => new ServerInfo(server))];
    }
}

/// <summary>A role that the player has on a server.</summary>
[ScriptApi]
public sealed class RoleInfo
{
    public string? RoleId;
    public string? RoleName;
    public string? RoleLevel;
    public int RealServerId;
    public string? ServerName;
    public long LoginTime;
    public string? AvatarUrl;
    public string? Job;
    public string? ExtraInfo;

    public RoleInfo() { }

    internal RoleInfo(QMRoleModel role)
    {
        (RoleId, RoleName, RoleLevel) = (role.roleId, role.roleName, role.roleLevel);
        (RealServerId, ServerName, LoginTime) = (role.realServerId, role.serverName, role.loginTime);
        (AvatarUrl, Job, ExtraInfo) = (role.avatarUrl, role.job, role.extra);
    }
}
