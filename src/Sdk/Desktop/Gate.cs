using System.Text.Json.Nodes;
using UNBridgeLib;

namespace Sdk.Desktop;

/// <summary>Says what this platform side can do.</summary>
sealed class Gate : PlatformService
{
    [Answers("checkMethodEnable")]
    bool IsEnabled(JsonObject param) => Platform.Knows(DataUtils.GetString(param, "key"));

    [Answers("requestiIsAvailable")]
    bool IsAvailable(JsonObject param) => Platform.Knows(DataUtils.GetString(param, "apiName"));
}
