/*
 * Holds the descriptors of the binding errors, which share a title, category and severity through
 * one helper. Their numbered placeholders are filled by position when a diagnostic is created, so
 * whoever reports one must pass its arguments in that order.
 */
using Microsoft.CodeAnalysis;

namespace Bindings;

/// <summary>The compiler errors for declarations that cannot be exported to Python.</summary>
static class Diagnostics
{
    public static readonly DiagnosticDescriptor NotConvertible = Error(
        "PY001",
        "The {0} of {1} cannot be converted to Python: mark {2} with [PyType] or declare a converter with [assembly: PyConverter]"
    );

    public static readonly DiagnosticDescriptor NotPartial = Error("PY002", "{0} must be partial to be exported to Python");

    public static readonly DiagnosticDescriptor TooManyParameters = Error("PY003", "{0} has more than 16 parameters");

    public static readonly DiagnosticDescriptor NotUnmanaged = Error(
        "PY004",
        "The struct {0} has fields that hold references; a Python object can only contain a struct without references"
    );

    /// <summary>
    /// The text names argument 1 before argument 0: the type that hides the objects is passed
    /// first, then what keeps them.
    /// </summary>
    public static readonly DiagnosticDescriptor HiddenHandles = Error(
        "PY005",
        "The cycle collector cannot see the Python objects that {1} keeps for {0}: implement IPyReferences if it is the type of a field, or add [PyType] if it is a base class"
    );

    static DiagnosticDescriptor Error(string id, string text) =>
        new(id, "Python binding", text, "Python", DiagnosticSeverity.Error, isEnabledByDefault: true);
}
