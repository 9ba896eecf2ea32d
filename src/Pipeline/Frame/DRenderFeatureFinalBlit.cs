using Engine;

namespace NimbraRenderer;

/// <summary>The game's own name for the end of a frame; a configuration has either this one or its base.</summary>
[ScriptApi]
public sealed class DRenderFeatureFinalBlit : RenderFeatureFinalBlit;
