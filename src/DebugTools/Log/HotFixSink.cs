using Ambrix;
using Logging;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Calls a method with every log record while a script replaces this method, see <see cref="HotFix"/>. Otherwise, the sink is
/// inactive.
/// </summary>
sealed class HotFixSink(int slot, Action<XLog.Level, string> method) : CallbackSink(method)
{
    protected override bool IsListening => HotFix.IsReplaced(slot);
}
