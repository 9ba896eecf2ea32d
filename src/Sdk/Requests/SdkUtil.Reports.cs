using System.Diagnostics;
using System.Text;
using System.Text.RegularExpressions;

namespace QMSDK;

// Converts errors to the format of the publisher's reports, which group errors with equal name, reason and stack.
public static partial class SdkUtil
{
    /// <summary>
    /// Converts a logged exception. The type becomes the name, and the message becomes the reason. If the text contains no
    /// type, the name is "Pallad0".
    /// </summary>
    public static void ExceptionReportFormat(
        string condition,
        string stackTrace,
        out string name,
        out string reason,
        out string stack
    )
    {
        (name, reason) = ("", condition);
        if (condition.Contains("Exception") && LoggedException.Match(condition) is { Success: true } match)
            (name, reason) = (match.Groups["errorType"].Value.Trim(), match.Groups["errorMessage"].Value.Trim());
        if (name == "")
            name = "Pallad0";
        stack = StacktraceFormat(stackTrace);
    }

    /// <summary>
    /// Converts a logged error. If its text contains an unhandled exception, the name, reason and stack are taken from that
    /// exception. Otherwise, the name is "Pallad4".
    /// </summary>
    public static void ErrorReportFormat(
        string condition,
        string stackTrace,
        out string name,
        out string reason,
        out string stack
    )
    {
        (name, reason) = ("", condition);
        if (UnhandledException.Match(condition) is { Success: true } match)
        {
            name = match.Groups["exceptionName"].Value.Trim();
            if (name.LastIndexOf('.') is > 0 and var lastDot)
                name = name[(lastDot + 1)..];
            reason = match.Groups["exceptionDetail"].Value.Trim();
            if (reason.IndexOf(" at ", StringComparison.Ordinal) is > 0 and var framesStart)
            {
                string frames = reason[(framesStart + " at ".Length)..]
                    .Replace(" at ", "\n")
                    .Replace("in <filename unknown>:0", "")
                    .Replace("[0x00000]", "")
                    .Trim();
                stackTrace += "\n" + frames;
                reason = reason[..framesStart];
            }
            const string Traceback = "stack traceback:";
            if (
                name == "LuaScriptException"
                && reason.Contains(".lua")
                && reason.IndexOf(Traceback, StringComparison.Ordinal) is > 0 and var tracebackStart
            )
            {
                stackTrace += "\n" + reason[(tracebackStart + Traceback.Length)..].Replace(" [", " \n[").Trim();
                reason = reason[..tracebackStart];
            }
        }
        if (name == "")
            name = "Pallad4";
        stack = StacktraceFormat(stackTrace);
    }

    /// <summary>
    /// Converts an unhandled exception. All values are null unless the type of the exception is <see cref="Exception"/> itself.
    /// </summary>
    public static void SystemExceptionFormat(
        UnhandledExceptionEventArgs args,
        out string? name,
        out string? reason,
        out string? stack
    )
    {
        (name, reason, stack) = (null, null, null);
        if (args.ExceptionObject is not Exception exception || exception.GetType() != typeof(Exception))
            return;
        (name, reason) = (exception.GetType().Name, exception.Message);
        var trace = new StringBuilder();
        foreach (StackFrame frame in new StackTrace(exception, fNeedFileInfo: true).GetFrames())
            trace.Append(DescribeFrame(frame)).Append('\n');
        stack = StacktraceFormat(trace.ToString());
    }

    static string DescribeFrame(StackFrame frame)
    {
        var method = frame.GetMethod();
        string parameters = string.Join(", ", method?.GetParameters().Select(p => $"{p.ParameterType.Name} {p.Name}") ?? []);
        string text = $"{method?.DeclaringType?.Name}.{method?.Name} ({parameters}) ";
        if (frame.GetFileName() is not { Length: > 0 } file || file.Equals("unknown", StringComparison.OrdinalIgnoreCase))
            return text;
        file = file.Replace('\\', '/');
        int start = file.IndexOf("/assets/", StringComparison.OrdinalIgnoreCase);
        if (start <= 0)
            start = file.IndexOf("assets/", StringComparison.OrdinalIgnoreCase);
        return $"{text}(at {file[Math.Max(start, 0)..]}:{frame.GetFileLineNumber()})";
    }

    /// <summary>
    /// Formats a stack trace: one line for each relevant frame, with file paths that start at "/assets/". Returns "Empty" if
    /// there is no stack trace.
    /// </summary>
    public static string StacktraceFormat(string? stackTrace)
    {
        if (string.IsNullOrEmpty(stackTrace))
            return "Empty";
        var result = new StringBuilder();
        foreach (string line in stackTrace.Split('\n', StringSplitOptions.TrimEntries | StringSplitOptions.RemoveEmptyEntries))
        {
            if (line.StartsWith("System.Collections.Generic.") || line.StartsWith("ShimEnumerator") || line.Contains("..ctor"))
                continue;
            int locationStart = line.IndexOf("(at", StringComparison.OrdinalIgnoreCase);
            int pathStart = line.IndexOf("/assets/", StringComparison.OrdinalIgnoreCase);
            result.Append(
                locationStart > 0 && pathStart > 0
                    ? $"{line[..locationStart].Replace(':', '.')}(at {line[pathStart..]}"
                    : line.Replace(':', '.')
            );
            result.Append('\n');
        }
        return result.ToString();
    }

    [GeneratedRegex(@"^(?<errorType>\S+):\s*(?<errorMessage>.*)", RegexOptions.Singleline)]
    private static partial Regex LoggedException { get; }

    [GeneratedRegex(@"^Unhandled\s+Exception:\s*(?<exceptionName>\S+):\s*(?<exceptionDetail>.*)", RegexOptions.Singleline)]
    private static partial Regex UnhandledException { get; }
}
