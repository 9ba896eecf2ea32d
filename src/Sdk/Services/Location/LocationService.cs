/*
 * Passes location and point-of-interest requests on to two SDK objects and translates between
 * their types and those of the services. The location by IP address and the last known location
 * come from the main SDK, and the other requests go to the location SDK. Scripts get the service
 * from Location.Service. Answers arrive through lambdas, which convert them and call the game's
 * callback inside InnerTools.SafeInvoke, so an exception there is logged and does not reach the
 * SDK. Requests that fail the checks made here are logged and dropped before the SDK is called.
 */
using System.Text.Json;
using Engine;
using QMLocation;
using QMSDK;

namespace QSDK;

/// <summary>
/// The location is null if the answer contains none, so callbacks must check it as well as the
/// result.
/// </summary>
public delegate void LocationFetchLocationInfoByIpDelegate(Result result, LocationInfo? location);

public delegate void LocationFetchAccurateLocationDelegate(Result result, LocationInfo? locationInfo);

public delegate void LocationReportPoiDataDelegate(Result result);

/// <summary>
/// The list itself is not null when this service makes the call, but it can be empty and can
/// contain null entries.
/// </summary>
public delegate void LocationFetchNearPoiDataDelegate(Result result, List<NearPoiData?> nearPoiData);

public delegate void LocationDeletePoiDataDelegate(Result result);

[ScriptApi(WithoutMembers = true)]
public interface ILocationService : IService
{
    /// <summary>
    /// A null callback is accepted by the methods that take one, but it is not skipped. When the
    /// answer arrives, calling it throws inside InnerTools.SafeInvoke, which logs the exception and
    /// then the fields of the captured variables.
    /// </summary>
    void FetchLocationInfoByIp(LocationFetchLocationInfoByIpDelegate? callback);
    LocationInfo? GetLocalLocationInfo();
    void FetchAccurateLocation(LocationFetchAccurateLocationDelegate? callback);
    void ReportPoiData(CurrentPoiData? poiData, LocationReportPoiDataDelegate? callback);
    void FetchNearPoiData(TargetRangeOfPoi? targetRangeOfPoi, LocationFetchNearPoiDataDelegate? callback);
    void DeletePointsOfInformation(string dataSetName, List<string> poiUidList, LocationDeletePoiDataDelegate? callback);
}

/// <summary>Provides access to the player's location. Scripts call <c>Location.get_Service()</c>.</summary>
[ScriptApi]
public static class Location
{
    /// <summary>
    /// The cast with "as" gives null, not an exception, if the provider returns null or a service
    /// of another type. Callers must therefore check for null.
    /// </summary>
    public static ILocationService? Service => ServiceProvider.Instance.GetService(ServiceType.Location, "") as ILocationService;
}

/// <summary>
/// Provides the player's location, and finds points of interest that the game has reported, for example other players nearby. On
/// a desktop, the location is that of the setting "location.place".
/// </summary>
[ScriptApi]
public sealed class LocationService : ILocationService
{
    /// <summary>
    /// Read once when the service is created, while Requests asks its manager again on each use.
    /// </summary>
    readonly MainSDK qsdk = QMSDKMgr.instance.SDK;

    static BaseLocationSDK Requests => QMLocationMgr.instance.SDK;

    /// <summary>Never called. Pass a callback to <see cref="FetchLocationInfoByIp"/> instead.</summary>
    public LocationFetchLocationInfoByIpDelegate? FetchLocationInfoByIpCallback;

    /// <summary>Calls the callback with the approximate location. This requires no permission.</summary>
    public void FetchLocationInfoByIp(LocationFetchLocationInfoByIpDelegate? fetchLocationInfoByIpCallback) =>
        qsdk.SdkGetLocationByIp(ret =>
            InnerTools.SafeInvoke(() => fetchLocationInfoByIpCallback!(ret.ConvertToResult(), LocationInfo.From(ret.Location)))
        );

    /// <summary>Returns the last known location, or null if it is unknown or the game has no permission to access it.</summary>
    public LocationInfo? GetLocalLocationInfo() => LocationInfo.From(qsdk.SdkGetLocation());

    /// <summary>Calls the callback with the current location. This requires the permission to access the location.</summary>
    public void FetchAccurateLocation(LocationFetchAccurateLocationDelegate? locationFetchAccurateLocationCallback) =>
        Requests.GetAccurateLocation(ret =>
            InnerTools.SafeInvoke(() =>
                locationFetchAccurateLocationCallback!(ret.ConvertToResult(), LocationInfo.From(ret.Location))
            )
        );

