/*
 * Finds what a large animated crowd costs in a frame by combining separate measurements. Run takes
 * a baseline without characters, times Draw with one figure from MakeKind per kind, then fills up
 * the crowd and times whole frames. Subtracting the baseline leaves the animation time, and adding
 * the draw time gives the total. The steps depend on their order, since each measurement relies on
 * how many figures exist at that moment.
 */
using Engine;
using Engine.Platform;
using Engine.Rendering;
using VoskPallad;
using Object = Engine.Object;

namespace Benchmarks.Animation;

/// <summary>
/// Measures a crowd of 2,000 characters with five materials and separate animations, in a frame with four shadow cascades. The
/// draw calls are measured with a single character of each type, because with software rendering the main thread would
/// otherwise also process the vertices of the whole crowd.
/// </summary>
sealed class Crowds : Benchmark
{
    const int Figures = 2000;
    const int Kinds = 10;
    const int Parts = 5;
    const int Cascades = 4;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("crowd", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        // This has to run before the first figure exists, because the result is later subtracted
        // as the cost of a frame without a crowd.
        var (empty, _) = Measure(static () => Frame.Run(0.016), 20);
        SceneObject[] kinds = [.. Enumerable.Range(0, Kinds).Select(static _ => MakeKind())];
        Frame.Run(0.016);
        var context = new RenderContext();
        var commands = new CommandBuffer();
        var (showing, _) = Measure(Device.Present, 20);
        var (drawing, drawingGarbage) = Measure(() => Draw(context, commands), 20, rounds: 60);
        // Each Draw call includes one present, which is not part of the cost of submitting the
        // crowd.
        drawing -= showing;

        // Starting at Kinds keeps the total at 2,000, as the ten originals are already in the
        // scene. Figure 125, for example, is a clone of kind 5 and stands at x = 25, z = 2.
        for (int i = Kinds; i < Figures; i++)
            Object.Instantiate(kinds[i % Kinds]).transform.position = new(i % 50, 0f, i / 50);
        Frame.Run(0.016);
        int number = 0;
        // The figures are put into different animations before the timing starts, and the fade of
        // 1000 outlasts the measured frames, so blending is part of the result.
        foreach (AnimationInstance figure in SceneObject.FindComponents<AnimationInstance>())
            figure.CrossFade(++number % figure.GetAnimationCount(), 1000f);
        var (frame, garbage) = Measure(static () => Frame.Run(0.016), 20, rounds: 60);
        Draw(context, commands);
        Report($"frame time of {Figures:N0} characters", (frame - empty + drawing) / 1e6, "ms", 1);
        Report("    time for animations", (frame - empty) / 1e6, "ms");
        Report("    managed memory", garbage + drawingGarbage, "bytes per frame", 0);
        // The count from the single Draw above is split over 4 + 1 passes; 250 draw calls in total
        // would just meet the goal of 50.
        Report("    draw calls per pass", FrameStatistics.drawCalls / (Cascades + 1), "", Figures / 200 * Parts);
        Frame.End();
    }

    static void Draw(RenderContext context, CommandBuffer commands)
    {
        commands.SetRenderTarget(RenderTargetId.CameraTarget);
        // The view contains all characters.
        commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.Ortho(-99f, 99f, -99f, 99f, -99f, 99f));
        // The shadow passes and the main pass are only recorded here; they run together in Execute
        // below.
        for (int i = 0; i < Cascades; i++)
            AnimationInstanceMgr.Instance.RenderShadow(commands);
        AnimationInstanceMgr.Instance.Render(commands, isShadow: false);
        context.Execute(commands);
        commands.Clear();
        Device.Present();
    }

    static SceneObject MakeKind()
    {
        var mesh = new Mesh
        {
            vertices = [default, Vector3.up, Vector3.right],
            boneWeights = new BoneWeight[3],
            subMeshCount = Parts,
        };
        // The parts share one triangle but have a material each, which keeps the vertex work small
        // while the draw calls still multiply by five.
        for (int i = 0; i < Parts; i++)
            mesh.SetTriangles([0, 1, 2], i);
        var figure = new SceneObject("Figure");
        SkinnedMeshRenderer skin = figure.AddComponent<SkinnedMeshRenderer>();
        skin.enabled = false;
        skin.sharedMesh = mesh;
        skin.sharedMaterials = [.. Enumerable.Range(0, Parts).Select(static _ => new Material(Shader.Find("Objects/Lit")!))];
        figure.AddComponent<AnimationInstance>().protoTypeName = "Villager";
        return figure;
    }
}
