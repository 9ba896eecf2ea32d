using Engine;

namespace NimbraRenderer;

/// <summary>
/// Reads the colors of the atmosphere back from the GPU. The results are read a few frames later, so that the CPU does not wait.
/// Only after an abrupt change of the sun are they read immediately.
/// </summary>
sealed class AirLight
{
    public static readonly int Property = Shader.PropertyToID("AirLight");

    /// <summary>The maximum number of frames by which the CPU can be ahead of the GPU.</summary>
    const int DeviceLag = 3;

    /// <summary>The relative change of the sunlight that counts as abrupt.</summary>
    const float Jump = 0.05f;

    readonly (ComputeBuffer? Buffer, int Frame)[] written = new (ComputeBuffer?, int)[DeviceLag + 1];
    readonly Vector4[] values = new Vector4[2];
    int place;
    Vector3 lastSun;

    /// <summary>
    /// Gets the latest colors of the atmosphere, seen away from the sun and towards it. Null if none have been read yet.
    /// </summary>
    public (Color Away, Color Towards)? Latest { get; private set; }

    /// <summary>Returns the buffer to which the GPU can write in this frame.</summary>
    public ComputeBuffer Next()
    {
        place = (place + 1) % written.Length;
        // This only happens if a camera is rendered several times in a frame.
        if (written[place].Frame > 0)
            Take(place);
        ComputeBuffer buffer = written[place].Buffer ?? new(values.Length, 4 * sizeof(float));
        written[place] = (buffer, Time.frameCount + 1);
        return buffer;
    }

    /// <summary>Reads all results that the GPU has finished, the oldest first.</summary>
    public void Read()
    {
        for (int i = 1; i <= written.Length; i++)
        {
            int at = (place + i) % written.Length;
            if (written[at].Frame > 0 && Time.frameCount + 1 - written[at].Frame >= DeviceLag)
                Take(at);
        }
    }

    /// <summary>
    /// Returns whether the sunlight has changed so much since the last call that the previous colors must not be used.
    /// </summary>
    public bool HasJumped(Vector3 sun)
    {
        bool hasJumped = Latest is null || !((sun - lastSun).magnitude <= Jump * lastSun.magnitude);
        lastSun = sun;
        return hasJumped;
    }

    /// <summary>Waits for the latest result and reads it.</summary>
    public void ReadNow()
    {
        for (int i = 0; i < written.Length; i++)
            written[i].Frame = 0;
        Take(place);
    }

    public void Free()
    {
        foreach (var (buffer, _) in written)
            buffer?.Dispose();
        Array.Clear(written);
        Latest = null;
    }

    void Take(int at)
    {
        written[at].Buffer!.GetData(values);
        written[at].Frame = 0;
        Latest = (values[0], values[1]);
    }
}
