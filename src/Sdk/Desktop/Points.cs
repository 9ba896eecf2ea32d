/*
 * Keeps points of interest in the profile's data and answers requests to report, delete and search
 * them. Report and Delete change the stored list through RememberAsync, while Find reads it
 * directly, computes the great-circle distance to each point that passes the filters, and returns
 * the nearest ones in range. Report and Find both take their position from Place, which can fall
 * back to the player's location.
 */
using System.Text.Json.Nodes;
using Engine;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Points))]

namespace Sdk.Desktop;

/// <summary>
/// Stores points of interest that the game reports in data sets, and finds them by distance. Distances are in meters.
/// </summary>
sealed class Points : PlatformService
{
    const double EarthRadius = 6_371_000;

    [Answers("requestReportPoiData", Event = "requestReportPoiDataResult")]
    Task<JsonObject> Report(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        var (longitude, latitude) = Place(data, ErrorCode.LocationReportLocationError);
        var point = new StoredPoint
        {
            dataSet = DataUtils.GetString(data, "dataSet"),
            primaryKey = DataUtils.GetString(data, "primaryKey"),
            properties = data["properties"]?.DeepClone() ?? new JsonObject(),
            longitude = longitude,
            latitude = latitude,
        };
        return RememberAsync(profile =>
        {
            // Removing first keeps one point per pair of data set and key, so a repeated report
            // replaces the old properties instead of merging them.
            profile.points.RemoveAll(known => known.dataSet == point.dataSet && known.primaryKey == point.primaryKey);
            profile.points.Add(point);
        });
    }

    [Answers("requestDeletePoiData")]
    Task<JsonObject> Delete(JsonObject param)
    {
        string dataSet = DataUtils.GetString(param, "dataSet");
        HashSet<string> keys = [.. Json.List(param["primaryKeys"]).Select(Json.Text)];
        // Both parts must match, because the same key may exist in another data set. Keys without
        // a point are ignored.
        return RememberAsync(profile =>
            profile.points.RemoveAll(point => point.dataSet == dataSet && keys.Contains(point.primaryKey))
        );
    }

    [Answers("requestGetNearPoiData", Event = "requestGetPoiDataResult")]
    JsonObject Find(JsonObject param)
    {
        JsonObject data = param["data"]!.AsObject();
        var place = Place(data, ErrorCode.LocationGetNearPoiDataError);
        string dataSet = DataUtils.GetString(data, "dataSet");
        var (least, most) = (DataUtils.GetDouble(data, "minDistance"), DataUtils.GetDouble(data, "maxDistance"));
        JsonArray filters = data["filters"]?.AsArray() ?? [];
        // Sorting comes before Take, so the nearest points are kept. Both limits are inclusive:
        // with 100 and 500, a point at exactly 500 m is found.
        var found = Platform
            .Profile.Data.points.Where(point => point.dataSet == dataSet && filters.All(filter => Fits(point, filter)))
            .Select(point => (Point: point, Distance: Distance(place, (point.longitude, point.latitude))))
            .Where(hit => hit.Distance >= least && hit.Distance <= most)
            .OrderBy(hit => hit.Distance)
            .Take(DataUtils.GetInt(data, "num"))
            .Select(hit => (JsonNode)Describe(hit.Point, hit.Distance));
        // The lazy query runs when it is spread here, so an unknown filter operator throws only if
        // a point of the data set reaches that filter.
        return new()
        {
            ["data"] = new JsonObject { ["points"] = new JsonArray([.. found]), ["nextPageToken"] = "" },
        };
    }

    /// <summary>
    /// The properties are cloned because a JsonNode can have only one parent, and the stored node
    /// must stay free for the next search.
    /// </summary>
    static JsonObject Describe(StoredPoint point, double distance) =>
        new()
        {
            ["primaryKey"] = point.primaryKey,
            ["distance"] = distance,
            ["properties"] = point.properties?.DeepClone(),
            ["latLng"] = new JsonObject { ["longitude"] = point.longitude, ["latitude"] = point.latitude },
        };

    static bool Fits(StoredPoint point, JsonNode? filter)
    {
        if (filter is null)
            return true;
        bool isEqual = Json.Text(point.properties?[DataUtils.GetString(filter, "key")]) == DataUtils.GetString(filter, "value");
        return DataUtils.GetString(filter, "op") switch
        {
            "=" or "==" => isEqual,
            "!=" => !isEqual,
            var other => throw new Refusal(ErrorCode.LocationParamInvalid, $"Unknown filter operator \"{other}\"."),
        };
    }

    /// <summary>Returns the position in a request, or the player's location if the request contains none.</summary>
    (double Longitude, double Latitude) Place(JsonObject data, int code)
    {
        // The longitude alone decides the source, and both coordinates then come from the same
        // object.
        JsonObject place = data.ContainsKey("longitude") ? data : Whereabouts.Find(Platform, code);
        return (DataUtils.GetDouble(place, "longitude"), DataUtils.GetDouble(place, "latitude"));
    }

    static double Distance((double Longitude, double Latitude) a, (double Longitude, double Latitude) b)
    {
        double latitude = Half(a.Latitude - b.Latitude);
        // Crossing the 180th meridian needs no correction: 179 and -179 differ by 358 degrees,
        // whose haversine equals that of 2 degrees.
        double longitude = Half(a.Longitude - b.Longitude);
        double both = Math.Cos(double.DegreesToRadians(a.Latitude)) * Math.Cos(double.DegreesToRadians(b.Latitude));
        // For opposite points, rounding may push the root just above 1, where Asin would return
        // NaN. One degree of latitude gives about 111,195 m.
        return 2 * EarthRadius * Math.Asin(Math.Min(1, Math.Sqrt(latitude + both * longitude)));
    }

    /// <summary>Returns the haversine of an angle: the square of the sine of half the angle.</summary>
    static double Half(double degrees)
    {
        double sine = Math.Sin(double.DegreesToRadians(degrees) / 2);
        return sine * sine;
    }
}

/// <summary>A point of interest that the game has reported.</summary>
sealed class StoredPoint
{
    public string dataSet = "";
    public string primaryKey = "";
    public JsonNode? properties;
    public double longitude;
    public double latitude;
}
