using Engine;

namespace TamberEngine.Native;

/// <summary>Specifies how a file is opened. <see cref="Security"/> can be combined with any of the other values.</summary>
[ScriptApi]
public enum Mode
{
    /// <summary>Opens an existing file for reading.</summary>
    Read = 0,

    /// <summary>Creates the file or empties it.</summary>
    Write = 1,

    /// <summary>Writes after the existing content of the file.</summary>
    Append = 2,

    /// <summary>Reads and writes. Creates the file if it does not exist, and keeps the content of an existing one.</summary>
    Overlap = 3,

    /// <summary>The content of the file is encrypted.</summary>
    Security = 65536,
}
