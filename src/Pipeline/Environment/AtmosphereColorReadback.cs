using Engine;

namespace NimbraRenderer;

/// <summary>
/// Reads the colors of the atmosphere back from the GPU. The results are read a few frames later, so that the CPU does not
/// wait. Only the first colors, and those after an abrupt change of the sunlight, are read immediately.
/// </summary>
sealed class AtmosphereColorReadback
{
    public static readonly int BufferProperty = Shader.PropertyToID("AirLight");

    /// <summary>The maximum number of frames by which the CPU can be ahead of the GPU.</summary>
    const int MaxGpuLag = 3;

    /// <summary>The relative change of the sunlight that counts as abrupt.</summary>
    const float AbruptChange = 0.05f;

    readonly (ComputeBuffer? Buffer, int Frame)[] buffers = new (ComputeBuffer?, int)[MaxGpuLag + 1];
    readonly Vector4[] values = new Vector4[2];
    int currentIndex;
    Vector3 previousSunlight;

    /// <summary>
    /// Gets the latest colors of the atmosphere in the directions away from the sun and towards it. Null if none have been read
    /// yet.
    /// </summary>
    public (Color Away, Color Towards)? Latest { get; private set; }

    /// <summary>Returns the buffer to which the GPU can write in this frame.</summary>
    public ComputeBuffer GetNextBuffer()
    {
        currentIndex = (currentIndex + 1) % buffers.Length;
        // This only happens if a camera is rendered several times in a frame.
        if (buffers[currentIndex].Frame > 0)
            ReadBuffer(currentIndex);
        ComputeBuffer buffer = buffers[currentIndex].Buffer ?? new(values.Length, 4 * sizeof(float));
        buffers[currentIndex] = (buffer, Time.frameCount + 1);
        return buffer;
    }

    /// <summary>Reads all results that the GPU has finished, the oldest first.</summary>
    public void ReadFinished()
    {
        for (int i = 1; i <= buffers.Length; i++)
        {
            int index = (currentIndex + i) % buffers.Length;
            if (buffers[index].Frame > 0 && Time.frameCount + 1 - buffers[index].Frame >= MaxGpuLag)
                ReadBuffer(index);
        }
    }

    /// <summary>
    /// Returns whether the previous colors must not be used: none have been read yet, or the sunlight has changed abruptly
    /// since the last call.
    /// </summary>
    public bool HasChangedAbruptly(Vector3 sunlight)
    {
        bool hasChanged =
            Latest is null || !((sunlight - previousSunlight).magnitude <= AbruptChange * previousSunlight.magnitude);
        previousSunlight = sunlight;
        return hasChanged;
    }

    /// <summary>Waits for the latest result and reads it.</summary>
    public void WaitAndRead()
    {
        for (int i = 0; i < buffers.Length; i++)
            buffers[i].Frame = 0;
        ReadBuffer(currentIndex);
    }

    public void Release()
    {
        foreach (var (buffer, _) in buffers)
            buffer?.Dispose();
        Array.Clear(buffers);
        Latest = null;
    }

    void ReadBuffer(int index)
    {
        buffers[index].Buffer!.GetData(values);
        buffers[index].Frame = 0;
        Latest = (values[0], values[1]);
    }
}
