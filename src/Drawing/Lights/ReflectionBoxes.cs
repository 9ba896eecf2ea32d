namespace Engine.Rendering;

/// <summary>
/// Passes the reflection probes that have a box to the shaders (content/shaders/include/Environment.glsl). If there are more than
/// the shaders support, the nearest to the camera are used.
/// </summary>
static class ReflectionBoxes
{
    const int Most = 4;
    const string HasBoxes = "_REFLECTION_BOXES";

    static readonly int lowest = Shader.PropertyToID("_ReflectionBoxLowest");
    static readonly int highest = Shader.PropertyToID("_ReflectionBoxHighest");
    static readonly int origin = Shader.PropertyToID("_ReflectionBoxOrigin");
    static readonly int[] cubes =
    [
        .. Enumerable.Range(0, Most).Select(static i => Shader.PropertyToID($"_ReflectionBoxCube{i}")),
    ];

    static readonly List<(ReflectionProbe Probe, Bounds Box, float Distance)> found = [];

    public static void Set(CommandBuffer commands, Vector3 eye)
    {
        Find(eye);
        commands.SetKeyword(HasBoxes, found.Count > 0);
        if (found.Count == 0)
            return;
        Span<Vector4> from = stackalloc Vector4[Most];
        Span<Vector4> to = stackalloc Vector4[Most];
        Span<Vector4> places = stackalloc Vector4[Most];
        for (int i = 0; i < Most; i++)
        {
            // Default to an empty box, which no point is inside.
            (from[i], to[i]) = (Vector4.one, default);
            if (i >= found.Count)
                continue;
            var (probe, box, _) = found[i];
            Texture cube = probe.texture!;
            from[i] = new(box.min, probe.intensity * SceneLighting.reflectionIntensity);
            to[i] = new(box.max, cube.mipmapCount);
            places[i] = probe.transform.position;
            commands.SetGlobalTexture(cubes[i], cube);
        }
        commands.SetGlobalVectorArray(lowest, from);
        commands.SetGlobalVectorArray(highest, to);
        commands.SetGlobalVectorArray(origin, places);
        found.Clear();
    }

    /// <summary>
    /// Finds the boxes and keeps the order in which they were enabled: where boxes overlap, shaders use the last one.
    /// </summary>
    static void Find(Vector3 eye)
    {
        foreach (ReflectionProbe probe in ReflectionProbe.Running)
        {
            if (!probe.Exists() || !probe.HasBox || !probe.texture.Exists())
                continue;
            Bounds box = new(probe.transform.position + probe.center, probe.size);
            found.Add((probe, box, Vector3.Distance(eye, Vector3.Max(box.min, Vector3.Min(box.max, eye)))));
            if (found.Count <= Most)
                continue;
            int farthest = 0;
            for (int i = 1; i < found.Count; i++)
                if (found[i].Distance > found[farthest].Distance)
                    farthest = i;
            found.RemoveAt(farthest);
        }
    }
}
