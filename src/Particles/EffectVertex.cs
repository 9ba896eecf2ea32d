using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>A corner of a particle or of a band.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 4)]
readonly struct EffectVertex(Vector128<float> place, Vector128<float> color, Vector64<float> uv)
{
    public static readonly VertexLayout Layout = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Color, GraphicsFormat.R8G8B8A8_UNorm),
        (VertexChannel.UV0, GraphicsFormat.R32G32_SFloat)
    );

    // The places have zeros in the fourth number, the colours in the other three.
    readonly Vector128<float> placeAndColor = place | color;
    readonly Vector64<float> uv = uv;

    public EffectVertex(Vector128<float> place, Vector128<float> color, float u, float v)
        : this(place, color, Vector64.Create(u, v)) { }

    /// <summary>A colour as its corner wants it.</summary>
    public static Vector128<float> Wide(uint color) => Vector128.Create(0, 0, 0, color).AsSingle();

    /// <summary>A place as its corner wants it.</summary>
    public static Vector128<float> Wide(Vector3 place) => Vector128.Create(place.x, place.y, place.z, 0f);
}
