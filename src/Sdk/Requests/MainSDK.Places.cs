using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

// Experiments, the player's location, and the zones, servers and roles of the game. Timeouts are in seconds; NaN selects the
// default.
public sealed partial class MainSDK
{
    public bool SdkRegisterExperiment(string key, string description, string owner, string defaultValue) =>
        AskBool(
            SDKMethodName.SdkRegisterExperiment,
            new JsonObject { ["data"] = Experiment(key, description, owner, defaultValue) }
        );

    public bool SdkRegisterExperiment(string key, string description, string owner, string defaultValue, bool isBindUser)
    {
        JsonObject data = Experiment(key, description, owner, defaultValue);
        data["isBindUser"] = isBindUser;
        return AskBool(SDKMethodName.SdkRegisterExperiment, new JsonObject { ["data"] = data });
    }

    static JsonObject Experiment(string key, string description, string owner, string defaultValue) =>
        new()
        {
            ["key"] = key,
            ["description"] = description,
            ["owner"] = owner,
            ["defaultValue"] = defaultValue,
        };

    public string SdkGetExperimentValue(string key, bool withExposure) =>
        AskText(SDKMethodName.SdkGetExperiment, new JsonObject { ["key"] = key, ["withExposure"] = withExposure });

    /// <summary>Returns the player's location, or null if it is unknown.</summary>
    public QMLocationModel? SdkGetLocation() => SdkUtil.ToObject<QMLocationModel>(AskText(SDKMethodName.SdkGetLocation));

    public void SdkGetLocationByIp(Action<LocationResult>? callback) =>
        Await<QMLocationModel>(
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
        Await(
            Variant(SDKMethodName.SdkZoneList, timeout, extraInfo),
            Player(accessToken, timeout, gameVersion, extraInfo),
            callback,
            "OnGetZoneListCallBack"
        );

    public void SdkGetRolesList(string accessToken, Action<RolesListResult>? callback, double timeout = double.NaN) =>
        Await(Variant(SDKMethodName.SdkRoleList, timeout, null), Player(accessToken, timeout), callback, "OnGetRoleListCallBack");

    public void SdkGetServersAndRolesList(
        string accessToken,
        string gameVersion,
        Action<ServersAndRolesResult>? callback,
        double timeout = double.NaN,
        string? extraInfo = ""
    ) =>
        Await(
            Variant(SDKMethodName.SdkServerAndRole, timeout, extraInfo),
            Player(accessToken, timeout, gameVersion, extraInfo),
            callback,
            "OnServersAndRolesListCallBack"
        );

    /// <summary>Calls the callback with the connection time of each server. The last result has "finish" set.</summary>
    public void SdkPingServerList(List<QMServerModel> servers, Action<PingServersResult>? callback, double timeout = double.NaN)
    {
        var param = new JsonObject { ["servers"] = JsonSerializer.Serialize(servers, Json.Fields) };
        Add(param, timeout);
        EventAnswers.Call(
            Variant(SDKMethodName.SdkPing, timeout, null),
            param,
            SDKResultName.SdkPingResult,
            QMUNCallbackHandler.For(callback, "OnPingSeversListCallBack"),
            isLast: data => data?["finish"] is not JsonValue finish || !finish.TryGetValue(out bool last) || last
        );
    }

    /// <summary>Returns the name of the request variant for the optional parameters that are given.</summary>
    static string Variant(string target, double timeout, string? extraInfo) =>
        (!double.IsFinite(timeout), string.IsNullOrEmpty(extraInfo)) switch
        {
            (true, true) => target,
            (true, false) => target + "WithExtraInfo",
            (false, true) => target + "WithTimeout",
            (false, false) => target + "WithTimeoutAndExtraInfo",
        };

    static JsonObject Player(string accessToken, double timeout)
    {
        var param = new JsonObject { ["accessToken"] = accessToken };
        Add(param, timeout);
        return param;
    }

    static JsonObject Player(string accessToken, double timeout, string gameVersion, string? extraInfo)
    {
        var param = new JsonObject { ["accessToken"] = accessToken, ["gameVersion"] = gameVersion };
        Add(param, timeout);
        param["extraInfo"] = extraInfo;
        return param;
    }

    static void Add(JsonObject param, double timeout)
    {
        if (double.IsFinite(timeout))
            param["timeout"] = timeout;
    }
}
