/*
 * Cuts a JSON text after the last token that it can end with and closes what is still open there.
 * Mend reads token by token, while Follow keeps a stack of the unclosed objects and lists. That
 * stack supplies both the closing brackets and the place named in the logged error.
 */
using System.Text;
using System.Text.Json;

namespace Engine;

/// <summary>
/// Repairs a JSON text that is incomplete or invalid: the part before the error is kept. The logged error names the line, scene
/// object and field.
/// </summary>
static class BrokenText
{
    /// <summary>
    /// For example, {"a":[1,x is cut after the 1, at 7 bytes, and becomes {"a":[1]}.
    /// </summary>
    internal static byte[] Mend(ReadOnlySpan<byte> text, string file)
    {
        var open = new List<Level>();
        var reader = new Utf8JsonReader(
            text,
            new()
            {
                CommentHandling = JsonCommentHandling.Skip,
                AllowTrailingCommas = true,
                MaxDepth = StoredFile.MaxDepth,
            }
        );
        int sound = 0;
        string closing = "";
        try
        {
            while (reader.Read())
            {
                Follow(ref reader, open);
                // A cut after a property name would leave it without a value, so {"a":1,"b":x
                // becomes {"a":1}.
                if (reader.TokenType == JsonTokenType.PropertyName)
                    continue;
                sound = (int)reader.BytesConsumed;
                closing = string.Concat(Enumerable.Reverse(open).Select(level => level.Closing));
            }
        }
        catch (JsonException e)
        {
            string place = string.Join("/", open.Select(level => level.Name).Where(name => name is not null));
            // Lists have no field of their own, so this finds the nearest enclosing object with
            // one.
            string? field = open.LastOrDefault(level => level.Field is not null)?.Field;
            Debug.LogError(
                $"{file}, line {e.LineNumber + 1}, {place}, at {field}: {e.Sentence()} The rest of the file is ignored."
            );
        }
        // The count is still 0 if not even the first token could be read, as with an empty text.
        return sound == 0 ? "{}"u8.ToArray() : [.. text[..sound], .. Encoding.UTF8.GetBytes(closing)];
    }

    static void Follow(ref Utf8JsonReader reader, List<Level> open)
    {
        switch (reader.TokenType)
        {
            case JsonTokenType.StartObject:
                open.Add(new() { Closing = '}' });
                break;
            case JsonTokenType.StartArray:
                open.Add(new() { Closing = ']' });
                break;
            case JsonTokenType.EndObject or JsonTokenType.EndArray:
                open.RemoveAt(open.Count - 1);
                break;
            case JsonTokenType.PropertyName:
                open[^1].Field = reader.GetString();
                break;
            // Strings in a list do not match, because the level of a list has no field.
            case JsonTokenType.String when open is [.., { Field: "name" } level]:
                level.Name = reader.GetString();
                break;
        }
    }

    /// <summary>A JSON object or list that is not closed yet, with its name and the last field that was read.</summary>
    sealed class Level
    {
        internal required char Closing { get; init; }
        internal string? Name { get; set; }
        internal string? Field { get; set; }
    }
}
