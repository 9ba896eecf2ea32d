using Engine;

namespace NimbraRenderer;

/// <summary>Darkens corners and creases that little light reaches. It needs the depth of every frame.</summary>
[ScriptApi]
public sealed class RenderFeatureGTAO : InactiveRenderFeature;
