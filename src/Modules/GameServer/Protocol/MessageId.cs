namespace Modules.GameServer.Protocol;

/// <summary>The type of a message, which the header of its frame contains. The numbers are part of the protocol.</summary>
enum MessageId : ushort
{
    GamePacketToServer = 0x1000,
    GamePacketToClient = 0x1001,
    HeartbeatReq = 0x1002,
    HeartbeatRsp = 0x1003,
    LoginReq = 0x1004,
    LoginRsp = 0x1005,
    RelayLoginReq = 0x1006,
    RelayLoginRsp = 0x1007,
    LogoutReq = 0x1008,
    QueueInfoReq = 0x100A,
    QueueInfoNotify = 0x100B,
    CloseNotify = 0x100D,
    ReportStatistics = 0x100E,
}
