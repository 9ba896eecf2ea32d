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
    byte[] before = [];
    byte[] now = [];
    int length;
    int lengthBefore = -1;

    /// <summary>Gets the layers whose shadows are stored. Empty while all shadows must be redrawn.</summary>
    public LayerMask Kept { get; private set; }

    /// <summary>Gets whether the stored shadow map has been drawn.</summary>
    public bool IsDrawn { get; private set; }

    /// <summary>Starts collecting the values on which the shadow map of the given layers depends.</summary>
    public void Begin(NBRPRenderingData frame, LayerMask layers)
    {
        length = 0;
        Kept = layers;
        Add(layers.value);
        Add(frame.cullResult.ChangesOn(layers));
    }

    public void Add<T>(in T value)
        where T : unmanaged
    {
        ReadOnlySpan<byte> bytes = MemoryMarshal.AsBytes(new ReadOnlySpan<T>(in value));
        if (now.Length < length + bytes.Length)
            Array.Resize(ref now, (length + bytes.Length) * 2);
        bytes.CopyTo(now.AsSpan(length));
        length += bytes.Length;
    }

    /// <summary>Adds the settings with which the shadow casters of a light are drawn.</summary>
    public void Add(NBRPRenderingData frame, int light)
    {
        VisibleLight visible = frame.lightData.visibleLights[light];
        Add(frame.shadowData.casterLayers[light]);
        Add(visible.light!.shadows);
        Add(frame.shadowData.bias[light]);
    }

    public void End()
    {
        bool isSame = now.AsSpan(0, length).SequenceEqual(before.AsSpan(0, Math.Max(lengthBefore, 0)));
        IsDrawn &= isSame;
        if (!isSame || Kept.value == 0)
            Kept = default;
        (before, now, lengthBefore) = (now, before, length);
    }

    public void NoteDrawn() => IsDrawn = true;
}
