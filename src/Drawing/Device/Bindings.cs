/*
 * Remembers the last program, vertex array, textures, samplers and buffer ranges given to OpenGL
 * and compares each bind request with that static record. A bind that differs updates the record
 * and then calls the driver. The delete methods also take the handle out of the record, since a
 * new object with the same ID would otherwise look already bound. Reset has to accompany a new
 * context, because the record would still describe the old one.
 */
using Silk.NET.OpenGL;

namespace Engine.Rendering;

/// <summary>
/// Caches the bound objects of the OpenGL context, so that only changes reach the driver. Objects must also be deleted through
/// this class, because OpenGL reuses the IDs of deleted objects.
/// </summary>
static class Bindings
{
    /// <summary>
    /// Equality covers all three fields, so the same buffer at another offset counts as a change.
    /// </summary>
    readonly record struct BufferRange(uint Buffer, int Offset, int Size);

    /// <summary>
    /// The index is the texture unit, and 0 means that nothing is bound.
    /// </summary>
    static readonly uint[] textures = new uint[192];
    static readonly uint[] samplers = new uint[192];
    static readonly BufferRange[] uniforms = new BufferRange[64];
    static readonly BufferRange[] storage = new BufferRange[32];
    static uint program;
    static uint vertexArray;

    public static void BindProgram(uint handle)
    {
        if (program == handle)
            return;
        program = handle;
        Device.Gl.UseProgram(handle);
    }

    public static void BindVertexArray(uint handle)
    {
        if (vertexArray == handle)
            return;
        vertexArray = handle;
        Device.Gl.BindVertexArray(handle);
    }

    public static void BindTexture(int unit, uint texture, uint sampler)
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

    public static void BindUniforms(int index, uint buffer, int offset, int size) =>
        BindRange(BufferTargetARB.UniformBuffer, uniforms, index, new(buffer, offset, size));

    public static void BindStorage(int index, uint buffer, int offset, int size)
    {
        // Runs even if the range is already bound and BindRange returns early.
        DrawBatch.AddBoundBuffer(buffer);
        BindRange(BufferTargetARB.ShaderStorageBuffer, storage, index, new(buffer, offset, size));
    }

    public static void DeleteTexture(uint handle)
    {
        DrawState.Invalidate();
        // A texture can be bound to several units. OpenGL resets them to 0 on deletion, so only
        // the record needs the change.
        textures.AsSpan().Replace(handle, 0u);
        Device.Gl.DeleteTexture(handle);
    }

    public static void DeleteBuffer(uint handle)
    {
        DrawState.Invalidate();
        Unbind(uniforms, handle);
        Unbind(storage, handle);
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
        DrawState.Invalidate();
        // Unlike other objects, a program in use is only marked for deletion and stays current, so
        // it is unbound in OpenGL too.
        if (program == handle)
            BindProgram(0);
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

    static void BindRange(BufferTargetARB target, BufferRange[] boundRanges, int index, BufferRange range)
    {
        if (boundRanges[index] == range)
            return;
        boundRanges[index] = range;
        Device.Gl.BindBufferRange(target, (uint)index, range.Buffer, range.Offset, (nuint)range.Size);
    }

    static void Unbind(BufferRange[] boundRanges, uint buffer)
    {
        // Iterating by reference lets the assignment reach the array. All ranges of the buffer
        // match, whatever their offset and size.
        foreach (ref BufferRange range in boundRanges.AsSpan())
            if (range.Buffer == buffer)
                range = default;
    }
}
