/*
 * Draws one renderer with a substitute material by reading its mesh, matrix and properties when
 * the command runs, so changes made after recording still take effect.
 */
namespace Engine.Rendering;

public sealed partial class CommandBuffer
{
    /// <summary>
    /// Draws a renderer with the given material instead of its own. The command uses the renderer's position at execution time
    /// and ignores whether the renderer is visible or enabled.
    /// </summary>
    public void DrawRenderer(Renderer renderer, Material material, int subMesh = 0, int pass = -1) =>
        commands.Add(new RendererDraw(commands.AddObject(renderer), commands.AddObject(material), subMesh, pass));

    readonly record struct RendererDraw(int Renderer, int Material, int SubMesh, int Pass) : ICommand<RendererDraw>
    {
        public static void Run(in RendererDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            Renderer renderer = list.Get<Renderer>(c.Renderer);
            IDrawable drawable = renderer;
            // The renderer or its mesh may have been destroyed since the command was recorded; the
            // draw is then dropped.
            if (!renderer.Exists() || !drawable.Mesh.Exists())
                return;
            ObjectData data = Streams.Objects.Neutral with { ObjectToWorld = renderer.transform.localToWorldMatrix };
            drawable.Describe(ref data);
            // Prepare receives the matrix by reference and may change it, so it must run before
            // the data is stored and before the mirroring test below.
            if ((drawable.Traits & DrawableTraits.NeedsPreparation) != 0 && RenderContext.CurrentCamera.Exists())
                drawable.Prepare(RenderContext.CurrentCamera, ref data.ObjectToWorld);
            MeshDraws.AddObjects(1, out int objectIndex)[0] = data;
            // One instance entry serves all passes of the loop.
            int instance = MeshDraws.AddInstancesOf(objectIndex, 1);
            Material material = list.Get<Material>(c.Material);
            // Tests the final matrix, not the transform's, because Describe and Prepare can alter
            // it.
            bool isMirrored = MeshDraws.IsMirrored(data.ObjectToWorld);
            var (pass, end) = material.GetPassRange(c.Pass);
            for (; pass < end; pass++)
                MeshDraws.Draw(
                    drawable.Mesh,
                    c.SubMesh,
                    material,
                    pass,
                    instance,
                    1,
                    drawable.Properties,
                    isMirrored,
                    canSkip: true
                );
        }
    }
}
