namespace Engine;

/// <summary>A value over time, given by keys with slopes between which it runs smoothly. Before the first and after the last key it stands still.</summary>
[ScriptApi]
[Stored]
public sealed class AnimationCurve
{
    [Stored("keys")]
    Keyframe[] sorted = [];

    public AnimationCurve() { }

    public AnimationCurve(params Keyframe[] keys) => this.keys = keys;

    /// <summary>The keys in the order of their times.</summary>
    public Keyframe[] keys
    {
        get => [.. sorted];
        set => sorted = [.. value.OrderBy(key => key.time)];
    }

    public int length => sorted.Length;

    public static AnimationCurve Constant(float value) => new(new Keyframe(0f, value));

    public static AnimationCurve Linear(float startTime, float startValue, float endTime, float endValue)
    {
        float slope = (endValue - startValue) / (endTime - startTime);
        return new(new Keyframe(startTime, startValue, slope, slope), new Keyframe(endTime, endValue, slope, slope));
    }

    /// <summary>Starts and ends level.</summary>
    public static AnimationCurve EaseInOut(float startTime, float startValue, float endTime, float endValue) =>
        new(new Keyframe(startTime, startValue), new Keyframe(endTime, endValue));

    /// <summary>Adds a key and tells its place; one that is there at the same time gives way.</summary>
    public int AddKey(Keyframe key)
    {
        sorted = [.. sorted.Where(k => k.time != key.time).Append(key).OrderBy(k => k.time)];
        return Array.IndexOf(sorted, key);
    }

    public int AddKey(float time, float value) => AddKey(new Keyframe(time, value));

    public float Evaluate(float time)
    {
        if (sorted.Length == 0)
            return 0f;
        // Also for what is no number: there is no key after it.
        if (!(time > sorted[0].time))
            return sorted[0].value;
        if (time >= sorted[^1].time)
            return sorted[^1].value;
        int right = FirstAfter(time);
        return Between(sorted[right - 1], sorted[right], time);
    }

    int FirstAfter(float time)
    {
        int low = 1,
            high = sorted.Length - 1;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if (sorted[middle].time > time)
                high = middle;
            else
                low = middle + 1;
        }
        return low;
    }

    /// <summary>
    /// A cubic curve whose two inner points lie on the slopes, as far out as the weights say. With even weights time runs
    /// evenly along it; with others the point of the curve at that time has to be found first.
    /// </summary>
    static float Between(in Keyframe a, in Keyframe b, float time)
    {
        if (float.IsInfinity(a.outTangent) || float.IsInfinity(b.inTangent))
            return a.value;
        float length = b.time - a.time;
        float x = (time - a.time) / length;
        bool even = a.outWeight == Keyframe.Even && b.inWeight == Keyframe.Even;
        float along = even ? x : Solve(a.outWeight, 1f - b.inWeight, x);
        float leaving = a.value + a.outTangent * length * a.outWeight;
        float arriving = b.value - b.inTangent * length * b.inWeight;
        return Cubic(a.value, leaving, arriving, b.value, along);
    }

    /// <summary>Where a curve from 0 to 1 that never runs back has the value x: by halving, to the last bit of a float.</summary>
    static float Solve(float first, float second, float x)
    {
        float low = 0f,
            high = 1f;
        for (int i = 0; i < 24; i++)
        {
            float middle = (low + high) * 0.5f;
            if (Cubic(0f, first, second, 1f, middle) < x)
                low = middle;
            else
                high = middle;
        }
        return (low + high) * 0.5f;
    }

    static float Cubic(float a, float b, float c, float d, float t)
    {
        float s = 1f - t;
        return s * s * s * a + 3f * s * s * t * b + 3f * s * t * t * c + t * t * t * d;
    }
}
