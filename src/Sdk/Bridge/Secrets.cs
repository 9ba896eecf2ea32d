using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;

namespace UNBridgeLib;

/// <summary>Keeps tokens, passwords and codes out of what is logged.</summary>
static partial class Secrets
{
    static readonly string[] endings = ["token", "password", "pwd", "cookie", "secret"];

    /// <summary>Their codes are no secrets: whoever reads the report looks for them.</summary>
    static readonly string[] open = ["error", "status", "result", "country", "language", "currency"];

    [GeneratedRegex(@"(?<=[?&#])([^=?&#\s]+)=([^&#\s]+)")]
    private static partial Regex LinkParameter { get; }

    /// <summary>Only objects have members that could be secret: "{Ann}" and "[Ann]" are names.</summary>
    [GeneratedRegex(@"\{[^}]*:")]
    private static partial Regex Member { get; }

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
                return content is ['{' or '[', ..] && Member.IsMatch(content)
                    ? Redact(content)
                    : LinkParameter.Replace(
                        content,
                        part => IsSecret(part.Groups[1].Value) ? $"{part.Groups[1].Value}=***" : part.Value
                    );
            default:
                return value?.DeepClone();
        }
    }

    static bool IsSecret(string key) =>
        endings.Any(ending => key.EndsWith(ending, StringComparison.OrdinalIgnoreCase))
        || key.EndsWith("code", StringComparison.OrdinalIgnoreCase)
            && !open.Any(word => key.Contains(word, StringComparison.OrdinalIgnoreCase));
}
