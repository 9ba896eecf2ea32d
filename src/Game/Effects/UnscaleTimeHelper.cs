using Engine;

namespace VoskEngine;

/// <summary>Marks effects that are meant to go on while the game's time stands still.</summary>
public sealed class UnscaleTimeHelper : Component;
