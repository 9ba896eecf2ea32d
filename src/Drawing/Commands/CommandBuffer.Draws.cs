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
    ) =>
        commands.Add(
            new MeshDraw(
                model,
                new(commands.AddObject(mesh), subMesh, commands.AddObject(material), pass, commands.AddCopy(properties))
            )
        );

    /// <summary>
    /// Draws one instance for each of the first <paramref name="count"/> matrices. Either all or none of them may be mirrored.
    /// </summary>
    public void DrawMeshInstanced(
        MeshBase mesh,
        int subMesh,
        Material material,
        int pass,
        Matrix4x4[] matrices,
        int count,
        MaterialPropertyBlock? properties = null
    ) =>
        commands.Add(
            new InstancedDraw(
                new(commands.AddObject(mesh), subMesh, commands.AddObject(material), pass, commands.AddCopy(properties))
            ),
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
        commands.Add(
            new BatchDraw(
                commands.AddObject(instances),
                detail,
                new(commands.AddObject(mesh), subMesh, commands.AddObject(material), pass, commands.AddCopy(properties))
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
    ) =>
        commands.Add(
            new ProceduralInstancesDraw(
                count,
                new(commands.AddObject(mesh), subMesh, commands.AddObject(material), pass, commands.AddCopy(properties))
            )
        );

    /// <summary>Draws vertices without a mesh. The shader generates them from the vertex index.</summary>
    public void DrawProcedural(
        in Matrix4x4 model,
        Material material,
        int pass,
        MeshTopology topology,
        int vertexCount,
        int instanceCount = 1,
        MaterialPropertyBlock? properties = null
    ) =>
        commands.Add(
            new ProceduralDraw(
                model,
                new(-1, 0, commands.AddObject(material), pass, commands.AddCopy(properties)),
                topology,
                vertexCount,
                instanceCount
            )
        );

    /// <summary>Copies a texture to the whole target and scales it.</summary>
    public void Blit(RenderTargetId source, RenderTargetId target) =>
        commands.Add(new FullScreenDraw(new(commands, source), new(commands, target), -1, -1));

    /// <summary>
    /// Draws the unit square (positions and texture coordinates from 0 to 1) over the whole target, with the source as
    /// "_MainTex". If the source is none, "_MainTex" is not changed. If the target is <see cref="RenderTargetId.Current"/>, the
    /// bound target is used.
    /// </summary>
    public void Blit(RenderTargetId source, RenderTargetId target, Material material, int pass = -1) =>
        commands.Add(new FullScreenDraw(new(commands, source), new(commands, target), commands.AddObject(material), pass));

    /// <summary>The parameters that all draw commands share.</summary>
    readonly record struct DrawParameters(int Mesh, int SubMesh, int Material, int Pass, int Properties)
    {
        public void Draw(CommandList list, int firstInstance, int count, bool isMirrored) =>
            Draw(list, list.Get<MeshBase>(Mesh), firstInstance, count, isMirrored);

        /// <summary>Draws another mesh instead of the recorded one.</summary>
        public void Draw(CommandList list, MeshBase mesh, int firstInstance, int count, bool isMirrored, bool canSkip = false)
        {
            Material material = list.Get<Material>(Material);
            var properties = list.GetOrNull<MaterialPropertyBlock>(Properties);
            var (pass, end) = material.GetPassRange(Pass);
            for (; pass < end; pass++)
                MeshDraws.Draw(mesh, SubMesh, material, pass, firstInstance, count, properties, isMirrored, canSkip);
        }
    }

    readonly record struct MeshDraw(Matrix4x4 Model, DrawParameters Parameters) : ICommand<MeshDraw>
    {
        public static void Run(in MeshDraw c, CommandList list, ReadOnlySpan<byte> _) =>
            c.Parameters.Draw(list, MeshDraws.AddInstancesOf(MeshDraws.AddObject(c.Model), 1), 1, MeshDraws.IsMirrored(c.Model));
    }

    readonly record struct InstancedDraw(DrawParameters Parameters) : ICommand<InstancedDraw>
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
            c.Parameters.Draw(list, firstInstance, matrices.Length, MeshDraws.IsMirrored(matrices[0]));
        }
    }

    readonly record struct BatchDraw(int Instances, ViewDetail Detail, DrawParameters Parameters) : ICommand<BatchDraw>
    {
        public static void Run(in BatchDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            InstanceBatch instances = list.Get<InstanceBatch>(c.Instances);
            foreach (
                var (lod, isMirrored, first, count) in instances.GetVisibleGroups(list.Get<MeshBase>(c.Parameters.Mesh), c.Detail)
            )
                c.Parameters.Draw(list, lod, first, count, isMirrored, canSkip: true);
        }
    }

    readonly record struct ProceduralInstancesDraw(int Count, DrawParameters Parameters) : ICommand<ProceduralInstancesDraw>
    {
        public static void Run(in ProceduralInstancesDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            if (c.Count > 0)
                c.Parameters.Draw(list, MeshDraws.AddInstancesOf(0, c.Count), c.Count, isMirrored: false);
        }
    }

    readonly record struct ProceduralDraw(
        Matrix4x4 Model,
        DrawParameters Parameters,
        MeshTopology Topology,
        int VertexCount,
        int InstanceCount
    ) : ICommand<ProceduralDraw>
    {
        public static void Run(in ProceduralDraw c, CommandList list, ReadOnlySpan<byte> _)
        {
            Material material = list.Get<Material>(c.Parameters.Material);
            int instance = MeshDraws.AddInstancesOf(MeshDraws.AddObject(c.Model), c.InstanceCount);
            var (pass, end) = material.GetPassRange(c.Parameters.Pass);
            for (; pass < end; pass++)
                MeshDraws.DrawVertices(
                    c.Topology,
                    c.VertexCount,
                    material,
                    pass,
                    instance,
                    c.InstanceCount,
                    list.GetOrNull<MaterialPropertyBlock>(c.Parameters.Properties)
                );
        }
    }

    readonly record struct FullScreenDraw(RecordedTarget Source, RecordedTarget Target, int Material, int Pass)
        : ICommand<FullScreenDraw>
    {
        public static void Run(in FullScreenDraw c, CommandList list, ReadOnlySpan<byte> _) =>
            FullScreen.Draw(
                RenderTargets.Resolve(c.Source.GetId(list)),
                c.Target.GetId(list),
                list.GetOrNull<Material>(c.Material) ?? FullScreen.CopyMaterial,
                c.Pass
            );
    }
}
