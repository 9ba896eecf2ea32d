using Engine;

namespace Ambrix.AssetBundles;

/// <summary>The list of the images that the texture atlases contain. The tool that packs the atlases writes the list.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class AtlasInformationCollection : SettingsAsset
{
    public List<SpriteInfo>? info_list;

    public void Add(SpriteInfo s_info) => (info_list ??= []).Add(s_info);
}

/// <summary>An image that is also contained in an atlas.</summary>
[Stored]
public sealed class SpriteInfo
{
    /// <summary>The path of the original image.</summary>
    public string path = "";

    /// <summary>The name of the sprite in the atlas.</summary>
    public string sprite = "";

    public string atlas = "";
}
