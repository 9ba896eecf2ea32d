using Engine;

namespace VoskEngine;

/// <summary>What a camera mode does next.</summary>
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
