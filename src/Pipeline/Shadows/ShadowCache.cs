using System.Runtime.InteropServices;
using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>
/// Knows whether what stands still can be taken over from the shadow map of an earlier frame: once two frames in a row would draw it
/// alike, it is drawn into a map that is kept, and from then on copied. While anything changes nothing is kept, which costs nothing.
/// </summary>
public sealed class ShadowCache
{
    byte[] before = [];
    byte[] now = [];
    int length;
    int lengthBefore = -1;

    /// <summary>The layers of what stands still; none while the frame draws everything anew.</summary>
    public LayerMask Kept { get; private set; }

    /// <summary>The kept map has been drawn.</summary>
    public bool IsDrawn { get; private set; }

    /// <summary>Begins the description of all that the map of these layers depends on.</summary>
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

    /// <summary>Adds what a light's casters are drawn with.</summary>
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
