using Engine;

namespace VoskEngine;

/// <summary>Stops and starts the pictures that move over lines. The shaders of lines go by these values.</summary>
static class TextureMotion
{
    static readonly int[] animProp =
    [
        Shader.PropertyToID("_MainTexAnim"),
        Shader.PropertyToID("_MaskTexAnim"),
        Shader.PropertyToID("_FlowMapAnim"),
        Shader.PropertyToID("_DissolveMapAnim"),
    ];

    /// <summary>The time that a stopped picture shows, and how far a moving one is behind the clock.</summary>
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
