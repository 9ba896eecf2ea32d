using Microsoft.CodeAnalysis;

namespace Bindings;

/// <summary>What the compiler tells a module writer whose declaration cannot work.</summary>
static class Diagnostics
{
    public static readonly DiagnosticDescriptor NoWay = Error(
        "PY001",
        "The {0} of {1} cannot cross to Python: mark {2} with [PyType] or declare a converter with [assembly: PyConverter]"
    );

    public static readonly DiagnosticDescriptor NotPartial = Error("PY002", "{0} must be partial to be seen by Python");

    public static readonly DiagnosticDescriptor TooManyParameters = Error("PY003", "{0} has more than 16 parameters");

    public static readonly DiagnosticDescriptor NotPlain = Error(
        "PY004",
        "The struct {0} has fields that hold references; only plain fields can lie in a Python object"
    );

    public static readonly DiagnosticDescriptor HiddenHandles = Error(
        "PY005",
        "The cycle collector cannot see the Python objects that {1} keeps for {0}: a part implements IPyReferences, a base class needs a [PyType]"
    );

    static DiagnosticDescriptor Error(string id, string text) =>
        new(id, "Python binding", text, "Python", DiagnosticSeverity.Error, isEnabledByDefault: true);
}
