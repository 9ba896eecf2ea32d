using System.Runtime.InteropServices;

namespace Engine.Rendering;

// Draw commands. The pass index -1 draws all passes of the material in order. Property blocks are copied when the command is
// recorded.
public sealed partial class CommandBuffer
{
    public void DrawMesh(
        MeshBase mesh,
        in Matrix4x4 model,
        Material material,
        int subMesh = 0,
        int pass = -1,
        MaterialPropertyBlock? properties = null
    ) => list.Add(new MeshDraw(model, new(list.Keep(mesh), subMesh, list.Keep(material), pass, list.KeepCopy(properties))));

    /// <summary>Draws one instance for each of the first <paramref name="count"/> matrices.</summary>
    public void DrawMeshInstanced(
        MeshBase mesh,
        int subMesh,
        Material material,
        int pass,
        Matrix4x4[] matrices,
        int count,
        MaterialPropertyBlock? properties = null
    ) =>
        list.Add(
            new InstancedDraw(new(list.Keep(mesh), subMesh, list.Keep(material), pass, list.KeepCopy(properties))),
            MemoryMarshal.AsBytes(matrices.AsSpan(0, count))
        );

    /// <summary>
    /// Draws the instances that the batch contains when the command is executed and that are visible in the current view.
    /// </summary>
    /// <param name="detail">Determines the level of detail of each instance.</param>
    public void DrawMeshInstanced(
        MeshBase mesh,
        int subMesh,
        Material material,
        int pass,
        InstanceBatch instances,
        in ViewDetail detail,
        MaterialPropertyBlock? properties = null
    ) =>
        list.Add(
            new BatchDraw(
                list.Keep(instances),
                detail,
                new(list.Keep(mesh), subMesh, list.Keep(material), pass, list.KeepCopy(properties))
            )
        );

    /// <summary>Draws a number of instances that the shader distinguishes by the instance index.</summary>
    public void DrawMeshInstancedProcedural(
        MeshBase mesh,
        int subMesh,
        Material material,
        int pass,
        int count,
        MaterialPropertyBlock? properties = null
    ) => list.Add(new NumberedDraw(count, new(list.Keep(mesh), subMesh, list.Keep(material), pass, list.KeepCopy(properties))));

    /// <summary>Draws vertices without a mesh. The shader generates them from the vertex index.</summary>
    public void DrawProcedural(
        in Matrix4x4 model,
        Material material,
        int pass,
        MeshTopology topology,
        int vertices,
        int instances = 1,
        MaterialPropertyBlock? properties = null
    ) =>
        list.Add(
            new ProceduralDraw(
                model,
                new(-1, 0, list.Keep(material), pass, list.KeepCopy(properties)),
                topology,
                vertices,
                instances
            )
        );

    /// <summary>Copies a texture to the whole target and scales it.</summary>
    public void Blit(RenderTargetId source, RenderTargetId target) =>
        list.Add(new FullDraw(new(list, source), new(list, target), -1, -1));

    /// <summary>
    /// Draws the unit square (positions and texture coordinates from 0 to 1) over the whole target, with the source as
    /// "_MainTex". If the source is none, "_MainTex" is not changed. If the target is <see cref="RenderTargetId.Current"/>, the
    /// bound target is used.
    /// </summary>
    public void Blit(RenderTargetId source, RenderTargetId target, Material material, int pass = -1) =>
        list.Add(new FullDraw(new(list, source), new(list, target), list.Keep(material), pass));

    /// <summary>The parameters that all draw commands share.</summary>
    readonly record struct DrawParts(int Mesh, int SubMesh, int Material, int Pass, int Properties)
    {
        public void Draw(CommandList list, int firstInstance, int count, bool mirrored) =>
            Draw(list, list.Get<MeshBase>(Mesh), firstInstance, count, mirrored);

        /// <summary>Draws another mesh instead of the recorded one.</summary>
        public void Draw(CommandList list, MeshBase mesh, int firstInstance, int count, bool mirrored, bool canBeMissing = false)
        {
            Material material = list.Get<Material>(Material);
            var properties = list.Find<MaterialPropertyBlock>(Properties);
            var (pass, end) = material.PassesOf(Pass);
            for (; pass < end; pass++)
                MeshDraws.Draw(mesh, SubMesh, material, pass, firstInstance, count, properties, mirrored, canBeMissing);
        }
    }

    readonly record struct MeshDraw(Matrix4x4 Model, DrawParts Parts) : ICommand<MeshDraw>
    {
        public static void Run(in MeshDraw c, CommandList list, ReadOnlySpan<byte> _) =>
            c.Parts.Draw(list, MeshDraws.AddSame(MeshDraws.AddObject(c.Model), 1), 1, MeshDraws.Mirrors(c.Model));
    }

    readonly record struct InstancedDraw(DrawParts Parts) : ICommand<InstancedDraw>
    {
        public static void Run(in InstancedDraw c, CommandList list, ReadOnlySpan<byte> data)
        {
            var matrices = MemoryMarshal.Cast<byte, Matrix4x4>(data);
            if (matrices.IsEmpty)
                return;
            var objects = MeshDraws.AddObjects(matrices.Length, out int first);
            for (int i = 0; i < matrices.Length; i++)
                objects[i] = Streams.Objects.Neutral with { ObjectToWorld = matrices[i] };
            var instances = MeshDraws.AddInstances(matrices.Length, out int firstInstance);
            for (int i = 0; i < matrices.Length; i++)
                instances[i] = first + i;
            c.Parts.Draw(list, firstInstance, matrices.Length, MeshDraws.Mirrors(matrices[0]));
        }
    }

    readonly record struct BatchDraw(int Instances, ViewDetail Detail, DrawParts Parts) : ICommand<BatchDraw>
    {
        public static void Run(in BatchDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            InstanceBatch instances = list.Get<InstanceBatch>(c.Instances);
            foreach (var (form, isMirrored, first, count) in instances.SeenForms(list.Get<MeshBase>(c.Parts.Mesh), c.Detail))
                c.Parts.Draw(list, form, first, count, isMirrored, canBeMissing: true);
        }
    }

    readonly record struct NumberedDraw(int Count, DrawParts Parts) : ICommand<NumberedDraw>
    {
        public static void Run(in NumberedDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            if (c.Count > 0)
                c.Parts.Draw(list, MeshDraws.AddSame(0, c.Count), c.Count, mirrored: false);
        }
    }

    readonly record struct ProceduralDraw(Matrix4x4 Model, DrawParts Parts, MeshTopology Topology, int Vertices, int Instances)
        : ICommand<ProceduralDraw>
    {
        public static void Run(in ProceduralDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            Material material = list.Get<Material>(c.Parts.Material);
            int instance = MeshDraws.AddSame(MeshDraws.AddObject(c.Model), c.Instances);
            var (pass, end) = material.PassesOf(c.Parts.Pass);
            for (; pass < end; pass++)
                MeshDraws.DrawVertices(
                    c.Topology,
                    c.Vertices,
                    material,
                    pass,
                    instance,
                    c.Instances,
                    list.Find<MaterialPropertyBlock>(c.Parts.Properties)
                );
        }
    }

    readonly record struct FullDraw(RecordedTarget Source, RecordedTarget Target, int Material, int Pass) : ICommand<FullDraw>
    {
        public static void Run(in FullDraw c, CommandList list, ReadOnlySpan<byte> _) =>
            FullScreen.Draw(
                RenderTargets.Resolve(c.Source.In(list)),
                c.Target.In(list),
                list.Find<Material>(c.Material) ?? FullScreen.Copy,
                c.Pass
            );
    }
}
