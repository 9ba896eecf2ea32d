/*
 * Tests the grid that assigns lights to cells of 64 by 64 pixels and eight depth slices. A reader
 * feature is added to the renderer, and its pass copies the two grid buffers to arrays while a
 * frame is rendered. The test then looks up cells in these arrays by pixel and distance, so a
 * frame has to be rendered before the first lookup. A second test checks the depth parameters
 * alone, without rendering.
 */
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace PipelineTests.Lights;

public class LightGridTests : PipelineTest
{
    [Fact]
    public void GridCellsContainLightsInRange()
    {
        var reader = new GridReader();
        config.m_RendererFeatures.Add(reader);
        AddBox(new(0f, 0f, 20f), Vector3.one, Color.white);
        AddSun(45f, 0f);
        AddCamera(default, Vector3.forward);
        // Add one light in the upper right corner of the view, more lights at the center than a cell can hold, and one light far
        // behind them.
        AddPointLight(new(4f, 3f, 6f), 0.1f, 1f);
        // Ten lights share one position and differ in intensity, from 1 to 10. A cell keeps eight
        // of them.
        for (int i = 0; i < 10; i++)
            AddPointLight(new(0f, 0f, 5f), 1f, 1f + i);
        AddPointLight(new(0f, 0f, 50f), 1f, 100f);
        RenderFrame();

        Assert.Equal((4, 3, 8), reader.Size);
        Assert.Equal(8, reader.LightsAt(130, 100, 5f).Length);
        uint[] centerLights = reader.LightsAt(130, 100, 5f);
        // The light indices within a cell have to be in ascending order.
        Assert.Equal(centerLights.Order(), centerLights);
        Assert.Single(reader.LightsAt(130, 100, 50f));
        Assert.Single(reader.LightsAt(250, 185, 6f));
        // The opposite corner has no point light nearby. The empty cell also shows that the sun
        // takes no place in the grid.
        Assert.Empty(reader.LightsAt(5, 5, 6f));
    }

    [Fact]
    public void SlicesReachFromNearPlaneToFarthestLight()
    {
        var (b, o, s) = RenderFeatureComputeLightGrid.GetLightGridZParams(0.3f, 70.1f);
        // Slice 0 starts where the argument of the logarithm is 1, here at a depth of 0.395,
        // slightly beyond the near plane at 0.3. The farthest depth maps to 7, the index of the
        // last slice.
        Assert.Equal(0f, MathF.Log2(0.395f * b + o) * s, 0.001f);
        Assert.Equal(7f, MathF.Log2(70.1f * b + o) * s, 0.001f);
    }

    static void AddPointLight(Vector3 position, float range, float intensity)
    {
        Light light = new SceneObject("Light").AddComponent<Light>();
        (light.transform.position, light.range, light.intensity) = (position, range, intensity);
    }

    /// <summary>A feature whose pass reads the light grid, as fog does.</summary>
    sealed class GridReader : INBRPRenderFeature
    {
        /// <summary>
        /// Holds two values per cell: the number of lights, then the position of the first one in
        /// lightIndices.
        /// </summary>
        uint[] cellData = [];
        uint[] lightIndices = [];
        (float B, float O, float S) depthParameters;

        public (int X, int Y, int Z) Size { get; private set; }

        public override void AddRenderPasses(NBRPRenderGraph graph, RenderContext context) =>
            graph.AddRenderPass<DummyData>("Reader", InjectPoint.RenderDepthOnly, SetUp, Render);

        public uint[] LightsAt(int x, int y, float distance)
        {
            // The inner maximum puts everything in front of the first slice into slice 0, as the
            // logarithm of 1 is 0. The outer minimum keeps distances beyond the farthest light in
            // slice 7.
            int slice = Math.Min(
                (int)(MathF.Log2(MathF.Max(distance * depthParameters.B + depthParameters.O, 1f)) * depthParameters.S),
                7
            );
            // Cells are ordered by column, then row, then slice. In a grid of 4 by 3 tiles, pixel
            // (130, 100) is in column 2 and row 1, which gives cell 12 * slice + 6.
            int cell = (slice * Size.Y + y / 64) * Size.X + x / 64;
            return [.. lightIndices.Skip((int)cellData[2 * cell + 1]).Take((int)cellData[2 * cell])];
        }

        void SetUp(PassSetUpContext ctx, ref DummyData data)
        {
            // The pass only declares inputs, so nothing else in the graph depends on it and it
            // must be exempt from culling.
            ctx.pass.AvoidCull = true;
            ctx.pass.InputBuffer(RTNameConst.NumCulledLightsGrid, InputIDConst.None);
            ctx.pass.InputBuffer(RTNameConst.CulledLightDataGrid, InputIDConst.None);
        }

        void Render(PassRenderContext ctx, ref DummyData data)
        {
            // Must come before the GetData calls below, which read the buffers directly instead of
            // through recorded commands.
            ctx.Execute();
            ComputeBuffer FindBuffer(string name) =>
                ctx.graph.Resources.GetComputeBuffer(ctx.graph.Resources.GetHandle(name, ResourceType.ComputeBuffer))!;
            // Rounds up, so that a partly covered tile at the right or upper edge has its own
            // cells.
            Size = ((Width + 63) / 64, (Height + 63) / 64, 8);
            cellData = new uint[Size.X * Size.Y * Size.Z * 2];
            lightIndices = new uint[Size.X * Size.Y * Size.Z * 8];
            FindBuffer(RTNameConst.NumCulledLightsGrid).GetData(cellData);
            FindBuffer(RTNameConst.CulledLightDataGrid).GetData(lightIndices);
            // These values must match the scene of the test: the farthest light is at distance 50
            // with range 1, and 0.1 is added to that. If the light moves, this line has to change
            // too, or lookups use the wrong slice.
            depthParameters = RenderFeatureComputeLightGrid.GetLightGridZParams(0.3f, 50f + 1f + 0.1f);
        }
    }
}
