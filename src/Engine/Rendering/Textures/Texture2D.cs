namespace Engine;

/// <summary>
/// A picture whose texels the program writes: set pixels or bytes, then <see cref="Apply"/> brings them to the device.
/// </summary>
public sealed class Texture2D : Texture
{
    public Texture2D(int width, int height, GraphicsFormat format = GraphicsFormat.R8G8B8A8_SRGB, bool mipChain = false) =>
        throw new NotImplementedException();

    public static Texture2D whiteTexture => throw new NotImplementedException();
    public static Texture2D blackTexture => throw new NotImplementedException();
    public static Texture2D grayTexture => throw new NotImplementedException();
    public static Texture2D normalTexture => throw new NotImplementedException();

    /// <summary>False once the copy that the program can read was dropped.</summary>
    public bool isReadable => throw new NotImplementedException();

    public Color GetPixel(int x, int y) => throw new NotImplementedException();

    public Color[] GetPixels(int mip = 0) => throw new NotImplementedException();

    public void SetPixel(int x, int y, Color color) => throw new NotImplementedException();

    public void SetPixels(Color[] colors, int mip = 0) => throw new NotImplementedException();

    /// <summary>Replaces the texels of one level by bytes in the texture's own format.</summary>
    public void LoadRawTextureData(byte[] data, int mip = 0) => LoadRawTextureData(data.AsSpan(), mip);

    public void LoadRawTextureData(ReadOnlySpan<byte> data, int mip = 0) => throw new NotImplementedException();

    public byte[] GetRawTextureData(int mip = 0) => throw new NotImplementedException();

    /// <summary>Replaces size, format and texels by those of a picture file (PNG, JPEG); false when it is none.</summary>
    public bool LoadImage(byte[] file) => throw new NotImplementedException();

    /// <summary>Copies a part of <see cref="RenderTexture.active"/> into this texture's pixels.</summary>
    public void ReadPixels(Rect source, int destinationX, int destinationY) => throw new NotImplementedException();

    public void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false) => throw new NotImplementedException();

    public byte[] EncodeToPNG() => throw new NotImplementedException();
}
