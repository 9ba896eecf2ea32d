using System.Text.Json.Nodes;

namespace UNBridgeLib;

/// <summary>A file of answers and events for <see cref="MockUtils"/>.</summary>
public sealed class MockModule
{
    public string name = "";
    public MockMode mode;
    public MockMethod[] methods = [];
    public MockEvent[] events = [];
}

public enum MockMode
{
    /// <summary>What is enabled counts.</summary>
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
