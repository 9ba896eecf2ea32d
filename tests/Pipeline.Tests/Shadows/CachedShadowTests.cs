/*
 * Compares frames that draw all shadow casters with frames that reuse cached shadows of the
 * scenery layer. The constructor replaces the cache features of the configuration with ones for
 * that layer and builds a scene in which only the tower belongs to it. One test counts draw calls
 * to prove that the cache is used and renewed, the other compares images to prove that it is not
 * visible.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Shadows;

/// <summary>Tests that shadows of static scenery are drawn once and cached, without a visible difference.</summary>
public class CachedShadowTests : PipelineTest
{
    const int SceneryLayer = 2;

    readonly Light sun;
    readonly Light pointLight;
    readonly Camera camera;
    readonly SceneObject tower;

    public CachedShadowTests()
    {
        // Existing cache features are removed first, so that only the layer mask of this test
        // applies.
        config.m_RendererFeatures.RemoveAll(static f => f is RenderFeatureCSMCache or RenderFeatureAdditionalLightShadowCache);
        // The cascade cache goes to the front of the list, ahead of the other features, while the
        // cache for additional lights is appended. The mask is a bit field: layer 2 is 1 << 2,
        // which is 4.
        config.m_RendererFeatures.Insert(0, new RenderFeatureCSMCache { m_layerMask = 1 << SceneryLayer });
        config.m_RendererFeatures.Add(new RenderFeatureAdditionalLightShadowCache { m_CacheLayer = 1 << SceneryLayer });
        AddBox(new(0f, -0.5f, 5f), new(30f, 1f, 30f), Color.white);
        tower = AddBox(new(-1f, 1f, 4f), new(1f, 2f, 1f), Color.red);
        tower.layer = SceneryLayer;
        sun = AddSun(50f, 40f);
        pointLight = new SceneObject("Light").AddComponent<Light>();
        (pointLight.intensity, pointLight.shadows, pointLight.transform.position) = (5f, LightShadows.Soft, new(1f, 2f, 3f));
        camera = AddCamera(new(0f, 3f, -3f), new(0f, 0f, 5f));
    }

    [Fact]
    public void StaticShadowsAreDrawnOnce()
    {
        // Ends the current statistics, so that the first count covers a single frame.
        Device.Present();
        int firstDraws = CountDrawCalls();
        // This frame is not compared, which leaves the caches one frame to settle before the next
        // count.
        CountDrawCalls();
        int cachedDraws = CountDrawCalls();
        // The tower is drawn into the cascades and into the cube faces of the point light that see it.
        Assert.True(
            cachedDraws <= firstDraws - 3,
            $"{firstDraws} draw calls in the first frame, {cachedDraws} with cached shadows"
        );
        // Moving the tower makes its cached shadows outdated. The next frame must cost as much as
        // the very first one, and the cost must then drop again.
        tower.transform.position += Vector3.right;
        Assert.Equal(firstDraws, CountDrawCalls());
        CountDrawCalls();
        Assert.Equal(cachedDraws, CountDrawCalls());
    }

    [Fact]
    public void ImageIsSameInFramesAfterChange()
    {
        // The walker is not in the scenery layer, so its shadow has to combine with the cached
        // ones in each frame.
        SceneObject walker = AddBox(new(2f, 0.5f, 4f), Vector3.one, Color.blue);
        // The changes add up, each starting from the scene left by the one before. The tower is
        // destroyed last because an earlier change still moves it.
        Action[] changes =
        [
            () => { },
            () => walker.transform.position += Vector3.left,
            () => tower.transform.position += Vector3.forward,
            () => camera.transform.Rotate(new(0f, 2f, 0f)),
            () => pointLight.transform.position += Vector3.up,
            () => sun.transform.Rotate(new(5f, 0f, 0f)),
            () => Engine.Object.DestroyImmediate(tower),
        ];
        foreach (Action change in changes)
        {
            change();
            RenderFrame();
            // The first frame after a change may have to redraw the caches, and later ones can
            // reuse them. Comparing the encoded bytes allows no difference at all.
            byte[] firstImage = ScreenCapture.EncodePng(Device.Screen);
            for (int frame = 0; frame < 3; frame++)
            {
                RenderFrame();
                Assert.True(
                    firstImage.AsSpan().SequenceEqual(ScreenCapture.EncodePng(Device.Screen)),
                    $"Frame {frame} differs from the first frame after the change."
                );
            }
        }
    }

    static int CountDrawCalls()
    {
        // The count is read after Present, which completes the statistics of the frame.
        RenderFrame();
        Device.Present();
        return FrameStatistics.drawCalls;
    }
}
