using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;

namespace UNBridgeLib;

/// <summary>
/// Answers requests and raises events from files, so that developers can test features that the platform side does not support
/// yet. The files are in the directory "Mock" of the client's content; each contains a <see cref="MockModule"/>. Without this
/// directory, nothing is mocked.
/// </summary>
public static class MockUtils
{
    static readonly Dictionary<string, JsonNode?> MethodMockData = [];
    static readonly Dictionary<string, JsonNode?[]> EventMockData = [];

    public static void InitMockData() => InitMockData(Path.Combine(Application.streamingAssetsPath, "Mock"));

    internal static void InitMockData(string directory)
    {
        if (!Directory.Exists(directory))
            return;
        foreach (string file in Directory.GetFiles(directory, "*.json").Order(StringComparer.Ordinal))
        {
            Debug.Log("Mock File:" + file);
            try
            {
                AddModule(JsonUtility.FromJson<MockModule>(File.ReadAllText(file)));
            }
            catch (JsonException exception)
            {
                LogUtils.E($"Cannot read the mock file {file}, the remaining files are skipped: {exception.Message}");
                return;
            }
        }
    }

    static void AddModule(MockModule module)
    {
        if (module.mode == MockMode.DisableAll)
            return;
        bool isAllEnabled = module.mode == MockMode.EnableAll;
        foreach (MockMethod method in module.methods.Where(method => isAllEnabled || method.enable))
            MethodMockData[method.target] = method.data;
        foreach (MockEvent mockEvent in module.events.Where(mockEvent => isAllEnabled || mockEvent.enable))
            EventMockData[mockEvent.target] = mockEvent.data;
    }

    public static void ClearMockData()
    {
        MethodMockData.Clear();
        EventMockData.Clear();
    }

    /// <summary>Answers a request from the mock files. Returns false if they contain no answer.</summary>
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

    /// <summary>
    /// Returns the mock data of an event that has a tag, or the event's first data if none has this tag. Returns null if the
    /// event is not mocked.
    /// </summary>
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
