namespace Engine.Rendering;

/// <summary>An inclusive range of render queues.</summary>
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

/// <summary>The filter for the visible renderers that a call draws.</summary>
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

    /// <summary>Whether to exclude objects that have their own motion vectors.</summary>
    public bool excludeMotionVectorObjects = excludeMotionVectorObjects;

    /// <summary>Gets a filter that includes all renderers.</summary>
    public static FilteringSettings defaultValue => new(RenderQueueRange.all);
}
