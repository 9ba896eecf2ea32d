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
    static readonly int pause = Shader.PropertyToID("_AnimPause");

    public static void Set(Material material, bool moves)
    {
        foreach (int property in animProp)
            if (material.HasProperty(property))
                material.SetFloat(property, moves ? 1f : 0f);
        if (material.HasProperty(pause))
            material.SetFloat(pause, (float)(Time.unscaledTime % 314.15) - material.GetFloat(pause));
    }
}
