using Engine;

namespace VoskEngine;

/// <summary>Marks effects that must continue while the game time is stopped. The client does not use this mark.</summary>
public sealed class UnscaleTimeHelper : Component;
