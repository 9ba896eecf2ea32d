/*
 * Tests the messages between the SDK and the platform: calls, responses, events, timeouts, mock
 * files and logging. FakePlatform records what is sent, and the tests play the platform's part
 * through ReceiveMessage or raw JSON. Callbacks write to results, which TakeResults joins and
 * empties, so each assertion sees what happened since the last one. Time passes through
 * clock.Advance, and work queued for the main thread runs in Frame.Run.
 */
using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using Tests;
using UNBridgeLib;

namespace SdkTests.Bridge;

public sealed class BridgeTests : SdkTest
{
    readonly FakePlatform platform = new();
    readonly ManualClock clock = new();
    readonly List<string> results = [];

    public BridgeTests()
    {
        DesktopUtils.Platform = platform;
        UNBridge.InitBridge();
        // The timer is stopped and started around the change of the clock, so that it runs on the
        // manual one.
        BridgeCore.StopTimer();
        BridgeCore.Clock = clock;
        BridgeCore.StartTimer();
        // Calls without a timeout of their own use this one, in milliseconds.
        BridgeCore.setCallBackTimeout(60000);
    }

    public override void Dispose()
    {
        // The bridge state is static. The timer stops before the system clock returns, so that
        // nothing is left running for the next test.
        BridgeCore.StopTimer();
        BridgeCore.Clock = TimeProvider.System;
        base.Dispose();
    }

    /// <summary>
    /// The name shows which callback ran: "a" with data {} gives "a{}", and with code 8 it gives
    /// "afailed 8 why".
    /// </summary>
    BridgeCallBack CreateCallback(string name = "") =>
        new()
        {
            OnSuccess = data => results.Add(name + data?.ToJsonString()),
            OnFailed = (code, reason) => results.Add($"{name}failed {code} {reason}"),
            OnTimeout = () => results.Add(name + "late"),
        };

    /// <summary>
    /// Source 1 with type 0 answers a call, source 2 with type 3 raises an event, and source 2 with
    /// type 0 calls a registered API. The data is inserted as raw JSON, so a string needs its own
    /// quotes.
    /// </summary>
    static void ReceiveMessage(int source, int type, string target, long id = 0, int code = 0, string data = "{}") =>
        UNBridge.HandleMsgFromNative(
            $$"""{"source":{{source}},"type":{{type}},"target":"{{target}}","callback_id":{{id}},"code":{{code}},"failMsg":"why","data":{{data}}}"""
        );

    string TakeResults()
    {
        string text = string.Join(", ", results);
        results.Clear();
        return text;
    }

    [Fact]
    public void CallChecksMethodOnceAndReceivesOneResponse()
    {
        UNBridge.Call("first", new JsonObject { ["name"] = "Élan \"1\"" }, CreateCallback());
        // Read before TakeSent, which empties the list.
        JsonObject sent = platform.Sent[^1];
        Assert.Equal("0 checkMethodEnable, 0 first", platform.TakeSent());
        long id = (long)sent["callback_id"]!;
        // The parameters travel as a string that contains JSON, so their quotes are escaped once
        // more, while É stays as it is.
        Assert.Equal(
            $$"""{"pallad_sdk_ver":1,"msg_id":{{sent["msg_id"]}},"source":1,"type":0,"target":"first","callback_id":{{id}},"param":"{\"name\":\"Élan \\\"1\\\"\"}"}""",
            Json.Serialize(sent)
        );
        ReceiveMessage(1, 0, "first", id, data: "[1]");
        // The first response has used up the callback, so this one is dropped.
        ReceiveMessage(1, 0, "first", id, data: "[2]");
        Assert.Equal("[1]", TakeResults());

        // Calls within the same tick of the clock have different ids.
        UNBridge.Call("first", null, CreateCallback("a"));
        UNBridge.Call("first", null, CreateCallback("b"));
        // The first call is answered, so its id is free and "a" gets it again. As "a" is still
        // pending, "b" gets the next one. The method is not checked a second time.
        Assert.Equal([id, id + 1], platform.Sent.Select(message => (long)message["callback_id"]!));
        Assert.Equal("0 first, 0 first", platform.TakeSent());
        ReceiveMessage(1, 0, "first", id + 1, code: 7);
        // A success message of another type is not a response, but a failure message is.
        ReceiveMessage(1, 1, "first", id);
        ReceiveMessage(1, 1, "first", id, code: 8);
        Assert.Equal("bfailed 7 why, afailed 8 why", TakeResults());
    }

