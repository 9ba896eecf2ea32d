using System.Text.Json.Nodes;
using Engine;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.Translations))]

namespace Sdk.Desktop;

/// <summary>
/// Returns all texts unchanged and reports that none needs a translation, because there is no translation service on a desktop.
/// </summary>
sealed class Translations : PlatformService
{
    [Answers("registerTranslate")]
    void Ignore() { }

    [Answers("requestTranslateText", "requestTranslateTextWithMimeType", Event = "requestTranslateTextResult")]
    JsonObject Translate(JsonObject param) => new() { ["translateResult"] = Json.ToArray(param["translateStrings"]) };

    [Answers("requestCheckNeedTranslateText", Event = "requestCheckNeedTranslateTextResult")]
    JsonObject Check(JsonObject param) =>
        new()
        {
            ["checkNeedTranslateTextResult"] = new JsonArray([
                .. Json.ToArray(param["translateStrings"]).Select(_ => (JsonNode)false),
            ]),
        };
}
