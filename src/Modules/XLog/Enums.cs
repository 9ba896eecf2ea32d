using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;
using Logging;
using Level = Ambrix.XLog.Level;
using OverflowPolicy = Ambrix.XLog.AsyncOverflowPolicy;

namespace Modules.ScriptLog;

// The script types for the enums of the log library, which does not depend on the interpreter.

[PyType("xlog.level")]
enum ScriptLevel
{
    trace,
    debug,
    info,
    warn,
    err,
    critical,
    off,
}

[PyType("xlog.async_overflow_policy")]
enum ScriptOverflowPolicy
{
    block,
    overrun_oldest,
}

[PyType("xlog.pattern_time_type")]
enum ScriptTimeType
{
    local,
    utc,
}

abstract class EnumConverter<TLibrary, TScript> : PyConverter<TLibrary>
    where TLibrary : struct, Enum
    where TScript : struct, Enum
{
    public override bool Matches(BorrowedRef value, bool exact) => PyConvert<TScript>.Matches(value, exact);

    public override TLibrary Read(BorrowedRef value)
    {
        TScript scriptValue = PyConvert<TScript>.Read(value);
        return Unsafe.As<TScript, TLibrary>(ref scriptValue);
    }

    public override NewRef Write(TLibrary value) => PyConvert<TScript>.Write(Unsafe.As<TLibrary, TScript>(ref value));
}

sealed class LevelConverter : EnumConverter<Level, ScriptLevel>;

sealed class OverflowPolicyConverter : EnumConverter<OverflowPolicy, ScriptOverflowPolicy>;

sealed class TimeTypeConverter : EnumConverter<PatternTimeType, ScriptTimeType>;
