namespace Interpreter.Binding;

/// <summary>
/// Shows the cycle collector which Python objects a C# object keeps. For a class with a <see cref="PyTypeAttribute"/> the
/// binding generator writes this from its fields: handles, delegates made of them, parts that implement this interface, and
/// collections of handles and parts. A part is a class without the attribute that keeps handles; it implements this by hand.
/// </summary>
public interface IPyReferences
{
    void Visit(PyVisitor visitor);
}

/// <summary>
/// Goes through the handles of one object, either to count them or, when the object turned out to be garbage, to let go of
/// them.
/// </summary>
public sealed unsafe class PyVisitor
{
    // The collector asks thousands of objects in a row, one at a time, so one visitor serves all.
    static readonly PyVisitor counter = new();

    /// <summary>Letting go can end other objects, which then need a visitor of their own.</summary>
    static PyVisitor? spare;

    readonly List<PyObject> garbage = [];
    delegate* unmanaged[Cdecl]<nint, nint, int> visit;
    nint argument;
    int result;
    IPyInstance? owner;

    PyVisitor() { }

    /// <summary>Shows the collector what the object keeps; returns its answer, where anything but 0 ends the visit.</summary>
    internal static int Count(IPyInstance owner, nint visit, nint argument)
    {
        counter.visit = (delegate* unmanaged[Cdecl]<nint, nint, int>)visit;
        counter.argument = argument;
        counter.owner = owner;
        counter.result = 0;
        try
        {
            ((IPyReferences)owner).Visit(counter);
        }
        catch (Exception e)
        {
            // The collector cannot be told. What it has not seen it takes for used, so nothing is lost but memory.
            InterpreterRun.Fault ??= e;
        }
        counter.owner = null;
        return counter.result;
    }

    /// <summary>
    /// Lets go of what the object keeps, after the visit, because that can run code which changes what was visited.
    /// </summary>
    internal static void LetGo(IPyInstance owner)
    {
        PyVisitor visitor = spare ?? new();
        spare = null;
        visitor.owner = owner;
        try
        {
            ((IPyReferences)owner).Visit(visitor);
            foreach (PyObject handle in visitor.garbage)
                handle.Dispose();
        }
        catch (Exception e)
        {
            InterpreterRun.Fault ??= e;
        }
        visitor.owner = null;
        visitor.garbage.Clear();
        spare = visitor;
    }

    public void Visit(PyObject? handle)
    {
        if (result != 0 || handle is null || !handle.BelongsTo(owner!))
            return;
        if (visit == null)
            garbage.Add(handle);
        else
            result = visit(handle.Ref.Pointer, argument);
    }

    /// <summary>A callback into a script is a method of the handle that keeps the script's function.</summary>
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
