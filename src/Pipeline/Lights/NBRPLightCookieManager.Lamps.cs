using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// The pictures of spot and point lights, which lie side by side in one texture.
public sealed partial class NBRPLightCookieManager
{
    const int MaxLamps = 32;

    static readonly int atlasTexture = Shader.PropertyToID("_AdditionalLightsCookieAtlasTexture");
    static readonly int atlasFormat = Shader.PropertyToID("_AdditionalLightsCookieAtlasTextureFormat");
    static readonly int enableBits = Shader.PropertyToID("_AdditionalLightsCookieEnableBits");
    static readonly int uvRects = Shader.PropertyToID("_AdditionalLightsCookieAtlasUVRects");
    static readonly int worldToLights = Shader.PropertyToID("_AdditionalLightsWorldToLights");
    static readonly int lightTypes = Shader.PropertyToID("_AdditionalLightsLightTypes");

    /// <summary>Lamps by their places in the shaders' lists.</summary>
    readonly List<AtlasPicture> lamps = [];
    readonly List<Vector4> places = [];
    readonly HashSet<int> reported = [];
    readonly Matrix4x4[] matrices = new Matrix4x4[MaxLamps];
    readonly Vector4[] rectangles = new Vector4[MaxLamps];
    readonly float[] types = new float[MaxLamps];
    PictureAtlas? atlas;
    uint enabled;

    bool SetupAdditionalLights(CommandBuffer cmd, LightData lights)
    {
        enabled = 0;
        FindLamps(lights);
        if (lamps.Count > 0)
        {
            PlacePictures(cmd);
            cmd.SetGlobalTexture(atlasTexture, atlas!.Texture);
            cmd.SetGlobalFloat(atlasFormat, (float)GetLightCookieShaderFormat(atlas.Texture.graphicsFormat));
            cmd.SetGlobalVectorArray(uvRects, rectangles);
            cmd.SetGlobalMatrixArray(worldToLights, matrices);
            cmd.SetGlobalFloatArray(lightTypes, types);
        }
        cmd.SetGlobalFloatArray(enableBits, [BitConverter.UInt32BitsToSingle(enabled)]);
        return enabled != 0;
    }

    void FindLamps(LightData lights)
    {
        lamps.Clear();
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            VisibleLight visible = lights.visibleLights[i];
            if (i == lights.mainLightIndex || visible.light is not { } light || !light.cookie.Exists())
                continue;
            if (visible.lightType is not (LightType.Spot or LightType.Point))
            {
                if (reported.Add(light.GetInstanceID()))
                    Debug.LogWarning(
                        $"Additional {visible.lightType} light called '{light.name}' has a light cookie which will not be visible.",
                        light
                    );
                continue;
            }
            int number = lights.AdditionalNumberOf(i);
            if (number < 0)
                break;
            lamps.Add(new(number, light.cookie));
            matrices[number] = WorldToPicture(visible);
            types[number] = (float)visible.lightType;
        }
    }

    static Matrix4x4 WorldToPicture(in VisibleLight light)
    {
        Matrix4x4 toLight = light.localToWorldMatrix.inverse;
        // A spot shines along +z; a projection looks the other way.
        return light.lightType == LightType.Spot
            ? Matrix4x4.Perspective(light.spotAngle, 1f, 0.001f, light.range) * Matrix4x4.Scale(new(1f, 1f, -1f)) * toLight
            : toLight;
    }

    void PlacePictures(CommandBuffer cmd)
    {
        atlas ??= new(
            "Light Cookie Atlas",
            resolution,
            format,
            "Light cookies atlas is extremely full! Some of the light cookies were discarded. Increase light cookie atlas "
                + "space or reduce the amount of unique light cookies."
        );
        atlas.Place(cmd, lamps, places);
        for (int i = 0; i < places.Count; i++)
        {
            rectangles[lamps[i].User] = places[i];
            enabled |= 1u << lamps[i].User;
        }
    }
}