    /// <summary>
    /// If the data is null, the method only logs an error and returns. The callback is not called,
    /// so a caller must not wait for it in that case.
    /// </summary>
    [NoVAzaviz]
    public void ReportPoiData(CurrentPoiData? poiData, LocationReportPoiDataDelegate? reportPoiDataCallback)
    {
        if (poiData is null)
        {
            GLog.LogError("CurrentPoiData is null.");
            return;
        }
        // The pattern matches only if both coordinates are set. Longitude 10.5 with a null
        // latitude therefore sends no position. The pair has the longitude first; as both are
        // doubles, the compiler would not notice a swap. Null properties are sent as null, but an
        // empty dictionary becomes an empty JSON object.
        Requests.SdkReportPoiData(
            poiData.DataSetName,
            poiData.PoiUid,
            poiData is { Longitude: { } longitude, Latitude: { } latitude } ? (longitude, latitude) : null,
            ret => InnerTools.SafeInvoke(() => reportPoiDataCallback!(ret.ConvertToResult())),
            poiData.Properties is { } properties ? JsonSerializer.SerializeToNode(properties) : null
        );
    }

    /// <summary>
    /// As in ReportPoiData, a request that fails the check is logged and dropped without calling
    /// the callback.
    /// </summary>
    [NoVAzaviz]
    public void FetchNearPoiData(TargetRangeOfPoi? targetRangeOfPoi, LocationFetchNearPoiDataDelegate? fetchNearPoiDataCallback)
    {
        if (TargetRangeOfPoi.Check(targetRangeOfPoi) is { } error)
        {
            GLog.LogError(error);
            return;
        }
        // A property pattern accepts only constants, so the marker value is given a short constant
        // name here.
        const double Unset = TargetRangeOfPoi.LatAndLongUninitialized;
        // Check has already rejected null, so the null-forgiving operator holds as long as the
        // check comes first.
        TargetRangeOfPoi range = targetRangeOfPoi!;
        // Only a range with both coordinates at 360 counts as having no position. If just one
        // differs, for example longitude 360 and latitude 48, both are sent as they are.
        bool hasPosition = range is not { Longitude: Unset, Latitude: Unset };
        GLog.LogInfo($"GetNearPoiData {(hasPosition ? "with" : "without")} longitude and latitude");
        // The maximum distance is passed before the minimum, the reverse of the order in the
        // constructors of TargetRangeOfPoi.
        Requests.GetNearPoiData(
            range.DataSetName,
            range.MaximumDistanceFromPoint,
            range.MinimumDistanceFromPoint,
            hasPosition ? (range.Longitude, range.Latitude) : null,
            range.LimitedNumberOfSet,
            ret => InnerTools.SafeInvoke(() => fetchNearPoiDataCallback!(ret.ConvertToResult(), ConvertPoints(ret))),
            range.Filters?.ConvertAll(Convert)
        );
    }

    /// <summary>
    /// Nothing is checked here: a null name or list goes to the SDK unchanged, and the outcome is
    /// reported through the callback.
    /// </summary>
    public void DeletePointsOfInformation(
        string? dataSetName,
        List<string>? poiUidList,
        LocationDeletePoiDataDelegate? locationChangePoiDataCallback
    ) =>
        Requests.DeletePoiData(
            dataSetName,
            poiUidList,
            ret => InnerTools.SafeInvoke(() => locationChangePoiDataCallback!(ret.ConvertToResult()))
        );

    /// <summary>
    /// A null filter is logged but keeps its place as a null entry. Three filters with the second
    /// one null still give a list of three.
    /// </summary>
    static QMPoiFilter? Convert(PointOfInformationFilter? filter)
    {
        if (filter is null)
        {
            GLog.LogError("PointOfInformationFilter is null.");
            return null;
        }
        return new()
        {
            key = filter.PropertyName,
            op = filter.Operator,
            value = filter.ConstantValue,
        };
    }

    /// <summary>
    /// Missing data or a missing list of points is logged and becomes an empty list, so the
    /// callback can loop over it without a null check. An empty list from the SDK gives the same
    /// result but logs nothing; the Result tells the cases apart.
    /// </summary>
    static List<NearPoiData?> ConvertPoints(QMNearPoiDataResult ret)
    {
        if (ret.data?.points is { } points)
            return points.ConvertAll(Convert);
        GLog.LogError("Get Near PoiData return null, see error code and message.");
        return [];
    }

    /// <summary>
    /// A null point is logged and stays in the list as null, so positions match those in the SDK's
    /// answer.
    /// </summary>
    static NearPoiData? Convert(QMNearPoiData? point)
    {
        if (point is not null)
            return NearPoiData.From(point);
        GLog.LogError("QMNearPoiData is null.");
        return null;
    }
}
