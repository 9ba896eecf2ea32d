/*
 * Builds the JSON parameters for location and point-of-interest requests and sends them through
 * the bridge. The constructor sends the registration before an instance can make other requests.
 * Locating and deleting take their answer from the request itself, whereas searching and reporting
 * go through EventAnswers, which is given the name of a separate result event. Handlers come from
 * one factory, so they share the "Location" tag.
 */
using System.Text.Json;
using System.Text.Json.Nodes;
using UNBridgeLib;

namespace QMSDK;

/// <summary>The requests for the player's location and for points of interest, which the game reports in data sets.</summary>
public sealed class BaseLocationSDK
{
    const string SDKInit = "registerLocation";
    const string AccurateLocation = "requestAndUpdateCurrentLocation";
    const string SDKGetNearPoiData = "requestGetNearPoiData";
    const string SDKGetPoiDataResult = "requestGetPoiDataResult";
    const string SDKReportPoiData = "requestReportPoiData";
    const string SDKReportPoiDataResult = "requestReportPoiDataResult";
    const string SDKDeltePoiData = "requestDeletePoiData";

    public BaseLocationSDK() => UNBridge.Call(SDKInit);

    /// <summary>
    /// The handler receives a QMLocationModel and wraps it in a LocationResult for the caller. With
    /// a null callback, the request is still sent and the answer is ignored.
    /// </summary>
    public void GetAccurateLocation(Action<LocationResult>? callback) =>
        UNBridge.Call(
            AccurateLocation,
            new JsonObject(),
            CreateHandler<QMLocationModel>(model => callback?.Invoke(new(model)), "OnLocationCallBack --- ")
        );

    /// <param name="position">The center of the search, or null for the player's location.</param>
    public void GetNearPoiData(
        string? dataSet,
        double maxDistance,
        double minDistance,
        (double Longitude, double Latitude)? position,
        int num,
        Action<QMNearPoiDataResult>? callback,
        List<QMPoiFilter?>? filters
    )
    {
        var data = new JsonObject();
        // Null and an empty list are equivalent: the key "filters" is then left out.
        if (filters is { Count: > 0 })
            data["filters"] = JsonSerializer.SerializeToNode(filters, Json.FieldOptions);
        data["dataSet"] = dataSet ?? "";
        data["maxDistance"] = maxDistance;
        data["minDistance"] = minDistance;
        AddPosition(data, position);
        data["num"] = num;
        // The second name is the event that carries the result. It must match the request, or the
        // callback waits for the wrong event.
        EventAnswers.Call(
            SDKGetNearPoiData,
            new JsonObject { ["data"] = data },
            SDKGetPoiDataResult,
            CreateHandler(callback, "OnGetPoiDataCallBack --- ")
        );
    }

    public void DeletePoiData(string? dataSet, List<string>? primaryKeys, Action<CallbackResult>? callback) =>
        UNBridge.Call(
            SDKDeltePoiData,
            new JsonObject { ["primaryKeys"] = JsonSerializer.SerializeToNode(primaryKeys ?? []), ["dataSet"] = dataSet ?? "" },
            CreateHandler(callback, "OnDeletePoiDataCallBack --- ")
        );

    /// <param name="position">The position of the point, or null for the player's location.</param>
    public void SdkReportPoiData(
        string? dataSet,
        string? primaryKey,
        (double Longitude, double Latitude)? position,
        Action<CallbackResult>? callback,
        JsonNode? properties
    )
    {
        // A JSON node can have just one parent, so properties must not already belong to another
        // tree, or this initializer throws. Null properties are sent as JSON null.
        var data = new JsonObject
        {
            ["dataSet"] = dataSet ?? "",
            ["primaryKey"] = primaryKey ?? "",
            ["properties"] = properties,
        };
        AddPosition(data, position);
        EventAnswers.Call(
            SDKReportPoiData,
            new JsonObject { ["data"] = data },
            SDKReportPoiDataResult,
            CreateHandler(callback, "OnReportPoiDataCallBack --- ")
        );
    }

    static void AddPosition(JsonObject data, (double Longitude, double Latitude)? position)
    {
        // Without a position, both keys are left out instead of being sent as 0, which would be a
        // real coordinate.
        if (position is not var (longitude, latitude))
            return;
        data["longitude"] = longitude;
        data["latitude"] = latitude;
    }

    static QMUNCallbackHandler CreateHandler<T>(Action<T>? callback, string logPrefix)
        where T : new() => QMUNCallbackHandler.Create(callback, logPrefix, "Location");
}
