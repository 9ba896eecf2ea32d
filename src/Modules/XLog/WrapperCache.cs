using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;
using Logging;

namespace Modules.ScriptLog;

/// <summary>
/// Stores the script object of each object of the log library, so that scripts always get the same script object as long as they
/// refer to it.
/// </summary>
static class WrapperCache
{
    static readonly ConditionalWeakTable<object, IPyInstance> wrappers = [];

    public static void Add(object target, IPyInstance wrapper) => wrappers.AddOrUpdate(target, wrapper);

    public static NewRef GetOrCreate<T>(T? target, Func<T, IPyInstance> create)
        where T : class
    {
        if (target is null)
            return ToPython.None;
        return ToPython.Value(
            wrappers.TryGetValue(target, out var wrapper) && !wrapper.PyLink.HasEnded ? wrapper : create(target)
        );
    }
}

sealed class LoggerConverter : PyConverter<Logger?>
{
    public override bool Matches(BorrowedRef value, bool exact) => PyConvert<PyLogger>.Matches(value, exact);

    public override Logger Read(BorrowedRef value) => PyLogger.PyBinding.Class.Read<PyLogger>(value).Target;

    public override NewRef Write(Logger? value) =>
        WrapperCache.GetOrCreate(
            value,
            logger => logger is AsyncLogger asyncLogger ? new PyAsyncLogger(asyncLogger) : new PyLogger(logger)
        );
}

sealed class SinkConverter : PyConverter<Sink?>
{
    public override bool Matches(BorrowedRef value, bool exact) => PyConvert<PySink>.Matches(value, exact);

    public override Sink Read(BorrowedRef value) => PySink.PyBinding.Class.Read<PySink>(value).Target;

    public override NewRef Write(Sink? value) => WrapperCache.GetOrCreate(value, sink => new PySink(sink));
}

sealed class WorkerPoolConverter : PyConverter<WorkerPool?>
{
    public override bool Matches(BorrowedRef value, bool exact) => PyConvert<PyThreadPool>.Matches(value, exact);

    public override WorkerPool Read(BorrowedRef value) => PyThreadPool.PyBinding.Class.Read<PyThreadPool>(value).Target;

    public override NewRef Write(WorkerPool? value) => WrapperCache.GetOrCreate(value, pool => new PyThreadPool(pool));
}
