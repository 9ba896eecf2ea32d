/*
 * Draws small scenes and compares single pixels with the colors that the geometry predicts. The
 * view spans -1 to 1 in both directions, so a coordinate c falls on pixel 8 + 8c: a particle of
 * width 1 at the center covers pixels 4 to 11. Tests build an object with AddRenderer or
 * AddParticle, advance time only with Engine.Frame.Run, and call PixelAt, which draws the current
 * state before it reads.
 */
using Engine;
using EngineTests.Rendering;

namespace ParticleTests;

/// <summary>Tests the rendering of particles, lines, trails and sprites. The image has 16 by 16 pixels, 8 per unit.</summary>
public class ParticleRenderingTests : SceneTest
{
    static readonly Material material = CreateMaterial(
        TestShaders.VertexColored.Replace("@cull off", "@tag LightMode UniversalForward\n@cull off")
    );

    static T AddRenderer<T>(Vector3 position)
        where T : Renderer
    {
        var sceneObject = new SceneObject(typeof(T).Name);
        sceneObject.transform.position = position;
        T renderer = sceneObject.AddComponent<T>();
        renderer.sharedMaterial = material;
        return renderer;
    }

    /// <summary>Adds a system with one static particle, which is 1 unit wide.</summary>
    static ParticleSystem AddParticle(Vector3 position, Color color)
    {
        // One burst at time 0, no speed and a point as shape keep the particle exactly at the
        // position of the object, so tests can compute its pixels.
        ParticleSystem system = AddRenderer<ParticleRenderer>(position).sceneObject.AddComponent<ParticleSystem>();
        (system.emission.rate, system.emission.bursts) = (0f, [new(0f, 1)]);
        (system.main.startSpeed, system.shape.kind) = (0f, ParticleShapeKind.Point);
        // Both start colors are equal, so the color does not depend on which of them is used.
        system.main.startColor = system.main.otherStartColor = color;
        return system;
    }

    Color PixelAt(int x, int y, string pass = "UniversalForward")
    {
        Draw(CreateDrawingSettings(pass));
        return PixelOf(Camera.targetTexture!, x, y);
    }

    [Fact]
    public void ParticlesFaceCameraInTheirColors()
    {
        ParticleSystem system = AddParticle(new(0f, 0f, 5f), Color.red);
        Assert.Equal(Color.red, PixelAt(8, 8));
        Assert.Equal(Color.red, PixelAt(5, 5));
        Assert.Equal(Color.black, PixelAt(3, 8));
        // A quad that turned with its object would now be seen edge-on and vanish.
        system.transform.rotation = Quaternion.Euler(0f, 90f, 0f);
        Assert.Equal(Color.red, PixelAt(5, 8));
        system.transform.localScale = Vector3.one * 2f;
        Assert.Equal(Color.red, PixelAt(2, 8));

        // A mirrored particle system faces the camera as well.
        system.transform.localScale = new(-2f, 2f, 2f);
        system.transform.rotation = Quaternion.Euler(0f, 45f, 0f);
        Assert.Equal(Color.red, PixelAt(2, 8));
    }

