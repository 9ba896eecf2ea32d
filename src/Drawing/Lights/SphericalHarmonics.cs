using System.Runtime.CompilerServices;

namespace Engine.Rendering;

/// <summary>
/// Ambient light as spherical harmonics: nine coefficients for each color channel. The first coefficient is the mean over all
/// directions. <see cref="Evaluate"/> returns the light that a surface receives.
/// </summary>
[ScriptApi]
public struct SphericalHarmonics : IEquatable<SphericalHarmonics>
{
    const int CoefficientCount = 9;

    [InlineArray(3 * CoefficientCount)]
    struct Values
    {
        float first;
    }

    Values values;

    public float this[int channel, int index]
    {
        readonly get => values[GetOffset(channel, index)];
        set => values[GetOffset(channel, index)] = value;
    }

    public static SphericalHarmonics Uniform(Color color)
    {
        SphericalHarmonics result = default;
        result.AddAmbientLight(color);
        return result;
    }

    /// <summary>
    /// Returns the light of a gradient from the sky color above over the equator color at the horizon to the ground color below.
    /// </summary>
    public static SphericalHarmonics Gradient(Color sky, Color equator, Color ground)
    {
        SphericalHarmonics result = default;
        Span<Vector3> directions = [Vector3.up, Vector3.down, Vector3.left, Vector3.right, Vector3.forward, Vector3.back];
        foreach (Vector3 direction in directions)
            result.AddDirection(
                direction,
                (
                    direction.y > 0f ? sky
                    : direction.y < 0f ? ground
                    : equator
                ) / directions.Length
            );
        return result;
    }

    public void AddAmbientLight(Color color) => Add(0, color);

    /// <summary>
    /// Adds light from one direction, which points toward the light source. A surface that faces the light receives the full
    /// color.
    /// </summary>
    public void AddDirectionalLight(Vector3 direction, Color color, float intensity) =>
        AddDirection(direction.normalized, color * (intensity * 0.25f));

    /// <summary>Returns the light that a surface receives. The normal must be normalized.</summary>
    public readonly Color Evaluate(Vector3 normal)
    {
        Span<float> basis = stackalloc float[CoefficientCount];
        FillBasis(normal, basis);
        Color result = new(0f, 0f, 0f);
        for (int i = 0; i < CoefficientCount; i++)
        {
            result.r += this[0, i] * basis[i];
            result.g += this[1, i] * basis[i];
            result.b += this[2, i] * basis[i];
        }
        return result;
    }

    /// <summary>Copies the nine coefficients of all channels in the order that shaders expect.</summary>
    public readonly void CopyTo(Span<Vector4> colors)
    {
        for (int i = 0; i < CoefficientCount; i++)
            colors[i] = new(this[0, i], this[1, i], this[2, i], 0f);
    }

    public static SphericalHarmonics operator *(SphericalHarmonics probe, float factor)
    {
        foreach (ref float value in (Span<float>)probe.values)
            value *= factor;
        return probe;
    }

    public static SphericalHarmonics operator +(SphericalHarmonics a, SphericalHarmonics b)
    {
        for (int i = 0; i < 3 * CoefficientCount; i++)
            a.values[i] += b.values[i];
        return a;
    }

    public readonly bool Equals(SphericalHarmonics other) =>
        ((ReadOnlySpan<float>)values).SequenceEqual((ReadOnlySpan<float>)other.values);

    public override readonly bool Equals(object? other) => other is SphericalHarmonics probe && Equals(probe);

    public override readonly int GetHashCode()
    {
        var hash = new HashCode();
        foreach (float value in (ReadOnlySpan<float>)values)
            hash.Add(value);
        return hash.ToHashCode();
    }

    /// <summary>
    /// Adds light from one direction with a cosine falloff, as matte surfaces receive it. The factors combine the normalization
    /// of the basis functions with the falloff of each band.
    /// </summary>
    void AddDirection(Vector3 direction, Color color)
    {
        Span<float> basis = stackalloc float[CoefficientCount];
        FillBasis(direction, basis);
        ReadOnlySpan<float> factors = [1f, 2f, 2f, 2f, 3.75f, 3.75f, 0.3125f, 3.75f, 0.9375f];
        for (int i = 0; i < CoefficientCount; i++)
            Add(i, color * (basis[i] * factors[i]));
    }

    void Add(int index, Color color)
    {
        this[0, index] += color.r;
        this[1, index] += color.g;
        this[2, index] += color.b;
    }

    static void FillBasis(Vector3 d, Span<float> basis)
    {
        basis[0] = 1f;
        basis[1] = d.y;
        basis[2] = d.z;
        basis[3] = d.x;
        basis[4] = d.x * d.y;
        basis[5] = d.y * d.z;
        basis[6] = 3f * d.z * d.z - 1f;
        basis[7] = d.x * d.z;
        basis[8] = d.x * d.x - d.y * d.y;
    }

    static int GetOffset(int channel, int index) =>
        (uint)channel < 3 && (uint)index < CoefficientCount
            ? channel * CoefficientCount + index
            : throw new ArgumentOutOfRangeException(nameof(index), $"There is no coefficient [{channel}, {index}].");
}
