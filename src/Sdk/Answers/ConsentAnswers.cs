using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

public sealed class JudgeAgeGateResult : CallbackResult
{
    public long currentTimestamp;
    public int windowType;
    public int limitAge;
    public bool isInCoolingPeriod;
}

public sealed class AgeGateResult : CallbackResult
{
    public bool result;
}

public sealed class QueryIsCookieUsedResult : CallbackResult
{
    public bool status;
}

public sealed class VerifiedResult : CallbackResult
{
    public bool isVerified;
}

public sealed class HasOpenFriendChainPermissionResultRet : CallbackResult
{
    public bool havePermission;
}

public sealed class FriendChainSDKResultRet : CallbackResult
{
    public JsonNode? jsonObj;

    public override string ToString() => $"{{code={code}, message='{message}', jsonData='{Json.Serialize(jsonObj)}'}}";
}