    [Fact]
    public void ParticlesPlayTextureSheetAnimation()
    {
        // The pixels are listed from the bottom row up: green and blue are below, red and white
        // above.
        var tileTexture = new Texture2D(2, 2) { filterMode = FilterMode.Point };
        tileTexture.SetPixels([Color.green, Color.blue, Color.red, Color.white]);
        tileTexture.Apply();
        ParticleSystem system = AddParticle(new(0f, 0f, 5f), Color.white);
        (system.main.lifetime, system.looks.tiles) = (1f, new(2, 2));
        system.GetComponent<ParticleRenderer>()!.sharedMaterial = new(
            CreateMaterial(TestShaders.WithDirectives("@tag LightMode UniversalForward"))
        )
        {
            mainTexture = tileTexture,
        };
        // The tiles are played from the upper left corner.
        foreach (Color color in (Color[])[Color.red, Color.white, Color.green, Color.blue])
        {
            Assert.Equal(color, PixelAt(8, 8));
            // With four tiles in a lifetime of 1 second, each lasts 0.25 seconds. Steps of 0.26
            // reach the ages 0, 0.26, 0.52 and 0.78, one in each tile.
            Engine.Frame.Run(0.26);
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ParticlesFollowObjectOnlyInLocalSpace(bool isWorldSpace)
    {
        ParticleSystem system = AddParticle(new(0f, 0f, 5f), Color.red);
        system.main.inWorld = isWorldSpace;
        Assert.Equal(Color.red, PixelAt(8, 8));
        // In local space the particle now covers 0.25 to 1.25, that is pixel 10 and up; in world
        // space it stays on pixels 4 to 11.
        system.transform.position = new(0.75f, 0f, 5f);
        Engine.Frame.Run(0.1);
        Assert.Equal(isWorldSpace ? Color.red : Color.black, PixelAt(8, 8));
        Assert.Equal(isWorldSpace ? Color.black : Color.red, PixelAt(14, 8));
        // Now the object is far outside the view, but its world-space particle must still be
        // drawn.
        system.transform.position = new(999f, 0f, 5f);
        Engine.Frame.Run(0.1);
        Assert.Equal(isWorldSpace ? Color.red : Color.black, PixelAt(8, 8));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void ParticlesEmittedDuringMovementFillPathInWorldSpace(bool isWorldSpace)
    {
        // The particles are 0.2 wide. In 0.1 seconds, 50 of them spread over the path of 1.8
        // units, about 0.04 apart, so they leave no gap at the center.
        ParticleSystem system = AddParticle(new(-0.9f, 0f, 5f), Color.red);
        (system.main.inWorld, system.main.startSize, system.emission.rate) = (isWorldSpace, 0.2f, 500f);
        Assert.Equal(Color.black, PixelAt(8, 8));
        system.transform.position = new(0.9f, 0f, 5f);
        Engine.Frame.Run(0.1);
        Assert.Equal(isWorldSpace ? Color.red : Color.black, PixelAt(8, 8));
        Assert.Equal(Color.red, PixelAt(15, 8));
    }

    [Fact]
    public void LargeParticlesOfSystemOutsideViewAreDrawn()
    {
        ParticleSystem system = AddParticle(new(-9f, 0f, 5f), Color.red);
        // The particle reaches from -19 to 1, so culling by the position of the object alone would
        // lose it.
        system.looks.size = AnimationCurve.Constant(20f);
        Assert.Equal(Color.red, PixelAt(8, 8));
    }

    [Fact]
    public void SystemEnteringViewCatchesUp()
    {
        ParticleSystem system = AddParticle(new(0f, 0f, 5f), Color.red);
        system.main.startSpeed = 1f;
        system.shape.kind = ParticleShapeKind.Box;
        system.shape.box = default;
        system.transform.rotation = Quaternion.LookRotation(Vector3.left);
        Camera.transform.rotation = Quaternion.Euler(0f, 180f, 0f);
        Draw(CreateDrawingSettings());
        // A system out of view isn't simulated, so even its first burst is still missing.
        Assert.Equal(0, system.particleCount);
        for (int i = 0; i < 4; i++)
            Engine.Frame.Run(0.2);
        Camera.transform.rotation = Quaternion.identity;
        // After 0.8 seconds at speed 1 to the left, the particle covers -1.3 to -0.3, which ends
        // before pixel 6. The time spent out of view must therefore be made up when it is drawn.
        Assert.Equal(Color.red, PixelAt(2, 8));
        Assert.Equal(Color.black, PixelAt(8, 8));
    }

    [Fact]
    public void ParticlesOutliveEmissionAndStopResets()
    {
        ParticleSystem system = AddParticle(new(0f, 0f, 5f), Color.red);
        (system.main.inWorld, system.main.loop) = (true, false);
        Assert.Equal(Color.red, PixelAt(8, 8));
        // From here on the object is out of view, so red at the center can only come from the
        // particle emitted before the move.
        system.transform.position = new(50f, 0f, 5f);
        Engine.Frame.Run(0.1);
        Assert.Equal(Color.red, PixelAt(8, 8));
        system.Stop();
        system.Play();
        Assert.Equal(Color.red, PixelAt(8, 8));

        // This system is nearer to the camera than the red particle, so green must be in front.
        system = AddParticle(new(0f, 0f, 4f), Color.green);
        (system.main.lifetime, system.emission.rate) = (new(1f, 0.001f), 1000f);
        Engine.Frame.Run(0.05);
        Assert.Equal(Color.green, PixelAt(8, 8));
    }

    [Fact]
    public void LineFollowsItsPositions()
    {
        LineRenderer line = AddRenderer<LineRenderer>(new(0f, 5f, 0f));
        line.width = 0.25f;
        line.color = new(new GradientKey(0f, Color.red), new GradientKey(1f, Color.blue));
        line.positionCount = 3;
        // Only positionCount positions are taken; the fourth is ignored. They are in world space,
        // so neither the height of the object nor its later move shifts the line.
        line.SetPositions([new(-0.9f, -0.5f, 5f), new(0f, -0.5f, 5f), new(0.9f, -0.5f, 5f), new(9f, 9f, 9f)]);
        Assert.Equal(3, line.positionCount);
        Assert.True(PixelAt(2, 4).r > 0.8f);
        Assert.True(PixelAt(13, 4).b > 0.8f);
        Assert.Equal(Color.black, PixelAt(8, 8));
        line.transform.position = new(999f, 0f, 0f);
        Assert.True(PixelAt(2, 4).r > 0.8f);
        // At y = -1.5 the line lies below the view, whose lower edge is -1.
        line.SetPositions([new(-0.9f, -1.5f, 5f), new(0f, -1.5f, 5f), new(0.9f, -1.5f, 5f)]);
        Assert.Equal(Color.black, PixelAt(2, 4));
        (line.widthCurve, line.width) = (AnimationCurve.Constant(6f), 0.5f);
        // The width is multiplied by the curve: 6 × 0.5 = 3 units, so the line reaches up to y =
        // 0. With 0.5 alone it would end at -1.25, out of view.
        Assert.True(PixelAt(2, 4).r > 0.8f);
        line.positionCount = 0;
        Assert.Equal(Color.black, PixelAt(8, 4));
    }

    [Fact]
    public void TrailFollowsPathOfObjectAndFades()
    {
        TrailRenderer trail = AddRenderer<TrailRenderer>(new(-0.9f, 0f, 5f));
        trail.width = 0.25f;
        // The time for which the object has been there does not matter.
        for (int i = 0; i < 9; i++)
            Engine.Frame.Run(0.1);
        trail.transform.position = new(0.9f, 0f, 5f);
        Engine.Frame.Run(0.1);
        Assert.Equal(Color.white, PixelAt(3, 8));
        Engine.Frame.Run(0.31);
        Assert.Equal(Color.white, PixelAt(1, 8));
        for (int i = 0; i < 2; i++)
            Engine.Frame.Run(0.31);
        // The start of the path is now at least 1.03 seconds old, but its end only about 0.93. The
        // trail must shorten from its old end instead of vanishing as a whole.
        Assert.Equal(Color.black, PixelAt(1, 8));
        Assert.Equal(Color.white, PixelAt(14, 8));
        Engine.Frame.Run(0.3);
        Assert.Equal(Color.black, PixelAt(14, 8));
        trail.transform.position = new(-0.9f, 0f, 5f);
        Engine.Frame.Run(0.1);
        Assert.Equal(Color.white, PixelAt(8, 8));
        trail.Clear();
        Assert.Equal(Color.black, PixelAt(8, 8));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void OnlyUnscaledTrailFadesAtZeroTimeScale(bool useUnscaledTime)
    {
        TrailRenderer trail = AddRenderer<TrailRenderer>(new(-0.9f, 0f, 5f));
        Engine.Frame.Run(0.1);
        trail.transform.position = new(0.9f, 0f, 5f);
        Engine.Frame.Run(0.1);
        trail.useUnscaledTime = useUnscaledTime;
        Time.timeScale = 0f;
        try
        {
            Engine.Frame.Run(0.1);
            Assert.Equal(Color.white, PixelAt(8, 8));
            // This is longer than the trail lasts, but at time scale 0 only unscaled time passes.
            Engine.Frame.Run(2.0);
            Assert.Equal(useUnscaledTime ? Color.black : Color.white, PixelAt(8, 8));
        }
        finally
        {
            // The time scale is static, so a changed value would stop time in later tests.
            Time.timeScale = 1f;
        }
    }

    [Fact]
    public void SpriteShowsItsTextureRect()
    {
        var texture = new Texture2D(4, 2);
        // In both rows the left two pixels are red and the right two green. The sprite's rectangle
        // starts at x = 2, so any red would mean a wrong rectangle.
        texture.SetPixels([.. Enumerable.Range(0, 8).Select(i => i % 4 < 2 ? Color.red : Color.green)]);
        texture.filterMode = FilterMode.Point;
        texture.Apply();
        SpriteRenderer renderer = AddRenderer<SpriteRenderer>(new(0f, 0f, 5f));
        renderer.sharedMaterial = new(Shader.Find("Sprites/Default")!);
        renderer.sprite = new(texture, new(2f, 0f, 2f, 2f), new(0f, 0.5f), pixelsPerUnit: 2f);
        // Scripts may remove the property block of a renderer.
        renderer.SetPropertyBlock(null);
        // The pivot is on the left edge, and 2 pixels at 2 per unit make the sprite 1 unit wide.
        // It thus covers pixels 8 to 15, and pixel 7 stays black.
        Assert.Equal(Color.black, PixelAt(7, 8, "SRPDefaultUnlit"));
        Assert.Equal(Color.green, PixelAt(9, 8, "SRPDefaultUnlit"));
    }
}
