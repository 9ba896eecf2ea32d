using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>How particles change over their lives, read off the curves once: they would take too long for each particle.</summary>
sealed class ParticleTables
{
    const int Steps = 32;

    // One more than there are steps, and another for those at their very end.
    readonly float[] sizes = new float[Steps + 2];
    readonly Vector128<float>[] colors = new Vector128<float>[Steps + 2];

    public float LargestSize { get; private set; } = 1f;

    public void Read(ParticleLooks looks)
    {
        LargestSize = 0f;
        for (int i = 0; i < sizes.Length; i++)
        {
            float time = i / (float)Steps;
            sizes[i] = looks.size.Evaluate(time);
            LargestSize = MathF.Max(LargestSize, sizes[i]);
            Color color = looks.color.Evaluate(time);
            colors[i] = Vector128.Create(color.r, color.g, color.b, color.a);
        }
    }

    /// <param name="lived">From 0 to 1.</param>
    public (float Size, Vector128<float> Color) At(float lived)
    {
        float place = lived * Steps;
        int i = (int)place;
        float rest = place - i;
        return (sizes[i] + (sizes[i + 1] - sizes[i]) * rest, colors[i] + (colors[i + 1] - colors[i]) * rest);
    }
}
