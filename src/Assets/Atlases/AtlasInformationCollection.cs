using Engine;

namespace Ambrix.AssetBundles;

/// <summary>The pictures that are in atlases. The packer writes it.</summary>
[ScriptApi(WithoutMembers = true)]
public sealed class AtlasInformationCollection : SettingsAsset
{
    public List<SpriteInfo>? info_list;

    public void Add(SpriteInfo s_info) => (info_list ??= []).Add(s_info);
}

/// <summary>A picture that an atlas has too.</summary>
[Stored]
public sealed class SpriteInfo
{
    /// <summary>The picture's own path.</summary>
    public string path = "";

    /// <summary>What the atlas calls it.</summary>
    public string sprite = "";

    /// <summary>The name of the atlas.</summary>
    public string atlas = "";
}
