using Engine;
using Engine.Rendering;
using static EngineTests.Rendering.TestShaders;

namespace EngineTests.Rendering;

public class ComputeTests : DrawingTest
{
    /// <summary>
    /// Each kernel reads the results of the previous one: from buffer to buffer, from buffer to texture, and from texture to draw
    /// call.
    /// </summary>
    [Fact]
    public void KernelsAndDrawCallsReadPreviousResults()
    {
        // Fill and Reverse run 64 groups of 64 invocations, one for each of the 4096 numbers.
        // Paint runs 8 x 8 groups of 8 x 8, one invocation for each texel of the 64 x 64 picture.
        // The largest number is 4095 * 2 = 8190, so dividing by 8192 keeps the colors below 1.
        ComputeShader compute = CreateComputeShader(
            """
            buffer Numbers { uint numbers[]; };
            uniform int factor;
            uniform vec4 tint;

            @kernel Fill 64 1 1
            void main() { numbers[gl_GlobalInvocationID.x] = gl_GlobalInvocationID.x * factor; }

            @kernel Reverse 64 1 1
            writeonly buffer Other { uint other[]; };
            void main() { other[4095 - gl_GlobalInvocationID.x] = numbers[gl_GlobalInvocationID.x]; }

            @kernel Paint 8 8 1
            layout(rgba8) uniform writeonly image2D picture;
            void main()
            {
                ivec2 at = ivec2(gl_GlobalInvocationID.xy);
                imageStore(picture, at, tint * float(numbers[at.y * 64 + at.x]) / 8192);
            }
            """
        );
        Assert.Equal(2, compute.FindKernel("Paint"));
        Assert.False(compute.HasKernel("Missing"));
        int numbersID = Shader.PropertyToID("Numbers");
        var a = new ComputeBuffer(4096, 4);
        var b = new ComputeBuffer(4096, 4);
        // Kernels can only store into a texture with random write enabled. The draw call samples
        // level 3, of 8 x 8 texels, in the right half of the canvas, so the mipmaps have to be
        // generated after Paint has written level 0.
        var texture = new RenderTexture(
            new RenderTextureDescription(64, 64, GraphicsFormat.R8G8B8A8_UNorm, 0)
            {
                enableRandomWrite = true,
                useMipMap = true,
                autoGenerateMips = true,
            }
        );
        RenderTexture canvas = CreateCanvas(depth: 0);
        Material displayMaterial = CreateMaterial(
            Full("uniform sampler2D picture; void main() { color = textureLod(picture, uv, uv.x > 0.5 ? 3 : 0); }")
        );
        Run(commands =>
        {
            commands.SetComputeInt(compute, Shader.PropertyToID("factor"), 2);
            commands.SetComputeVector(compute, Shader.PropertyToID("tint"), new(1f, 0.5f, 0f, 1f));
            commands.SetComputeBuffer(compute, 0, numbersID, a);
            commands.Dispatch(compute, 0, 64, 1, 1);
            // Bindings belong to one kernel, so the buffer that Fill wrote is bound again for
            // Reverse.
            commands.SetComputeBuffer(compute, 1, numbersID, a);
            commands.SetComputeBuffer(compute, 1, Shader.PropertyToID("Other"), b);
            commands.Dispatch(compute, 1, 64, 1, 1);
            // The same name now refers to the other buffer, which makes Paint read the reversed
            // numbers.
            commands.SetComputeBuffer(compute, 2, numbersID, b);
            commands.SetComputeTexture(compute, 2, Shader.PropertyToID("picture"), texture);
            commands.Dispatch(compute, 2, 8, 8, 1);
            // The material's sampler has the same name as the kernel's image but gets its texture
            // from the global properties.
            commands.SetGlobalTexture(Shader.PropertyToID("picture"), texture);
            commands.SetRenderTarget(canvas);
            commands.DrawProcedural(Matrix4x4.identity, displayMaterial, 0, MeshTopology.Triangles, 3);
        });
        var results = new uint[4096];
        b.GetData(results);
        // Fill stores 2 * i at i, and Reverse moves it to 4095 - i. Element 0 therefore holds 2 *
        // 4095 = 8190 and the last element 0.
        Assert.Equal((8190u, 0u), (results[0], results[4095]));
        Reference.Check(canvas, "Compute");
    }

