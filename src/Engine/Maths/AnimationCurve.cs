namespace Engine;

/// <summary>
/// A value over time that is interpolated smoothly between keys. Before the first and after the last key, the curve has the
/// value of that key. Without keys, the value is 0.
/// </summary>
[ScriptApi]
[Stored]
public sealed class AnimationCurve
{
    [Stored("keys")]
    Keyframe[] sortedKeys = [];

    public AnimationCurve() { }

    public AnimationCurve(params Keyframe[] keys) => this.keys = keys;

    /// <summary>Gets or sets the keys, sorted by their times.</summary>
    public Keyframe[] keys
    {
        get => [.. sortedKeys];
        set => sortedKeys = [.. value.OrderBy(key => key.time)];
    }

    public int length => sortedKeys.Length;

    public static AnimationCurve Constant(float value) => new(new Keyframe(0f, value));

    public static AnimationCurve Linear(float startTime, float startValue, float endTime, float endValue)
    {
        float slope = (endValue - startValue) / (endTime - startTime);
        return new(new Keyframe(startTime, startValue, slope, slope), new Keyframe(endTime, endValue, slope, slope));
    }

    /// <summary>Creates a curve between two keys that starts and ends with a slope of 0.</summary>
    public static AnimationCurve EaseInOut(float startTime, float startValue, float endTime, float endValue) =>
        new(new Keyframe(startTime, startValue), new Keyframe(endTime, endValue));

    /// <summary>Adds a key and returns its index. An existing key with the same time is replaced.</summary>
    public int AddKey(Keyframe key)
    {
        sortedKeys = [.. sortedKeys.Where(k => k.time != key.time).Append(key).OrderBy(k => k.time)];
        return Array.IndexOf(sortedKeys, key);
    }

    public int AddKey(float time, float value) => AddKey(new Keyframe(time, value));

    public float Evaluate(float time)
    {
        if (sortedKeys.Length == 0)
            return 0f;
        // This condition is also true if the time is not a number (NaN).
        if (!(time > sortedKeys[0].time))
            return sortedKeys[0].value;
        if (time >= sortedKeys[^1].time)
            return sortedKeys[^1].value;
        int right = FindFirstAfter(time);
        return Interpolate(sortedKeys[right - 1], sortedKeys[right], time);
    }

    int FindFirstAfter(float time)
    {
        int low = 1,
            high = sortedKeys.Length - 1;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if (sortedKeys[middle].time > time)
                high = middle;
            else
                low = middle + 1;
        }
        return low;
    }

    /// <summary>
    /// Evaluates the cubic Bezier curve between two keys. The slopes and weights of the keys determine its two inner control
    /// points. With the default weights, the curve parameter is proportional to the time. Otherwise <see cref="FindParameter"/>
    /// calculates it.
    /// </summary>
    static float Interpolate(in Keyframe a, in Keyframe b, float time)
    {
        if (float.IsInfinity(a.outTangent) || float.IsInfinity(b.inTangent))
            return a.value;
        float duration = b.time - a.time;
        float x = (time - a.time) / duration;
        bool hasDefaultWeights = a.outWeight == Keyframe.DefaultWeight && b.inWeight == Keyframe.DefaultWeight;
        float parameter = hasDefaultWeights ? x : FindParameter(a.outWeight, 1f - b.inWeight, x);
        float firstControl = a.value + a.outTangent * duration * a.outWeight;
        float secondControl = b.value - b.inTangent * duration * b.inWeight;
        return EvaluateCubic(a.value, firstControl, secondControl, b.value, parameter);
    }

    /// <summary>
    /// Returns the parameter at which a monotonic Bezier curve from 0 to 1 has the value x. The search is a bisection with the
    /// precision of a float.
    /// </summary>
    static float FindParameter(float first, float second, float x)
    {
        float low = 0f,
            high = 1f;
        for (int i = 0; i < 24; i++)
        {
            float middle = (low + high) * 0.5f;
            if (EvaluateCubic(0f, first, second, 1f, middle) < x)
                low = middle;
            else
                high = middle;
        }
        return (low + high) * 0.5f;
    }

    static float EvaluateCubic(float a, float b, float c, float d, float t)
    {
        float s = 1f - t;
        return s * s * s * a + 3f * s * s * t * b + 3f * s * t * t * c + t * t * t * d;
    }
}
