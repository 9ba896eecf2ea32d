using Engine;

namespace NimbraRenderer;

/// <summary>The description of a compute buffer in the render graph.</summary>
public record struct ComputeBufferDesc(
    string name,
    int count,
    int stride,
    ComputeBufferType bufferType,
    ComputeBufferMode bufferMode
);