    [Fact]
    public void DisabledMethodsAreRejectedImmediately()
    {
        const string Rejection = """{"code":-9999,"message":"method invalid"}""";
        UNBridge.Call("offCall", null, CreateCallback());
        UNBridge.Listen("offEvent", CreateCallback());
        EventAnswers.Call("offRequest", null, "someEvent", CreateCallback());
        // The rejection arrives as data through OnSuccess; OnFailed would have put "failed" in
        // front.
        Assert.Equal($"{Rejection}, {Rejection}, {Rejection}", TakeResults());
        UNBridge.Call("offCall");
        Assert.Null(UNBridge.CallSync("offCall"));
        platform.TakeSent();
        UNBridge.UnListen("offEvent");
        UNBridge.Call("requestSDKInit");
        // Stopping to listen is sent even for a disabled event, and requestSDKInit goes out
        // without a preceding check.
        Assert.Equal("2 offEvent, 0 requestSDKInit", platform.TakeSent());
    }

    [Fact]
    public void TimeoutCallbackRunsOnceOnMainThread()
    {
        // Only elapsed time counts, not changes of the system time.
        UNBridge.Call("slow", null, CreateCallback("own"), 3000);
        UNBridge.Call("slow", null, CreateCallback("common"));
        // A check of the method precedes the calls, so the ids come from the last two messages.
        long[] ids = [.. platform.Sent.Skip(platform.Sent.Count - 2).Select(message => (long)message["callback_id"]!)];
        clock.Now = clock.Now.AddYears(1);
        clock.Advance(3000);
        Frame.Run(0.0);
        // Exactly 3000 ms is not late yet. The callback needs more than its timeout, which the
        // next millisecond provides.
        Assert.Equal("", TakeResults());
        clock.Advance(1);
        // Another tick while the callback waits for the frame must not queue it twice.
        clock.Advance(1);
        Assert.Equal("", TakeResults());
        Frame.Run(0.0);
        // The timeout has removed the callback, so a late response has no effect.
        ReceiveMessage(1, 0, "slow", ids[0]);
        Assert.Equal("ownlate", TakeResults());

        // After a pause of the process, a response and its timeout can be pending together. The response has priority.
        UNBridge.HandleMsgFromEnder($$"""{"source":1,"callback_id":{{ids[1]}},"data":"answer"}""");
        clock.Advance(100000);
        Frame.Run(0.0);
        Assert.Equal("common\"answer\"", TakeResults());

        // After a long pause, the platform side gets time to respond.
        UNBridge.Call("slow", null, CreateCallback("paused"), 3000);
        clock.Advance(1000);
        clock.Advance(100000);
        Frame.Run(0.0);
        clock.Advance(1000);
        Frame.Run(0.0);
        // Apart from the long jump, 1000 + 1000 ms have passed, less than 3000. The next 1001 ms
        // make it 3001, and the callback runs.
        Assert.Equal("", TakeResults());
        clock.Advance(1001);
        Frame.Run(0.0);
        Assert.Equal("pausedlate", TakeResults());

        BridgeCore.setCallBackTimeout(0);
        Assert.Equal("[UNBridge]:timeout must > 0", TakeProblem());
    }

