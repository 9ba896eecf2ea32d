using Engine;
using QMSDK;

namespace QSDK;

/// <summary>A game server.</summary>
[ScriptApi]
public sealed class ServerInfo
{
    public int ServerId;
    public string? ServerName;
    public ServerType ServerType;

    /// <summary>The address to which the game connects, as host and port.</summary>
    public string? ServerEntry;
    public int RealServerId;
    public bool IsMerged;
    public ServerStatus ServerStatus;
    public ServerOnlineLoad OnlineLoad;
    public string? ExtraInfo;
    public List<ServerTag> Tags = [];
    public int OpenTimestamp;
    public Dictionary<string, string>? ExtraKV;
    public string? PingAddr;

    /// <summary>The connection time in milliseconds, as measured by <see cref="RoleService.PingServerList"/>.</summary>
    public int Time;

    public ServerInfo() { }

    internal ServerInfo(QMServerModel server)
    {
        (ServerId, ServerName, ServerEntry) = (server.serverId, server.serverName, server.serverEntry);
        (RealServerId, IsMerged, ExtraInfo) = (server.realServerId, server.isMerged, server.extraInfo);
        (OpenTimestamp, ExtraKV) = (server.openTimestamp, server.extraKV);
        (PingAddr, Time) = (server.pingAddr, server.time);
        ServerType = GetDefinedValue((ServerType)server.serverType, ServerType.None);
        ServerStatus = GetDefinedValue((ServerStatus)server.opStatus, ServerStatus.None);
        OnlineLoad = GetDefinedValue((ServerOnlineLoad)server.onlineLoad, ServerOnlineLoad.Auto);
        Tags =
        [
            .. (server.tags ?? [])
                .OfType<QMServerTagModel>()
                .Select(tag => new ServerTag { TagName = tag.tagName, TagValue = tag.tagValue }),
        ];
    }

    internal QMServerModel ToModel() =>
        new()
        {
            serverId = ServerId,
            serverName = ServerName,
            serverType = (int)ServerType,
            serverEntry = ServerEntry,
            opStatus = (int)ServerStatus,
            realServerId = RealServerId,
            isMerged = IsMerged,
            onlineLoad = (int)OnlineLoad,
            extraInfo = ExtraInfo,
            tags = [.. (Tags ?? []).Select(tag => new QMServerTagModel { tagName = tag.TagName, tagValue = tag.TagValue })],
            openTimestamp = OpenTimestamp,
            extraKV = ExtraKV,
            pingAddr = PingAddr,
            time = Time,
        };

    static T GetDefinedValue<T>(T value, T defaultValue)
        where T : struct, Enum => Enum.IsDefined(value) ? value : defaultValue;
}

[ScriptApi]
public sealed class ServerTag
{
    public string? TagName;
    public int TagValue;
}

public enum ServerType
{
    None,
    Formal,
    Experience,
    Audit,
    Test,
}

public enum ServerStatus
{
    None,
    Online,
    InMaintenance,
    Offline,
}

public enum ServerOnlineLoad
{
    Idle = 1,
    Busy = 2,
    Full = 3,
    Auto = 9,
}
