using Engine;

namespace NimbraRenderer;

/// <summary>
/// The game's class for the final blit of a frame. A configuration must contain either this feature or its base class.
/// </summary>
[ScriptApi]
public sealed class DRenderFeatureFinalBlit : RenderFeatureFinalBlit;
