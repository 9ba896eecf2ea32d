using System.Text;
using Bindings.Model;
using Microsoft.CodeAnalysis;

namespace Bindings.Emission;

/// <summary>C# text with its indentation.</summary>
sealed class CodeWriter
{
    readonly StringBuilder text = new();
    int depth;

    /// <summary>What a function that scripts call does first; nothing where the C# code serves every thread.</summary>
    public string ThreadCheck { get; private set; } = "InterpreterRun.CheckThread();";

    /// <summary>Heeds the AnyThread of a marked class.</summary>
    public void ReadThreads(AttributeData attribute)
    {
        if (attribute.Named<bool>("AnyThread"))
            ThreadCheck = "";
    }

    public void Line(string line = "") => text.Append(' ', line.Length == 0 ? 0 : depth * 4).Append(line).Append('\n');

    /// <summary>Says that the interpreter calls the function that follows.</summary>
    public void MarkEntry() => Line("[UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]");

    /// <summary>A line and the opening of its block, which <see cref="Close"/> ends.</summary>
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
