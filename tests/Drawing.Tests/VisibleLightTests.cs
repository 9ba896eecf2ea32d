/*
 * Checks which lights culling reports, which of them an object receives, how their weights fade
 * between frames and which shadow casters count. Tests of the object lists read a pixel: LightsAt
 * culls, draws with LightListShader and decodes the color. The fading tests skip the image and
 * repeat a fixed order in each frame: advance the time, cull, collect the visible lights, then
 * build the object's list from them and the camera's light history. They keep one VisibleLights
 * and one ObjectLights instance for all frames, so state can carry over. The shadow tests query
 * the culling results or draw a single shadow tile.
 */
using Engine;
using Engine.Rendering;

namespace EngineTests.Rendering;

public class VisibleLightTests : SceneTest
{
    /// <summary>
    /// A shader that outputs the number of lights that affect an object in red and the indices of the first two in green and
    /// blue, all in tenths. The index 9 means that there is no such light.
    /// </summary>
    const string LightListShader = """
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

    /// <summary>
    /// Tests that omit intensity and range rely on these defaults. Equal intensities leave the
    /// position to decide the order of point and spot lights, and a range of 2 keeps a light at x =
    /// 9 away from a view that ends at x = 1.
    /// </summary>
    static Light AddLight(LightType type, Vector3 position, float intensity = 1f, float range = 2f)
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        light.type = type;
        light.transform.position = position;
        light.intensity = intensity;
        light.range = range;
        return light;
    }

    (int count, int first, int second) LightsAt(int column, Action<CullingResults>? change = null)
    {
        Color pixel = Draw(
            () =>
            {
                CullingResults culled = Cull();
                // The callback runs between culling and drawing, so the draw call already uses an
                // index map that it sets.
                change?.Invoke(culled);
                Context.DrawSceneRenderers(culled, CreateDrawingSettings(), FilteringSettings.defaultValue);
            },
            column
        );
        // Reverses the division by ten in the shader. Rounding removes the small error of a stored
        // channel: 0.302 gives 3, and 0.898 gives 9.
        int ToIndex(float channel) => (int)MathF.Round(channel * 10f);
        return (ToIndex(pixel.r), ToIndex(pixel.g), ToIndex(pixel.b));
    }

    /// <summary>
    /// The directional light comes first although it is 50 units behind the origin, because its
    /// position has no meaning. The other two are added far before near, so the expected order
    /// cannot result from the order of creation. The light at x = 9 is outside the view and the
    /// last one is disabled, so neither may appear.
    /// </summary>
    [Fact]
    public void VisibleLightsAreCulledAndSortedByDistance()
    {
        Light far = AddLight(LightType.Point, new(0f, 0f, 30f));
        Light near = AddLight(LightType.Spot, new(0.5f, 0f, 4f));
        Light sun = AddLight(LightType.Directional, new(0f, 0f, -50f));
        AddLight(LightType.Point, new(9f, 0f, 5f));
        AddLight(LightType.Point, new(0f, 0f, 5f)).enabled = false;
        CullingResults culled = Cull();
        Assert.Equal([sun, near, far], culled.visibleLights.Select(light => light.light));
        Assert.Equal(new Rect(0f, 0f, 1f, 1f), culled.visibleLights[0].screenRect);
        // With a range of 0.5, the light spans 0 to 1 in x and -0.5 to 0.5 in y. The orthographic
        // view covers -1 to 1, which maps these to 0.5 to 1 and 0.25 to 0.75. The light has index
        // 1 because the sun precedes it.
        near.range = 0.5f;
        Rect screenRect = Cull().visibleLights[1].screenRect;
        Assert.Equal((0.5f, 1f, 0.25f, 0.75f), (screenRect.xMin, screenRect.xMax, screenRect.yMin, screenRect.yMax));

        Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
        // The limit applies after sorting, so the one light that remains is the directional one.
        parameters.maximumVisibleLights = 1;
        Assert.Equal(sun, Assert.Single(Context.Cull(ref parameters).visibleLights).light);
    }

    /// <summary>
    /// Column 4 shows the left square and column 12 the right one. The light at x = -0.5 reaches
    /// only the left square, while the one at x = 0 reaches both.
    /// </summary>
    [Fact]
    public void ObjectLightListContainsLightsInRange()
    {
        Material material = CreateMaterial(LightListShader);
        AddSquare(material, x: -0.5f, size: 0.3f);
        AddSquare(material, x: 0.5f, size: 0.3f);
        Assert.Equal((0, 9, 9), LightsAt(4));
        AddLight(LightType.Directional, default);
        AddLight(LightType.Point, new(-0.5f, 0f, 4f), range: 1.2f);
        // Brightness outweighs distance here: this light gets the visible index 1 and the nearer,
        // fainter one gets 2. The right square confirms it, since it lists just the sun and this
        // light as 0 and 1.
        AddLight(LightType.Point, new(0f, 0f, 6.1f), intensity: 50f, range: 1.2f);
        // The directional light has index 0. The brighter point light precedes the nearer one.
        Assert.Equal((3, 0, 1), LightsAt(4));
        Assert.Equal((2, 0, 1), LightsAt(12));

        // The pipeline removes its main light from the lists of the objects in this way.
        static void RemoveSun(CullingResults culled) => culled.SetLightIndexMap([-1, 0, 1]);
        // The map turns visible index 0 into -1, which drops the sun, and moves 1 and 2 down to 0
        // and 1. The left square keeps two lights. The right square keeps one, so its second entry
        // is the 9 for no light.
        Assert.Equal((2, 0, 1), LightsAt(4, RemoveSun));
        Assert.Equal((1, 0, 9), LightsAt(12, RemoveSun));
    }

    [Fact]
    public void ObjectHasAtMostEightLights()
    {
        AddSquare(CreateMaterial(LightListShader));
        // All twelve lights share a position in range of the square, with intensities from 1 to 7,
        // so only the limit can reduce the count to 8.
        for (int i = 0; i < 12; i++)
            AddLight(LightType.Point, new(0f, 0f, 4f), intensity: 1f + i % 7);
        Assert.Equal(8, LightsAt(8).count);
    }

    [Fact]
    public void ObjectsAddedBetweenCullingsAreLit()
    {
        AddLight(LightType.Point, new(0f, 0f, 4f));
        // This culling knows the light but none of the squares. The squares must get their light
        // lists from the next culling, inside LightsAt, even though twenty objects were added at
        // once.
        Cull();
        Material material = CreateMaterial(LightListShader);
        for (int i = 0; i < 20; i++)
            AddSquare(material);
        Assert.Equal(1, LightsAt(8).count);
    }

    /// <summary>The maximum number of lights is shown at full strength, even if other lights are nearly as important.</summary>
    [Fact]
    public void LightsAboveLimitDoNotDimOthers()
    {
        AddSquare(CreateColorMaterial(Color.white));
        // The intensities run from 1 to 1.039, so the lights on both sides of the limit are almost
        // equally important.
        for (int i = 0; i < 40; i++)
            AddLight(LightType.Point, new(0f, 0f, 4f), intensity: 1f + i * 0.001f);
        var visibleLights = new VisibleLights();
        var squareLights = new ObjectLights();
        for (int frame = 0; frame < 3; frame++)
        {
            Frame.Run(1.0 / 60.0);
            Cull();
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            visibleLights.Collect(parameters);
            Assert.True(squareLights.Build(visibleLights, [0], Camera.lightHistory));
            // A sum of 32 over 32 lights means an average weight of 1. The check covers the first
            // frame too, so lights must not start dimmed.
            Assert.Equal((32, 32f), (visibleLights.Lights.Count, visibleLights.Lights.Sum(static light => light.fadeWeight)));
            // FadeWeights packs one byte per slot. With eight lights at the full weight of 255,
            // all 64 bits are set, which is ulong.MaxValue.
            Assert.Equal((8, ulong.MaxValue), (squareLights[0].Count, squareLights[0].FadeWeights));
        }
    }

    /// <summary>Each light is in turn the brightest and the faintest.</summary>
    [Fact]
    public void FlickeringLightsKeepTheirSlots()
    {
        AddSquare(CreateColorMaterial(Color.white));
        Light[] flickeringLights = [.. Enumerable.Range(0, 12).Select(_ => AddLight(LightType.Point, new(0f, 0f, 4f)))];
        var visibleLights = new VisibleLights();
        var squareLights = new ObjectLights();
        ulong expectedLights = 0;
        for (int frame = 0; frame < 240; frame++)
        {
            // Each intensity swings between 0.6 and 1.4. The lights are one radian apart in phase,
            // so their ranking changes all the time, and a wave lasts about 16 frames.
            for (int i = 0; i < flickeringLights.Length; i++)
                flickeringLights[i].intensity = 1f + 0.4f * MathF.Sin(frame * 0.4f + i);
            Frame.Run(1.0 / 60.0);
            Cull();
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            visibleLights.Collect(parameters);
            Assert.True(squareLights.Build(visibleLights, [0], Camera.lightHistory));
            ulong selectedLights = 0;
            // Collects the selected lights as bits numbered by their place in flickeringLights.
            // The visible index would not identify a light across frames because the sorting can
            // change with the intensity. The order of the slots does not matter in this set.
            for (int i = 0; i < squareLights[0].Count; i++)
                selectedLights |=
                    1ul << Array.IndexOf(flickeringLights, visibleLights.Lights[squareLights[0].GetLightIndex(i)].light);
            // The first 120 frames, two seconds, let the selection settle and are not checked.
            // From then on the set must stay exactly the same.
            if (frame == 120)
                expectedLights = selectedLights;
            else if (frame > 120)
                Assert.Equal(expectedLights, selectedLights);
        }
    }

    /// <summary>
    /// During a fast camera rotation, lights leave the view within a few frames, and others on the large ground take their slots.
    /// </summary>
    [Fact]
    public void FastCameraRotationFadesLightsGradually()
    {
        const double FrameLength = 1.0 / 60.0;
        AddSquare(CreateColorMaterial(Color.white), distance: 0f, size: 100f).transform.rotation = Quaternion.Euler(90f, 0f, 0f);
        for (int i = 0; i < 30; i++)
        {
            // Places a light every 12 degrees on a circle with a radius of 12. The exponent i * 7
            // % 5 runs through 0, 2, 4, 1, 3, so neighbors differ strongly in intensity: 1, 9, 81,
            // 3, 27.
            float angle = i * 12f * Mathf.Deg2Rad;
            AddLight(LightType.Point, 12f * new Vector3(MathF.Sin(angle), 0f, MathF.Cos(angle)), MathF.Pow(3f, i * 7 % 5), 4f);
        }
        (Camera.orthographic, Camera.aspect) = (false, 1.8f);
        var visibleLights = new VisibleLights();
        var largeObjectLights = new ObjectLights();
        Dictionary<Light, int> previousWeights = [];
        int fullWeightCount = 0,
            maxChange = 0;
        for (int step = 0; step < 240; step++)
        {
            // At 2 degrees per frame, 240 steps make more than one full turn, so lights also come
            // back into view.
            Camera.transform.rotation = Quaternion.Euler(0f, step * 2f, 0f);
            Frame.Run(FrameLength);
            Cull();
            Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
            visibleLights.Collect(parameters);
            Assert.True(largeObjectLights.Build(visibleLights, [0], Camera.lightHistory));

            // Ignore lights near the edge of the image, where a change is hardly visible.
            Dictionary<Light, int> currentWeights = [];
            foreach (VisibleLight light in visibleLights.Lights)
            {
                Vector3 position = Camera.WorldToViewportPoint(light.light!.transform.position);
                // Lights start at 0, so a visible light without a slot counts as fully faded. The
                // condition on z excludes lights behind the camera.
                if (position is { x: > 0f and < 1f, z: > 0f })
                    currentWeights[light.light] = 0;
            }
            for (int i = 0; i < largeObjectLights[0].Count; i++)
            {
                // Slot i occupies byte i of both packed values. The shift is by i * 8 bits, and
                // the cast to byte cuts off the higher slots.
                Light listedLight = visibleLights.Lights[(byte)(largeObjectLights[0].LightIndices >> i * 8)].light!;
                if (currentWeights.ContainsKey(listedLight))
                    currentWeights[listedLight] = (byte)(largeObjectLights[0].FadeWeights >> i * 8);
            }
            fullWeightCount += currentWeights.Values.Count(weight => weight == 255);
            // A light that was not in the previous dictionary is compared with its own weight,
            // which gives a change of 0. Only lights that stay in the image can therefore raise
            // the maximum.
            foreach (var (listedLight, weight) in currentWeights)
                maxChange = Math.Max(maxChange, Math.Abs(weight - previousWeights.GetValueOrDefault(listedLight, weight)));
            previousWeights = currentWeights;
        }
        // The lower bound proves that weights do change. The upper bound rules out a jump between
        // 0 and 255 in a single frame.
        Assert.InRange(maxChange, 1, 150);
        // On average, at least half of the eight slots must hold a light in the image at full
        // weight, so slow fading cannot pass the test by leaving the scene dim.
        Assert.InRange(fullWeightCount / 240f, 4f, 8f);
    }

    [Fact]
    public void OnlyCastersThatAffectViewAreCounted()
    {
        Light sun = AddLight(LightType.Directional, default);
        sun.transform.rotation = Quaternion.LookRotation(Vector3.down);
        MeshRenderer caster = AddSquare(CreateColorMaterial(Color.red));
        // The caster is far above the view, but the sun shines straight down, so its shadow passes
        // through the view. At y = -40 the shadow falls away from it.
        caster.transform.position = new(0f, 40f, 5f);
        Camera.farClipPlane = 10f;
        Assert.True(Cull().HasShadowCasters(0));
        caster.transform.position = new(0f, -40f, 5f);
        Assert.False(Cull().HasShadowCasters(0));
        // Returns the caster to the place where it counted before, so that the shadow casting mode
        // alone explains the next result.
        caster.transform.position = new(0f, 40f, 5f);
        caster.shadowCastingMode = ShadowCastingMode.Off;
        Assert.False(Cull().HasShadowCasters(0));

        caster.shadowCastingMode = ShadowCastingMode.ShadowsOnly;
        Assert.True(Camera.TryGetCullingParameters(out CullingParameters parameters));
        parameters.cullingOptions &= ~CullingOptions.ShadowCasters;
        Assert.False(Context.Cull(ref parameters).HasShadowCasters(0));
        // There is just one visible light, so index 1 refers to none. The query answers false
        // instead of failing.
        Assert.False(Cull().HasShadowCasters(1));
    }

    [Fact]
    public void ShadowTileDrawsCastersOnSelectedLayers()
    {
        Light sun = AddLight(LightType.Directional, default);
        sun.transform.rotation = Quaternion.LookRotation(Vector3.down);
        MeshRenderer caster = AddSquare(CreateColorMaterial(Color.red, "ShadowCaster"));
        // The rotation lays the square flat, so that it faces the light and covers the tile.
        caster.transform.SetPositionAndRotation(new(0f, 30f, 5f), Quaternion.Euler(90f, 0f, 0f));
        caster.sceneObject.layer = 2;
        Camera.farClipPlane = 10f;

        Color DrawTile(LayerMask layers, uint renderingLayers = uint.MaxValue) =>
            Draw(() =>
            {
                CullingResults culled = Cull();
                // The mask of the light changes after culling, so the draw call has to respect the
                // current value.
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
        // The caster is on layer 2, whose bit is 4. A mask of 1 selects layer 0 alone, so the tile
        // stays black.
        Assert.Equal(Color.black, DrawTile(1));
        // All layers pass here, so the rendering layer test is what rejects the caster: its mask
        // has no bit in common with 2.
        Assert.Equal(Color.black, DrawTile(LayerMask.All, 2));
    }
}
