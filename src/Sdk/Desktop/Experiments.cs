using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Experiments))]

namespace Sdk.Desktop;

/// <summary>Returns the game's default value for every experiment, because there are no experiments on a desktop.</summary>
sealed class Experiments : PlatformService
{
    readonly Dictionary<string, string> defaults = [];

    [Answers("requestRegisterExperiment")]
    JsonNode Register(JsonObject param)
    {
        JsonNode data = param["data"]!;
        defaults[DataUtils.GetString(data, "key")] = DataUtils.GetString(data, "defaultValue");
        return true;
    }

    [Answers("requestGetExperiment")]
    JsonNode GetValue(JsonObject param) => defaults.GetValueOrDefault(DataUtils.GetString(param, "key"), "");
}
