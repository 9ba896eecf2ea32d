using Engine;

namespace VoskEngine;

/// <summary>Starts and stops the texture animations of lines by setting the properties that the line shaders use.</summary>
static class TextureMotion
{
    static readonly int[] animProp =
    [
        Shader.PropertyToID("_MainTexAnim"),
        Shader.PropertyToID("_MaskTexAnim"),
        Shader.PropertyToID("_FlowMapAnim"),
        Shader.PropertyToID("_DissolveMapAnim"),
    ];

    /// <summary>
    /// While the animation is stopped: the time that the textures show. While it is running: the offset between the animation and
    /// the clock.
    /// </summary>
    static readonly int pauseProperty = Shader.PropertyToID("_AnimPause");

    public static void SetPlaying(Material material, bool isPlaying)
    {
        foreach (int property in animProp)
            if (material.HasProperty(property))
                material.SetFloat(property, isPlaying ? 1f : 0f);
        if (material.HasProperty(pauseProperty))
            material.SetFloat(pauseProperty, (float)(Time.unscaledTime % 314.15) - material.GetFloat(pauseProperty));
    }
}
