/*
 * Answers requests that report, delete and search points of interest, which are held as a list in
 * the profile's data. Report and Delete edit that list inside a ChangeProfileAsync callback; Find
 * only reads it, narrowing it by data set, filters and distance before it builds the answer.
 * GetPosition supplies the reference position for Report and Find, and GetDistance applies the
 * haversine formula to longitudes and latitudes in degrees.
 */
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.PointsOfInterest))]

namespace Sdk.Desktop;

/// <summary>
/// Stores points of interest that the game reports in data sets, and finds them by distance. Distances are in meters.
/// </summary>
sealed class PointsOfInterest : PlatformService
{
    const double EarthRadius = 6_371_000;

    [Answers("requestReportPoiData", Event = "requestReportPoiDataResult")]
    Task<JsonObject> Report(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        // The position is read before the profile is changed, so a refused or missing location
        // throws without storing anything.
        var (longitude, latitude) = GetPosition(data, ErrorCode.LocationReportLocationError);
        var point = new StoredPoint
        {
            dataSet = DataUtils.GetString(data, "dataSet"),
            primaryKey = DataUtils.GetString(data, "primaryKey"),
            properties = data["properties"]?.DeepClone() ?? new JsonObject(),
            longitude = longitude,
            latitude = latitude,
        };
        return ChangeProfileAsync(profile =>
        {
            // Data set and key together identify a point. The new point goes to the end of the
            // list, which also puts it last among results at equal distance, because OrderBy is
            // stable.
            profile.points.RemoveAll(existing => existing.dataSet == point.dataSet && existing.primaryKey == point.primaryKey);
            profile.points.Add(point);
        });
    }

    [Answers("requestDeletePoiData")]
    Task<JsonObject> Delete(JsonObject param)
    {
        string dataSet = DataUtils.GetString(param, "dataSet");
        // The set gives a fast lookup for each stored point and tolerates keys that occur twice in
        // the request.
        HashSet<string> keys = [.. Json.ToArray(param["primaryKeys"]).Select(Json.ToText)];
        return ChangeProfileAsync(profile =>
            profile.points.RemoveAll(point => point.dataSet == dataSet && keys.Contains(point.primaryKey))
        );
    }

    [Answers("requestGetNearPoiData", Event = "requestGetPoiDataResult")]
    JsonObject Find(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        var position = GetPosition(data, ErrorCode.LocationGetNearPoiDataError);
        string dataSet = DataUtils.GetString(data, "dataSet");
        var (minDistance, maxDistance) = (DataUtils.GetDouble(data, "minDistance"), DataUtils.GetDouble(data, "maxDistance"));
        JsonArray filters = data["filters"]?.AsArray() ?? [];
        // The distance is computed once per point and carried along, since the range check, the
        // sorting and the answer all need it. Take must follow the sorting, or it would keep the
        // points stored first instead of the nearest.
        var results = Platform
            .Profile.Data.points.Where(point => point.dataSet == dataSet && filters.All(filter => Matches(point, filter)))
            .Select(point => (Point: point, Distance: GetDistance(position, (point.longitude, point.latitude))))
            .Where(result => result.Distance >= minDistance && result.Distance <= maxDistance)
            .OrderBy(result => result.Distance)
            .Take(DataUtils.GetInt(data, "num"))
            .Select(result => (JsonNode)Describe(result.Point, result.Distance));
        // Nothing is evaluated until the spread enumerates the query, so errors from Matches
        // surface here, still within the request.
        return new()
        {
            ["data"] = new JsonObject { ["points"] = new JsonArray([.. results]), ["nextPageToken"] = "" },
        };
    }

    static JsonObject Describe(StoredPoint point, double distance) =>
        new()
        {
            ["primaryKey"] = point.primaryKey,
            ["distance"] = distance,
            ["properties"] = point.properties?.DeepClone(),
            ["latLng"] = new JsonObject { ["longitude"] = point.longitude, ["latitude"] = point.latitude },
        };

    /// <summary>
    /// A point must pass every filter. The comparison is ordinal, so upper and lower case differ.
    /// </summary>
    static bool Matches(StoredPoint point, JsonNode? filter)
    {
        if (filter is null)
            return true;
        bool isEqual = Json.ToText(point.properties?[DataUtils.GetString(filter, "key")]) == DataUtils.GetString(filter, "value");
        return DataUtils.GetString(filter, "op") switch
        {
            "=" or "==" => isEqual,
            "!=" => !isEqual,
            var unknownOperator => throw new RequestException(
                ErrorCode.LocationParamInvalid,
                $"Unknown filter operator \"{unknownOperator}\"."
            ),
        };
    }

    /// <summary>Returns the position in a request, or the player's location if the request contains none.</summary>
    (double Longitude, double Latitude) GetPosition(JsonObject data, int errorCode)
    {
        // Without a longitude, even a given latitude is ignored. The error code applies to a
        // missing location setting; a refused permission has its own code.
        JsonObject location = data.ContainsKey("longitude") ? data : PlayerLocation.Find(Platform, errorCode);
        return (DataUtils.GetDouble(location, "longitude"), DataUtils.GetDouble(location, "latitude"));
    }

    static double GetDistance((double Longitude, double Latitude) a, (double Longitude, double Latitude) b)
    {
        double latitude = GetHaversine(a.Latitude - b.Latitude);
        double longitude = GetHaversine(a.Longitude - b.Longitude);
        // The cosines shrink longitude differences towards the poles: one degree is about 111.2 km
        // at the equator, but 55.6 km at a latitude of 60 degrees.
        double cosineProduct = Math.Cos(double.DegreesToRadians(a.Latitude)) * Math.Cos(double.DegreesToRadians(b.Latitude));
        // The limit of 1 guards against rounding: Asin would return NaN above it, and the range
        // check would then drop the point.
        return 2 * EarthRadius * Math.Asin(Math.Min(1, Math.Sqrt(latitude + cosineProduct * longitude)));
    }

    /// <summary>Returns the haversine of an angle: the square of the sine of half the angle.</summary>
    static double GetHaversine(double degrees)
    {
        // Squaring removes the sign, so the order of the two points does not matter.
        double sine = Math.Sin(double.DegreesToRadians(degrees) / 2);
        return sine * sine;
    }
}

/// <summary>A point of interest that the game has reported.</summary>
sealed class StoredPoint
{
    public string dataSet = "";
    public string primaryKey = "";
    /// <summary>
    /// Report stores an empty object if the request has no properties, but readers also accept
    /// null.
    /// </summary>
    public JsonNode? properties;
    public double longitude;
    public double latitude;
}
