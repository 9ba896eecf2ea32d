using Engine;

namespace VoskEngine;

/// <summary>The state of a camera mode. It determines which method of the mode runs next.</summary>
[ScriptApi]
public enum CameraModeState
{
    Null = 0,
    Enter = 1,
    Update = 2,
    Exit = 3,
    BeforeExit = 4,
    Stop = 5,
}
