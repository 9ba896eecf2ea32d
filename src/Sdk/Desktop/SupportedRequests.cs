/*
 * Both requests return what Platform.Supports says about a name, and differ only in the parameter
 * that holds this name: "key" or "apiName".
 */
using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.SupportedRequests))]

namespace Sdk.Desktop;

/// <summary>Reports which requests and events the platform side supports.</summary>
sealed class SupportedRequests : PlatformService
{
    [Answers("checkMethodEnable")]
    JsonNode IsEnabled(JsonObject param) => Platform.Supports(DataUtils.GetString(param, "key"));

    [Answers("requestiIsAvailable")]
    JsonNode IsAvailable(JsonObject param) => Platform.Supports(DataUtils.GetString(param, "apiName"));
}
