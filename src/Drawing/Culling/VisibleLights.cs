namespace Engine.Rendering;

/// <summary>The visible lights of a camera, sorted by importance.</summary>
sealed class VisibleLights
{
    static readonly Comparison<Candidate> compareByWeight = static (a, b) =>
        a.IsDirectional != b.IsDirectional ? b.IsDirectional.CompareTo(a.IsDirectional)
        : a.Weight != b.Weight ? b.Weight.CompareTo(a.Weight)
        : a.Order.CompareTo(b.Order);

    /// <summary>The maximum range of a light. It prevents overflows when the range is squared.</summary>
    const float MaxRange = 1e9f;

    /// <summary>The maximum angle of a spot light in degrees. A larger cone has no valid shadow projection.</summary>
    const float MaxSpotAngle = 179f;

    readonly List<Candidate> candidates = [];
    Light[] rankedLights = [];
    float[] fadeWeights = [];
    int[] indexMap = [];

    public List<VisibleLight> Lights { get; } = [];

    /// <summary>Gets a number that changes with each change of the index map.</summary>
    public int MapVersion { get; private set; }

    public Span<int> IndexMap => indexMap.AsSpan(0, Lights.Count);

    public void SetIndexMap(ReadOnlySpan<int> map)
    {
        map[..Lights.Count].CopyTo(indexMap);
        MapVersion++;
    }

    public void Collect(in CullingParameters parameters)
    {
        Matrix4x4 viewProjection = parameters.projectionMatrix * parameters.viewMatrix;
        var planes = FrustumPlanes.From(viewProjection);
        Vector3 cameraPosition = parameters.camera.transform.position;
        LightHistory history = parameters.camera.lightHistory;
        history.BeginView();
        candidates.Clear();
        foreach (Light light in Light.EnabledLights)
        {
            Color color = light.finalColor;
            float range = MathF.Min(light.range, MaxRange);
            // Skip area lights, which only contribute to baked lighting, and invalid colors, which would spread over the whole
            // image.
            if (!light.Exists() || light.type is LightType.Area or LightType.Disc || !float.IsFinite(color.r + color.g + color.b))
                continue;
            light.UpdateBrightness(color);
            if (light.type == LightType.Directional)
                candidates.Add(new(light, color, range, true, light.intensity, candidates.Count));
            else if (range > 0f && GetVisibleFraction(planes, light.transform.position, range) is > 0f and var visibleFraction)
            {
                float weight =
                    visibleFraction
                    * GetWeight(light.Brightness, range, Vector3.Distance(cameraPosition, light.transform.position));
                weight *= history.ViewSlots.GetImportanceFactor(light);
                candidates.Add(new(light, color, range, false, weight, candidates.Count));
            }
        }
        candidates.Sort(compareByWeight);

        Lights.Clear();
        AssignSlots(history.ViewSlots, Math.Min(parameters.maximumVisibleLights, CullingParameters.DefaultVisibleLights));
        for (int i = 0; i < candidates.Count; i++)
            if (fadeWeights[i] > 0f)
                Lights.Add(CreateVisibleLight(candidates[i], fadeWeights[i], viewProjection));
        for (int i = 0; i < candidates.Count && Lights.Count < parameters.maximumVisibleLights; i++)
            if (fadeWeights[i] == 0f)
                Lights.Add(CreateVisibleLight(candidates[i], 0f, viewProjection));
        if (indexMap.Length < Lights.Count)
            indexMap = new int[Lights.Count * 2];
        for (int i = 0; i < Lights.Count; i++)
            indexMap[i] = i;
        MapVersion++;
    }

    void AssignSlots(LightSlots slots, int count)
    {
        if (rankedLights.Length < candidates.Count)
            (rankedLights, fadeWeights) = (new Light[candidates.Count * 2], new float[candidates.Count * 2]);
        for (int i = 0; i < candidates.Count; i++)
            rankedLights[i] = candidates[i].Light;
        slots.AssignSlots(rankedLights.AsSpan(0, candidates.Count), new SlotBudget(count), fadeWeights);
    }

    /// <summary>
    /// Returns how far the range of a light extends into the view: 1 if the light's center is inside, 0 or less if the range is
    /// outside.
    /// </summary>
    static float GetVisibleFraction(in FrustumPlanes planes, Vector3 center, float range)
    {
        float fraction = 1f;
        foreach (Plane plane in (ReadOnlySpan<Plane>)planes)
            fraction = MathF.Min(fraction, 1f + plane.GetDistanceToPoint(center) / range);
        return fraction;
    }

    /// <summary>Returns the importance of a light, based on its brightness and its size on the screen.</summary>
    static float GetWeight(float brightness, float range, float distance) =>
        brightness * range * range / (range * range * 0.25f + distance * distance);

    static VisibleLight CreateVisibleLight(in Candidate candidate, float fadeWeight, in Matrix4x4 viewProjection)
    {
        Light light = candidate.Light;
        return new()
        {
            lightType = light.type,
            finalColor = candidate.Color,
            localToWorldMatrix = Matrix4x4.TRS(light.transform.position, light.transform.rotation, Vector3.one),
            range = candidate.Range,
            spotAngle = MathF.Min(light.spotAngle, MaxSpotAngle),
            screenRect =
                light.type == LightType.Directional
                    ? new(0f, 0f, 1f, 1f)
                    : GetScreenRect(light.transform.position, candidate.Range, viewProjection),
            weight = candidate.Weight,
            fadeWeight = fadeWeight,
            light = light,
        };
    }

    /// <summary>
    /// Returns the area of the light's range on the screen, in coordinates from 0 to 1. If the range extends behind the camera,
    /// returns the entire screen.
    /// </summary>
    static Rect GetScreenRect(Vector3 center, float range, in Matrix4x4 viewProjection)
    {
        Vector2 min = new(1f, 1f);
        Vector2 max = default;
        for (int corner = 0; corner < 8; corner++)
        {
            Vector3 cornerDirection = new((corner & 1) * 2 - 1, (corner & 2) - 1, (corner & 4) / 2 - 1);
            Vector4 clip = viewProjection * new Vector4(center + cornerDirection * range, 1f);
            if (clip.w <= 0f)
                return new(0f, 0f, 1f, 1f);
            Vector2 screenPoint = new(Mathf.Clamp01(clip.x / clip.w * 0.5f + 0.5f), Mathf.Clamp01(clip.y / clip.w * 0.5f + 0.5f));
            min = Vector2.Min(min, screenPoint);
            max = Vector2.Max(max, screenPoint);
        }
        return Rect.MinMaxRect(min.x, min.y, max.x, max.y);
    }

    struct SlotBudget(int remaining) : ILightBudget
    {
        public bool TryReserve(int lightIndex) => remaining-- > 0;
    }

    readonly record struct Candidate(Light Light, Color Color, float Range, bool IsDirectional, float Weight, int Order);
}
