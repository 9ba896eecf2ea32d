/*
 * Queries the active resources of a linked program, turns them into a ProgramInputs and writes the
 * chosen units and bindings back into the program. Read starts with the uniforms, which also
 * collects the members of each uniform block. ReadBlocks needs these members to declare blocks
 * that are not known yet, and ReadBuffers then numbers the storage blocks. An instance gathers its
 * results in fields and serves a single program. An unsupported input raises a
 * NotSupportedException, which ProgramCompiler.Finish logs before it deletes the program.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>Reads the inputs of a linked program and assigns their bindings.</summary>
sealed class ProgramReflection
{
    // The lower bindings are reserved for the frame tables.
    const int FirstBufferBinding = 8;

    readonly GL gl = Device.Gl;
    readonly uint program;
    /// <summary>
    /// Comes from the source text, because OpenGL has no query for the readonly and writeonly
    /// qualifiers.
    /// </summary>
    readonly DeclaredAccess access;
    readonly Dictionary<int, string> defaults;
    readonly List<UniformInput> uniforms = [];
    readonly List<TextureInput> textures = [];
    readonly List<ImageInput> images = [];
    /// <summary>
    /// Indexed by the block index that OpenGL reports for a uniform.
    /// </summary>
    readonly List<(int Property, int Offset, UniformLayout Layout)>[] blockMembers;
    bool readsMaterial;
    bool readsDrawnObjects;
    int switchesLocation = -1;

    ProgramReflection(uint program, DeclaredAccess access, Dictionary<int, string> defaults)
    {
        this.program = program;
        this.access = access;
        this.defaults = defaults;
        // The lists must exist before ReadUniform runs, since it adds to them by index.
        blockMembers = new List<(int, int, UniformLayout)>[GetResourceCount(ProgramInterface.UniformBlock)];
        for (int i = 0; i < blockMembers.Length; i++)
            blockMembers[i] = [];
    }

    /// <summary>
    /// Reads the inputs of a program. Throws a <see cref="NotSupportedException"/> if the engine does not support one of them.
    /// </summary>
    /// <param name="defaults">The names of the default textures by property ID.</param>
    public static ProgramInputs Read(uint program, string[] sources, Dictionary<int, string> defaults) =>
        new ProgramReflection(program, new(sources), defaults).Read();

    ProgramInputs Read()
    {
        // The index counts active resources and is not a uniform location.
        for (uint i = 0; i < GetResourceCount(ProgramInterface.Uniform); i++)
            ReadUniform(i);
        // Must follow the loop above, or new blocks would be declared without members.
        SharedBlock[] blocks = ReadBlocks();
        var (tables, buffers) = ReadBuffers();
        return new()
        {
            Tables = tables,
            Blocks = blocks,
            Uniforms = [.. uniforms],
            Textures = [.. textures],
            Images = [.. images],
            Buffers = buffers,
            ReadsMaterial = readsMaterial,
            ReadsDrawnObjects = readsDrawnObjects,
            SwitchesLocation = switchesLocation,
            Writes = images.Exists(i => i.Access != BufferAccessARB.ReadOnly) || buffers.Any(b => b.IsWritten),
        };
    }

    /// <summary>
    /// Only resources that the linker kept are active, so a uniform that the shader declares but
    /// does not use is not reported.
    /// </summary>
    int GetResourceCount(ProgramInterface kind) => gl.GetProgramInterface(program, kind, ProgramInterfacePName.ActiveResources);

    /// <summary>
    /// Sorts one uniform into the switches, a block member, a plain uniform, an image or a texture.
    /// Types without a number layout that are not images are treated as samplers.
    /// </summary>
    unsafe void ReadUniform(uint i)
    {
        // The order defines the indices into the values below: 0 is the type, 4 the offset and 6
        // the matrix stride, for example.
        Span<ProgramResourceProperty> properties =
        [
            ProgramResourceProperty.Type,
            ProgramResourceProperty.Location,
            ProgramResourceProperty.BlockIndex,
            ProgramResourceProperty.ArraySize,
            ProgramResourceProperty.Offset,
            ProgramResourceProperty.ArrayStride,
            ProgramResourceProperty.MatrixStride,
        ];
        Span<int> values = stackalloc int[properties.Length];
        gl.GetProgramResource(program, ProgramInterface.Uniform, i, properties, out _, values);
        var type = (UniformType)values[0];
        // The block is -1 for a uniform outside of blocks, and the location is -1 for one inside.
        // The count is 1 if the uniform is not an array.
        var (location, block, count) = (values[1], values[2], values[3]);
        string name = GetName(ProgramInterface.Uniform, i);
        int property = Shader.PropertyToID(name);
        // Kept out of the uniforms list, because UniformInput.Set would overwrite it with zeros
        // when no property has its name.
        if (name == GpuProgram.SwitchesName)
            switchesLocation = location;
        else if (GetLayout(type) is { } layout)
        {
            if (block >= 0)
            {
                // OpenGL reports a matrix stride of 0 for scalars and vectors. They get 16, so
                // that the stride is never 0.
                int columnStride = values[6] > 0 ? values[6] : 16;
                // Members keep the offsets and strides that OpenGL reports, which can include
                // padding. They have no location and are not uploaded one by one.
                blockMembers[block]
                    .Add((property, values[4], layout with { Count = count, Stride = values[5], ColumnStride = columnStride }));
                return;
            }
            Globals.AddUse(property, GlobalUse.Uniform);
            // Uniforms outside of blocks are packed tightly. A mat3 has columns of 3 * 4 = 12
            // bytes and a stride of 3 * 12 = 36, whereas in a std140 block each column would take
            // 16.
            int columnSize = layout.Rows * 4;
            uniforms.Add(
                new(
                    program,
                    property,
                    location,
                    layout with
                    {
                        Count = count,
                        Stride = layout.Columns * columnSize,
                        ColumnStride = columnSize,
                    }
                )
            );
        }
        else if (IsImage(type))
        {
            // The count is read before the item is added, so the first image gets unit 0. The next
            // line subtracts 1 to write the same number into the program. Images and textures are
            // numbered separately, as OpenGL has separate units for them.
            images.Add(new(property, location, images.Count, access.GetAccess(name)));
            gl.ProgramUniform1(program, location, images.Count - 1);
        }
        else
        {
            // Throws for sampler types that the engine does not support.
            var (dimension, isInteger, hasComparison) = GetSamplerType(type, name);
            textures.Add(
                new(
                    property,
                    location,
                    textures.Count,
                    dimension,
                    isInteger,
                    hasComparison,
                    defaults.GetValueOrDefault(property, "")
                )
            );
            gl.ProgramUniform1(program, location, textures.Count - 1);
        }
    }

    /// <summary>
    /// Assigns a binding to each uniform block. The material and drawn object blocks have fixed
    /// bindings and are reported as flags instead of entries in the result.
    /// </summary>
    SharedBlock[] ReadBlocks()
    {
        var blocks = new List<SharedBlock>();
        for (uint i = 0; i < blockMembers.Length; i++)
        {
            string name = GetName(ProgramInterface.UniformBlock, i);
            if (name == MaterialLayout.BlockName)
            {
                gl.UniformBlockBinding(program, i, MaterialLayout.Binding);
                readsMaterial = true;
                continue;
            }
            if (name == DrawnObjects.BlockName)
            {
                gl.UniformBlockBinding(program, i, DrawnObjects.Binding);
                readsDrawnObjects = true;
                continue;
            }
            gl.GetActiveUniformBlock(program, i, UniformBlockPName.DataSize, out int size);
            // A block is shared by name: the first program that uses it declares it, and later
            // ones reuse it. The span is a view of the list, which no longer changes because all
            // uniforms have been read.
            SharedBlock block =
                SharedBlock.Find(name)
                ?? SharedBlock.Declare(
                    name,
                    size,
                    System.Runtime.InteropServices.CollectionsMarshal.AsSpan(blockMembers[(int)i])
                );
            // Programs share the block, so its size must agree. If the block was declared with 64
            // bytes, a program that declares 80 is rejected here.
            if (block.Size != size)
                throw new NotSupportedException(
                    $"uses the uniform block {name} with {size} bytes, but other shaders declare it with {block.Size} bytes."
                );
            gl.UniformBlockBinding(program, i, (uint)block.Binding);
            blocks.Add(block);
        }
        return [.. blocks];
    }

    (FrameTable[] Tables, BufferInput[] Buffers) ReadBuffers()
    {
        var tables = new List<FrameTable>();
        var buffers = new List<BufferInput>();
        for (uint i = 0; i < GetResourceCount(ProgramInterface.ShaderStorageBlock); i++)
        {
            string name = GetName(ProgramInterface.ShaderStorageBlock, i);
            // Frame tables bring their own binding and do not count as buffers.
            if (FrameTable.Find(name) is { } table)
            {
                tables.Add(table);
                gl.ShaderStorageBlockBinding(program, i, (uint)table.Binding);
                continue;
            }
            // Counts buffers instead of blocks, so frame tables leave no gaps. With a frame table
            // followed by two buffers, the buffers get 8 and 9.
            int binding = FirstBufferBinding + buffers.Count;
            // A block counts as written unless its declared access is read-only.
            buffers.Add(new(Shader.PropertyToID(name), binding, access.GetAccess(name) != BufferAccessARB.ReadOnly));
            gl.ShaderStorageBlockBinding(program, i, (uint)binding);
        }
        return ([.. tables], [.. buffers]);
    }

    string GetName(ProgramInterface kind, uint i)
    {
        gl.GetProgramResourceName(program, kind, i, 256, out _, out string name);
        // OpenGL reports an array under the name of its first element. "weights[0]" becomes
        // "weights", so that it gets the same property ID as the name that scripts use.
        return name.EndsWith("[0]", StringComparison.Ordinal) ? name[..^3] : name;
    }

    /// <summary>
    /// Returns the shape of a numeric type, or null for others. The count of 1 and the strides of 0
    /// are replaced in ReadUniform. Booleans are uploaded as integers, which OpenGL accepts. A type
    /// such as mat2 also gives null and ends in the exception of GetSamplerType.
    /// </summary>
    static UniformLayout? GetLayout(UniformType type) =>
        type switch
        {
            UniformType.Float => new(UniformNumberType.Float, 1, 1, 1, 0, 0),
            UniformType.FloatVec2 => new(UniformNumberType.Float, 2, 1, 1, 0, 0),
            UniformType.FloatVec3 => new(UniformNumberType.Float, 3, 1, 1, 0, 0),
            UniformType.FloatVec4 => new(UniformNumberType.Float, 4, 1, 1, 0, 0),
            UniformType.FloatMat3 => new(UniformNumberType.Float, 3, 3, 1, 0, 0),
            UniformType.FloatMat4 => new(UniformNumberType.Float, 4, 4, 1, 0, 0),
            UniformType.Int or UniformType.Bool => new(UniformNumberType.Int, 1, 1, 1, 0, 0),
            UniformType.IntVec2 => new(UniformNumberType.Int, 2, 1, 1, 0, 0),
            UniformType.IntVec3 => new(UniformNumberType.Int, 3, 1, 1, 0, 0),
            UniformType.IntVec4 => new(UniformNumberType.Int, 4, 1, 1, 0, 0),
            UniformType.UnsignedInt => new(UniformNumberType.UInt, 1, 1, 1, 0, 0),
            UniformType.UnsignedIntVec2 => new(UniformNumberType.UInt, 2, 1, 1, 0, 0),
            UniformType.UnsignedIntVec3 => new(UniformNumberType.UInt, 3, 1, 1, 0, 0),
            UniformType.UnsignedIntVec4 => new(UniformNumberType.UInt, 4, 1, 1, 0, 0),
            _ => null,
        };

    // OpenGL numbers the image types consecutively: float, integer and unsigned types of all dimensions.
    static bool IsImage(UniformType type) => (GLEnum)type is >= GLEnum.Image1D and <= GLEnum.UnsignedIntImage2DMultisampleArray;

    /// <summary>
    /// The result selects a matching default texture in TextureInput.FindTexture. Signed and
    /// unsigned samplers are not distinguished, and no type is both integer and comparing.
    /// </summary>
    static (TextureDimension Dimension, bool IsInteger, bool HasComparison) GetSamplerType(UniformType type, string name) =>
        type switch
        {
            UniformType.Sampler2D => (TextureDimension.Tex2D, false, false),
            UniformType.Sampler3D => (TextureDimension.Tex3D, false, false),
            UniformType.SamplerCube => (TextureDimension.Cube, false, false),
            UniformType.Sampler2DArray => (TextureDimension.Tex2DArray, false, false),
            UniformType.SamplerCubeMapArray => (TextureDimension.CubeArray, false, false),
            UniformType.Sampler2DShadow => (TextureDimension.Tex2D, false, true),
            UniformType.Sampler2DArrayShadow => (TextureDimension.Tex2DArray, false, true),
            UniformType.SamplerCubeShadow => (TextureDimension.Cube, false, true),
            UniformType.IntSampler2D or UniformType.UnsignedIntSampler2D => (TextureDimension.Tex2D, true, false),
            UniformType.IntSampler2DArray or UniformType.UnsignedIntSampler2DArray => (TextureDimension.Tex2DArray, true, false),
            UniformType.IntSampler3D or UniformType.UnsignedIntSampler3D => (TextureDimension.Tex3D, true, false),
            _ => throw new NotSupportedException($"uses the sampler {name} with the unsupported type {type}."),
        };
}
