using Engine;

namespace VoskEngine;

/// <summary>Marks effects that must continue while the game time is stopped.</summary>
public sealed class UnscaleTimeHelper : Component;
