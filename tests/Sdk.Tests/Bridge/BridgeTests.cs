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
    readonly List<string> heard = [];

    public BridgeTests()
    {
        DesktopUtils.Platform = platform;
        UNBridge.InitBridge();
        BridgeCore.StopTimer();
        BridgeCore.Clock = clock;
        BridgeCore.StartTimer();
        BridgeCore.setCallBackTimeout(60000);
    }

    public override void Dispose()
    {
        BridgeCore.StopTimer();
        BridgeCore.Clock = TimeProvider.System;
        base.Dispose();
    }

    BridgeCallBack Listener(string name = "") =>
        new()
        {
            OnSuccess = data => heard.Add(name + data?.ToJsonString()),
            OnFailed = (code, reason) => heard.Add($"{name}failed {code} {reason}"),
            OnTimeout = () => heard.Add(name + "late"),
        };

    static void Receive(int source, int type, string target, long id = 0, int code = 0, string data = "{}") =>
        UNBridge.HandleMsgFromNative(
            $$"""{"source":{{source}},"type":{{type}},"target":"{{target}}","callback_id":{{id}},"code":{{code}},"failMsg":"why","data":{{data}}}"""
        );

    string Heard()
    {
        string text = string.Join(", ", heard);
        heard.Clear();
        return text;
    }

    [Fact]
    public void ACallAsksOnceWhetherItsNameIsSwitchedOnAndGetsItsAnswerOnce()
    {
        UNBridge.Call("first", new JsonObject { ["name"] = "Élan \"1\"" }, Listener());
        JsonObject sent = platform.Sent[^1];
        Assert.Equal("0 checkMethodEnable, 0 first", platform.TakeSent());
        long id = (long)sent["callback_id"]!;
        Assert.Equal(
            $$"""{"pallad_sdk_ver":1,"msg_id":{{sent["msg_id"]}},"source":1,"type":0,"target":"first","callback_id":{{id}},"param":"{\"name\":\"Élan \\\"1\\\"\"}"}""",
            Json.Write(sent)
        );
        Receive(1, 0, "first", id, data: "[1]");
        Receive(1, 0, "first", id, data: "[2]");
        Assert.Equal("[1]", Heard());

        // Calls within the same tick of the clock have different ids.
        UNBridge.Call("first", null, Listener("a"));
        UNBridge.Call("first", null, Listener("b"));
        Assert.Equal([id, id + 1], platform.Sent.Select(message => (long)message["callback_id"]!));
        Assert.Equal("0 first, 0 first", platform.TakeSent());
        Receive(1, 0, "first", id + 1, code: 7);
        // A success message of another type is not a response, but a failure message is.
        Receive(1, 1, "first", id);
        Receive(1, 1, "first", id, code: 8);
        Assert.Equal("bfailed 7 why, afailed 8 why", Heard());
    }

    [Fact]
    public void WhatIsSwitchedOffIsRefusedAtOnce()
    {
        const string Refused = """{"code":-9999,"message":"method invalid"}""";
        UNBridge.Call("offCall", null, Listener());
        UNBridge.Listen("offEvent", Listener());
        EventAnswers.Call("offRequest", null, "someEvent", Listener());
        Assert.Equal($"{Refused}, {Refused}, {Refused}", Heard());
        UNBridge.Call("offCall");
        Assert.Null(UNBridge.CallSync("offCall"));
        platform.TakeSent();
        UNBridge.UnListen("offEvent");
        UNBridge.Call("requestSDKInit");
        Assert.Equal("2 offEvent, 0 requestSDKInit", platform.TakeSent());
    }

    [Fact]
    public void WhoWaitsTooLongIsToldOnceAndOnTheMainThread()
    {
        // Only elapsed time counts, not changes of the system time.
        UNBridge.Call("slow", null, Listener("own"), 3000);
        UNBridge.Call("slow", null, Listener("common"));
        long[] ids = [.. platform.Sent.Skip(platform.Sent.Count - 2).Select(message => (long)message["callback_id"]!)];
        clock.Now = clock.Now.AddYears(1);
        clock.Pass(3000);
        Frame.Run(0.0);
        Assert.Equal("", Heard());
        clock.Pass(1);
        clock.Pass(1);
        Assert.Equal("", Heard());
        Frame.Run(0.0);
        Receive(1, 0, "slow", ids[0]);
        Assert.Equal("ownlate", Heard());

        // After a pause of the process, a response and its timeout can be pending together. The response has priority.
        UNBridge.HandleMsgFromEnder($$"""{"source":1,"callback_id":{{ids[1]}},"data":"answer"}""");
        clock.Pass(100000);
        Frame.Run(0.0);
        Assert.Equal("common\"answer\"", Heard());

        // After a long pause, the platform side gets time to respond.
        UNBridge.Call("slow", null, Listener("paused"), 3000);
        clock.Pass(1000);
        clock.Pass(100000);
        Frame.Run(0.0);
        clock.Pass(1000);
        Frame.Run(0.0);
        Assert.Equal("", Heard());
        clock.Pass(1001);
        Frame.Run(0.0);
        Assert.Equal("pausedlate", Heard());

        BridgeCore.setCallBackTimeout(0);
        Assert.Equal("[UNBridge]:timeout must > 0", TakeProblem());
    }

    [Fact]
    public void WhoeverAsksGetsARecord()
    {
        MainSDK sdk = QMSDKMgr.instance.SDK;
        for (int i = 0; i < 2; i++)
            sdk.SdkIsVerified(result => heard.Add($"{result.isVerified} {result.code} {result.message}"));
        long id = (long)platform.Sent[^1]["callback_id"]!;
        sdk.SdkUploadFile("large", "", "", null, result => heard.Add($"{result.code}")); // uploads have no timeout
        Receive(1, 0, "", id, code: 5);
        Assert.Equal("[UNBridge]:接口访问失败 5 why", TakeProblem());
        clock.Pass(60001);
        Frame.Run(0.0);
        Assert.Equal("False 5 why, False -321 UN - request time out", Heard());
    }

    [Fact]
    public void FilesCanAnswerInPlaceOfThePlatformSide()
    {
        using var folder = new TempFolder();
        const string Rest =
            """ "methods":[{"target":"offA","enable":true,"data":7},{"target":"offB","data":[1]}],"events":[{"target":"mocked","enable":true,"data":[{"tag":"a"},{"tag":"b"}]}]}""";
        File.WriteAllText(folder["0.json"], """{"methods":null,"events":[{"target":"empty","enable":true,"data":null}]}""");
        File.WriteAllText(folder["1.json"], $$"""{"name":"chosen","mode":0,{{Rest}}""");
        File.WriteAllText(folder["2.json"], $$"""{"name":"none","mode":2,{{Rest.Replace("7", "8")}}""");
        File.WriteAllText(folder["3.json"], "{");
        MockUtils.InitMockData(folder.Path);
        Assert.Contains("Cannot read the mock file", TakeProblem());
        UNBridge.Call("offA", null, Listener());
        UNBridge.Call("offB", null, Listener());
        Assert.Equal(7, UNBridge.CallSync("offA"));
        UNBridge.Listen("mocked", Listener());
        MockUtils.InvokeMockEvent("mocked", "b");
        MockUtils.InvokeMockEvent("mocked", "c");
        MockUtils.InvokeMockEvent("empty", "a");
        MockUtils.ClearMockData();
        Assert.Equal("""7, {"code":-9999,"message":"method invalid"}, {"tag":"b"}, {"tag":"a"}""", Heard());
    }

    [Fact]
    public void EventsGoToWhoListens()
    {
        UNBridge.Listen("event", Listener("a"));
        UNBridge.Listen("event", overOld: false, Listener("b"));
        Receive(2, 3, "event");
        UNBridge.Listen("event", Listener("c"));
        Receive(3, 3, "event");
        UNBridge.UnListen("event");
        Receive(2, 3, "event");
        Assert.Equal("a{}, c{}", Heard());
    }

    [Fact]
    public void RequestsThatShareAnEventAreAnsweredInTheirOrder()
    {
        static bool IsLast(JsonNode? data) => (bool)data!["last"]!;
        EventAnswers.Call("ask", null, "answer", Listener("a"), IsLast);
        EventAnswers.Call("ask", null, "answer", Listener("b"), IsLast);
        foreach (string last in new[] { "false", "true", "true", "true" })
            Receive(2, 3, "answer", data: $$"""{"last":{{last}}}""");
        Assert.Equal("""a{"last":false}, a{"last":true}, b{"last":true}""", Heard());
    }

    [Fact]
    public void ThePlatformSideCallsWhatTheGameHasRegistered()
    {
        UNBridge.RegisterAPI(
            "double",
            new BridgeAPI { OnCallBridgeAPI = (context, param) => context.CallBackResult((int)param! * 2) }
        );
        platform.Sent.Clear();
        UNBridge.HandleMsgFromNative("""{"source":2,"type":0,"msg_id":5,"target":"double","callback_id":9,"param":21}""");
        Assert.Equal(
            """{"pallad_sdk_ver":1,"msg_id":5,"source":2,"type":0,"target":"double","callback_id":9,"code":0,"failMsg":null,"data":42}""",
            Json.Write(platform.Sent[0])
        );
        Receive(2, 0, "other");
        const string Missing = "There is No Api Named[other],Are you had registered?";
        Assert.Equal((100, Missing), ((int)platform.Sent[1]["code"]!, (string)platform.Sent[1]["failMsg"]!));
        Assert.Equal("[UNBridge]:" + Missing, TakeProblem());
    }

    [Theory]
    [InlineData("""{"code":0,"value":true}""", true)]
    [InlineData("""{"code":0,"value":4611686018427387905}""", 4611686018427387905)]
    [InlineData("""{"code":0,"value":0.5}""", 0.5)]
    [InlineData("""{"code":0,"value":null}""", null)]
    public void QuestionsAreAnsweredWithPlainValues(string answer, object? value)
    {
        platform.Answer = answer;
        Assert.Equal(value, UNBridge.CallSync("question"));
    }

    [Fact]
    public void AFailedQuestionIsLoggedAndStillHasItsValue()
    {
        platform.Answer = """{"code":3,"failMsg":"why","value":"x"}""";
        Assert.Equal("x", UNBridge.CallSync("question"));
        Assert.Equal("[UNBridge]:{code:3],failMsg:why}", TakeProblem());
    }

    [Fact]
    public void NoSecretReachesTheLog()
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
            Listener()
        );
        Receive(
            2,
            3,
            "login",
            data: """{"token":"hunter2","more":"{\"emailPwd\":\"hunter2\"}","list":[{"accessToken":"hunter2"}]}"""
        );
        string log = string.Join('\n', Log.All);
        Assert.Contains("Ann", log);
        Assert.DoesNotContain("hunter2", log);
        Assert.DoesNotContain("123456", log);
    }

    [Fact]
    public void AFaultOfOneActionLeavesTheOthersAlone()
    {
        Loom.QueueOnMainThread(() => throw new InvalidOperationException("broken"));
        Loom.QueueOnMainThread(() => heard.Add("soon"));
        Loom.QueueOnMainThread(() => heard.Add("later"), 0.25f);
        Frame.Run(0.1);
        Assert.Contains("broken", TakeProblem());
        Assert.Equal("soon", Heard());
        Frame.Run(0.1);
        Assert.Equal("", Heard());
        Frame.Run(0.1);
        Assert.Equal("later", Heard());
    }
}
