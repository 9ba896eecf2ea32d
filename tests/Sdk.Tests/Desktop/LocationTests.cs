/*
 * Checks that LocationService takes the player's location from the settings and stores points that
 * can be found again by distance. The tests write settings with Set, start a request, and let
 * WaitForResult or RunFramesUntil carry it to its callback. The service is created before the
 * settings are written, so it has to pick them up while running. Points are reported before
 * Restart, because the queries after it check that they were kept.
 */
using QSDK;

namespace SdkTests.Desktop;

public sealed class LocationTests : PlatformTest
{
    /// <summary>
    /// Names no district, which the service is expected to report as an empty string.
    /// </summary>
    const string Lyon = """
        { "location.place": { "country": "France", "city": "Lyon", "latitude": 45.76, "longitude": 4.83, "cityGeoNameId": 2996944 } }
        """;

    readonly LocationService service;

    /// <summary>
    /// The constructor body runs after the constructor of PlatformTest, whereas a field initializer
    /// would run before it.
    /// </summary>
    public LocationTests() => service = new();

    [Fact]
    public void LocationComesFromSettings()
    {
        Assert.Null(service.GetLocalLocationInfo());
        Assert.Equal(
            ErrorCode.LocationGetIPFail,
            WaitForResult<int>(complete => service.FetchLocationInfoByIp((ret, _) => complete(ret.Error)))
        );

        Set(Lyon);
        var accurate = WaitForResult<LocationInfo?>(complete =>
            service.FetchAccurateLocation((_, location) => complete(location))
        );
        foreach (LocationInfo? location in new[] { accurate, service.GetLocalLocationInfo() })
            Assert.Equal(
                ("France", "Lyon", "", 45.76, 4.83, 2996944),
                (
                    location!.Country,
                    location.City,
                    location.District,
                    location.Latitude,
                    location.Longitude,
                    location.CityGeoNameId
                )
            );

        // The permission is withdrawn through a separate AppService object, so its state must be
        // shared with the existing service.
        new AppService().changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation, false);
        Assert.Null(service.GetLocalLocationInfo());
        Assert.Equal(
            ErrorCode.LocationNoLocationPermission,
            WaitForResult<int>(complete => service.FetchAccurateLocation((ret, _) => complete(ret.Error)))
        );
    }

    [Fact]
    public void ReportedPointsAreFoundUntilDeleted()
    {
        Set(Lyon);
        // Gives no coordinates, so the point takes those of the settings. The distance of 0 in the
        // first query confirms this.
        ReportPoint(new("players", "here", new() { ["team"] = "red" }));
        ReportPoint(new("players", "near", new() { ["team"] = "blue" }, longitude: 4.84, latitude: 45.76));
        ReportPoint(new("players", "far", null, longitude: 2.35, latitude: 48.86));
        ReportPoint(new("houses", "other", null));
        Restart();

        // Each of two simultaneous queries returns its own points.
        var results = new List<string>();
        // Both queries start before frames are run for either. The point "near" lies 0.01 degrees
        // east of the player, which at this latitude is about 1112 m * cos(45.76°) = 776 m and
        // within the radius of 1000. The point "far" is beyond it, and the filter leaves only the
        // blue team.
        foreach (
            var filters in new List<PointOfInformationFilter?>?[]
            {
                null,
                [
                    new()
                    {
                        PropertyName = "team",
                        Operator = "=",
                        ConstantValue = "blue",
                    },
                ],
            }
        )
            service.FetchNearPoiData(
                new("players", 0, 1000, 10, filters),
                (_, points) =>
                    results.Add(
                        string.Join(' ', points.Select(point => $"{point!.UniqueIdentifier} {point.DistanceFromPoint:0}"))
                    )
            );
        RunFramesUntil(() => results.Count == 2);
        Assert.Equal(["here 0 near 776", "near 776"], results);

        Assert.Equal(
            0,
            WaitForResult<int>(complete =>
                service.DeletePointsOfInformation("players", ["here", "near"], ret => complete(ret.Error))
            )
        );
        // The radius of 1,000,000 m takes in "far", roughly 390 km away. The point "other" stays
        // out because it was reported under "houses".
        Assert.Equal(
            ["far"],
            WaitForResult<List<NearPoiData?>>(complete =>
                    service.FetchNearPoiData(new("players", 0, 1e6, 4.8, 45.7, 10, null), (_, points) => complete(points))
                )
                .Select(point => point!.UniqueIdentifier)
        );
    }

    void ReportPoint(CurrentPoiData point) =>
        Assert.Equal(0, WaitForResult<int>(complete => service.ReportPoiData(point, ret => complete(ret.Error))));

    [Fact]
    public void IncompleteQueryIsNotSent()
    {
        // The limit of -1 makes the query incomplete. It is recorded as a problem, and the
        // callback must not run.
        service.FetchNearPoiData(new("players", 0, 5, -1, null), (_, _) => Assert.Fail("The incomplete query was sent."));
        Assert.Contains("LimitedNumberOfSet", TakeProblem());
        service.ReportPoiData(null, _ => Assert.Fail("The missing point was sent."));
        Assert.Contains("CurrentPoiData is null", TakeProblem());
    }
}