    [Fact]
    public void IndirectDispatchAndBufferUpdatesRunInOrder()
    {
        // A record takes 4 + 3 * 4 = 16 bytes, the stride of the records buffer, and matches a
        // tuple of one float and three ints. The kernel reads only the first record and adds its
        // value and last weight.
        ComputeShader compute = CreateComputeShader(
            """
            buffer Sum { uint sum; };
            readonly buffer Records { float value; int weight[3]; } record;

            @kernel Count 1 1 1
            void main() { atomicAdd(sum, uint(record.value) + record.weight[2]); }
            """
        );
        var sum = new ComputeBuffer(1, 4);
        var groups = new ComputeBuffer(4, 4, ComputeBufferType.IndirectArguments);
        var records = new ComputeBuffer(2, 16);
        // The kernel adds to what is already there, so the sum must start at 0.
        sum.SetData(new uint[1]);
        groups.SetData(new uint[] { 9, 3, 2, 1 });
        compute.SetBuffer(0, Shader.PropertyToID("Sum"), sum);
        compute.SetBuffer(0, Shader.PropertyToID("Records"), records);
        Run(commands =>
        {
            commands.SetBufferData(records, new[] { (1f, 0, 0, 10) });
            // The offset of 4 bytes skips the 9, which leaves 3 x 2 x 1 = 6 groups.
            commands.DispatchIndirect(compute, 0, groups, 4);
            commands.SetBufferData(records, new[] { (2f, 0, 0, 100) });
            commands.Dispatch(compute, 0, 1, 1, 1);
            // Uploading an empty array is allowed and changes nothing.
            commands.SetBufferData(records, Array.Empty<float>());
        });
        var results = new uint[1];
        sum.GetData(results);
        // Six groups see 1 + 10 = 11 and the last one 2 + 100 = 102, in total 168. If both uploads
        // ran before the dispatches, all seven would add 102 and give 714.
        Assert.Equal(6 * 11u + 102u, results[0]);
        // Nine floats are 36 bytes, more than the 2 * 16 = 32 of the buffer.
        Assert.Throws<ArgumentException>(() => records.SetData(new float[9]));
    }

    [Fact]
    public void KernelWritesMipLevelAndVolumeSlice()
    {
        // With HALF, each texel becomes (above + 1) / 2, where above is the texel at twice its
        // position in the next larger level. The result also goes to slice 2 of the volume, the
        // last of three.
        ComputeShader compute = CreateComputeShader(
            """
            @keywords HALF
            @kernel Level 1 1 1
            layout(r32f) uniform image2D level;
            layout(r32f) uniform readonly image2D above;
            layout(rgba16f) uniform writeonly image3D block;
            void main()
            {
                ivec2 at = ivec2(gl_GlobalInvocationID.xy);
                float value = imageLoad(above, at * 2).r + 1;
            #ifdef HALF
                value *= 0.5;
            #endif
                imageStore(level, at, vec4(value));
                imageStore(block, ivec3(at, 2), vec4(value));
            }
            """
        );
        var texture = new RenderTexture(
            new RenderTextureDescription(4, 4, GraphicsFormat.R32_SFloat, 0) { useMipMap = true, enableRandomWrite = true }
        );
        var volume = new RenderTexture(
            new RenderTextureDescription(4, 4, GraphicsFormat.R16G16B16A16_SFloat, 0)
            {
                dimension = TextureDimension.Tex3D,
                volumeDepth = 3,
                enableRandomWrite = true,
            }
        );
        texture.Clear(new(3f, 0f, 0f));
        Run(commands =>
        {
            commands.EnableKeyword("HALF");
            for (int mip = 1; mip < 3; mip++)
            {
                // One texture is bound twice, with the level to read and the level to write. Level
                // 2 depends on level 1, so the second dispatch must see what the first one stored.
                commands.SetComputeTexture(compute, 0, Shader.PropertyToID("above"), texture, mip - 1);
                commands.SetComputeTexture(compute, 0, Shader.PropertyToID("level"), texture, mip);
                commands.SetComputeTexture(compute, 0, Shader.PropertyToID("block"), volume);
                // With one invocation per group, the group counts equal the size of the level: 2 x
                // 2, then 1 x 1.
                commands.Dispatch(compute, 0, 4 >> mip, 4 >> mip, 1);
            }
            commands.DisableKeyword("HALF");
        });
        var results = new byte[4];
        TextureStorage.Read(texture.Use(), GraphicsFormat.R32_SFloat, 2, default, (1, 1, 1), results);
        // Starting from 3, level 1 gets (3 + 1) / 2 = 2 and level 2 gets (2 + 1) / 2 = 1.5.
        // Without the keyword it would be 5.
        Assert.Equal(1.5f, BitConverter.ToSingle(results));
        // Reads only red as a 32-bit float, although the volume stores four 16-bit channels. The
        // second dispatch overwrote texel (0, 0) alone, so (1, 1) still has the 2 from the first.
        TextureStorage.Read(volume.Use(), GraphicsFormat.R32_SFloat, 0, (1, 1, 2), (1, 1, 1), results);
        Assert.Equal(2f, BitConverter.ToSingle(results));
    }
}
