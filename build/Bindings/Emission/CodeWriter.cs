using System.Text;
using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>Builds C# code with indentation.</summary>
sealed class CodeWriter
{
    readonly StringBuilder text = new();
    int depth;

    /// <summary>
    /// Gets the statement that checks the thread at the start of each function that scripts call. It is empty if the C# class
    /// supports all threads.
    /// </summary>
    public string ThreadCheck { get; private set; } = "InterpreterSession.CheckThread();";

    /// <summary>Disables the thread check if the attribute of the class sets AnyThread.</summary>
    public void ReadThreadOption(AttributeData attribute)
    {
        if (attribute.GetNamedArgument<bool>("AnyThread"))
            ThreadCheck = "";
    }

    public void Line(string line = "") => text.Append(' ', line.Length == 0 ? 0 : depth * 4).Append(line).Append('\n');

    /// <summary>Writes the attribute for a function that the interpreter calls.</summary>
    public void WriteEntryPointAttribute() => Line("[UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]");

    /// <summary>Writes a line and opens a block, which <see cref="Close"/> ends.</summary>
    public void Open(string line)
    {
        Line(line);
        Line("{");
        depth++;
    }

    public void Close(string end = "}")
    {
        depth--;
        Line(end);
    }

    public override string ToString() => text.ToString();
}
