using Engine;

namespace VoskPallad;

/// <summary>A picture in an atlas. All elements that show it in one size share it.</summary>
public sealed class SubTextureInfo(string path, RectInt rect)
{
    public string path = path;
    public int refCount;

    /// <summary>Its place in the atlas.</summary>
    public RectInt rect = rect;

    /// <summary>The texture that was drawn there, and the state in which it was: another one may come under the same path.</summary>
    internal (int Texture, uint Update) Drawn { get; set; }
}
