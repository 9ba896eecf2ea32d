using System.Text.Json;

namespace Engine;

/// <summary>Tells what is wrong in a JSON text.</summary>
public static class JsonFault
{
    /// <summary>The message without the place at its end, whose lines are counted from 0.</summary>
    public static string Sentence(this JsonException fault) => fault.Message.Split(" LineNumber: ")[0];
}
