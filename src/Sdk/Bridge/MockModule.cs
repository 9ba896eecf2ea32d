using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>A file with mock answers and events for <see cref="MockUtils"/>.</summary>
public sealed class MockModule
{
    public string name = "";
    public MockMode mode;
    public MockMethod[] methods = [];
    public MockEvent[] events = [];
}

public enum MockMode
{
    /// <summary>Uses only the enabled methods and events.</summary>
    Optional,
    EnableAll,
    DisableAll,
}

public sealed class MockMethod
{
    public string target = "";
    public int type;
    public bool enable;
    public JsonNode? param;
    public JsonNode? data;
}

public sealed class MockEvent
{
    public string target = "";
    public bool enable;
    public JsonNode?[] data = [];
}
