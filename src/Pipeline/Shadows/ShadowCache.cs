using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Determines whether the shadows of static objects can be reused. If two successive frames would draw the same shadows, they are
/// drawn to a stored shadow map, which later frames copy. While anything changes, nothing is stored, which avoids the additional
/// cost.
/// </summary>
public sealed class ShadowCache
{
    byte[] previousValues = [];
    byte[] currentValues = [];
    int currentLength;
    int previousLength = -1;

    /// <summary>Gets the layers whose shadows are stored. Empty while all shadows must be redrawn.</summary>
    public LayerMask CachedLayers { get; private set; }

    /// <summary>Gets whether the stored shadow map has been drawn.</summary>
    public bool IsDrawn { get; private set; }

    /// <summary>Starts collecting the values on which the shadow map of the given layers depends.</summary>
    public void Begin(NBRPRenderingData frame, LayerMask layers)
    {
        currentLength = 0;
        CachedLayers = layers;
        Add(layers.value);
        Add(frame.cullResult.GetLayerVersion(layers));
    }

    public void Add<T>(in T value)
        where T : unmanaged
    {
        ReadOnlySpan<byte> bytes = MemoryMarshal.AsBytes(new ReadOnlySpan<T>(in value));
        if (currentValues.Length < currentLength + bytes.Length)
            Array.Resize(ref currentValues, (currentLength + bytes.Length) * 2);
        bytes.CopyTo(currentValues.AsSpan(currentLength));
        currentLength += bytes.Length;
    }

    /// <summary>Adds the settings with which the shadow casters of a light are drawn.</summary>
    public void Add(NBRPRenderingData frame, int lightIndex)
    {
        VisibleLight visible = frame.lightData.visibleLights[lightIndex];
        Add(frame.shadowData.casterLayers[lightIndex]);
        Add(visible.light!.shadows);
        Add(frame.shadowData.bias[lightIndex]);
    }

    public void End()
    {
        bool isUnchanged = currentValues
            .AsSpan(0, currentLength)
            .SequenceEqual(previousValues.AsSpan(0, Math.Max(previousLength, 0)));
        IsDrawn &= isUnchanged;
        if (!isUnchanged || CachedLayers.value == 0)
            CachedLayers = default;
        (previousValues, currentValues, previousLength) = (currentValues, previousValues, currentLength);
    }

    public void MarkDrawn() => IsDrawn = true;
}
