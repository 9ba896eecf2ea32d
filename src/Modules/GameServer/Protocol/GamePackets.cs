using Modules.GameServer.Tars;

namespace Modules.GameServer.Protocol;

/// <summary>The types of game packets. The numbers are part of the protocol.</summary>
enum GamePacketId
{
    EntityMsgToServer = 100,
    EntityMsgToClient = 101,
    EntityMsgResponseToServer = 102,
    EntityMsgResponseToClient = 103,
    S2CFieldMsg = 104,
    S2CBatchFieldMsg = 105,
    S2CCreateEntity = 106,
    S2CDestroyEntity = 107,
    S2CBroadcastMsg = 108,
    S2CSyncServerInfo = 109,
    S2CUpdateServiceInfo = 110,
}

/// <summary>The sender or the receiver of an entity message.</summary>
readonly record struct EntityPeer(uint Kind, ulong Id);

/// <summary>Writes the game packets that scripts send.</summary>
sealed class GamePackets
{
    readonly TarsWriter message = new();
    readonly TarsWriter packet = new();

    public ReadOnlySpan<byte> EntityMsg(
        ulong id,
        EntityPeer source,
        EntityPeer target,
        ulong methodId,
        ReadOnlySpan<byte> methodName,
        ReadOnlySpan<byte> body,
        ReadOnlySpan<byte> extra
    )
    {
        message.Reset();
        message.WriteInteger(0, (long)id);
        WritePeer(1, source);
        WritePeer(2, target);
        message.BeginStruct(3); // MethodInfo
        message.WriteText(0, methodName);
        message.WriteInteger(1, (long)methodId);
        message.EndStruct();
        message.WriteInteger(4, 0);
        message.WriteBytes(5, body);
        if (!extra.IsEmpty)
            message.WriteBytes(6, extra);
        return CreatePacket(GamePacketId.EntityMsgToServer);
    }

    public ReadOnlySpan<byte> EntityMsgResponse(ulong requestId, ReadOnlySpan<byte> body)
    {
        message.Reset();
        message.WriteInteger(0, (long)requestId);
        if (!body.IsEmpty)
            message.WriteBytes(1, body);
        return CreatePacket(GamePacketId.EntityMsgResponseToServer);
    }

    void WritePeer(int tag, EntityPeer peer)
    {
        message.BeginStruct(tag);
        message.WriteInteger(0, (int)peer.Kind);
        message.WriteInteger(1, (long)peer.Id);
        message.EndStruct();
    }

    ReadOnlySpan<byte> CreatePacket(GamePacketId id)
    {
        packet.Reset();
        packet.WriteInteger(0, (int)id);
        packet.WriteBytes(1, message.WrittenData);
        return packet.WrittenData;
    }
}
