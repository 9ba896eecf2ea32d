/*
 * Lets the services run against RecordingPlatform, which answers queries itself and adds each call
 * as "target parameters" to the list that it shares with the test. The constructor installs it
 * before a service is used and then clears the list, so a test starts with an empty one. The tests
 * call a service and compare the recorded lines, and take the logged problems where input is
 * refused.
 */
using System.Text.Json;
using Engine;
using QSDK;
using UNBridgeLib;

namespace SdkTests.Services;

/// <summary>Tests the messages that the services for reports, devices and partners send to the platform side.</summary>
public sealed class MonitorTests : SdkTest
{
    readonly List<string> sent = [];

    public MonitorTests()
    {
        GLog.Level = QSDK.LogLevel.Error;
        UNBridge.InitBridge();
        DesktopUtils.Platform = new RecordingPlatform(sent);
        // Reading the property gets the start of the service over with, and the messages that this
        // may send are cleared below.
        _ = Report.Service;
        sent.Clear();
    }

    [Fact]
    public void ReportsAreSentUnchanged()
    {
        IMonitorService monitor = Report.Service!.Monitor;
        // A report from another thread must wait for the next frame. Join makes sure that the call
        // is over, so the empty list proves the delay and not a slow thread.
        var other = new Thread(() => monitor.ReportException(new("Error", "Err", "stack", "", null)));
        other.Start();
        other.Join();
        Assert.Empty(sent); // The next frame sends the report.
        Frame.Run(0.0);
        monitor.StopTrace("start", 5000, "Village");
        monitor.LogEvent("ping", null, """{"to":"a"}""", null);
        // An empty version is logged as a problem and sends nothing.
        monitor.ReportPatchVersion("");
        Assert.Contains("version is null", TakeProblem());
        // The category must be valid JSON, because it becomes part of the message as an object and
        // not as a string. Broken text throws before anything is sent.
        Assert.ThrowsAny<JsonException>(() => monitor.LogEvent("ping", "{", null, null));
        // The fields of the event become the category, and the error code keeps its type: "404"
        // stays a string and 404 a number. Both events are also logged as problems.
        new DiagnosisService().ReportCdnEvent(new DownloadCdnResourceFail { ErrorCode = "404" });
        new DiagnosisService().ReportCdnEvent(new UpdateCdnResourceFail { ErrorCode = 404 });
        Assert.Contains("cdn_file_download_fail", TakeProblem());
        Assert.Contains("cdn_res_update_fail", TakeProblem());
        // The exception comes first because the frame ran before the other calls. Its last two
        // arguments, an empty string and null, don't appear in the message.
        Assert.Equal(
            [
                """requestQMLogException {"name":"Error","reason":"Err","stack":"stack"}""",
                """endTrace {"launchTag":"start","endActivityName":"Village","maxTimeMs":5000}""",
                """requestQMLogEvent {"data":{"event":"ping","metric":null,"category":{"to":"a"},"extraValue":null}}""",
                """requestQMLogEvent {"data":{"event":"cdn_file_download_fail","metric":null,"category":"""
                    + """{"cdn_ip":null,"url":null,"error_code":"404","error_msg":null},"extraValue":null}}""",
                """requestQMLogEvent {"data":{"event":"cdn_res_update_fail","metric":{},"category":"""
                    + """{"res_version":null,"error_code":404,"error_msg":null},"extraValue":null}}""",
            ],
            sent
        );
    }

    [Fact]
    public void DeviceIsMonitoredOnlyWhileThereAreListeners()
    {
        var system = new SystemService();
        var events = new List<bool>();
        SystemFetchChargingStatusEventHandler handler = events.Add;
        // Adding null doesn't count as a listener. The two additions that follow make two
        // listeners and the first removal leaves one, so the platform is told once to register,
        // and to unregister when the last one goes.
        system.ChargingEvent += null;
        system.ChargingEvent += handler;
        system.ChargingEvent += handler;
        system.ChargingEvent -= handler;
        Assert.Equal(["batteryRegisterReceiver "], sent);
        system.ChargingEvent -= handler;
        Assert.Equal(["batteryRegisterReceiver ", "batteryUnregisterReciver "], sent);
        sent.Clear();
        system.ScreenBrightness = 1.0;
        // A value above 1 throws and sends nothing, so the list still has the one message for 1.0.
        Assert.Throws<ArgumentOutOfRangeException>(() => system.ScreenBrightness = 1.5);
        Assert.Equal(["""setScreenBrightness {"brightness":1}"""], sent);
        // The platform answers these queries with null, for which the properties have default
        // values.
        Assert.Equal((NetworkState.Unknown, SystemScreenType.NotAnomalous), (system.NetworkState, system.ScreenType));
    }

    [Fact]
    public void RemoteConfigurationDefaultsAreSentAsText()
    {
        var firebase = new FirebaseService();
        sent.Clear();
        // Values are sent as .NET writes them, so true becomes "True" with a capital letter, while
        // null stays null and doesn't become an empty string.
        firebase.SetRemoteConfigDefaults(
            new()
            {
                ["a"] = 1,
                ["b"] = true,
                ["c"] = null,
            }
        );
        Assert.Equal(["""setFirebaseRemoteConfigDefaults {"defaultConfig":{"a":"1","b":"True","c":null}}"""], sent);
        Assert.Equal((null, 0L), (firebase.GetRemoteConfigString("a"), firebase.GetRemoteConfigLong("a")));
        Assert.Null(new AppsFlyerService().GetAppsFlyerUID());
        sent.Clear();
        Trellan.Service!.StartSceneSpeedTest("", "5");
        Assert.Contains("IP or sceneId is null", TakeProblem());
        // Just the last message is compared, so those that the first use of the service may send
        // don't matter.
        Trellan.Service!.StartSceneSpeedTest("10.0.0.1", "5");
        Assert.Equal("""startUDPSceneTest {"ip":"10.0.0.1","battleID":"5"}""", sent[^1]);
    }

    /// <summary>Records the messages of calls. It supports all methods and returns null as their values.</summary>
    sealed class RecordingPlatform(List<string> sent) : IPlatformSide
    {
        /// <summary>
        /// Messages of other types are dropped, so the expected lists contain calls alone. Queries
        /// don't come through here and aren't recorded either.
        /// </summary>
        public void Post(string message)
        {
            BridgeMsg request = MsgUtils.ParseMsg(message);
            if (request.Type == BridgeCore.TYPE_CALL)
                sent.Add($"{request.Target} {request.Param}");
        }

        /// <summary>
        /// Code 0 with a null value is a successful answer without data, which shows what the
        /// services make of missing values.
        /// </summary>
        public string Query(string message) =>
            MsgUtils.ParseMsg(message).Target == "checkMethodEnable"
                ? """{"code":0,"failMsg":"","value":true}"""
                : """{"code":0,"failMsg":"","value":null}""";
    }
}
