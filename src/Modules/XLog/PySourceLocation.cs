using System.Text;
using Interpreter.Binding;
using Logging;

namespace Modules.ScriptLog;

/// <summary>A source location that a script specifies for a log record instead of the location of the log call.</summary>
[PyType("xlog.source_loc", AnyThread = true)]
public sealed partial class PySourceLocation
{
    readonly byte[] file;
    readonly byte[] function;
    readonly int line;

    [Py]
    public PySourceLocation()
        : this("", 0, "") { }

    [Py]
    public PySourceLocation(string filename, int line, string funcname)
    {
        file = Encoding.UTF8.GetBytes(filename);
        function = Encoding.UTF8.GetBytes(funcname);
        this.line = line;
    }

    internal SourceLocation Value => new(file, line, function);
}
