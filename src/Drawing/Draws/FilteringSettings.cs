namespace Engine.Rendering;

/// <summary>A range of render queues, both ends included.</summary>
public record struct RenderQueueRange(int lowerBound, int upperBound)
{
    public const int minimumBound = 0;
    public const int maximumBound = 5000;

    public int lowerBound = lowerBound;
    public int upperBound = upperBound;

    public static RenderQueueRange all => new(minimumBound, maximumBound);
    public static RenderQueueRange opaque => new(minimumBound, 2500);
    public static RenderQueueRange transparent => new(2501, maximumBound);

    public readonly bool Contains(int queue) => queue >= lowerBound && queue <= upperBound;
}

/// <summary>Which of the visible renderers a draw takes.</summary>
[ScriptApi(WithoutMembers = true)]
public record struct FilteringSettings(
    RenderQueueRange renderQueueRange,
    int layerMask = -1,
    uint renderingLayerMask = uint.MaxValue,
    bool excludeMotionVectorObjects = false
)
{
    public RenderQueueRange renderQueueRange = renderQueueRange;
    public int layerMask = layerMask;
    public uint renderingLayerMask = renderingLayerMask;

    /// <summary>Leaves out what moves by itself.</summary>
    public bool excludeMotionVectorObjects = excludeMotionVectorObjects;

    /// <summary>Everything.</summary>
    public static FilteringSettings defaultValue => new(RenderQueueRange.all);
}
