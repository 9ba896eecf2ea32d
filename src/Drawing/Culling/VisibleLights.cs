namespace Engine.Rendering;

/// <summary>The visible lights of a camera, sorted by importance.</summary>
sealed class VisibleLights
{
    static readonly Comparison<Candidate> byWeight = static (a, b) =>
        a.IsEverywhere != b.IsEverywhere ? b.IsEverywhere.CompareTo(a.IsEverywhere)
        : a.Weight != b.Weight ? b.Weight.CompareTo(a.Weight)
        : a.Order.CompareTo(b.Order);

    /// <summary>The maximum range of a light. The square of larger numbers overflows.</summary>
    const float Farthest = 1e9f;

    /// <summary>The maximum angle of a spot light in degrees. A larger cone has no valid shadow projection.</summary>
    const float WidestSpot = 179f;

    readonly List<Candidate> candidates = [];
    Light[] ranked = [];
    float[] shares = [];
    int[] indexMap = [];

    public List<VisibleLight> List { get; } = [];

    /// <summary>Gets a number that changes with each change of the index map.</summary>
    public int MapVersion { get; private set; }

    public Span<int> IndexMap => indexMap.AsSpan(0, List.Count);

    public void SetIndexMap(ReadOnlySpan<int> map)
    {
        map[..List.Count].CopyTo(indexMap);
        MapVersion++;
    }

    public void Collect(in CullingParameters parameters)
    {
        Matrix4x4 viewProjection = parameters.projectionMatrix * parameters.viewMatrix;
        var planes = FrustumPlanes.From(viewProjection);
        Vector3 eye = parameters.camera.transform.position;
        LampMemory memory = parameters.camera.lampMemory;
        memory.BeginPicture();
        candidates.Clear();
        foreach (Light light in Light.Running)
        {
            Color color = light.finalColor;
            float range = MathF.Min(light.range, Farthest);
            // Skip area lights, which only contribute to baked lighting, and invalid colors, which would spread over the whole
            // picture.
            if (!light.Exists() || light.type is LightType.Area or LightType.Disc || !float.IsFinite(color.r + color.g + color.b))
                continue;
            light.Measure(color);
            if (light.type == LightType.Directional)
                candidates.Add(new(light, color, range, true, light.intensity, candidates.Count));
            else if (range > 0f && ShareInView(planes, light.transform.position, range) is > 0f and var share)
            {
                float weight = share * WeightOf(light.Brightness, range, Vector3.Distance(eye, light.transform.position));
                weight *= memory.OfPicture.FavourOf(light);
                candidates.Add(new(light, color, range, false, weight, candidates.Count));
            }
        }
        candidates.Sort(byWeight);

        List.Clear();
        GiveOutPlaces(memory.OfPicture, Math.Min(parameters.maximumVisibleLights, CullingParameters.DefaultVisibleLights));
        for (int i = 0; i < candidates.Count; i++)
            if (shares[i] > 0f)
                List.Add(Describe(candidates[i], shares[i], viewProjection));
        for (int i = 0; i < candidates.Count && List.Count < parameters.maximumVisibleLights; i++)
            if (shares[i] == 0f)
                List.Add(Describe(candidates[i], 0f, viewProjection));
        if (indexMap.Length < List.Count)
            indexMap = new int[List.Count * 2];
        for (int i = 0; i < List.Count; i++)
            indexMap[i] = i;
        MapVersion++;
    }

    void GiveOutPlaces(LampPlaces places, int count)
    {
        if (ranked.Length < candidates.Count)
            (ranked, shares) = (new Light[candidates.Count * 2], new float[candidates.Count * 2]);
        for (int i = 0; i < candidates.Count; i++)
            ranked[i] = candidates[i].Light;
        places.Share(ranked.AsSpan(0, candidates.Count), new Room(count), shares);
    }

    /// <summary>
    /// Returns how far the range of a light extends into the view: 0 outside, 1 if the light's center is inside.
    /// </summary>
    static float ShareInView(in FrustumPlanes planes, Vector3 center, float range)
    {
        float share = 1f;
        foreach (Plane plane in (ReadOnlySpan<Plane>)planes)
            share = MathF.Min(share, 1f + plane.GetDistanceToPoint(center) / range);
        return share;
    }

    /// <summary>Returns the importance of a light, based on its brightness and its size on the screen.</summary>
    static float WeightOf(float brightness, float range, float distance) =>
        brightness * range * range / (range * range * 0.25f + distance * distance);

    static VisibleLight Describe(in Candidate candidate, float share, in Matrix4x4 viewProjection)
    {
        Light light = candidate.Light;
        return new()
        {
            lightType = light.type,
            finalColor = candidate.Color,
            localToWorldMatrix = Matrix4x4.TRS(light.transform.position, light.transform.rotation, Vector3.one),
            range = candidate.Range,
            spotAngle = MathF.Min(light.spotAngle, WidestSpot),
            screenRect =
                light.type == LightType.Directional
                    ? new(0f, 0f, 1f, 1f)
                    : ScreenRect(light.transform.position, candidate.Range, viewProjection),
            weight = candidate.Weight,
            share = share,
            light = light,
        };
    }

    /// <summary>
    /// Returns the screen area of the box around the light's range. If a corner is behind the camera, returns the entire screen.
    /// </summary>
    static Rect ScreenRect(Vector3 center, float range, in Matrix4x4 viewProjection)
    {
        Vector2 min = new(1f, 1f);
        Vector2 max = default;
        for (int corner = 0; corner < 8; corner++)
        {
            Vector3 side = new((corner & 1) * 2 - 1, (corner & 2) - 1, (corner & 4) / 2 - 1);
            Vector4 clip = viewProjection * new Vector4(center + side * range, 1f);
            if (clip.w <= 0f)
                return new(0f, 0f, 1f, 1f);
            Vector2 seen = new(Mathf.Clamp01(clip.x / clip.w * 0.5f + 0.5f), Mathf.Clamp01(clip.y / clip.w * 0.5f + 0.5f));
            min = Vector2.Min(min, seen);
            max = Vector2.Max(max, seen);
        }
        return Rect.MinMaxRect(min.x, min.y, max.x, max.y);
    }

    struct Room(int left) : IRoomForLamps
    {
        public bool TryTake(int lamp) => left-- > 0;
    }

    readonly record struct Candidate(Light Light, Color Color, float Range, bool IsEverywhere, float Weight, int Order);
}
