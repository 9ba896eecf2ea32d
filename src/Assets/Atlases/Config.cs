namespace Ambrix.AssetBundles;

/// <summary>Where the asset system finds what it needs for itself.</summary>
static class Config
{
    /// <summary>The packer puts the texture atlases here, and the list of what is in them.</summary>
    public const string atlasFolder = "Assets/Content/UI/ImageTexturePacker";

    public const string atlasInformationCollectionPath = atlasFolder + "/AtlasInformationCollection.asset";
}
