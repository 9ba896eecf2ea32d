/*
 * Checks that Python lists and dicts within a C# dictionary reach the platform as plain JSON,
 * through two services that wrap them under different keys.
 */
using Engine;
using Interpreter.Binding;
using QSDK;
using SdkTests.Bridge;
using Tests.Scripts;
using UNBridgeLib;

namespace SdkTests.Services;

public class ScriptValueTests
{
    [Fact]
    public void ScriptListsAndDictsReachPlatform() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            var platform = new FakePlatform();
            DesktopUtils.Platform = platform;
            // The loads function of Python returns a real list with a dict in it, whose None must
            // be written as null.
            using var json = PyObject.Import("json");
            using PyObject list = json.CallMethod<PyObject>("loads", """[1, {"b": null}]""");
            var values = new Dictionary<string, object?> { ["a"] = list, ["c"] = 2L };
            new TrellanService().SetExtraParams(values);
            Assert.Equal("""{"param":{"a":[1,{"b":null}],"c":2}}""", (string)platform.Sent[^1]["param"]!);
            new AppService().updateConfiguration(values);
            Assert.Equal("""{"config":{"a":[1,{"b":null}],"c":2}}""", (string)platform.Sent[^1]["param"]!);
            Frame.End();
        });
}
