using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.RegularExpressions;

namespace UNBridgeLib;

/// <summary>Masks tokens, passwords and codes in logged messages.</summary>
static partial class Secrets
{
    static readonly string[] secretSuffixes = ["token", "password", "pwd", "cookie", "secret"];

    /// <summary>
    /// Keys that end in "code" are not secret if they contain one of these words: readers of a report need values such as an
    /// error code.
    /// </summary>
    static readonly string[] publicWords = ["error", "status", "result", "country", "language", "currency"];

    [GeneratedRegex(@"(?<=[?&#])([^=?&#\s]+)=([^&#\s]+)")]
    private static partial Regex LinkParameter { get; }

    /// <summary>Matches a JSON object with at least one member. Names such as "{Ann}" do not match.</summary>
    [GeneratedRegex(@"\{[^}]*:")]
    private static partial Regex ObjectMember { get; }

    /// <summary>
    /// Returns a message with its secrets replaced by asterisks, including those in strings that contain JSON. For text that is
    /// not JSON, only the length is returned.
    /// </summary>
    public static string Redact(string json)
    {
        try
        {
            return Json.Serialize(Redact("", JsonNode.Parse(json)));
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
            // Only strings are masked: a number under "code" is the status of a request.
            case JsonValue stringValue when stringValue.GetValueKind() == JsonValueKind.String:
                string content = stringValue.GetValue<string>();
                if (IsSecret(key))
                    return content == "" ? "" : "***";
                return content is ['{' or '[', ..] && ObjectMember.IsMatch(content)
                    ? Redact(content)
                    : LinkParameter.Replace(
                        content,
                        match => IsSecret(match.Groups[1].Value) ? $"{match.Groups[1].Value}=***" : match.Value
                    );
            default:
                return value?.DeepClone();
        }
    }

    static bool IsSecret(string key) =>
        secretSuffixes.Any(suffix => key.EndsWith(suffix, StringComparison.OrdinalIgnoreCase))
        || key.EndsWith("code", StringComparison.OrdinalIgnoreCase)
            && !publicWords.Any(word => key.Contains(word, StringComparison.OrdinalIgnoreCase));
}
