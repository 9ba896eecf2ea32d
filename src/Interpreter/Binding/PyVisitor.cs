namespace Interpreter.Binding;

/// <summary>
/// An object that can report its references to Python objects to the cycle collector. The binding generator implements this
/// interface for classes with a <see cref="PyTypeAttribute"/> and such references: <see cref="Visit"/> then visits all fields
/// with handles, delegates created from handles, parts, and collections of these. A part is a class without the attribute that
/// contains handles; it must implement this interface itself.
/// </summary>
public interface IPyReferences
{
    void Visit(PyVisitor visitor);
}

/// <summary>
/// Visits the handles of an object, either to report them to the cycle collector or to release them when the object is garbage.
/// </summary>
public sealed unsafe class PyVisitor
{
    // The collector visits one object at a time, so all objects can share one visitor.
    static readonly PyVisitor reporter = new();

    /// <summary>
    /// A visitor for reuse. Releasing handles can end other objects, which then need a visitor at the same time.
    /// </summary>
    static PyVisitor? pooled;

    readonly List<PyObject> handlesToRelease = [];
    delegate* unmanaged[Cdecl]<nint, nint, int> visit;
    nint argument;
    int result;
    IPyInstance? owner;

    PyVisitor() { }

    /// <summary>
    /// Reports the references of an object to the collector. Returns the collector's result; any value but 0 ends the visit.
    /// </summary>
    internal static int ReportReferences(IPyInstance owner, nint visit, nint argument)
    {
        reporter.visit = (delegate* unmanaged[Cdecl]<nint, nint, int>)visit;
        reporter.argument = argument;
        reporter.owner = owner;
        reporter.result = 0;
        try
        {
            ((IPyReferences)owner).Visit(reporter);
        }
        catch (Exception e)
        {
            // The collector cannot receive exceptions. References that were not reported count as used, so at worst memory is not
            // freed.
            InterpreterSession.DeferredException ??= e;
        }
        reporter.owner = null;
        return reporter.result;
    }

    /// <summary>
    /// Releases the references of an object. All fields are visited first, because the release can run code that modifies the
    /// visited collections.
    /// </summary>
    internal static void ReleaseReferences(IPyInstance owner)
    {
        PyVisitor visitor = pooled ?? new();
        pooled = null;
        visitor.owner = owner;
        try
        {
            ((IPyReferences)owner).Visit(visitor);
            foreach (PyObject handle in visitor.handlesToRelease)
                handle.Dispose();
        }
        catch (Exception e)
        {
            InterpreterSession.DeferredException ??= e;
        }
        visitor.owner = null;
        visitor.handlesToRelease.Clear();
        pooled = visitor;
    }

    public void Visit(PyObject? handle)
    {
        if (result != 0 || handle is null || !handle.IsOwnedBy(owner!))
            return;
        if (visit == null)
            handlesToRelease.Add(handle);
        else
            result = visit(handle.Ref.Pointer, argument);
    }

    /// <summary>
    /// Visits the handles of a callback: a delegate to a script function has the function's handle as its target.
    /// </summary>
    public void Visit(Delegate? callback)
    {
        foreach (Delegate call in Delegate.EnumerateInvocationList(callback))
            Visit(call.Target as PyObject);
    }

    public void Visit(IPyReferences? part) => part?.Visit(this);

    public void Visit(IEnumerable<PyObject?>? handles)
    {
        foreach (PyObject? handle in handles ?? [])
            Visit(handle);
    }

    public void Visit(IEnumerable<IPyReferences?>? parts)
    {
        foreach (IPyReferences? part in parts ?? [])
            part?.Visit(this);
    }

    public void Visit<TKey, TValue>(Dictionary<TKey, TValue>? entries)
        where TKey : notnull
    {
        foreach (var (key, value) in entries ?? [])
        {
            Visit(key as PyObject);
            Visit(value as PyObject);
            Visit(value as IPyReferences);
        }
    }
}
