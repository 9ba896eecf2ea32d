/*
 * Describes the answers about zones, servers and roles as plain data without logic. Zones contain
 * servers, and servers contain tags. The lists, dictionaries and strings can be null at each of
 * these levels, so check them before use.
 */
namespace QMSDK;

public sealed class ZonesListResult : CallbackResult
{
    public List<QMZoneModel>? zoneList;
}

public sealed class RolesListResult : CallbackResult
{
    public List<QMRoleModel>? roleList;
}

public sealed class ServersAndRolesResult : CallbackResult
{
    public QMServerAndRoleModel? serverAndRole;
}

/// <summary>The connection time of one server. The last answer to a request has <see cref="finish"/> set.</summary>
public sealed class PingServersResult : CallbackResult
{
    public QMServerModel? server;
    /// <summary>
    /// False unless set, so a reader that waits for the last answer goes on waiting until one sets
    /// it.
    /// </summary>
    public bool finish;
}

public sealed class QMServerAndRoleModel
{
    public List<QMZoneModel>? zones;
    /// <summary>
    /// Roles stand beside the zones, not inside them; a role refers to its server by realServerId
    /// and serverName.
    /// </summary>
    public List<QMRoleModel>? roles;
}

public sealed class QMZoneModel
{
    public string? zoneName;
    public int zoneId;
    public string? channelId;
    public string? extraInfo;
    public Dictionary<string, string>? extraKV;
    public List<QMServerModel>? servers;
}

public sealed class QMServerModel
{
    public int serverId;
    public string? serverName;
    public int serverType;
    public string? serverEntry;
    public int opStatus;
    public int realServerId;
    public bool isMerged;
    public int onlineLoad;
    public string? extraInfo;
    public List<QMServerTagModel>? tags;
    /// <summary>
    /// An int ends at 2,147,483,647: a present-day Unix time fits in seconds, but not in
    /// milliseconds.
    /// </summary>
    public int openTimestamp;
    public Dictionary<string, string>? extraKV;
    public string? pingAddr;

    /// <summary>The time to connect in milliseconds.</summary>
    public int time;
}

public sealed class QMServerTagModel
{
    public string? tagName;
    public int tagValue;
}

public sealed class QMRoleModel
{
    public string? roleId;
    public string? roleName;
    public string? roleLevel;
    public int realServerId;
    public string? serverName;
    public long loginTime;
    public string? avatarUrl;
    public string? job;
    public string? extra;
}
