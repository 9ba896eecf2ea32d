using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Experiments, the player's location, and the zones, servers and roles of the game. Timeouts are in seconds; NaN selects the
// default.
public sealed partial class MainSDK
{
    public bool SdkRegisterExperiment(string key, string description, string owner, string defaultValue) =>
        QueryBool(
            SDKMethodName.SdkRegisterExperiment,
            new JsonObject { ["data"] = CreateExperiment(key, description, owner, defaultValue) }
        );

    public bool SdkRegisterExperiment(string key, string description, string owner, string defaultValue, bool isBindUser)
    {
        JsonObject data = CreateExperiment(key, description, owner, defaultValue);
        data["isBindUser"] = isBindUser;
        return QueryBool(SDKMethodName.SdkRegisterExperiment, new JsonObject { ["data"] = data });
    }

    static JsonObject CreateExperiment(string key, string description, string owner, string defaultValue) =>
        new()
        {
            ["key"] = key,
            ["description"] = description,
            ["owner"] = owner,
            ["defaultValue"] = defaultValue,
        };

    public string SdkGetExperimentValue(string key, bool withExposure) =>
        QueryText(SDKMethodName.SdkGetExperiment, new JsonObject { ["key"] = key, ["withExposure"] = withExposure });

    /// <summary>Returns the player's location, or null if it is unknown or the game has no permission to access it.</summary>
    public QMLocationModel? SdkGetLocation() => SdkUtil.ToObject<QMLocationModel>(QueryText(SDKMethodName.SdkGetLocation));

    public void SdkGetLocationByIp(Action<LocationResult>? callback) =>
        SendRequest<QMLocationModel>(
            SDKMethodName.SdkGetLocationByIp,
            new JsonObject(),
            model => callback?.Invoke(new(model)),
            "OnLocationCallBack --- "
        );

    public void SdkGetZonesList(
        string accessToken,
        string gameVersion,
        Action<ZonesListResult>? callback,
        double timeout = double.NaN,
        string? extraInfo = ""
    ) =>
        SendRequest(
            GetVariantName(SDKMethodName.SdkZoneList, timeout, extraInfo),
            CreatePlayerParameters(accessToken, timeout, gameVersion, extraInfo),
            callback,
            "OnGetZoneListCallBack"
        );

    public void SdkGetRolesList(string accessToken, Action<RolesListResult>? callback, double timeout = double.NaN) =>
        SendRequest(
            GetVariantName(SDKMethodName.SdkRoleList, timeout, null),
            CreatePlayerParameters(accessToken, timeout),
            callback,
            "OnGetRoleListCallBack"
        );

    public void SdkGetServersAndRolesList(
        string accessToken,
        string gameVersion,
        Action<ServersAndRolesResult>? callback,
        double timeout = double.NaN,
        string? extraInfo = ""
    ) =>
        SendRequest(
            GetVariantName(SDKMethodName.SdkServerAndRole, timeout, extraInfo),
            CreatePlayerParameters(accessToken, timeout, gameVersion, extraInfo),
            callback,
            "OnServersAndRolesListCallBack"
        );

    /// <summary>Calls the callback with the connection time of each server. The last result has "finish" set.</summary>
    public void SdkPingServerList(List<QMServerModel> servers, Action<PingServersResult>? callback, double timeout = double.NaN)
    {
        var param = new JsonObject { ["servers"] = JsonSerializer.Serialize(servers, Json.FieldOptions) };
        AddTimeout(param, timeout);
        EventAnswers.Call(
            GetVariantName(SDKMethodName.SdkPing, timeout, null),
            param,
            SDKResultName.SdkPingResult,
            QMUNCallbackHandler.Create(callback, "OnPingSeversListCallBack"),
            isLast: data => data?["finish"] is not JsonValue finish || !finish.TryGetValue(out bool isLast) || isLast
        );
    }

    /// <summary>Returns the name of the request variant for the optional parameters that are given.</summary>
    static string GetVariantName(string target, double timeout, string? extraInfo) =>
        (!double.IsFinite(timeout), string.IsNullOrEmpty(extraInfo)) switch
        {
            (true, true) => target,
            (true, false) => target + "WithExtraInfo",
            (false, true) => target + "WithTimeout",
            (false, false) => target + "WithTimeoutAndExtraInfo",
        };

    static JsonObject CreatePlayerParameters(string accessToken, double timeout)
    {
        var param = new JsonObject { ["accessToken"] = accessToken };
        AddTimeout(param, timeout);
        return param;
    }

    static JsonObject CreatePlayerParameters(string accessToken, double timeout, string gameVersion, string? extraInfo)
    {
        var param = new JsonObject { ["accessToken"] = accessToken, ["gameVersion"] = gameVersion };
        AddTimeout(param, timeout);
        param["extraInfo"] = extraInfo;
        return param;
    }

    static void AddTimeout(JsonObject param, double timeout)
    {
        if (double.IsFinite(timeout))
            param["timeout"] = timeout;
    }
}
