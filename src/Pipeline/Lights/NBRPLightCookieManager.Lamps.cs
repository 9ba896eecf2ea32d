using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// The cookies of spot and point lights, which are packed into a texture atlas.
public sealed partial class NBRPLightCookieManager
{
    const int MaxLamps = 32;

    /// <summary>The maximum divisor of the texture size. The divisor is increased until all cookies fit into the atlas.</summary>
    const int k_MaxCookieSizeDivisor = 16;
    const int SmallestSize = 4;

    /// <summary>The width of an unfolded cubemap as a multiple of its face width.</summary>
    const int CubeScale = 2;

    static readonly int atlasTexture = Shader.PropertyToID("_AdditionalLightsCookieAtlasTexture");
    static readonly int atlasFormat = Shader.PropertyToID("_AdditionalLightsCookieAtlasTextureFormat");
    static readonly int enableBits = Shader.PropertyToID("_AdditionalLightsCookieEnableBits");
    static readonly int uvRects = Shader.PropertyToID("_AdditionalLightsCookieAtlasUVRects");
    static readonly int worldToLights = Shader.PropertyToID("_AdditionalLightsWorldToLights");
    static readonly int lightTypes = Shader.PropertyToID("_AdditionalLightsLightTypes");

    /// <summary>Sorts by size in descending order, which packs the atlas tightly. Equal textures become adjacent.</summary>
    static readonly Comparison<Lamp> bySize = static (a, b) =>
        a.Pixels != b.Pixels ? b.Pixels.CompareTo(a.Pixels)
        : a.Cookie != b.Cookie ? a.Cookie.GetInstanceID().CompareTo(b.Cookie.GetInstanceID())
        : a.Number.CompareTo(b.Number);

    readonly List<Lamp> lamps = [];
    readonly HashSet<int> reported = [];
    readonly Matrix4x4[] matrices = new Matrix4x4[MaxLamps];
    readonly Vector4[] rectangles = new Vector4[MaxLamps];
    readonly float[] types = new float[MaxLamps];
    Texture2DAtlas? atlas;
    uint enabled;
    int divisor = 1;

    /// <summary>The total number of requested pixels when the cookies were last reduced in size.</summary>
    long requestBefore = long.MaxValue;

    bool SetupAdditionalLights(CommandBuffer cmd, LightData lights)
    {
        enabled = 0;
        FindLamps(lights);
        if (lamps.Count > 0)
        {
            atlas ??= new(resolution.x, resolution.y, format, name: "Light Cookie Atlas");
            lamps.Sort(bySize);
            PlacePictures(cmd);
            cmd.SetGlobalTexture(atlasTexture, atlas.Texture);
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
        // Spot lights shine along +z, but projections look along -z.
        return light.lightType == LightType.Spot
            ? Matrix4x4.Perspective(light.spotAngle, 1f, 0.001f, light.range) * Matrix4x4.Scale(new(1f, 1f, -1f)) * toLight
            : toLight;
    }

    void PlacePictures(CommandBuffer cmd)
    {
        long request = 0;
        for (int i = 0; i < lamps.Count; i++)
            if (i == 0 || lamps[i].Cookie != lamps[i - 1].Cookie)
                request += lamps[i].Pixels;
        int needed = Math.Max((int)MathF.Ceiling(MathF.Sqrt(request / ((float)resolution.x * resolution.y))), 1);
        if (needed < divisor && request < requestBefore)
        {
            atlas!.Reset();
            divisor = needed;
        }
        if (TryPlace(cmd))
            return;
        // The cookies of earlier frames may occupy the space.
        atlas!.Reset();
        while (!TryPlace(cmd))
        {
            atlas.Reset();
            divisor = Math.Max(divisor + 1, needed);
            requestBefore = request;
        }
    }

    /// <summary>
    /// Places the cookies in the atlas. Returns false if they must be reduced in size. Cookies that do not fit at the smallest
    /// size are omitted.
    /// </summary>
    bool TryPlace(CommandBuffer cmd)
    {
        enabled = 0;
        foreach (Lamp lamp in lamps)
        {
            int scale = lamp.Cookie.dimension == TextureDimension.Cube ? CubeScale : 1;
            int width = Math.Max(lamp.Cookie.width * scale / divisor, SmallestSize);
            int height = Math.Max(lamp.Cookie.height * scale / divisor, SmallestSize);
            if (atlas!.Find(lamp.Cookie, out Vector4 place))
                atlas.Refresh(cmd, lamp.Cookie);
            else if (!atlas.Add(cmd, lamp.Cookie, width, height, out place))
            {
                if (divisor <= k_MaxCookieSizeDivisor)
                    return false;
                if (reported.Add(0))
                    Debug.LogWarning(
                        "Light cookies atlas is extremely full! Some of the light cookies were discarded. Increase light cookie atlas "
                            + "space or reduce the amount of unique light cookies."
                    );
                return true;
            }
            // Inset the rectangle by half a texel, so that texture filtering does not include adjacent textures.
            var (x, y) = (1f / resolution.x, 1f / resolution.y);
            rectangles[lamp.Number] = new(place.x - x, place.y - y, place.z + x * 0.5f, place.w + y * 0.5f);
            enabled |= 1u << lamp.Number;
        }
        return true;
    }

    /// <summary>The cookie of a light. The number is the index of the light in the shader arrays.</summary>
    readonly record struct Lamp(int Number, Texture Cookie)
    {
        public long Pixels => (long)Cookie.width * Cookie.height;
    }
}
