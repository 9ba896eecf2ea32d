using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>A corner of a particle or of a band.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 4)]
struct EffectVertex
{
    public static readonly VertexLayout Layout = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Color, GraphicsFormat.R8G8B8A8_UNorm),
        (VertexChannel.UV0, GraphicsFormat.R32G32_SFloat)
    );

    /// <summary>The place, and the colour in the bits of the fourth number: see <see cref="Join"/>.</summary>
    public Vector128<float> PlaceAndColor;
    public Vector2 UV;

    public static Vector128<float> Join(Vector128<float> place, Vector128<float> color) =>
        Vector128.ConditionalSelect(Vector128.Create(-1, -1, -1, 0).AsSingle(), place, color);

    /// <summary>A colour where <see cref="Join"/> wants it.</summary>
    public static Vector128<float> Wide(uint color) => Vector128.Create(0, 0, 0, color).AsSingle();

    public static Vector128<float> Wide(Vector3 place) => Vector128.Create(place.x, place.y, place.z, 0f);
}
