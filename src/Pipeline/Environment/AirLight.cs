using Engine;

namespace NimbraRenderer;

/// <summary>
/// Brings the light of the air around the eye from the device to the program. It is read when the device has long been done with it, so that
/// nobody waits; only where the sun has jumped it is wanted at once.
/// </summary>
sealed class AirLight
{
    public static readonly int Property = Shader.PropertyToID("AirLight");

    /// <summary>So many frames the program may be ahead of the device.</summary>
    const int DeviceLag = 3;

    /// <summary>From here on a change of the sun's light, as a share of it, is seen as a jump.</summary>
    const float Jump = 0.05f;

    readonly (ComputeBuffer? Buffer, int Frame)[] written = new (ComputeBuffer?, int)[DeviceLag + 1];
    readonly Vector4[] values = new Vector4[2];
    int place;
    Vector3 lastSun;

    /// <summary>Away from the sun and towards it.</summary>
    public (Color Away, Color Towards)? Latest { get; private set; }

    /// <summary>What the device may write to in this frame.</summary>
    public ComputeBuffer Next()
    {
        place = (place + 1) % written.Length;
        // Only where a camera is rendered many times in a frame.
        if (written[place].Frame > 0)
            Take(place);
        ComputeBuffer buffer = written[place].Buffer ?? new(values.Length, 4 * sizeof(float));
        written[place] = (buffer, Time.frameCount + 1);
        return buffer;
    }

    /// <summary>Takes what has arrived, the oldest first.</summary>
    public void Read()
    {
        for (int i = 1; i <= written.Length; i++)
        {
            int at = (place + i) % written.Length;
            if (written[at].Frame > 0 && Time.frameCount + 1 - written[at].Frame >= DeviceLag)
                Take(at);
        }
    }

    /// <summary>Whether the air looks so different by this sun, as long as it is bright, that the last light must not be shown.</summary>
    public bool HasJumped(Vector3 sun)
    {
        bool hasJumped = Latest is null || !((sun - lastSun).magnitude <= Jump * lastSun.magnitude);
        lastSun = sun;
        return hasJumped;
    }

    /// <summary>Waits for what the device was told to write last.</summary>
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
