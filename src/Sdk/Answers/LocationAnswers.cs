using System.Globalization;

namespace QMSDK;

public sealed class QMLocationModel
{
    public string country = "";
    public string countryAsci = "";
    public string countryCode = "";
    public string administrativeArea = "";
    public string administrativeAreaAsci = "";
    public string city = "";
    public string cityAsci = "";
    public string district = "";
    public string districtAsci = "";
    public double latitude;
    public double longitude;
    public long countryGeoNameId;
    public long administrativeAreaGeoNameId;
    public long cityGeoNameId;
    public long districtGeoNameId;
    public bool isDisputed;
    public int code;
    public string message = "";

    public override string ToString() =>
        string.Create(
            CultureInfo.InvariantCulture,
            $"{{country= {country}, countryCode= {countryCode}, administrativeArea= {administrativeArea}, city= {city}, "
                + $"administrativeAreaAsci= {administrativeAreaAsci}, cityAsci= {cityAsci}, district= {district}, "
                + $"countryAsci= {countryAsci}, districtAsci= {districtAsci}, latitude= {latitude}, longitude= {longitude}, "
                + $"cityGeoNameId= {cityGeoNameId}, countryGeoNameId= {countryGeoNameId}, "
                + $"districtGeoNameId= {districtGeoNameId}, administrativeAreaGeoNameId= {administrativeAreaGeoNameId}, "
                + $"isDisputed= {isDisputed}}}"
        );
}

public sealed class LocationResult : CallbackResult
{
    public QMLocationModel Location;

    public LocationResult(QMLocationModel model) => (Location, code, message) = (model, model.code, model.message);
}
