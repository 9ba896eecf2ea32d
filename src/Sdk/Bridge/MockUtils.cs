using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;

namespace UNBridgeLib;

/// <summary>
/// Lets a developer answer requests and raise events from files, before there is a platform side that can. The files lie in the
/// folder "Mock" beside the client's content; each is a <see cref="MockModule"/>. Without that folder nothing is mocked.
/// </summary>
public static class MockUtils
{
    static readonly Dictionary<string, JsonNode?> MethodMockData = [];
    static readonly Dictionary<string, JsonNode?[]> EventMockData = [];

    public static void InitMockData() => InitMockData(Path.Combine(Application.streamingAssetsPath, "Mock"));

    internal static void InitMockData(string folder)
    {
        if (!Directory.Exists(folder))
            return;
        foreach (string file in Directory.GetFiles(folder, "*.json").Order(StringComparer.Ordinal))
        {
            Debug.Log("Mock File:" + file);
            try
            {
                Add(JsonUtility.FromJson<MockModule>(File.ReadAllText(file)));
            }
            catch (JsonException fault)
            {
                LogUtils.E($"This file cannot be read, and no further one is: {fault.Message}");
                return;
            }
        }
    }

    static void Add(MockModule module)
    {
        if (module.mode == MockMode.DisableAll)
            return;
        bool all = module.mode == MockMode.EnableAll;
        foreach (MockMethod method in module.methods.Where(method => all || method.enable))
            MethodMockData[method.target] = method.data;
        foreach (MockEvent raised in module.events.Where(raised => all || raised.enable))
            EventMockData[raised.target] = raised.data;
    }

    public static void ClearMockData()
    {
        MethodMockData.Clear();
        EventMockData.Clear();
    }

    /// <summary>Answers the request if there is an answer in the files.</summary>
    public static bool Call(string target, JsonNode? param, BridgeCallBack callback)
    {
        if (!MethodMockData.TryGetValue(target, out JsonNode? answer))
            return false;
        UNBridge.CallMock(target, param, answer, callback);
        return true;
    }

    public static bool CallSync(string target, out object? value)
    {
        bool isMocked = MethodMockData.TryGetValue(target, out JsonNode? answer);
        value = answer is null ? null : DataUtils.Unwrap(answer);
        return isMocked;
    }

    /// <summary>The event's data with this tag, or else its first.</summary>
    public static JsonNode? GetEventMockData(string target, string tag)
    {
        if (!EventMockData.TryGetValue(target, out JsonNode?[]? data))
            return null;
        return data.FirstOrDefault(item => item is JsonObject && item["tag"]?.GetValue<string>() == tag) ?? data.FirstOrDefault();
    }

    public static void InvokeMockEvent(string target, string tag) =>
        BridgeCore.InvokeMockEvent(target, GetEventMockData(target, tag));

    public static void InvokeMockEvent(string target, JsonNode? data)
    {
        if (EventMockData.ContainsKey(target))
            BridgeCore.InvokeMockEvent(target, data);
    }
}
