namespace Engine.Rendering;

/// <summary>
/// Generates the smaller mip levels of a texture from the largest. This is usually done by the driver. With software rendering,
/// cubemaps with half floats use a compute shader instead: the driver would compile its own shader at each start, which takes
/// longer than a frame, while the compute shader is cached.
/// </summary>
static class MipGenerator
{
    const int GroupSize = 8;
    const int Faces = 6;

    static readonly int larger = Shader.PropertyToID("Larger");
    static readonly int smaller = Shader.PropertyToID("Smaller");

    public static void GenerateMips(Texture texture)
    {
        if (texture.mipmapCount <= 1)
            return;
        bool isHalfFloatCubemap =
            texture is { dimension: TextureDimension.Cube, graphicsFormat: GraphicsFormat.R16G16B16A16_SFloat };
        if (isHalfFloatCubemap && Device.Driver.IsSoftware && ComputeShader.Find("CubeLevels") is { } shader)
            GenerateMips(texture, shader);
        else
            GenerateWithDriver(texture.Use());
    }

    /// <summary>Makes the driver generate the smaller mip levels, which it implements by drawing.</summary>
    public static void GenerateWithDriver(uint texture)
    {
        DrawBatch.Submit();
        Device.Gl.GenerateTextureMipmap(texture);
        DrawBatch.Submit();
    }

    static void GenerateMips(Texture cubemap, ComputeShader shader)
    {
        for (int mip = 1; mip < cubemap.mipmapCount; mip++)
        {
            shader.SetTexture(0, larger, cubemap, mip - 1);
            shader.SetTexture(0, smaller, cubemap, mip);
            int groups = ((cubemap.width >> mip) + GroupSize - 1) / GroupSize;
            shader.Dispatch(0, Math.Max(groups, 1), Math.Max(groups, 1), Faces);
        }
        shader.SetTexture(0, larger, null);
        shader.SetTexture(0, smaller, null);
    }
}
