using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>Specifies the channel from which shaders read a cookie texture.</summary>
public enum LightCookieShaderFormat
{
    None = -1,
    RGB = 0,
    Alpha = 1,
    Red = 2,
}

/// <summary>
/// Sets the light cookies of a camera's frame for content/shaders/include/Cookies.glsl. The main light's cookie is used directly;
/// those of the other lights are copied into an atlas.
/// </summary>
public sealed partial class NBRPLightCookieManager : IDisposable
{
    static readonly int mainLightTexture = Shader.PropertyToID("_MainLightCookieTexture");
    static readonly int mainLightWorldToLight = Shader.PropertyToID("_MainLightWorldToLight");
    static readonly int mainLightCookieTextureFormat = Shader.PropertyToID("_MainLightCookieTextureFormat");
    static readonly Matrix4x4 dirLightProj = Matrix4x4.Ortho(-0.5f, 0.5f, -0.5f, 0.5f, -0.5f, 0.5f);

    readonly Vector2Int resolution;
    readonly LightCookieFormat requestedFormat;
    readonly GraphicsFormat format;

    public NBRPLightCookieManager(NBRPRenderConfig config)
    {
        resolution = config.additionalLightsCookieResolution;
        requestedFormat = config.m_AdditionalLightsCookieFormat;
        format = config.additionalLightsCookieFormat;
    }

    public bool IsKeywordLightCookieEnabled { get; private set; }

    /// <summary>Returns whether the atlas still matches the settings of a configuration.</summary>
    internal bool Matches(NBRPRenderConfig config) =>
        resolution == config.additionalLightsCookieResolution && requestedFormat == config.m_AdditionalLightsCookieFormat;

    public void Setup(CommandBuffer cmd, LightData lights)
    {
        bool hasMain = lights.mainLightIndex >= 0 && SetupMainLight(cmd, lights.visibleLights[lights.mainLightIndex]);
        if (!hasMain)
            cmd.SetGlobalFloat(mainLightCookieTextureFormat, (float)LightCookieShaderFormat.None);
        bool hasAdditional = SetupAdditionalLights(cmd, lights);
        IsKeywordLightCookieEnabled = hasMain || hasAdditional;
        cmd.SetKeyword(NBRPShaderKeywords.LightCookies, IsKeywordLightCookieEnabled);
    }

    /// <summary>
    /// Returns the index of a light in the shader's cookie arrays, or -1 if the atlas contains no cookie for the light.
    /// </summary>
    public int GetLightCookieShaderDataIndex(LightData lights, int visibleLightIndex)
    {
        int additionalIndex = lights.GetAdditionalIndex(visibleLightIndex);
        return additionalIndex >= 0 && (enabledLights & 1u << additionalIndex) != 0 ? additionalIndex : -1;
    }

    public void Dispose() => atlas?.Release();

    static bool SetupMainLight(CommandBuffer cmd, in VisibleLight visible)
    {
        if (visible.light is not { } light || !light.cookie.Exists())
            return false;
        Matrix4x4 toCookie = Matrix4x4.identity;
        if (light.GetComponent<NimbraAdditionalLightData>() is { } additionalData)
            GetLightUVScaleOffset(additionalData, ref toCookie);
        cmd.SetGlobalTexture(mainLightTexture, light.cookie);
        cmd.SetGlobalMatrix(mainLightWorldToLight, dirLightProj * toCookie * visible.localToWorldMatrix.inverse);
        cmd.SetGlobalFloat(mainLightCookieTextureFormat, (float)GetLightCookieShaderFormat(light.cookie.graphicsFormat));
        return true;
    }

    static void GetLightUVScaleOffset(NimbraAdditionalLightData light, ref Matrix4x4 transform)
    {
        // A size of 0 means that the cookie is not scaled.
        Vector2 size = light.lightCookieSize;
        Vector2 scale = new(size.x == 0f ? 1f : 1f / size.x, size.y == 0f ? 1f : 1f / size.y);
        transform = Matrix4x4.Scale(new(scale.x, scale.y, 1f));
        transform.SetColumn(3, new(-light.lightCookieOffset.x * scale.x, -light.lightCookieOffset.y * scale.y, 0f, 1f));
    }

    static LightCookieShaderFormat GetLightCookieShaderFormat(GraphicsFormat format) =>
        format.GetOnlyChannel() switch
        {
            0 => LightCookieShaderFormat.Red,
            3 => LightCookieShaderFormat.Alpha,
            _ => LightCookieShaderFormat.RGB,
        };
}
