namespace QMSDK;

/// <summary>A condition that a property of a point of interest must meet.</summary>
public sealed class QMPoiFilter
{
    public string? key;
    public string? op;
    public string? value;
}

public sealed class QMNearPoiDataResult : CallbackResult
{
    public QMNearPoiDataModel? data;
}

public sealed class QMNearPoiDataModel
{
    public List<QMNearPoiData?>? points;
    public string? nextPageToken;
}

public sealed class QMNearPoiData
{
    public string? primaryKey;
    public double distance;
    public Dictionary<string, string>? properties;
    public QMLatLng? latLng;
}

public sealed class QMLatLng
{
    public double longitude;
    public double latitude;
}
