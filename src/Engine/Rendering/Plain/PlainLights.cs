/*
 * Splits a camera's visible lights into one main light and up to 32 others, and records the shader
 * globals for both. Set asks FindMain for the main light, has Describe fill one slot in four
 * parallel arrays for each other light, and writes the slot numbers back to the culling results.
 * The arrays are reused between calls, so slots not filled this time hold older values; the map
 * entries written here name only fresh ones.
 */
namespace Engine.Rendering;

/// <summary>
/// Hands the visible lights to shaders: the brightest directional one (or the sun) as the main light, the others in the
/// lists by which objects name theirs.
/// </summary>
sealed class PlainLights
{
    const int Most = 32;

    static readonly int mainPosition = Shader.PropertyToID("_MainLightPosition");
    static readonly int mainColor = Shader.PropertyToID("_MainLightColor");
    static readonly int count = Shader.PropertyToID("_AdditionalLightsCount");
    static readonly int position = Shader.PropertyToID("_AdditionalLightsPosition");
    static readonly int color = Shader.PropertyToID("_AdditionalLightsColor");
    static readonly int attenuation = Shader.PropertyToID("_AdditionalLightsAttenuation");
    static readonly int spotDirection = Shader.PropertyToID("_AdditionalLightsSpotDir");

    readonly Vector4[] positions = new Vector4[Most];
    readonly Vector4[] colors = new Vector4[Most];
    readonly Vector4[] attenuations = new Vector4[Most];
    readonly Vector4[] spotDirections = new Vector4[Most];

    /// <summary>Returns the main light's place among the visible ones, -1 without one.</summary>
    internal int Set(CommandBuffer commands, CullingResults culled)
    {
        List<VisibleLight> lights = culled.visibleLights;
        int main = FindMain(lights);
        Span<int> map = culled.GetLightIndexMap();
        int next = 0;
        for (int i = 0; i < lights.Count; i++)
        {
            // The main light, and lights left over once 32 slots are filled, get -1 and take no
            // slot. With three lights and main at 1 the map becomes 0, -1, 1.
            if (i == main || next == Most)
            {
                map[i] = -1;
                continue;
            }
            Describe(lights[i], next);
            map[i] = next++;
        }
        culled.SetLightIndexMap(map);

        commands.SetKeyword("_NO_MAIN_LIGHT", main < 0);
        commands.SetKeyword("_ADDITIONAL_LIGHTS", next > 0);
        if (main >= 0)
        {
            commands.SetGlobalVector(mainPosition, Backward(lights[main]));
            commands.SetGlobalVector(mainColor, lights[main].finalColor);
        }
        commands.SetGlobalVector(count, new(8f, 0f, 0f, 0f));
        commands.SetGlobalVectorArray(position, positions);
        commands.SetGlobalVectorArray(color, colors);
        commands.SetGlobalVectorArray(attenuation, attenuations);
        commands.SetGlobalVectorArray(spotDirection, spotDirections);
        return main;
    }

    static int FindMain(List<VisibleLight> lights)
    {
        int best = -1;
        for (int i = 0; i < lights.Count; i++)
        {
            if (lights[i].lightType != LightType.Directional)
                continue;
            // The sun wins at once, however dim. Otherwise the strict comparison below keeps the
            // first of equals: intensities 1, 3, 3 give index 1.
            if (lights[i].light == SceneLighting.sun)
                return i;
            if (best < 0 || lights[i].light!.intensity > lights[best].light!.intensity)
                best = i;
        }
        return best;
    }

    void Describe(in VisibleLight light, int place)
    {
        colors[place] = light.finalColor;
        // Without a cone, z = 0 and w = 1 make cosine * z + w equal 1 at every angle.
        attenuations[place] = new(0f, 1f, 0f, 1f);
        spotDirections[place] = new(0f, 0f, 1f, 0f);
        if (light.lightType == LightType.Directional)
        {
            positions[place] = Backward(light);
            return;
        }
        positions[place] = new(light.localToWorldMatrix.GetColumn(3), light.range);
        // Range 10 gives 0.01; the floor keeps range 0 from dividing by zero.
        attenuations[place].x = 1f / MathF.Max(light.range * light.range, 1e-4f);
        if (light.lightType != LightType.Spot)
            return;
        float outer = MathF.Cos(light.spotAngle * 0.5f * Mathf.Deg2Rad);
        float inner = MathF.Cos(light.light!.innerSpotAngle * 0.5f * Mathf.Deg2Rad);
        // Scale and offset take the cosine to 0 at the outer edge and 1 at the inner. Angles 60
        // and 40 give cosines 0.866 and 0.940, scale about 13.6 and offset about -11.8. The floor
        // caps the scale at 1000 when the angles meet.
        float scale = 1f / MathF.Max(inner - outer, 1e-3f);
        attenuations[place].z = scale;
        attenuations[place].w = -outer * scale;
        spotDirections[place] = Backward(light);
    }

    /// <summary>
    /// Column 2 is the light's forward axis. In positions, a w of 0 marks a direction, where other
    /// lights carry their range.
    /// </summary>
    static Vector4 Backward(in VisibleLight light) => new(-(Vector3)light.localToWorldMatrix.GetColumn(2), 0f);
}
