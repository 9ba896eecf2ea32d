namespace Engine;

/// <summary>A kind of asset files, found as a <see cref="FeatureAttribute"/> says.</summary>
public interface IAssetFormat
{
    /// <summary>How the names of such files end, the dot included.</summary>
    string[] Extensions { get; }

    /// <summary>Makes an asset from the content of its file; null when the file holds none of the type that is asked for.</summary>
    Object? Load(string path, ReadOnlyMemory<byte> content, Type type);
}

/// <summary>An asset that is more than stored fields, as a texture is: its file has a form of its own.</summary>
public interface IOwnForm
{
    /// <summary>The content of the asset's file.</summary>
    byte[] Write();

    /// <summary>Another asset like this one.</summary>
    Object Copy();
}
