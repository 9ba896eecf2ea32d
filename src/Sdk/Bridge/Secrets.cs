using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;

namespace UNBridgeLib;

/// <summary>Keeps tokens, passwords and codes out of what is logged.</summary>
static partial class Secrets
{
    static readonly string[] endings = ["token", "password", "pwd", "cookie", "secret"];

    /// <summary>Codes of such things are known to everybody, and whoever reads the report looks for them.</summary>
    static readonly string[] harmless = ["error", "status", "result", "country", "language", "currency"];

    [GeneratedRegex("(?<=[?&#])([^=&#]+)=([^&#]+)")]
    private static partial Regex LinkParameter { get; }

    /// <summary>The message with stars for its secrets, also for those in texts that are JSON themselves.</summary>
    public static string Redact(string json)
    {
        try
        {
            return Json.Write(Redact("", JsonNode.Parse(json)));
        }
        catch (JsonException)
        {
            return $"({json.Length} characters)";
        }
    }

    static JsonNode? Redact(string key, JsonNode? value)
    {
        switch (value)
        {
            case JsonObject members:
                return new JsonObject(
                    members.Select(member => KeyValuePair.Create(member.Key, Redact(member.Key, member.Value)))
                );
            case JsonArray items:
                return new JsonArray([.. items.Select(item => Redact(key, item))]);
            // A number under "code" says how a request went.
            case JsonValue text when text.GetValueKind() == JsonValueKind.String:
                string content = text.GetValue<string>();
                if (IsSecret(key))
                    return content == "" ? "" : "***";
                // "[Ann]" is a name. Only objects have members that could be secret.
                return content.StartsWith('{') || content.StartsWith('[') && content.Contains('{')
                    ? Redact(content)
                    : LinkParameter.Replace(
                        content,
                        part => IsSecret(part.Groups[1].Value) ? $"{part.Groups[1].Value}=***" : part.Value
                    );
            default:
                return value?.DeepClone();
        }
    }

    static bool IsSecret(string key)
    {
        return Ends("code") ? !harmless.Any(word => key.Contains(word, StringComparison.OrdinalIgnoreCase)) : endings.Any(Ends);

        bool Ends(string ending) => key.EndsWith(ending, StringComparison.OrdinalIgnoreCase);
    }
}
