/*
 * Turns a damaged JSON text into one that can be parsed, by cutting it after the last complete
 * value and closing what is still open. Repair runs through the tokens once, while UpdateLevels
 * keeps a stack of the open objects and lists. The stack supplies both the missing brackets and
 * the location for the error message.
 */
using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Repairs a JSON text that is incomplete or invalid: the part before the error is kept. The logged error names the line, scene
/// object and field.
/// </summary>
static class JsonRepairer
{
    internal static byte[] Repair(ReadOnlySpan<byte> text, string file)
    {
        var openLevels = new List<Level>();
        var reader = new Utf8JsonReader(
            text,
            new()
            {
                CommentHandling = JsonCommentHandling.Skip,
                AllowTrailingCommas = true,
                MaxDepth = StoredFile.MaxDepth,
            }
        );
        int validLength = 0;
        string closingBrackets = "";
        try
        {
            while (reader.Read())
            {
                UpdateLevels(ref reader, openLevels);
                // A cut after a property name would leave it without a value. For {"a": 1, "b": x
                // the cut therefore stays after the 1, and the result is {"a": 1}.
                if (reader.TokenType == JsonTokenType.PropertyName)
                    continue;
                validLength = (int)reader.BytesConsumed;
                // The innermost level is last in the list but must be closed first. For {"a": [1,
                // 2, x the kept text ends after the 2, and "]}" is added.
                closingBrackets = string.Concat(Enumerable.Reverse(openLevels).Select(level => level.ClosingBracket));
            }
        }
        catch (JsonException e)
        {
            string objectPath = string.Join("/", openLevels.Select(level => level.Name).Where(name => name is not null));
            // Lists have no field of their own, so an error inside one is reported at the field of
            // the nearest enclosing object that has one.
            string? field = openLevels.LastOrDefault(level => level.Field is not null)?.Field;
            Debug.LogError(
                $"{file}, line {e.LineNumber + 1}, {objectPath}, at {field}: {e.GetShortMessage()} The rest of the file is ignored."
            );
        }
        // The kept part is copied verbatim with its comments, so the parser of the result must
        // accept them, too. The length is 0 if not even the first token was valid.
        return validLength == 0 ? "{}"u8.ToArray() : [.. text[..validLength], .. Encoding.UTF8.GetBytes(closingBrackets)];
    }

    static void UpdateLevels(ref Utf8JsonReader reader, List<Level> openLevels)
    {
        switch (reader.TokenType)
        {
            case JsonTokenType.StartObject:
                openLevels.Add(new() { ClosingBracket = '}' });
                break;
            case JsonTokenType.StartArray:
                openLevels.Add(new() { ClosingBracket = ']' });
                break;
            case JsonTokenType.EndObject or JsonTokenType.EndArray:
                openLevels.RemoveAt(openLevels.Count - 1);
                break;
            case JsonTokenType.PropertyName:
                openLevels[^1].Field = reader.GetString();
                break;
            case JsonTokenType.String when openLevels is [.., { Field: "name" } level]:
                level.Name = reader.GetString();
                break;
        }
    }

    /// <summary>A JSON object or list that is not closed yet, with its name and the last field that was read.</summary>
    sealed class Level
    {
        internal required char ClosingBracket { get; init; }
        internal string? Name { get; set; }
        internal string? Field { get; set; }
    }
}
