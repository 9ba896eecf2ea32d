/*
 * Carries a location from the SDK's QMLocationModel to the callbacks and return values of
 * LocationService. From copies the model field by field into a new object, so code that changes a
 * field here does not change the model. ToString turns the same fields into one line of text.
 */
using System.Globalization;
using Engine;
using QMSDK;

namespace QSDK;

/// <summary>A geographic location. Its names are given in the local language and in ASCII characters.</summary>
[ScriptApi]
public sealed class LocationInfo
{
    /// <summary>
    /// The text fields start as empty strings, but From overwrites them with whatever the model
    /// holds.
    /// </summary>
    public string Country = "";
    public string CountryASCII = "";
    public string CountryCode = "";
    public string AdministrativeArea = "";
    public string AdministrativeAreaASCII = "";
    public string City = "";
    public string CityASCII = "";
    public string District = "";
    public string DistrictASCII = "";
    public double Latitude;
    public double Longitude;
    public long CountryGeoNameId;
    public long AdministrativeAreaGeoNameId;
    public long CityGeoNameId;
    public long DistrictGeoNameId;
    public bool IsDisputed;

    /// <summary>
    /// A null model gives null instead of an empty location, so callers can tell an unknown place
    /// from one at latitude 0 and longitude 0. A field added to this class must also be copied
    /// here, otherwise it keeps its default value.
    /// </summary>
    internal static LocationInfo? From(QMLocationModel? model) =>
        model is null
            ? null
            : new()
            {
                Country = model.country,
                CountryASCII = model.countryAsci,
                CountryCode = model.countryCode,
                AdministrativeArea = model.administrativeArea,
                AdministrativeAreaASCII = model.administrativeAreaAsci,
                City = model.city,
                CityASCII = model.cityAsci,
                District = model.district,
                DistrictASCII = model.districtAsci,
                Latitude = model.latitude,
                Longitude = model.longitude,
                CountryGeoNameId = model.countryGeoNameId,
                AdministrativeAreaGeoNameId = model.administrativeAreaGeoNameId,
                CityGeoNameId = model.cityGeoNameId,
                DistrictGeoNameId = model.districtGeoNameId,
                IsDisputed = model.isDisputed,
            };

    /// <summary>
    /// The invariant culture keeps the decimal point the same on every system: a latitude of 48.5
    /// is written as "48.5", even where the local format is "48,5". The doubled braces produce
    /// single ones, so the text starts with "{country= " and ends with "}".
    /// </summary>
    public override string ToString() =>
        string.Create(
            CultureInfo.InvariantCulture,
            $"{{country= {Country}, countryCode= {CountryCode}, administrativeArea= {AdministrativeArea}, city= {City}, "
                + $"administrativeAreaASCII= {AdministrativeAreaASCII}, cityASCII= {CityASCII}, district= {District}, "
                + $"countryASCII= {CountryASCII}, districtASCII= {DistrictASCII}, latitude= {Latitude}, longitude= {Longitude}, "
                + $"cityGeoNameId= {CityGeoNameId}, countryGeoNameId= {CountryGeoNameId}, "
                + $"districtGeoNameId= {DistrictGeoNameId}, administrativeAreaGeoNameId= {AdministrativeAreaGeoNameId}, "
                + $"isDisputed= {IsDisputed}}}"
        );
}
