using System.Text.Json;

namespace Engine;

/// <summary>Provides readable messages for JSON errors.</summary>
public static class JsonExceptionExtensions
{
    /// <summary>Returns the message without the position at its end, in which the lines are counted from 0.</summary>
    public static string GetShortMessage(this JsonException exception) => exception.Message.Split(" LineNumber: ")[0];
}
