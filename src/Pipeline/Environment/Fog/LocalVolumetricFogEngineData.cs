using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer;

/// <summary>
/// The data of a fog box for the shaders. The layout of 76 bytes must match content/shaders/include/LocalFog.glsl.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
struct LocalVolumetricFogEngineData
{
    public Vector3 scattering;
    public float extinction;

    /// <summary>The scale and offset of the noise texture in the atlas.</summary>
    public Vector4 atlasUVRect;

    /// <summary>The length of the fade-out and its start position, for the x axis and the z axis.</summary>
    public Vector4 border;
    public float noiseScale;
    public Vector3 windDirection;
    public float noiseStrength;
    public float noiseFinalMutiplier;
    public int useNoise;
}
