using Engine;

namespace NimbraRenderer;

/// <summary>How a compute buffer of the render graph is made.</summary>
public record struct ComputeBufferDesc(
    string name,
    int count,
    int stride,
    ComputeBufferType bufferType,
    ComputeBufferMode bufferMode
);
