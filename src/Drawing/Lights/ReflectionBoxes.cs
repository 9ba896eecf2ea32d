namespace Engine.Rendering;

/// <summary>
/// Passes the reflection probes that have a box to the shaders (content/shaders/include/Environment.glsl). If there are more than
/// the shaders support, the nearest to the camera are used.
/// </summary>
static class ReflectionBoxes
{
    const int MaxBoxes = 4;
    const string BoxesKeyword = "_REFLECTION_BOXES";

    static readonly int boxMin = Shader.PropertyToID("_ReflectionBoxLowest");
    static readonly int boxMax = Shader.PropertyToID("_ReflectionBoxHighest");
    static readonly int boxOrigin = Shader.PropertyToID("_ReflectionBoxOrigin");
    static readonly int[] boxCubemaps =
    [
        .. Enumerable.Range(0, MaxBoxes).Select(static i => Shader.PropertyToID($"_ReflectionBoxCube{i}")),
    ];

    static readonly List<(ReflectionProbe Probe, Bounds Box, float Distance)> nearestProbes = [];

    public static void Set(CommandBuffer commands, Vector3 cameraPosition)
    {
        Find(cameraPosition);
        commands.SetKeyword(BoxesKeyword, nearestProbes.Count > 0);
        if (nearestProbes.Count == 0)
            return;
        Span<Vector4> minimums = stackalloc Vector4[MaxBoxes];
        Span<Vector4> maximums = stackalloc Vector4[MaxBoxes];
        Span<Vector4> origins = stackalloc Vector4[MaxBoxes];
        for (int i = 0; i < MaxBoxes; i++)
        {
            // Default to an empty box, which no point is inside.
            (minimums[i], maximums[i]) = (Vector4.one, default);
            if (i >= nearestProbes.Count)
                continue;
            var (probe, box, _) = nearestProbes[i];
            Texture cubemap = probe.texture!;
            minimums[i] = new(box.min, probe.intensity * SceneLighting.reflectionIntensity);
            maximums[i] = new(box.max, cubemap.mipmapCount);
            origins[i] = probe.transform.position;
            commands.SetGlobalTexture(boxCubemaps[i], cubemap);
        }
        commands.SetGlobalVectorArray(boxMin, minimums);
        commands.SetGlobalVectorArray(boxMax, maximums);
        commands.SetGlobalVectorArray(boxOrigin, origins);
        nearestProbes.Clear();
    }

    /// <summary>
    /// Finds the boxes and keeps the order in which they were enabled: where boxes overlap, shaders use the last one.
    /// </summary>
    static void Find(Vector3 cameraPosition)
    {
        foreach (ReflectionProbe probe in ReflectionProbe.EnabledProbes)
        {
            if (!probe.Exists() || !probe.HasBox || !probe.texture.Exists())
                continue;
            Bounds box = new(probe.transform.position + probe.center, probe.size);
            nearestProbes.Add(
                (probe, box, Vector3.Distance(cameraPosition, Vector3.Max(box.min, Vector3.Min(box.max, cameraPosition))))
            );
            if (nearestProbes.Count <= MaxBoxes)
                continue;
            int farthest = 0;
            for (int i = 1; i < nearestProbes.Count; i++)
                if (nearestProbes[i].Distance > nearestProbes[farthest].Distance)
                    farthest = i;
            nearestProbes.RemoveAt(farthest);
        }
    }
}
