using Engine;

namespace TamberEngine.Native;

/// <summary>How a file is opened: one of the first four, to which <see cref="Security"/> may be added.</summary>
[ScriptApi]
public enum Mode
{
    /// <summary>Opens an existing file.</summary>
    Read = 0,

    /// <summary>Creates the file or empties it.</summary>
    Write = 1,

    /// <summary>Writes behind what the file holds.</summary>
    Append = 2,

    /// <summary>Reads and writes; creates a missing file and keeps an existing one.</summary>
    Overlap = 3,

    /// <summary>The bytes on disk are enciphered.</summary>
    Security = 65536,
}
