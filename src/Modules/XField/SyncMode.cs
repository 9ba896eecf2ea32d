using Interpreter.Binding;

namespace Modules.XField;

/// <summary>Specifies which clients receive a field.</summary>
[PyType("xfield.SyncMode")]
public sealed partial class SyncMode
{
    [Py("NONE")]
    public const int None = 1;

    [Py("INIT", Doc = "Part of complete data only, never of changes.")]
    public const int Init = 2;

    [Py("OWN")]
    public const int Own = 4;

    [Py("ALL")]
    public const int All = 8;

    /// <summary>The modes whose changes are recorded.</summary>
    [Py("_SYNC")]
    public const int Tracked = Own | All;
}
