using Ambrix;
using Logging;
using ScriptHost;

namespace VoskEngine;

/// <summary>Calls a method with every record while a script stands in for it; see <see cref="HotFix"/>. Without one it costs nothing.</summary>
sealed class ReplacedSink(int slot, Action<XLog.Level, string> method) : CallbackSink(method)
{
    protected override bool IsListening => HotFix.IsReplaced(slot);
}
