using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

// The cookies of spot and point lights, which are packed into a texture atlas.
public sealed partial class NBRPLightCookieManager
{
    const int MaxLights = 32;

    /// <summary>
    /// The maximum divisor with which cookies are reduced in size to fit into the atlas. With a higher divisor, cookies that do
    /// not fit are omitted.
    /// </summary>
    const int maxCookieSizeDivisor = 16;
    const int MinSize = 4;

    /// <summary>The width of an unfolded cubemap as a multiple of its face width.</summary>
    const int CubeScale = 2;

    static readonly int atlasTexture = Shader.PropertyToID("_AdditionalLightsCookieAtlasTexture");
    static readonly int atlasFormat = Shader.PropertyToID("_AdditionalLightsCookieAtlasTextureFormat");
    static readonly int enableBits = Shader.PropertyToID("_AdditionalLightsCookieEnableBits");
    static readonly int uvRects = Shader.PropertyToID("_AdditionalLightsCookieAtlasUVRects");
    static readonly int worldToLights = Shader.PropertyToID("_AdditionalLightsWorldToLights");
    static readonly int lightTypes = Shader.PropertyToID("_AdditionalLightsLightTypes");

    /// <summary>Sorts by size in descending order, which packs the atlas tightly. Equal textures become adjacent.</summary>
    static readonly Comparison<LightCookie> compareBySize = static (a, b) =>
        a.PixelCount != b.PixelCount ? b.PixelCount.CompareTo(a.PixelCount)
        : a.Texture != b.Texture ? a.Texture.GetInstanceID().CompareTo(b.Texture.GetInstanceID())
        : a.AdditionalIndex.CompareTo(b.AdditionalIndex);

    readonly List<LightCookie> cookies = [];
    readonly HashSet<int> reportedLights = [];
    readonly Matrix4x4[] matrices = new Matrix4x4[MaxLights];
    readonly Vector4[] rectangles = new Vector4[MaxLights];
    readonly float[] types = new float[MaxLights];
    Texture2DAtlas? atlas;
    uint enabledLights;
    int divisor = 1;

    /// <summary>The total number of requested pixels when the cookies were last reduced in size.</summary>
    long reducedRequest = long.MaxValue;

    bool SetupAdditionalLights(CommandBuffer cmd, LightData lights)
    {
        enabledLights = 0;
        CollectCookies(lights);
        if (cookies.Count > 0)
        {
            atlas ??= new(resolution.x, resolution.y, format, name: "Light Cookie Atlas");
            cookies.Sort(compareBySize);
            PlaceCookies(cmd);
            cmd.SetGlobalTexture(atlasTexture, atlas.Texture);
            cmd.SetGlobalFloat(atlasFormat, (float)GetLightCookieShaderFormat(atlas.Texture.graphicsFormat));
            cmd.SetGlobalVectorArray(uvRects, rectangles);
            cmd.SetGlobalMatrixArray(worldToLights, matrices);
            cmd.SetGlobalFloatArray(lightTypes, types);
        }
        cmd.SetGlobalFloatArray(enableBits, [BitConverter.UInt32BitsToSingle(enabledLights)]);
        return enabledLights != 0;
    }

    void CollectCookies(LightData lights)
    {
        cookies.Clear();
        for (int i = 0; i < lights.visibleLights.Count; i++)
        {
            VisibleLight visible = lights.visibleLights[i];
            if (i == lights.mainLightIndex || visible.light is not { } light || !light.cookie.Exists())
                continue;
            if (visible.lightType is not (LightType.Spot or LightType.Point))
            {
                if (reportedLights.Add(light.GetInstanceID()))
                    Debug.LogWarning(
                        $"Additional {visible.lightType} light called '{light.name}' has a light cookie which will not be visible.",
                        light
                    );
                continue;
            }
            int additionalIndex = lights.GetAdditionalIndex(i);
            if (additionalIndex < 0)
                break;
            cookies.Add(new(additionalIndex, light.cookie));
            matrices[additionalIndex] = GetWorldToCookie(visible);
            types[additionalIndex] = (float)visible.lightType;
        }
    }

    static Matrix4x4 GetWorldToCookie(in VisibleLight light)
    {
        Matrix4x4 toLight = light.localToWorldMatrix.inverse;
        // Spot lights shine along +z, but projections look along -z.
        return light.lightType == LightType.Spot
            ? Matrix4x4.Perspective(light.spotAngle, 1f, 0.001f, light.range) * Matrix4x4.Scale(new(1f, 1f, -1f)) * toLight
            : toLight;
    }

    void PlaceCookies(CommandBuffer cmd)
    {
        long requestedPixels = 0;
        for (int i = 0; i < cookies.Count; i++)
            if (i == 0 || cookies[i].Texture != cookies[i - 1].Texture)
                requestedPixels += cookies[i].PixelCount;
        int neededDivisor = Math.Max((int)MathF.Ceiling(MathF.Sqrt(requestedPixels / ((float)resolution.x * resolution.y))), 1);
        if (neededDivisor < divisor && requestedPixels < reducedRequest)
        {
            atlas!.Reset();
            divisor = neededDivisor;
        }
        if (TryPlaceCookies(cmd))
            return;
        // The cookies of earlier frames may occupy the space.
        atlas!.Reset();
        while (!TryPlaceCookies(cmd))
        {
            atlas.Reset();
            divisor = Math.Max(divisor + 1, neededDivisor);
            reducedRequest = requestedPixels;
        }
    }

    /// <summary>
    /// Places the cookies in the atlas. Returns false if they must be reduced in size. Cookies that do not fit at the smallest
    /// size are omitted.
    /// </summary>
    bool TryPlaceCookies(CommandBuffer cmd)
    {
        enabledLights = 0;
        foreach (LightCookie cookie in cookies)
        {
            int scale = cookie.Texture.dimension == TextureDimension.Cube ? CubeScale : 1;
            int width = Math.Max(cookie.Texture.width * scale / divisor, MinSize);
            int height = Math.Max(cookie.Texture.height * scale / divisor, MinSize);
            if (atlas!.Find(cookie.Texture, out Vector4 uvRect))
                atlas.Refresh(cmd, cookie.Texture);
            else if (!atlas.Add(cmd, cookie.Texture, width, height, out uvRect))
            {
                if (divisor <= maxCookieSizeDivisor)
                    return false;
                if (reportedLights.Add(0))
                    Debug.LogWarning(
                        "Light cookies atlas is extremely full! Some of the light cookies were discarded. Increase light cookie atlas "
                            + "space or reduce the amount of unique light cookies."
                    );
                return true;
            }
            // Inset the rectangle by half a texel, so that texture filtering does not include adjacent textures.
            var (x, y) = (1f / resolution.x, 1f / resolution.y);
            rectangles[cookie.AdditionalIndex] = new(uvRect.x - x, uvRect.y - y, uvRect.z + x * 0.5f, uvRect.w + y * 0.5f);
            enabledLights |= 1u << cookie.AdditionalIndex;
        }
        return true;
    }

    /// <summary>The cookie of a light, with the index of the light in the shader arrays.</summary>
    readonly record struct LightCookie(int AdditionalIndex, Texture Texture)
    {
        public long PixelCount => (long)Texture.width * Texture.height;
    }
}