    [Fact]
    public void FailedRequestsReturnResultObjects()
    {
        MainSDK sdk = QMSDKMgr.instance.SDK;
        for (int i = 0; i < 2; i++)
            sdk.SdkIsVerified(result => results.Add($"{result.isVerified} {result.code} {result.message}"));
        // This is the id of the second request. The first one stays unanswered and runs into the
        // timeout.
        long id = (long)platform.Sent[^1]["callback_id"]!;
        sdk.SdkUploadFile("large", "", "", null, result => results.Add($"{result.code}")); // uploads have no timeout
        // The target is empty, so the response is matched by its id alone.
        ReceiveMessage(1, 0, "", id, code: 5);
        Assert.Equal("[UNBridge]:接口访问失败 5 why", TakeProblem());
        clock.Advance(60001);
        Frame.Run(0.0);
        // The upload adds no third result, although more than the common timeout has passed.
        Assert.Equal("False 5 why, False -321 UN - request time out", TakeResults());
    }

    [Fact]
    public void MockFilesReplacePlatformResponses()
    {
        using var directory = new TempDirectory();
        const string CommonMembers =
            """ "methods":[{"target":"offA","enable":true,"data":7},{"target":"offB","data":[1]}],"events":[{"target":"mocked","enable":true,"data":[{"tag":"a"},{"tag":"b"}]}]}""";
        // Members that are null and a missing name must not stop the other files from loading.
        File.WriteAllText(directory["0.json"], """{"methods":null,"events":[{"target":"empty","enable":true,"data":null}]}""");
        File.WriteAllText(directory["1.json"], $$"""{"name":"chosen","mode":0,{{CommonMembers}}""");
        // Has the same targets with 8 instead of 7, so the 7 below shows that the file with mode 0
        // is used.
        File.WriteAllText(directory["2.json"], $$"""{"name":"none","mode":2,{{CommonMembers.Replace("7", "8")}}""");
        File.WriteAllText(directory["3.json"], "{");
        MockUtils.InitMockData(directory.Path);
        Assert.Contains("Cannot read the mock file", TakeProblem());
        UNBridge.Call("offA", null, CreateCallback());
        // This entry has no "enable" member and is treated as disabled.
        UNBridge.Call("offB", null, CreateCallback());
        Assert.Equal(7, UNBridge.CallSync("offA"));
        UNBridge.Listen("mocked", CreateCallback());
        MockUtils.InvokeMockEvent("mocked", "b");
        // No entry has the tag "c", so the listener receives the first one, "a".
        MockUtils.InvokeMockEvent("mocked", "c");
        MockUtils.InvokeMockEvent("empty", "a");
        MockUtils.ClearMockData();
        Assert.Equal("""7, {"code":-9999,"message":"method invalid"}, {"tag":"b"}, {"tag":"a"}""", TakeResults());
    }

    [Fact]
    public void EventsReachCurrentListener()
    {
        UNBridge.Listen("event", CreateCallback("a"));
        // With overOld false, the existing listener "a" stays and "b" is not used. The call
        // without it below replaces "a" with "c".
        UNBridge.Listen("event", overOld: false, CreateCallback("b"));
        ReceiveMessage(2, 3, "event");
        UNBridge.Listen("event", CreateCallback("c"));
        ReceiveMessage(3, 3, "event");
        UNBridge.UnListen("event");
        ReceiveMessage(2, 3, "event");
        Assert.Equal("a{}, c{}", TakeResults());
    }

    /// <summary>
    /// Both requests wait for the same event. The first receives each message until IsLast is true,
    /// then the second takes over. The fourth message finds no request and is dropped.
    /// </summary>
    [Fact]
    public void RequestsWithSharedEventAreAnsweredInOrder()
    {
        static bool IsLast(JsonNode? data) => (bool)data!["last"]!;
        EventAnswers.Call("ask", null, "answer", CreateCallback("a"), IsLast);
        EventAnswers.Call("ask", null, "answer", CreateCallback("b"), IsLast);
        foreach (string last in new[] { "false", "true", "true", "true" })
            ReceiveMessage(2, 3, "answer", data: $$"""{"last":{{last}}}""");
        Assert.Equal("""a{"last":false}, a{"last":true}, b{"last":true}""", TakeResults());
    }

