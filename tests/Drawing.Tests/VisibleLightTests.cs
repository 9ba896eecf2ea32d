using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class VisibleLightTests : SceneTest
{
    /// <summary>
    /// A shader that outputs the number of lights that affect an object in red and the indices of the first two in green and
    /// blue, all in tenths. The index 9 means that there is no such light.
    /// </summary>
    const string LightList = """
        #include "Camera.glsl"
        #include "Object.glsl"
        @pass Main
        @tag LightMode UniversalForward
        @cull off
        @vertex
        #include "Vertex.glsl"
        void main()
        {
            PassObject();
            gl_Position = _ViewProjectionMatrix * ObjectToWorld() * vec4(inPosition, 1);
        }
        @fragment
        out vec4 color;
        void main()
        {
            uint count = objects[CurrentObject()].lightCount;
            color = vec4(count, count > 0u ? ObjectLight(0u) : 9u, count > 1u ? ObjectLight(1u) : 9u, 10) / 10.0;
        }
        """;

    static Light AddLight(LightType type, Vector3 place, float intensity = 1f, float range = 2f)
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        light.type = type;
        light.transform.position = place;
        light.intensity = intensity;
        light.range = range;
        return light;
    }

    (int count, int first, int second) ListAt(int column, Action<CullingResults>? change = null)
    {
        Color seen = Draw(
            () =>
            {
                CullingResults culled = Cull();
                change?.Invoke(culled);
                Context.DrawSceneRenderers(culled, Drawing(), FilteringSettings.defaultValue);
            },
            column
        );
        int Number(float channel) => (int)MathF.Round(channel * 10f);
        return (Number(seen.r), Number(seen.g), Number(seen.b));
    }

    [Fact]
    public void LightsOutOfSightAreLeftOutAndTheNearestComeFirst()
    {
        Light far = AddLight(LightType.Point, new(0f, 0f, 30f));
        Light near = AddLight(LightType.Spot, new(0.5f, 0f, 4f));
        Light sun = AddLight(LightType.Directional, new(0f, 0f, -50f));
        AddLight(LightType.Point, new(9f, 0f, 5f));
        AddLight(LightType.Point, new(0f, 0f, 5f)).enabled = false;
        CullingResults culled = Cull();
        Assert.Equal([sun, near, far], culled.visibleLights.Select(light => light.light));
        Assert.Equal(new Rect(0f, 0f, 1f, 1f), culled.visibleLights[0].screenRect);
        near.range = 0.5f;
        Rect around = Cull().visibleLights[1].screenRect;
        Assert.Equal((0.5f, 1f, 0.25f, 0.75f), (around.xMin, around.xMax, around.yMin, around.yMax));

        Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
        parameters.maximumVisibleLights = 1;
        Assert.Equal(sun, Assert.Single(Context.Cull(ref parameters).visibleLights).light);
    }

    [Fact]
    public void ObjectsKnowTheLightsThatReachThem()
    {
        Material material = MaterialOf(LightList);
        AddSquare(material, x: -0.5f, size: 0.3f);
        AddSquare(material, x: 0.5f, size: 0.3f);
        Assert.Equal((0, 9, 9), ListAt(4));
        AddLight(LightType.Directional, default);
        AddLight(LightType.Point, new(-0.5f, 0f, 4f), range: 1.2f);
        AddLight(LightType.Point, new(0f, 0f, 6.1f), intensity: 50f, range: 1.2f);
        // The directional light has index 0. The brighter point light precedes the nearer one.
        Assert.Equal((3, 0, 1), ListAt(4));
        Assert.Equal((2, 0, 1), ListAt(12));

        // The pipeline removes its main light from the lists of the objects in this way.
        static void TakeOutTheSun(CullingResults culled) => culled.SetLightIndexMap([-1, 0, 1]);
        Assert.Equal((2, 0, 1), ListAt(4, TakeOutTheSun));
        Assert.Equal((1, 0, 9), ListAt(12, TakeOutTheSun));
    }

    [Fact]
    public void AnObjectHasAtMostEightLights()
    {
        AddSquare(MaterialOf(LightList));
        for (int i = 0; i < 12; i++)
            AddLight(LightType.Point, new(0f, 0f, 4f), intensity: 1f + i % 7);
        Assert.Equal(8, ListAt(8).count);
    }

    [Fact]
    public void ObjectsThatComeBetweenTwoPicturesOfAFrameAreLitToo()
    {
        AddLight(LightType.Point, new(0f, 0f, 4f));
        Cull();
        Material material = MaterialOf(LightList);
        for (int i = 0; i < 20; i++)
            AddSquare(material);
        Assert.Equal(1, ListAt(8).count);
    }

    /// <summary>The maximum number of lights is shown at full strength, even if other lights are nearly as important.</summary>
    [Fact]
    public void LampsWithoutAPlaceTakeNothingFromTheOthers()
    {
        AddSquare(Plain(Color.white));
        for (int i = 0; i < 40; i++)
            AddLight(LightType.Point, new(0f, 0f, 4f), intensity: 1f + i * 0.001f);
        var lights = new VisibleLights();
        var square = new ObjectLights();
        for (int frame = 0; frame < 3; frame++)
        {
            Frame.Run(1.0 / 60.0);
            Cull();
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            lights.Collect(parameters);
            Assert.True(square.Build(lights, [0], Camera.lampMemory));
            Assert.Equal((32, 32f), (lights.List.Count, lights.List.Sum(static light => light.share)));
            Assert.Equal((8, ulong.MaxValue), (square[0].Count, square[0].Shares));
        }
    }

    /// <summary>Each light is in turn the brightest and the faintest.</summary>
    [Fact]
    public void LampsThatFlickerKeepTheirPlaces()
    {
        AddSquare(Plain(Color.white));
        Light[] lamps = [.. Enumerable.Range(0, 12).Select(_ => AddLight(LightType.Point, new(0f, 0f, 4f)))];
        var lights = new VisibleLights();
        var square = new ObjectLights();
        ulong first = 0;
        for (int frame = 0; frame < 240; frame++)
        {
            for (int i = 0; i < lamps.Length; i++)
                lamps[i].intensity = 1f + 0.4f * MathF.Sin(frame * 0.4f + i);
            Frame.Run(1.0 / 60.0);
            Cull();
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            lights.Collect(parameters);
            Assert.True(square.Build(lights, [0], Camera.lampMemory));
            ulong lit = 0;
            for (int i = 0; i < square[0].Count; i++)
                lit |= 1ul << Array.IndexOf(lamps, lights.List[square[0].NumberAt(i)].light);
            if (frame == 120)
                first = lit;
            else if (frame > 120)
                Assert.Equal(first, lit);
        }
    }

    /// <summary>
    /// During a fast camera rotation, lights leave the view within a few frames, and others on the large ground take their slots.
    /// </summary>
    [Fact]
    public void AQuickTurnSwitchesNoLamp()
    {
        const double FrameLength = 1.0 / 60.0;
        AddSquare(Plain(Color.white), distance: 0f, size: 100f).transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        for (int i = 0; i < 30; i++)
        {
            float angle = i * 12f * Mathf.Deg2Rad;
            AddLight(LightType.Point, 12f * new Vector3(MathF.Sin(angle), 0f, MathF.Cos(angle)), MathF.Pow(3f, i * 7 % 5), 4f);
        }
        (Camera.orthographic, Camera.aspect) = (false, 1.8f);
        var lights = new VisibleLights();
        var ground = new ObjectLights();
        Dictionary<Light, int> before = [];
        int full = 0,
            worst = 0;
        for (int step = 0; step < 240; step++)
        {
            Camera.transform.rotation = Quaternion.Euler(0f, step * 2f, 0f);
            Frame.Run(FrameLength);
            Cull();
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            lights.Collect(parameters);
            Assert.True(ground.Build(lights, [0], Camera.lampMemory));

            // Ignore lights near the edge of the image, where a change is hardly visible.
            Dictionary<Light, int> now = [];
            foreach (VisibleLight light in lights.List)
            {
                Vector3 place = Camera.WorldToViewportPoint(light.light!.transform.position);
                if (place is { x: > 0f and < 1f, z: > 0f })
                    now[light.light] = 0;
            }
            for (int i = 0; i < ground[0].Count; i++)
            {
                Light lamp = lights.List[(byte)(ground[0].Numbers >> i * 8)].light!;
                if (now.ContainsKey(lamp))
                    now[lamp] = (byte)(ground[0].Shares >> i * 8);
            }
            full += now.Values.Count(share => share == 255);
            foreach (var (lamp, share) in now)
                worst = Math.Max(worst, Math.Abs(share - before.GetValueOrDefault(lamp, share)));
            before = now;
        }
        Assert.InRange(worst, 1, 150);
        Assert.InRange(full / 240f, 4f, 8f);
    }

    [Fact]
    public void OnlyCastersThatCanReachThePictureCount()
    {
        Light sun = AddLight(LightType.Directional, default);
        sun.transform.rotation = Quaternion.LookRotation(Vector3.down);
        MeshRenderer caster = AddSquare(Plain(Color.red));
        caster.transform.position = new(0f, 40f, 5f);
        Camera.farClipPlane = 10f;
        Assert.True(Cull().HasShadowCasters(0));
        caster.transform.position = new(0f, -40f, 5f);
        Assert.False(Cull().HasShadowCasters(0));
        caster.transform.position = new(0f, 40f, 5f);
        caster.shadowCastingMode = ShadowCastingMode.Off;
        Assert.False(Cull().HasShadowCasters(0));

        caster.shadowCastingMode = ShadowCastingMode.ShadowsOnly;
        Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
        parameters.cullingOptions &= ~CullingOptions.ShadowCasters;
        Assert.False(Context.Cull(ref parameters).HasShadowCasters(0));
        Assert.False(Cull().HasShadowCasters(1));
    }

    [Fact]
    public void ShadowTilesShowTheirCastersOnTheWantedLayers()
    {
        Light sun = AddLight(LightType.Directional, default);
        sun.transform.rotation = Quaternion.LookRotation(Vector3.down);
        MeshRenderer caster = AddSquare(Plain(Color.red, "ShadowCaster"));
        caster.transform.SetPositionAndRotation(new(0f, 30f, 5f), Quaternion.Euler(90f, 0f, 0f));
        caster.sceneObject.layer = 2;
        Camera.farClipPlane = 10f;

        Color DrawTile(LayerMask layers, uint renderingLayers = uint.MaxValue) =>
            Draw(() =>
            {
                CullingResults culled = Cull();
                sun.renderingLayerMask = renderingLayers;
                Assert.True(culled.ComputeDirectionalShadowMatrices(0, 0, 1, new(1f, 0f, 0f), Size, 0f, out ShadowView shadow));
                Run(commands => commands.SetViewProjection(shadow.view, shadow.projection));
                var settings = new ShadowDrawingSettings(culled, 0)
                {
                    splitData = shadow.split,
                    layerMask = layers,
                    useRenderingLayerMaskTest = true,
                };
                Context.DrawShadowCasters(settings);
            });
        Assert.Equal(Color.red, DrawTile(LayerMask.All));
        Assert.Equal(Color.black, DrawTile(1));
        Assert.Equal(Color.black, DrawTile(LayerMask.All, 2));
    }
}
