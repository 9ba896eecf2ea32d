using Engine;

namespace VoskPallad;

/// <summary>A texture in an atlas. All elements that display it in the same size share it.</summary>
public sealed class SubTextureInfo(string path, RectInt rect)
{
    public string path = path;
    public int refCount;

    /// <summary>The position in the atlas, in pixels.</summary>
    public RectInt rect = rect;

    /// <summary>
    /// Gets or sets the instance ID and the update count of the texture that was copied to the atlas. They show whether the path
    /// now refers to other contents.
    /// </summary>
    internal (int Texture, uint Update) Source { get; set; }
}
