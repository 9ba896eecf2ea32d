using Engine;

namespace NimbraRenderer;

/// <summary>
/// How far something has come that can change its speed. It goes on once in a frame, however many cameras there are, and only in frames that
/// ask for it.
/// </summary>
struct DriftClock
{
    /// <summary>Here it begins anew: a thousand times pi, so that waves of whole thousandths go on without a jump.</summary>
    const float kTimeRange = 3141.5928f;

    int frame;

    public float Now { get; private set; }

    public float Advance(float speed)
    {
        if (frame == Time.frameCount)
            return Now;
        frame = Time.frameCount;
        Now += Time.deltaTime * speed;
        if (Now > kTimeRange)
            Now = -kTimeRange;
        return Now;
    }
}
