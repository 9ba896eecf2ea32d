using QMSDK;

namespace QSDK;

/// <summary>A point that the game reports into a data set. Without a place it is where the player is.</summary>
public sealed class CurrentPoiData(string? dataSetName, string? poiUid, Dictionary<string, string>? properties)
{
    public string? DataSetName = dataSetName;
    public string? PoiUid = poiUid;
    public Dictionary<string, string>? Properties = properties;
    public double? Longitude;
    public double? Latitude;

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

/// <summary>Which points of a data set are looked for.</summary>
public sealed class TargetRangeOfPoi(
    string? dataSetName,
    double minimumDistanceFromPoint,
    double maximumDistanceFromPoint,
    int limitedNumberOfSet,
    List<PointOfInformationFilter?>? filters
)
{
    public const int Uninitialized = -1;
    public const double LatAndLongUninitialized = 360.0;

    public string? DataSetName = dataSetName;
    public double MinimumDistanceFromPoint = minimumDistanceFromPoint;
    public double MaximumDistanceFromPoint = maximumDistanceFromPoint;
    public double Longitude = LatAndLongUninitialized;
    public double Latitude = LatAndLongUninitialized;
    public int LimitedNumberOfSet = limitedNumberOfSet;
    public List<PointOfInformationFilter?>? Filters = filters;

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

    /// <summary>What is missing in the query; null when nothing is.</summary>
    internal static string? Check(TargetRangeOfPoi? range) =>
        range is null ? "TargetRangeOfPoi is null."
        : string.IsNullOrEmpty(range.DataSetName) ? "TargetRangeOfPoi miss DataSetName."
        : range.LimitedNumberOfSet < 0 ? "TargetRangeOfPoi miss LimitedNumberOfSet or is invalid(Maybe is negative)."
        : range.MaximumDistanceFromPoint < 0 || range.MinimumDistanceFromPoint < 0
            ? "TargetRangeOfPoi miss MaximumDistanceFromPoint or MinimumDistanceFromPoint, or is invalid(Maybe is negative)."
        : null;
}

/// <summary>What a property of a point has to be.</summary>
public sealed class PointOfInformationFilter
{
    public string? PropertyName;
    public string? Operator;
    public string? ConstantValue;
}

/// <summary>A point that was found.</summary>
public sealed class NearPoiData
{
    public string? UniqueIdentifier;
    public double DistanceFromPoint;
    public Dictionary<string, string>? Properties;
    public double Longitude;
    public double Latitude;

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
