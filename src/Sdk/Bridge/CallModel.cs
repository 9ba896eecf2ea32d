namespace UNBridgeLib;

/// <summary>The envelope of a message to the platform side. Names and order of the fields are the format.</summary>
public sealed class CallModel
{
    public int pallad_sdk_ver = BridgeVersion.VERSION_CODE;
    public long msg_id = MsgUtils.GetMsgId();
    public int source = BridgeCore.SOURCE_PALLAD;
    public int type;
    public string target = "";
    public long callback_id;

    /// <summary>The parameters as JSON text; none are an empty text.</summary>
    public string param = "";
}
