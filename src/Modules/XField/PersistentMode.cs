using Interpreter.Binding;

namespace Modules.XField;

/// <summary>Specifies whether a field is saved in the database.</summary>
[PyType("xfield.PersisntetMode")]
public sealed partial class PersistentMode
{
    [Py("NONE")]
    public const int None = 16;

    [Py("FIX")]
    public const int Fix = 32;

    [Py("REALTIME")]
    public const int Realtime = 64;

    /// <summary>The modes whose changes are recorded.</summary>
    [Py("_PERSISTENT")]
    public const int Tracked = Fix | Realtime;
}
