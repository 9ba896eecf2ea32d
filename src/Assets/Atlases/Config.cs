namespace Ambrix.AssetBundles;

/// <summary>The paths of the assets that the asset system needs itself.</summary>
static class Config
{
    /// <summary>The folder to which the packer writes the texture atlases and the list of their contents.</summary>
    public const string atlasFolder = "Assets/Content/UI/ImageTexturePacker";

    public const string atlasInformationCollectionPath = atlasFolder + "/AtlasInformationCollection.asset";
}
