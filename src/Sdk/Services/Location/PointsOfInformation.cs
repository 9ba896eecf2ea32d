/*
 * Holds the data that the game passes to LocationService to report or search for points of
 * interest, and the points that come back. CurrentPoiData describes a report, while
 * TargetRangeOfPoi and its filters describe a search. TargetRangeOfPoi.Check must accept a search
 * before its fields are used. The fields are public and can be changed after construction; the
 * service reads them when a request is made. NearPoiData.From builds the points found from the
 * SDK's own type.
 */
using QMSDK;

namespace QSDK;

/// <summary>
/// A point of interest that the game reports in a data set. Without coordinates, the player's location is used.
/// </summary>
public sealed class CurrentPoiData(string? dataSetName, string? poiUid, Dictionary<string, string>? properties)
{
    public string? DataSetName = dataSetName;
    public string? PoiUid = poiUid;
    public Dictionary<string, string>? Properties = properties;
    /// <summary>
    /// Null means that no coordinate is given. The two fields can be set separately, so
    /// ReportPoiData tests both again.
    /// </summary>
    public double? Longitude;
    public double? Latitude;

    /// <summary>
    /// Coordinates are kept only as a pair: with longitude 10.5 and latitude null, both fields stay
    /// null.
    /// </summary>
    public CurrentPoiData(
        string? dataSetName,
        string? poiUid,
        Dictionary<string, string>? properties,
        double? longitude,
        double? latitude
    )
        : this(dataSetName, poiUid, properties)
    {
        if (longitude is not null && latitude is not null)
            (Longitude, Latitude) = (longitude, latitude);
    }
}

/// <summary>Selects points of interest in a data set by distance and properties.</summary>
public sealed class TargetRangeOfPoi(
    string? dataSetName,
    double minimumDistanceFromPoint,
    double maximumDistanceFromPoint,
    int limitedNumberOfSet,
    List<PointOfInformationFilter?>? filters
)
{
    /// <summary>
    /// Being negative, this value is rejected by Check when it is used as the limit or as a
    /// distance.
    /// </summary>
    public const int Uninitialized = -1;
    /// <summary>
    /// Lies outside the valid ranges of longitude (up to 180) and latitude (up to 90), so it cannot
    /// be mistaken for a real position. It must stay a constant because FetchNearPoiData uses it in
    /// a pattern.
    /// </summary>
    public const double LatAndLongUninitialized = 360.0;

    public string? DataSetName = dataSetName;
    /// <summary>
    /// Check rejects a negative value in either distance field, but 0 is accepted.
    /// </summary>
    public double MinimumDistanceFromPoint = minimumDistanceFromPoint;
    public double MaximumDistanceFromPoint = maximumDistanceFromPoint;
    public double Longitude = LatAndLongUninitialized;
    public double Latitude = LatAndLongUninitialized;
    /// <summary>
    /// Check accepts 0 here and rejects only negative numbers.
    /// </summary>
    public int LimitedNumberOfSet = limitedNumberOfSet;
    public List<PointOfInformationFilter?>? Filters = filters;

    /// <summary>
    /// The coordinates are stored without a range check. Passing 360 for both has the same effect
    /// as the constructor without coordinates.
    /// </summary>
    public TargetRangeOfPoi(
        string? dataSetName,
        double minimumDistanceFromPoint,
        double maximumDistanceFromPoint,
        double longitude,
        double latitude,
        int limitedNumberOfSet,
        List<PointOfInformationFilter?>? filters
    )
        : this(dataSetName, minimumDistanceFromPoint, maximumDistanceFromPoint, limitedNumberOfSet, filters) =>
        (Longitude, Latitude) = (longitude, latitude);

    /// <summary>Returns an error message if a value is missing or invalid, otherwise null.</summary>
    internal static string? Check(TargetRangeOfPoi? range) =>
        range is null ? "TargetRangeOfPoi is null."
        : string.IsNullOrEmpty(range.DataSetName) ? "TargetRangeOfPoi miss DataSetName."
        : range.LimitedNumberOfSet < 0 ? "TargetRangeOfPoi miss LimitedNumberOfSet or is invalid(Maybe is negative)."
        : range.MaximumDistanceFromPoint < 0 || range.MinimumDistanceFromPoint < 0
            ? "TargetRangeOfPoi miss MaximumDistanceFromPoint or MinimumDistanceFromPoint, or is invalid(Maybe is negative)."
        : null;
}

/// <summary>A condition that a property of a point of interest must meet.</summary>
public sealed class PointOfInformationFilter
{
    /// <summary>
    /// The three texts are handed to the SDK unchanged and are not checked for null, neither here
    /// nor in LocationService.
    /// </summary>
    public string? PropertyName;
    public string? Operator;
    public string? ConstantValue;
}

/// <summary>A point of interest that was found.</summary>
public sealed class NearPoiData
{
    public string? UniqueIdentifier;
    public double DistanceFromPoint;
    public Dictionary<string, string>? Properties;
    public double Longitude;
    public double Latitude;

    /// <summary>
    /// A point without coordinates gets 0 for both, so it looks the same as a point at longitude 0
    /// and latitude 0. The distance is copied from the SDK, not calculated from these coordinates.
    /// </summary>
    internal static NearPoiData From(QMNearPoiData point) =>
        new()
        {
            UniqueIdentifier = point.primaryKey,
            DistanceFromPoint = point.distance,
            Properties = point.properties,
            Longitude = point.latLng?.longitude ?? 0,
            Latitude = point.latLng?.latitude ?? 0,
        };
}
