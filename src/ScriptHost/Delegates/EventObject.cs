using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace System;

/// <summary>
/// The value that a script gets when it reads an event. <c>button.Clicked += f</c> reads the event, adds the function to this
/// object and assigns the object to the event. Only the assignment adds the listener.
/// </summary>
[ScriptApi]
public sealed class EventObject
{
    internal const int Added = 1;
    const int Removed = 2;

    internal EventObject(Type type) => TypeValue = type;

    /// <summary>Gets the requested operation: 0 for none, 1 to add the function, 2 to remove it.</summary>
    public int Op { get; private set; }

    public Delegate? Func { get; private set; }

    /// <summary>Gets the delegate type of the event.</summary>
    public Type TypeValue { get; }

    public static EventObject operator +(EventObject self, PyObject f) =>
        self.SetOperation(f, Added, "EventObject op_Addition arg is not function or delefate");

    public static EventObject operator -(EventObject self, PyObject f) =>
        self.SetOperation(f, Removed, "EventObject can only sub like: EventObject -= myfunction");

    EventObject SetOperation(PyObject function, int operation, string errorMessage)
    {
        if (function is null || !VAzavizEnv.PyObjectDelegateCheck(function.Ref))
            throw new ArgumentException(errorMessage);
        Func = VAzavizEnv.PyObjectDelegateAs(TypeValue, function.Ref);
        Op = operation;
        return this;
    }
}
