using Interpreter.Binding;
using Interpreter.CApi;
using Modules.GameServer.Protocol;
using Modules.GameServer.Tars;

namespace Modules.GameServer;

// Passes the server's game packets to the handler. The data of the scripts in them is not changed. Invalid packets and
// packets of an unknown type are dropped.
sealed partial class ScriptHandler
{
    public void OnMessage(ReadOnlySpan<byte> packet)
    {
        if (handler is null)
            return;
        var reader = new TarsReader(packet);
        var id = (GamePacketId)reader.ReadInt32(0);
        var message = new TarsReader(reader.ReadBytes(1));
        if (reader.IsBroken)
            return;
        switch (id)
        {
            case GamePacketId.EntityMsgToClient:
                HandleEntityMsg(message);
                break;
            case GamePacketId.EntityMsgResponseToClient:
                HandleWithId("HandleServerEntityResponseMsg", message, optionalBody: true);
                break;
            case GamePacketId.S2CFieldMsg:
                HandleWithId("HandleServerFieldMsg", message);
                break;
            case GamePacketId.S2CBatchFieldMsg:
                HandleBody("HandleServerBatchFieldMsg", message, tag: 1);
                break;
            case GamePacketId.S2CCreateEntity:
                HandleCreateEntity(message);
                break;
            case GamePacketId.S2CDestroyEntity:
                ulong entity = (ulong)message.ReadInt64(0);
                if (!message.IsBroken)
                    Call("HandleServerDestoryEntity", entity);
                break;
            case GamePacketId.S2CBroadcastMsg:
                HandleBroadcast(message);
                break;
            case GamePacketId.S2CSyncServerInfo:
                HandleBody("HandleSyncServerInfo", message, tag: 0);
                break;
            case GamePacketId.S2CUpdateServiceInfo:
                HandleBody("HandleUpdateServiceInfo", message, tag: 0);
                break;
        }
    }

    void HandleBody(string method, TarsReader message, int tag)
    {
        ReadOnlySpan<byte> body = message.ReadBytes(tag);
        if (!message.IsBroken)
            Call(method, body);
    }

    void HandleWithId(string method, TarsReader message, bool optionalBody = false)
    {
        ulong id = (ulong)message.ReadInt64(0);
        ReadOnlySpan<byte> body = message.ReadBytes(1, optionalBody);
        if (!message.IsBroken)
            Call(method, id, body);
    }

    void HandleEntityMsg(TarsReader message)
    {
        ulong id = (ulong)message.ReadInt64(0);
        EntityPeer source = ReadPeer(ref message, 1);
        EntityPeer target = ReadPeer(ref message, 2);
        ReadOnlySpan<byte> method = ReadMethod(ref message, 3, out ulong methodId);
        ReadOnlySpan<byte> body = message.ReadBytes(5);
        ReadOnlySpan<byte> extra = message.ReadBytes(6, optional: true);
        if (!message.IsBroken && TryCreateString(method, out PyValue name))
            Call(
                "HandleServerEntityMsg",
                id,
                (ulong)source.Kind,
                source.Id,
                (ulong)target.Kind,
                target.Id,
                methodId,
                name,
                body,
                extra
            );
    }

    void HandleCreateEntity(TarsReader message)
    {
        ReadOnlySpan<byte> type = message.ReadText(0);
        ulong entity = (ulong)message.ReadInt64(1);
        ReadOnlySpan<byte> body = message.ReadBytes(2);
        if (!message.IsBroken && TryCreateString(type, out PyValue typeName))
            Call("HandleServerCreateEntity", typeName, entity, body);
    }

    void HandleBroadcast(TarsReader message)
    {
        ReadOnlySpan<byte> method = ReadMethod(ref message, 0, out ulong methodId);
        ReadOnlySpan<byte> body = message.ReadBytes(1);
        ReadOnlySpan<byte> extra = message.ReadBytes(2, optional: true);
        if (!message.IsBroken && TryCreateString(method, out PyValue name))
            Call("HandleServerBroadcastMsg", methodId, name, body, extra);
    }

    static EntityPeer ReadPeer(ref TarsReader message, int tag)
    {
        message.EnterStruct(tag);
        var peer = new EntityPeer((uint)message.ReadInt64(0), (ulong)message.ReadInt64(1));
        message.LeaveStruct();
        return peer;
    }

    static ReadOnlySpan<byte> ReadMethod(ref TarsReader message, int tag, out ulong id)
    {
        message.EnterStruct(tag);
        ReadOnlySpan<byte> name = message.ReadText(0, optional: true);
        id = (ulong)message.ReadInt64(1, optional: true);
        message.LeaveStruct();
        return name;
    }

    /// <summary>
    /// Creates a Python string directly from UTF-8 data. Invalid data is reported like an error of the handler.
    /// </summary>
    unsafe bool TryCreateString(ReadOnlySpan<byte> utf8, out PyValue text)
    {
        fixed (byte* data = utf8)
        {
            NewRef pythonString = CPython.PyUnicode_FromStringAndSize(data, utf8.Length);
            text = PyValue.Of(pythonString);
            if (!pythonString.IsNull)
                return true;
        }
        var error = PyError.TakePending();
        if (logLimiter.TryAcquire())
            error.Show();
        return false;
    }
}
