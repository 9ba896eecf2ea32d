/*
 * Answers both support queries through the same lookup, Platform.Knows, so no list of names is
 * kept here.
 */
using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Gate))]

namespace Sdk.Desktop;

/// <summary>Reports which requests and events the platform side supports.</summary>
sealed class Gate : PlatformService
{
    [Answers("checkMethodEnable")]
    JsonNode IsEnabled(JsonObject param) => Platform.Knows(DataUtils.GetString(param, "key"));

    /// <summary>
    /// The name to look up arrives under "apiName" here, not "key".
    /// </summary>
    [Answers("requestiIsAvailable")]
    JsonNode IsAvailable(JsonObject param) => Platform.Knows(DataUtils.GetString(param, "apiName"));
}
