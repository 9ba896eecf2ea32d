namespace Engine;

/// <summary>Base of what draws a band along points, turned to each camera.</summary>
[ScriptApi]
public abstract class RibbonRenderer : Renderer
{
    /// <summary>The breadth in units.</summary>
    public float width = 1f;

    /// <summary>The share of the width along the band, from its beginning (0) to its end (1).</summary>
    public AnimationCurve widthCurve = AnimationCurve.Constant(1f);

    /// <summary>The colour along the band.</summary>
    public Gradient color = new();

    /// <summary>The units that one picture of the texture covers; 0 stretches one over the whole band.</summary>
    public float textureLength;
}
