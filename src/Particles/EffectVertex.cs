using System.Runtime.InteropServices;
using System.Runtime.Intrinsics;

namespace Engine.Particles;

/// <summary>A vertex of a particle or of a ribbon.</summary>
[StructLayout(LayoutKind.Sequential, Pack = 4)]
readonly struct EffectVertex(Vector128<float> position, Vector128<float> color, Vector64<float> uv)
{
    public static readonly VertexLayout Layout = new(
        (VertexChannel.Position, GraphicsFormat.R32G32B32_SFloat),
        (VertexChannel.Color, GraphicsFormat.R8G8B8A8_UNorm),
        (VertexChannel.UV0, GraphicsFormat.R32G32_SFloat)
    );

    // Both values share one vector: the position is zero in the fourth component, the color in the first three.
    readonly Vector128<float> positionAndColor = position | color;
    readonly Vector64<float> uv = uv;

    public EffectVertex(Vector128<float> position, Vector128<float> color, float u, float v)
        : this(position, color, Vector64.Create(u, v)) { }

    /// <summary>Returns a packed color as the fourth component of a vector.</summary>
    public static Vector128<float> ToVector128(uint color) => Vector128.Create(0, 0, 0, color).AsSingle();

    /// <summary>Returns a position as the first three components of a vector.</summary>
    public static Vector128<float> ToVector128(Vector3 position) => Vector128.Create(position.x, position.y, position.z, 0f);
}
