using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Caches the bound objects of the OpenGL context, so that only changes reach the driver. Objects must also be deleted through
/// this class, because OpenGL reuses the IDs of deleted objects.
/// </summary>
static class Bindings
{
    readonly record struct BufferRange(uint Buffer, int Offset, int Size);

    static readonly uint[] textures = new uint[192];
    static readonly uint[] samplers = new uint[192];
    static readonly BufferRange[] uniforms = new BufferRange[64];
    static readonly BufferRange[] storage = new BufferRange[32];
    static uint program;
    static uint vertexArray;

    public static void Program(uint handle)
    {
        if (program == handle)
            return;
        program = handle;
        Device.Gl.UseProgram(handle);
    }

    public static void VertexArray(uint handle)
    {
        if (vertexArray == handle)
            return;
        vertexArray = handle;
        Device.Gl.BindVertexArray(handle);
    }

    public static void Texture(int unit, uint texture, uint sampler)
    {
        if (textures[unit] != texture)
        {
            textures[unit] = texture;
            Device.Gl.BindTextureUnit((uint)unit, texture);
        }
        if (samplers[unit] != sampler)
        {
            samplers[unit] = sampler;
            Device.Gl.BindSampler((uint)unit, sampler);
        }
    }

    public static void Uniforms(int index, uint buffer, int offset, int size) =>
        Range(BufferTargetARB.UniformBuffer, uniforms, index, new(buffer, offset, size));

    public static void Storage(int index, uint buffer, int offset, int size)
    {
        DrawBatch.AddBoundBuffer(buffer);
        Range(BufferTargetARB.ShaderStorageBuffer, storage, index, new(buffer, offset, size));
    }

    public static void DeleteTexture(uint handle)
    {
        DrawState.Disturb();
        textures.AsSpan().Replace(handle, 0u);
        Device.Gl.DeleteTexture(handle);
    }

    public static void DeleteBuffer(uint handle)
    {
        DrawState.Disturb();
        Forget(uniforms, handle);
        Forget(storage, handle);
        Device.Gl.DeleteBuffer(handle);
    }

    public static void DeleteVertexArray(uint handle)
    {
        if (vertexArray == handle)
            vertexArray = 0;
        Device.Gl.DeleteVertexArray(handle);
    }

    public static void DeleteProgram(uint handle)
    {
        DrawState.Disturb();
        if (program == handle)
            Program(0);
        Device.Gl.DeleteProgram(handle);
    }

    /// <summary>Clears the cache for a new context, in which nothing is bound.</summary>
    public static void Reset()
    {
        program = vertexArray = 0;
        Array.Clear(textures);
        Array.Clear(samplers);
        Array.Clear(uniforms);
        Array.Clear(storage);
    }

    static void Range(BufferTargetARB target, BufferRange[] bound, int index, BufferRange range)
    {
        if (bound[index] == range)
            return;
        bound[index] = range;
        Device.Gl.BindBufferRange(target, (uint)index, range.Buffer, range.Offset, (nuint)range.Size);
    }

    static void Forget(BufferRange[] bound, uint buffer)
    {
        foreach (ref BufferRange range in bound.AsSpan())
            if (range.Buffer == buffer)
                range = default;
    }
}
