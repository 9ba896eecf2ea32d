/*
 * Times the frames of an animated crowd and adds the cost of drawing, which is measured apart. Run
 * first times an empty frame, then Draw while only the prototypes from CreateCharacterType exist,
 * and after that clones them to the full crowd and starts the cross-fades. The reported frame time
 * is the crowd's frame minus the empty frame plus the drawing. This order matters, because
 * characters created earlier would count in the empty frame or in the draw time.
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
sealed class CrowdAnimation : Benchmark
{
    const int Characters = 2000;
    const int CharacterTypes = 10;
    const int SubMeshes = 5;
    const int Cascades = 4;

    public override void Run()
    {
        MainThread.Claim();
        using var window = new Window("crowd", 64, 64, offscreen: true);
        Screen.Attach(window);
        Device.Start(window);
        var (emptyFrameTime, _) = Measure(static () => Frame.Run(0.016), 20);
        SceneObject[] characterTypes = [.. Enumerable.Range(0, CharacterTypes).Select(static _ => CreateCharacterType())];
        Frame.Run(0.016);
        var context = new RenderContext();
        var commands = new CommandBuffer();
        // Draw ends with a present, so the present is timed alone here and subtracted from the
        // draw time below.
        var (presentTime, _) = Measure(Device.Present, 20);
        var (drawTime, drawBytes) = Measure(() => Draw(context, commands), 20, rounds: 60);
        drawTime -= presentTime;

        // The prototypes count as characters, so the loop adds 1,990 clones. They stand in rows of
        // 50: number 1,999 lands at x = 49, z = 39, inside the view that Draw sets.
        for (int i = CharacterTypes; i < Characters; i++)
            Object.Instantiate(characterTypes[i % CharacterTypes]).transform.position = new(i % 50, 0f, i / 50);
        Frame.Run(0.016);
        int characterIndex = 0;
        // The running index spreads the animations: with four of them, successive characters get
        // 1, 2, 3, 0. The fade is long enough to last through the measurement, as 20 × 60 frames
        // of 0.016 advance only 19.2.
        foreach (AnimationInstance character in SceneObject.FindComponents<AnimationInstance>())
            character.CrossFade(++characterIndex % character.GetAnimationCount(), 1000f);
        var (frameTime, allocatedBytes) = Measure(static () => Frame.Run(0.016), 20, rounds: 60);
        // This untimed call draws the full crowd, so that the draw calls reported below include
        // it.
        Draw(context, commands);
        Report($"frame time of {Characters:N0} characters", (frameTime - emptyFrameTime + drawTime) / 1e6, "ms", 1);
        Report("    time for animations", (frameTime - emptyFrameTime) / 1e6, "ms");
        Report("    managed memory", allocatedBytes + drawBytes, "bytes per frame", 0);
        // The four cascades and the main view make five passes. The goal is 2000 / 200 × 5 = 50
        // draw calls in each.
        Report("    draw calls per pass", FrameStatistics.drawCalls / (Cascades + 1), "", Characters / 200 * SubMeshes);
        Frame.End();
    }

    static void Draw(RenderContext context, CommandBuffer commands)
    {
        commands.SetRenderTarget(RenderTargetId.CameraTarget);
        // The view contains all characters.
        commands.SetViewProjection(Matrix4x4.identity, Matrix4x4.Ortho(-99f, 99f, -99f, 99f, -99f, 99f));
        for (int i = 0; i < Cascades; i++)
            AnimationInstanceMgr.Instance.RenderShadow(commands);
        AnimationInstanceMgr.Instance.Render(commands, isShadow: false);
        context.Execute(commands);
        // Without this, the next call would append to the commands that have just been executed.
        commands.Clear();
        Device.Present();
    }

    static SceneObject CreateCharacterType()
    {
        var mesh = new Mesh
        {
            vertices = [default, Vector3.up, Vector3.right],
            boneWeights = new BoneWeight[3],
            subMeshCount = SubMeshes,
        };
        for (int i = 0; i < SubMeshes; i++)
            mesh.SetTriangles([0, 1, 2], i);
        var character = new SceneObject("Figure");
        SkinnedMeshRenderer skin = character.AddComponent<SkinnedMeshRenderer>();
        // The renderer only carries the mesh and materials here; Draw goes through
        // AnimationInstanceMgr instead.
        skin.enabled = false;
        skin.sharedMesh = mesh;
        skin.sharedMaterials = [.. Enumerable.Range(0, SubMeshes).Select(static _ => new Material(Shader.Find("Objects/Lit")!))];
        character.AddComponent<AnimationInstance>().protoTypeName = "Villager";
        return character;
    }
}