    [Fact]
    public void PlatformCallsRegisteredMethods()
    {
        UNBridge.RegisterAPI(
            "double",
            new BridgeAPI { OnCallBridgeAPI = (context, param) => context.CallBackResult((int)param! * 2) }
        );
        platform.Sent.Clear();
        // The reply repeats msg_id and callback_id, by which the platform can match it, and
        // carries 21 * 2 = 42.
        UNBridge.HandleMsgFromNative("""{"source":2,"type":0,"msg_id":5,"target":"double","callback_id":9,"param":21}""");
        Assert.Equal(
            """{"pallad_sdk_ver":1,"msg_id":5,"source":2,"type":0,"target":"double","callback_id":9,"code":0,"failMsg":null,"data":42}""",
            Json.Serialize(platform.Sent[0])
        );
        // A call to an unregistered name is answered with code 100 and also logged.
        ReceiveMessage(2, 0, "other");
        const string Missing = "There is No Api Named[other],Are you had registered?";
        Assert.Equal((100, Missing), ((int)platform.Sent[1]["code"]!, (string)platform.Sent[1]["failMsg"]!));
        Assert.Equal("[UNBridge]:" + Missing, TakeProblem());
    }

    /// <summary>
    /// The long number is 2^62 + 1, which a double cannot hold exactly, so it shows that integers
    /// are not read as floating point.
    /// </summary>
    [Theory]
    [InlineData("""{"code":0,"value":true}""", true)]
    [InlineData("""{"code":0,"value":4611686018427387905}""", 4611686018427387905)]
    [InlineData("""{"code":0,"value":0.5}""", 0.5)]
    [InlineData("""{"code":0,"value":null}""", null)]
    public void SynchronousCallReturnsPlainValue(string response, object? value)
    {
        platform.Response = response;
        Assert.Equal(value, UNBridge.CallSync("question"));
    }

    /// <summary>
    /// An error code leads to a log entry, not an exception, and the value is still returned.
    /// </summary>
    [Fact]
    public void FailedSynchronousCallIsLoggedAndReturnsValue()
    {
        platform.Response = """{"code":3,"failMsg":"why","value":"x"}""";
        Assert.Equal("x", UNBridge.CallSync("question"));
        Assert.Equal("[UNBridge]:{code:3],failMsg:why}", TakeProblem());
    }

    [Fact]
    public void SecretsAreNotLogged()
    {
        LogUtils.DEBUG = true;
        UNBridge.Call(
            "login",
            new JsonObject
            {
                ["password"] = "hunter2",
                ["code"] = "123456",
                ["name"] = "Ann",
            },
            CreateCallback()
        );
        // Sensitive members also have to be found inside arrays and inside a string that itself
        // contains JSON.
        ReceiveMessage(
            2,
            3,
            "login",
            data: """{"token":"hunter2","more":"{\"emailPwd\":\"hunter2\"}","list":[{"accessToken":"hunter2"}]}"""
        );
        string log = string.Join('\n', Log.All);
        // Proves that the messages were logged at all; otherwise the checks below would pass on an
        // empty log.
        Assert.Contains("Ann", log);
        Assert.DoesNotContain("hunter2", log);
        Assert.DoesNotContain("123456", log);
    }

    [Fact]
    public void ExceptionInQueuedActionDoesNotAffectOthers()
    {
        Loom.QueueOnMainThread(() => throw new InvalidOperationException("broken"));
        Loom.QueueOnMainThread(() => results.Add("soon"));
        Loom.QueueOnMainThread(() => results.Add("later"), 0.25f);
        Frame.Run(0.1);
        // The exception is logged, and the action queued after it still runs in the same frame.
        Assert.Contains("broken", TakeProblem());
        Assert.Equal("soon", TakeResults());
        Frame.Run(0.1);
        Assert.Equal("", TakeResults());
        Frame.Run(0.1);
        // The frames add up to 0.3 seconds here, past the delay of 0.25; after two frames it was
        // 0.2.
        Assert.Equal("later", TakeResults());
    }
}
