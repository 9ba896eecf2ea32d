using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Interpreter.CApi;
using Logging;

namespace Modules.ScriptLog;

/// <summary>
/// Stores the script object of each object of the log library, so that scripts always get the same script object as long as they
/// refer to it.
/// </summary>
static class Wrapped
{
    static readonly ConditionalWeakTable<object, IPyInstance> known = [];

    public static void Add(object target, IPyInstance wrapper) => known.AddOrUpdate(target, wrapper);

    public static NewRef Find<T>(T? target, Func<T, IPyInstance> make)
        where T : class
    {
        if (target is null)
            return ToPython.None;
        return ToPython.Value(known.TryGetValue(target, out var wrapper) && !wrapper.PyLink.Ended ? wrapper : make(target));
    }
}

sealed class LoggerConverter : PyConverter<Logger?>
{
    public override bool Fits(BorrowedRef value, bool exact) => PyConvert<PyLogger>.Fits(value, exact);

    public override Logger Read(BorrowedRef value) => PyLogger.PyBinding.Class.Read<PyLogger>(value).Target;

    public override NewRef Write(Logger? value) =>
        Wrapped.Find(value, logger => logger is AsyncLogger writesLater ? new PyAsyncLogger(writesLater) : new PyLogger(logger));
}

sealed class SinkConverter : PyConverter<Sink?>
{
    public override bool Fits(BorrowedRef value, bool exact) => PyConvert<PySink>.Fits(value, exact);

    public override Sink Read(BorrowedRef value) => PySink.PyBinding.Class.Read<PySink>(value).Target;

    public override NewRef Write(Sink? value) => Wrapped.Find(value, sink => new PySink(sink));
}

sealed class WorkerPoolConverter : PyConverter<WorkerPool?>
{
    public override bool Fits(BorrowedRef value, bool exact) => PyConvert<PyThreadPool>.Fits(value, exact);

    public override WorkerPool Read(BorrowedRef value) => PyThreadPool.PyBinding.Class.Read<PyThreadPool>(value).Target;

    public override NewRef Write(WorkerPool? value) => Wrapped.Find(value, pool => new PyThreadPool(pool));
}
