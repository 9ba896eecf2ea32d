using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>A texture of the render graph, or an imported external texture.</summary>
sealed class TextureResource : RenderGraphResource<RenderTextureDescription, RenderTexture>
{
    RenderTargetId? importedIdentifier;

    public override ResourceType Type => ResourceType.Texture;
    public TextureDesc Desc { get; private set; }

    /// <summary>Gets whether the texture is external.</summary>
    public bool IsImported => importedIdentifier is not null;

    /// <summary>Gets the identifier for command buffers. It is None while no texture is allocated.</summary>
    public RenderTargetId Identifier => importedIdentifier ?? new(GraphicResource);

    /// <summary>Sets the description. Imported textures ignore it.</summary>
    public void SetDescription(in TextureDesc desc)
    {
        if (IsImported)
            return;
        Desc = desc;
        SetDescription(desc.GetDescriptor());
    }

    public void Import(RenderTargetId identifier)
    {
        Release();
        importedIdentifier = identifier;
    }

    public override void Reset()
    {
        base.Reset();
        importedIdentifier = null;
        Desc = default;
    }

    internal override void Create()
    {
        if (IsImported)
            return;
        if (CanBeMemoryLess && DeviceInfo.supportsMemorylessTextures)
            SetDescription((Desc with { memorylessEnable = true }).GetDescriptor());
        base.Create();
        (GraphicResource!.filterMode, GraphicResource.wrapMode) = (Desc.filterMode, Desc.wrapMode);
    }

    internal override void ReturnToPool() => NBRPObjectPool<TextureResource>.Return(this);
}
