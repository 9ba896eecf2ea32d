using QSDK;

namespace SdkTests.Desktop;

public sealed class LocationTests : PlatformTest
{
    const string Lyon = """
        { "location.place": { "country": "France", "city": "Lyon", "latitude": 45.76, "longitude": 4.83, "cityGeoNameId": 2996944 } }
        """;

    readonly LocationService service;

    public LocationTests() => service = new();

    [Fact]
    public void ThePlayerIsWhereTheSettingsSay()
    {
        Assert.Null(service.GetLocalLocationInfo());
        Assert.Equal(
            ErrorCode.LocationGetIPFail,
            Ask<int>(answer => service.FetchLocationInfoByIp((ret, _) => answer(ret.Error)))
        );

        Set(Lyon);
        var accurate = Ask<LocationInfo?>(answer => service.FetchAccurateLocation((_, place) => answer(place)));
        foreach (LocationInfo? place in new[] { accurate, service.GetLocalLocationInfo() })
            Assert.Equal(
                ("France", "Lyon", "", 45.76, 4.83, 2996944),
                (place!.Country, place.City, place.District, place.Latitude, place.Longitude, place.CityGeoNameId)
            );

        new AppService().changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyLocation, false);
        Assert.Null(service.GetLocalLocationInfo());
        Assert.Equal(
            ErrorCode.LocationNoLocationPermission,
            Ask<int>(answer => service.FetchAccurateLocation((ret, _) => answer(ret.Error)))
        );
    }

    [Fact]
    public void ReportedPointsAreFoundNearbyUntilTheyAreDeleted()
    {
        Set(Lyon);
        Report(new("players", "here", new() { ["team"] = "red" }));
        Report(new("players", "near", new() { ["team"] = "blue" }, longitude: 4.84, latitude: 45.76));
        Report(new("players", "far", null, longitude: 2.35, latitude: 48.86));
        Report(new("houses", "other", null));
        Restart();

        // Each of two simultaneous queries returns its own points.
        var found = new List<string>();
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
                    found.Add(string.Join(' ', points.Select(point => $"{point!.UniqueIdentifier} {point.DistanceFromPoint:0}")))
            );
        FramesUntil(() => found.Count == 2);
        Assert.Equal(["here 0 near 776", "near 776"], found);

        Assert.Equal(
            0,
            Ask<int>(answer => service.DeletePointsOfInformation("players", ["here", "near"], ret => answer(ret.Error)))
        );
        Assert.Equal(
            ["far"],
            Ask<List<NearPoiData?>>(answer =>
                    service.FetchNearPoiData(new("players", 0, 1e6, 4.8, 45.7, 10, null), (_, points) => answer(points))
                )
                .Select(point => point!.UniqueIdentifier)
        );
    }

    void Report(CurrentPoiData point) =>
        Assert.Equal(0, Ask<int>(answer => service.ReportPoiData(point, ret => answer(ret.Error))));

    [Fact]
    public void AQueryThatLacksSomethingIsNotSent()
    {
        service.FetchNearPoiData(new("players", 0, 5, -1, null), (_, _) => Assert.Fail("The incomplete query was sent."));
        Assert.Contains("LimitedNumberOfSet", TakeProblem());
        service.ReportPoiData(null, _ => Assert.Fail("The missing point was sent."));
        Assert.Contains("CurrentPoiData is null", TakeProblem());
    }
}
