using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Lights;

public class LightGridTests : PipelineTest
{
    [Fact]
    public void EachCellKnowsTheLampsThatReachIntoIt()
    {
        var reader = new Reader();
        config.m_RendererFeatures.Add(reader);
        AddBox(new(0f, 0f, 20f), Vector3.one, Color.white);
        AddSun(45f, 0f);
        AddCamera(default, Vector3.forward);
        // Add one light in the upper right corner of the view, more lights at the center than a cell can hold, and one light far
        // behind them.
        AddLamp(new(4f, 3f, 6f), 0.1f, 1f);
        for (int i = 0; i < 10; i++)
            AddLamp(new(0f, 0f, 5f), 1f, 1f + i);
        AddLamp(new(0f, 0f, 50f), 1f, 100f);
        RenderFrame();

        Assert.Equal((4, 3, 8), reader.Size);
        Assert.Equal(8, reader.LampsAt(130, 100, 5f).Length);
        uint[] inTheMiddle = reader.LampsAt(130, 100, 5f);
        Assert.Equal(inTheMiddle.Order(), inTheMiddle);
        Assert.Single(reader.LampsAt(130, 100, 50f));
        Assert.Single(reader.LampsAt(250, 185, 6f));
        Assert.Empty(reader.LampsAt(5, 5, 6f));
    }

    [Fact]
    public void SlicesLieBetweenTheNearPlaneAndTheFarthestLamp()
    {
        var (b, o, s) = RenderFeatureComputeLightGrid.GetLightGridZParams(0.3f, 70.1f);
        Assert.Equal(0f, MathF.Log2(0.395f * b + o) * s, 0.001f);
        Assert.Equal(7f, MathF.Log2(70.1f * b + o) * s, 0.001f);
    }

    static void AddLamp(Vector3 place, float range, float intensity)
    {
        Light lamp = new SceneObject("Lamp").AddComponent<Light>();
        (lamp.transform.position, lamp.range, lamp.intensity) = (place, range, intensity);
    }

    /// <summary>A feature whose pass reads the light grid, as fog does.</summary>
    sealed class Reader : INBRPRenderFeature
    {
        uint[] counts = [];
        uint[] lamps = [];
        (float B, float O, float S) depth;

        public (int X, int Y, int Z) Size { get; private set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>("Reader", InjectPoint.RenderDepthOnly, SetUp, Render);

        public uint[] LampsAt(int x, int y, float distance)
        {
            int slice = Math.Min((int)(MathF.Log2(MathF.Max(distance * depth.B + depth.O, 1f)) * depth.S), 7);
            int cell = (slice * Size.Y + y / 64) * Size.X + x / 64;
            return [.. lamps.Skip((int)counts[2 * cell + 1]).Take((int)counts[2 * cell])];
        }

        void SetUp(PassSetUpContext ctx, ref DummyData data)
        {
            ctx.pass.AvoidCull = true;
            ctx.pass.InputBuffer(RTNameConst.NumCulledLightsGrid, InputIDConst.None);
            ctx.pass.InputBuffer(RTNameConst.CulledLightDataGrid, InputIDConst.None);
        }

        void Render(PassRenderContext ctx, ref DummyData data)
        {
            ctx.Execute();
            ComputeBuffer Find(string name) =>
                ctx.graph.Resources.GetComputeBuffer(ctx.graph.Resources.GetHandle(name, ResourceType.ComputeBuffer))!;
            Size = ((Width + 63) / 64, (Height + 63) / 64, 8);
            counts = new uint[Size.X * Size.Y * Size.Z * 2];
            lamps = new uint[Size.X * Size.Y * Size.Z * 8];
            Find(RTNameConst.NumCulledLightsGrid).GetData(counts);
            Find(RTNameConst.CulledLightDataGrid).GetData(lamps);
            depth = RenderFeatureComputeLightGrid.GetLightGridZParams(0.3f, 50f + 1f + 0.1f);
        }
    }
}
