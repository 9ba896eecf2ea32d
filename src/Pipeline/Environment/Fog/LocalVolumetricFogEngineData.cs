using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer;

/// <summary>A box of fog as shaders read it from a buffer: 76 bytes, see content/shaders/include/LocalFog.glsl.</summary>
[StructLayout(LayoutKind.Sequential)]
struct LocalVolumetricFogEngineData
{
    public Vector3 scattering;
    public float extinction;

    /// <summary>The place of the noise in the atlas: scale and offset.</summary>
    public Vector4 atlasUVRect;

    /// <summary>How long the fog fades towards the sides and where that begins, along x and along z.</summary>
    public Vector4 border;
    public float noiseScale;
    public Vector3 windDirection;
    public float noiseStrength;
    public float noiseFinalMutiplier;
    public int useNoise;
}
