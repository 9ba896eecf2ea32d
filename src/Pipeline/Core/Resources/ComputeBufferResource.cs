using Engine;

namespace NimbraRenderer;

/// <summary>A compute buffer of the graph.</summary>
sealed class ComputeBufferResource : RenderGraphResource<ComputeBufferDesc, ComputeBuffer>
{
    public override ResourceType Type => ResourceType.ComputeBuffer;

    /// <summary>Buffers that differ only by name can take each other's place.</summary>
    public new void Describe(in ComputeBufferDesc desc) => base.Describe(desc with { name = "" });

    internal override void ReturnToPool() => NBRPObjectPool<ComputeBufferResource>.Return(this);
}
