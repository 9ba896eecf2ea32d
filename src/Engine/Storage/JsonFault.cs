using System.Text.Json;

namespace Engine;

/// <summary>Provides readable messages for JSON errors.</summary>
public static class JsonFault
{
    /// <summary>Returns the message without the position at its end, in which the lines are counted from 0.</summary>
    public static string Sentence(this JsonException fault) => fault.Message.Split(" LineNumber: ")[0];
}
